#include "qt7/gui/learn/learned_coordinates.h"

#include <cmath>
#include <initializer_list>
#include <optional>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

enum StandardFeature { kXyPlane = 0, kXAxis = 3, kOrigin = 6 };

class Way {
 public:
  explicit Way(Detour& detour) : detour_(detour) {}

  // What leads there, and what takes it back. Steps are taken back in reverse.
  void step(const pcd& there, const pcd& back) {
    detour_.there.push_back(there);
    detour_.back.insert(detour_.back.begin(), back);
  }

  pcd command(int number, int32_t code, std::initializer_list<std::string_view> arguments = {}) {
    pcd p;
    if (const int bad = pcd_new(p, number, code, kOneShot, kAllArguments)) error_ = bad;
    int slot = 0;
    for (const std::string_view argument : arguments)
      if (const int bad = put_slot_text(p, slot++, argument)) error_ = bad;
    return p;
  }

  [[nodiscard]] int error() const { return error_; }

 private:
  Detour& detour_;
  int error_ = kOk;
};

std::string number(int kind, double value) {
  constexpr int kDecimals = 8, kRoom = 25;
  constexpr double kNothing = 1e-9;
  UserAxis(kind, value);
  if (std::fabs(value) < kNothing) value = 0;  // not "-0"
  std::string text;
  (void)StripTrail0s(text, kDecimals, value, kRoom);
  return text;
}

void move_origin(const Vec3& by, Way& way) {
  constexpr double kNowhere = 1e-9;
  if (length(by) < kNowhere) return;
  const auto move = [&](double sign) {
    return way.command(cmd::kAlign, op::kAlignMove,
                       {number(kLength, sign * by[0]), number(kLength, sign * by[1]),
                        number(kLength, sign * by[2])});
  };
  way.step(move(1), move(-1));
}

void turn(int axis, double radians, Way& way) {
  constexpr double kNotTurned = 1e-12;
  if (std::fabs(radians) < kNotTurned) return;
  const auto rotate = [&](double angle) {
    return way.command(cmd::kAlign, op::kAlignRotate,
                       {number(kAngle, angle), StandList[kXAxis + axis].name.view()});
  };
  way.step(rotate(radians), rotate(-radians));
}

// The part's X axis the other way round.
void mirror(bool right_handed, Way& way) {
  const auto align = [&](std::string_view axes) {
    return way.command(cmd::kAlign, op::kAlignPart,
                       {StandList[kXyPlane].name.view(), StandList[kXAxis].name.view(),
                        StandList[kOrigin].name.view(), axes});
  };
  const pcd from_right = align("-XYZ"), from_left = align("-X-YZ");
  way.step(right_handed ? from_right : from_left, right_handed ? from_left : from_right);
}

// Axes of an alignment in the coordinates of another one.
struct Axes {
  Vec3 axis[3];

  Axes(const AlignRec& of, const AlignRec& in) {
    for (int i = 0; i < 3; ++i) {
      const double direction[] = {of.matrix[0][i], of.matrix[1][i], of.matrix[2][i]};
      a_mach2part(direction, false, in, axis[i].v);
    }
  }
  [[nodiscard]] bool right_handed() const { return dot(cross(axis[0], axis[1]), axis[2]) > 0; }
};

void turn_into(const AlignRec& from, const AlignRec& to, Way& way) {
  constexpr double kUpright = 1e-9;
  AlignRec machine;
  for (int i = 0; i < 3; ++i) machine.matrix[i][i] = 1;
  Axes turned(to, from);
  if (!turned.right_handed()) {
    mirror(Axes(from, machine).right_handed(), way);
    for (Vec3& axis : turned.axis) axis[0] = -axis[0];
  }
  // About X, then about the new Y, then about the new Z.
  const auto& [x, y, z] = turned.axis;
  const double level = std::hypot(x[0], y[0]);
  const bool upright = level < kUpright;
  turn(0, upright ? 0 : std::atan2(-z[1], z[2]), way);
  turn(1, std::atan2(z[0], level), way);
  turn(2, upright ? std::atan2(x[1], y[1]) : std::atan2(-y[0], x[0]), way);
}

void change_alignment(const AlignRec& from, const AlignRec& to, Way& way) {
  if (!from.state && !to.state) return;
  const pcd on = way.command(cmd::kAlign, op::kAlignOn),
            off = way.command(cmd::kAlign, op::kAlignOff);
  if (!to.state) return way.step(off, on);
  if (!from.state) way.step(on, off);
  AlignRec former = from;
  former.state = 1;
  Vec3 origin;
  a_mach2part(to.origin, true, former, origin.v);
  move_origin(origin, way);
  turn_into(former, to, way);
}

void change_units(const PartCoordinates& from, const PartCoordinates& to, Way& way) {
  constexpr int kFirstAngleWord = 726;
  const auto lengths = [&](bool inch) {
    return way.command(cmd::kUnits, inch ? op::kUnitsInch : op::kUnitsMm);
  };
  const auto angles = [&](const PartCoordinates& in) {
    return way.command(cmd::kUnits, op::kUnitsAngle,
                       {GetSwitch(kFirstAngleWord + in.angle_format),
                        GetSwitch(kFirstAngleWord + in.second_angle_format)});
  };
  if (from.inch != to.inch) way.step(lengths(to.inch), lengths(from.inch));
  if (from.angle_format != to.angle_format || from.second_angle_format != to.second_angle_format)
    way.step(angles(to), angles(from));
}

}  // namespace

int detour_to(const PartCoordinates& others, Detour& detour) {
  const PartCoordinates present = present_coordinates();
  Way way(detour);
  change_alignment(present.part, others.part, way);
  change_units(present, others, way);
  return way.error();
}

bool place_on_machine(pcd& move, PartCoordinates& own) {
  const bool is_position = move.minor == op::kMoveProbe || move.minor == op::kMoveAll;
  if (!own.source.recalled || !(is_position || move.minor == op::kMoveRelative)) return false;
  double in_part[3], on_machine[3];
  for (int i = 0; i < 3; ++i) {
    const std::optional<double> given = parse_number(slot_text(move, i));
    if (!given) return false;
    in_part[i] = *given;
    SystemAxis(kLength, in_part[i], {.inch = own.inch});
  }
  a_part2mach(in_part, is_position, own.part, on_machine);
  for (int i = 0; i < 3; ++i) set_slot_text(move, i, number(kLength, on_machine[i]));
  own.part.state = 0;
  own.inch = cv()->inch;
  return true;
}

}  // namespace qt7
