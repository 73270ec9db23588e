// An entity of an IGES file in memory: its directory entry, parameters and pointer lists.
#pragma once
#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace qt7::iges {

enum Presence : int8_t {
  kGiven = 0,
  kEmpty = 1,   // further parameters follow
  kEnded = -1,  // the record delimiter follows, or came before
};

// A parameter that isn't given has the value 0, or the standard's default where the reader sets it.
template <typename Value>
struct Parameter {
  Presence flag = kEmpty;
  Value value{};

  Parameter() = default;
  Parameter(Value given) : flag(kGiven), value(std::move(given)) {}
  bool given() const { return flag == kGiven; }
  bool operator==(const Parameter&) const = default;
};
using IgesInt = Parameter<int32_t>;  // also pointers: the number of an entry's first record
using IgesReal = Parameter<double>;
using IgesText = Parameter<std::string>;
// Nothing stands for a self-typed value behind the end of its list.
using IgesVari = std::variant<std::monostate, IgesInt, IgesReal, IgesText>;

struct IgesDeField {
  bool blank = true;
  int32_t value = 0;

  IgesDeField() = default;
  IgesDeField(int32_t given) : blank(false), value(given) {}
  bool operator==(const IgesDeField&) const = default;
};

// The types that some code treats in a way of their own; layouts.cpp has all.
enum EntityType : int32_t {
  kNull = 0,
  kCircularArc = 100,
  kCompositeCurve = 102,
  kConicArc = 104,
  kCopiousData = 106,
  kPlane = 108,
  kLine = 110,
  kPoint = 116,
  kMatrix = 124,
  kBoundary = 141,
  kCurveOnSurface = 142,
  kCylinder = 154,
  kConeFrustum = 156,
  kSphere = 158,
  kGeneralNote = 212,
  kNewGeneralNote = 213,
  kTextTemplate = 312,
  kColorDefinition = 314,
  kAttributeDefinition = 322,
  kView = 410,
  kAttributeInstance = 422,
  kLoop = 508,
  kFace = 510,
};

// How the values of an attribute or a property are typed. Other codes mean integers.
enum DataType : int32_t { kRealData = 2, kTextData = 3, kPointerData = 4, kLogicalData = 6 };

// Places within each string of a General Note. The strings follow their count.
enum NoteField {
  kNoteLength = 0,
  kNoteFont = 3,
  kNoteSlant = 4,
  kNoteStart = 8,
  kNoteText = 11,
  kNoteFields = 12
};

struct Attribute {
  int32_t data_type, count;
  bool operator==(const Attribute&) const = default;
};

struct IgesEntity {
  int32_t de = 0;  // the directory entry that was asked for
  int32_t type = 0;
  int32_t pd = 0, pdcount = 0;  // first record and number of records of its parameters
  // Negative values of structure, font, level and color are negated pointers.
  IgesDeField structure, font, level, view, matrix, labeldisp;
  IgesDeField blank, subord, use, hier;
  IgesDeField weight, color, form, subscript;
  std::string label;  // empty when blank, else its eight characters

  std::vector<IgesVari> params;  // in the order of the file, as the type's layout says
  std::vector<IgesInt> assoc, prop;
  std::vector<Attribute> attributes;  // what each row of an Attribute Table Instance holds

  // A parameter that is missing or of another kind reads as not given.
  template <typename Kind>
  Kind at(std::size_t index) const {
    const Kind* found = index < params.size() ? std::get_if<Kind>(&params[index]) : nullptr;
    return found ? *found : Kind();
  }
  int32_t integer(std::size_t index) const { return at<IgesInt>(index).value; }
  double real(std::size_t index) const { return at<IgesReal>(index).value; }
};

// Results of the library; the reader's or writer's problem() has the words.
enum Status {
  kCannotOpen = -1,
  kNoStartSection = -2,
  kNoTerminateSection = -3,
  kDamaged = -4,
  kCannotWrite = -5,
};

}  // namespace qt7::iges
