#include "qt7/interpreter/commands/nominal_commands.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

constexpr int kNone = -1;

// Slots of the values that a feature has beside its position; two lengths stand in a row.
struct NominalKind {
  int32_t code, id;
  int direction, diameter, angle, lengths, side;
};
constexpr NominalKind kKinds[] = {
    {op::kDefinePoint, kPoint, 3, kNone, kNone, kNone, kNone},
    {op::kDefineLine, kLine | kTouchedAlong, 3, kNone, kNone, kNone, kNone},
    {op::kDefineCircle, kCircle, 3, 6, kNone, kNone, 7},
    {op::kDefinePlane, kPlane, 3, kNone, kNone, kNone, kNone},
    {op::kDefineSphere, kSphere, kNone, 3, kNone, kNone, 4},
    {op::kDefineCylinder, kCylinder, 3, 6, kNone, kNone, 7},
    {op::kDefineCone, kCone, 3, kNone, 6, kNone, 7},
    {op::kDefineSlot, kSlot, 3, kNone, kNone, 6, kNone},
    {op::kNominalCylinder, kCylinder, 3, 6, kNone, kNone, 7},
    {op::kNominalSlot, kSlot, 3, kNone, kNone, 6, kNone},
    {op::kNominalCircle, kCircle, 3, 6, kNone, kNone, 7}};

int value_of(const Co& co, int slot, UnitKind unit, double& value) {
  if (co.ar[slot].ArgError) return co.ar[slot].ArgError;
  value = co.ar[slot].u.d;
  ArgumentUnits(unit, value);
  return 0;
}

int values_of(const Co& co, int slot, UnitKind unit, double (&values)[3]) {
  for (int i = 0; i < 3; ++i)
    if (const int error = value_of(co, slot + i, unit, values[i])) return error;
  return 0;
}

int direction_of(const Co& co, int slot, double (&direction)[3]) {
  if (const int error = values_of(co, slot, kNoUnit, direction)) return error;
  if (const int error = m_normvect(direction, direction)) return error;
  a_part2mach(direction, false, cv()->part_alignment, direction);
  return 0;
}

int optional_value(const Co& co, int slot, UnitKind unit, double& value) {
  return given(co, slot) ? value_of(co, slot, unit, value) : 0;
}

int extra_values(const Co& co, FeatureRec& feature) {
  switch (co.comm_opt_num) {
    case op::kNominalCylinder:
      return optional_value(co, 8, kLength, feature.scn[2]);
    case op::kNominalSlot:
      if (const int error = direction_of(co, 8, nominal_length_direction(feature))) return error;
      return value_of(co, 11, kNoUnit, nominal_slot_kind(feature));
    case op::kNominalCircle:
      if (const int error = optional_value(co, 8, kAngle, nominal_start_angle(feature)))
        return error;
      return optional_value(co, 9, kAngle, nominal_end_angle(feature));
    default:
      return 0;
  }
}

int sizes(const Co& co, const NominalKind& kind, FeatureRec& feature) {
  if (kind.diameter != kNone) {
    if (const int error = value_of(co, kind.diameter, kLength, feature.scn[1])) return error;
    feature.scn[0] = feature.scn[1] * 0.5;
  }
  if (kind.angle != kNone)
    if (const int error = value_of(co, kind.angle, kAngle, feature.scn[2])) return error;
  if (kind.lengths != kNone)
    for (int i = 0; i < 2; ++i)
      if (const int error = value_of(co, kind.lengths + i, kLength, feature.scn[i])) return error;
  return extra_values(co, feature);
}

// A point may do without.
bool has_direction(const Co& co, const NominalKind& kind) {
  if (kind.code != op::kDefinePoint) return kind.direction != kNone;
  return given(co, 3) || given(co, 4) || given(co, 5);
}

int CNFeat(Co& co, const NominalKind& kind) {
  if (const int error = StartCurFeat(co, false, 0)) return error;
  FeatureRec feature = CurFeat;
  if (const int error = values_of(co, 0, kLength, feature.xyz)) return error;
  a_part2mach(feature.xyz, true, cv()->part_alignment, feature.xyz);
  if (has_direction(co, kind)) {
    for (int slot = kind.direction; slot < kind.direction + 3; ++slot)
      if (!given(co, slot)) return mark_argument(co, slot, kErrAutoArgumentEmpty);
    if (const int error = direction_of(co, kind.direction, feature.ijk)) return error;
  }
  if (const int error = sizes(co, kind, feature)) return error;
  if (kind.id == kPlane) feature.scn[0] = feature.scn[1] = dot(feature.xyz, feature.ijk);
  feature.id = kind.id;
  if (kind.side != kNone && given(co, kind.side) && co.ar[kind.side].u.i == 1)
    feature.id |= kOutside;
  CurFeat = feature;
  return UpdateFeatureFile(CurFeat);
}

}  // namespace

// DEFINE/POINT and the other kinds of nominal feature
int N_7101(Co& co, int) {
  const auto kind = std::ranges::find(kKinds, co.comm_opt_num, &NominalKind::code);
  return kind == std::end(kKinds) ? kErrBadRequest : CNFeat(co, *kind);
}

void register_nominal_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kDefinePoint, N_7101},  {op::kDefineLine, N_7101},
                                         {op::kDefineCircle, N_7101}, {op::kDefinePlane, N_7101},
                                         {op::kDefineSphere, N_7101}, {op::kDefineCylinder, N_7101},
                                         {op::kDefineCone, N_7101},   {op::kDefineSlot, N_7101}};
  add_handlers(kRows);
}

}  // namespace qt7
