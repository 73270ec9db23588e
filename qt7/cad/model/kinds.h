// The kinds of CAD features, and the statements that define them.
#pragma once
#include <algorithm>
#include <string_view>

#include "qt7/store/features/cad_records.h"

namespace qt7::cad {

struct Kind {
  enum Trait {
    kHasShape = 1,  // its record has blocks
    kPlaced = 2,    // has a point and a direction that others can be built on
    kAngles = 4,    // start and end angle
    kFill = 8
  };
  int32_t id;
  char selector;  // by which a pick asks for it
  int32_t table;  // the kind of its own table
  int traits;
  int points, diameters;  // that value extensions reach

  bool has(Trait trait) const { return traits & trait; }
};

inline constexpr int kRound = Kind::kHasShape | Kind::kAngles | Kind::kFill;
inline constexpr int kSymbol = Kind::kHasShape | Kind::kPlaced | Kind::kFill;
inline constexpr Kind kKinds[] = {
    {kCadText, ':', kCadTextTable, 0, 1, 0},
    {kCadLine, ';', kCadLineTable, Kind::kHasShape | Kind::kPlaced, 2, 0},
    {kCadPolyline, '<', kCadLineTable, 0, 0, 0},
    {kCadPoint, '=', kCadLineTable, kSymbol, 1, 1},
    {kCadArc, '>', kCadLineTable, kRound | Kind::kPlaced, 1, 1},
    {kCadCone, '?', kCadLineTable, kRound, 2, 2},
    {kCadCylinder, '@', kCadLineTable, kRound | Kind::kPlaced, 2, 1},
    {kCadPlane, 'A', kCadLineTable, kSymbol, 1, 1},
    {kCadDimension, 'B', kCadDimensionTable, 0, 0, 0},
    {kCadFrame, 'C', kCadFrameTable, 0, 0, 0},
    {kCadSphere, 'D', kCadLineTable, Kind::kHasShape | Kind::kAngles, 0, 0},
    {kCadSlot, 'E', kCadLineTable, Kind::kHasShape, 0, 0},
    {kCadNameLabel, 'Q', kCadTextTable, 0, 1, 0}};

// A record may have any type word: an unknown one has no traits.
inline const Kind& kind_of(int32_t id) {
  static constexpr Kind kUnknown = {0, '\0', kCadLineTable, 0, 0, 0};
  const Kind* kind = std::ranges::find(kKinds, id, &Kind::id);
  return kind == std::end(kKinds) ? kUnknown : *kind;
}

inline bool is_text(int32_t id) { return id == kCadText || id == kCadNameLabel; }

// What follows a statement's four common arguments, one letter for each value.
enum Field : char {
  kFirstPoint = 'P',
  kSecondPoint = 'Q',
  kDirection = 'V',
  kFirstSize = 'D',
  kSecondSize = 'E',
  kConeAngle = 'C',
  kAnglesAndFill = 'A',
  kPlacedText = 'T',
  kPointFile = 'F',
  kOwnArgument = '.'  // which only that statement understands
};

struct Statement {
  int32_t code, id;
  std::string_view fields;
  int32_t written_as;     // in a model text, as a rule; 0: not at all
  std::string_view word;  // of those that are written
};

inline constexpr Statement kStatements[] = {
    {op::kCadSlotrp, kCadSlot, ".PVDE", 0, ""},
    {op::kCadSlot2f, kCadSlot, "", 0, ""},
    {op::kCadPolyline, kCadPolyline, "F", op::kCadPolyline, "POLYLINE"},
    {op::kCadPoint, kCadPoint, "P", op::kCadPoint, "POINT"},
    {op::kCadText, kCadText, "T", op::kCadText, "TEXT"},
    {op::kCadDimension, kCadDimension, "", 0, ""},
    {op::kCadFrame, kCadFrame, "", 0, ""},
    {op::kCadPointv, kCadPoint, "PV", op::kCadPointv, "POINTV"},
    {op::kCadLinev, kCadLine, "PV", op::kCadLinev, "LINEV"},
    {op::kCadLinerp, kCadLine, ".PV", op::kCadLinev, ""},
    {op::kCadLine2pts, kCadLine, "PQ", op::kCadLine2pts, "LINE2PTS"},
    {op::kCadArcv, kCadArc, "PDVA", op::kCadArcv, "ARCV"},
    {op::kCadArcrp, kCadArc, ".PDA", op::kCadArcv, ""},
    {op::kCadConev, kCadCone, "PCVA", op::kCadConev, "CONEV"},
    {op::kCadCone2pts, kCadCone, "PDQEA", op::kCadCone2pts, "CONE2PTS"},
    {op::kCadCone2f, kCadCone, "..A", op::kCadCone2pts, ""},
    {op::kCadCylv, kCadCylinder, "PDVEA", op::kCadCyl2pts, "CYLV"},
    {op::kCadCyl2pts, kCadCylinder, "PDQA", op::kCadCyl2pts, "CYL2PTS"},
    {op::kCadCyl2f, kCadCylinder, "..A", op::kCadCyl2pts, ""},
    {op::kCadCyldelta, kCadCylinder, ".EA", op::kCadCyl2pts, ""},
    {op::kCadPlanev, kCadPlane, "PV", op::kCadPlanev, "PLANEV"},
    {op::kCadPlanef, kCadPlane, "", op::kCadPlanev, ""},
    {op::kCadPlane4pts, kCadPlane, "", op::kCadPlanev, ""},
    {op::kCadSphere, kCadSphere, "PDA", op::kCadSphere, "SPHERE"}};

inline const Statement* statement_of(int32_t code) {
  const Statement* statement = std::ranges::find(kStatements, code, &Statement::code);
  return statement == std::end(kStatements) ? nullptr : statement;
}

}  // namespace qt7::cad
