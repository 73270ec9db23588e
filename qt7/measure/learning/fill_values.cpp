#include "qt7/measure/learning/fill_values.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/machine.h"

namespace qt7 {
namespace {

constexpr int kSide = 2, kSideUnknown = 3, kFirstNegative = 4;  // of a plane: slot, and its words

void mark_empty(Co& co, int first, int count) {
  for (int i = first; i < first + count; ++i) co.ar[i].ArgError = kErrArgumentEmpty;
}

}  // namespace

CoArg& put_text(Co& co, int slot, std::string_view text) {
  CoArg& argument = co.ar[slot] = {};
  argument.arg = text;
  argument.ArgKind = kPlainArgument;
  co.num_args_act = std::max(co.num_args_act, slot + 1);
  return argument;
}

bool all_given(const Co& co, int first, int count) {
  for (int i = first; i < first + count; ++i)
    if (!given(co, i)) return false;
  return true;
}

bool has_direction(const Co& co, int first) {
  return all_given(co, first, 3) &&
         (co.ar[first].u.d != 0 || co.ar[first + 1].u.d != 0 || co.ar[first + 2].u.d != 0);
}

int FillDoubleCo(Co& co, int first, std::span<const double> values, int units, NumberText write) {
  for (int slot = first; double value : values) {
    if (co.ar[slot].ArgError == kErrArgumentEmpty) {
      std::string text;
      UserAxis(units, value);
      if (const int error = write(text, value, co.ar[slot].arg.capacity() + 1)) return error;
      if (text.find_first_not_of("-0.") == text.npos && text.starts_with('-')) text.erase(0, 1);
      put_text(co, slot, text).u.d = value;
    }
    ++slot;
  }
  return kOk;
}

int BuildGXYZCo(Co& co, int first, const Vec3& point) {
  Vec3 in_part;
  a_mach2part(point.v, true, cv()->part_alignment, in_part.v);
  return FillDoubleCo(co, first, in_part.v, kLength);
}

int BuildIJKCo(Co& co, int first, const Vec3& direction) {
  if (has_direction(co, first)) return kOk;
  Vec3 in_part;
  a_mach2part(direction.v, false, cv()->part_alignment, in_part.v);
  if (const int error = normalise(in_part)) return error;
  if (all_given(co, first, 3)) mark_empty(co, first, 3);
  return FillDoubleCo(co, first, in_part.v, kNoUnit, touched_number);
}

int BuildGTZeroCo(Co& co, int slot, double length) {
  if (given(co, slot) && co.ar[slot].u.d > 0) return kOk;
  mark_empty(co, slot, 1);
  return FillDoubleCo(co, slot, {&length, 1}, kLength);
}

int fill_arc(Co& co, int first, const ArcAngles& arc) {
  mark_empty(co, first, 2);
  const double angles[] = {arc.start, arc.end};
  return FillDoubleCo(co, first, angles, kAngle, touched_number);
}

int fill_slot_size(Co& co, int first, const FeatureRec& slot) {
  const int error = BuildGTZeroCo(co, first, slot.scn[0]);
  return error ? error : BuildGTZeroCo(co, first + 1, slot.scn[1]);
}

bool has_plane_side(const Co& co) { return given(co, kSide) && co.ar[kSide].u.i != kSideUnknown; }

void BuildPlaneIJKCo(Co& co, const Vec3& normal) {
  int axis = 0;
  for (int i = 1; i < 3; ++i)
    if (std::abs(normal[i]) >= std::abs(normal[axis])) axis = i;
  const bool negative = normal[axis] < 0;
  put_text(co, kSide, std::string{negative ? '-' : '+', "XYZ"[axis]}).u.i =
      axis + (negative ? kFirstNegative : 0);
}

int CheckIDOD(int32_t id, Co& co, int slot) {
  const bool outside = id & kOutside;
  if (without_controller() || outside == (co.ar[slot].u.i == kOuter)) return kOk;
  if (!learning()) return set_status(co, slot, outside ? kErrFeatureIsOuter : kErrFeatureIsInner);
  const int side = outside ? kOuter : kInner;
  const int first_word = GetArgRec(GetOptId(co.comm_opt_num)->arguments[slot])->first;
  put_text(co, slot, GetSwitch(first_word + side)).u.i = side;
  return kOk;
}

}  // namespace qt7
