#include "qt7/measure/learning/north_pole.h"

#include <algorithm>
#include <bit>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/measure/machine.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

struct Needs {
  unsigned line_points = 0;
  bool MustMeasure = true;
} needs;

NorthPoleKind of_line(const Co& co, const MeasuringCommand& row) {
  if (!all_given(co, row.position, 3)) needs.line_points |= kLineStart;
  if (!all_given(co, row.second_position, 3)) needs.line_points |= kLineEnd;
  needs.MustMeasure = needs.line_points != 0;
  return has_direction(co, row.position + 3) ? kNoPole : kLineSide;
}

NorthPoleKind of_plane(const Co& co, const MeasuringCommand& row) {
  constexpr int kCornerValues = 12;
  needs.MustMeasure = has_plane_side(co) || !all_given(co, row.position, kCornerValues);
  return needs.MustMeasure ? kNoPole : kPlaneSide;
}

}  // namespace

int NeedNorthPole(const Co& co) {
  needs = {};
  Misc.npkind = kNoPole;
  const MeasuringCommand* row = measuring_command(co.comm_opt_num);
  switch (co.comm_opt_num) {
    case op::kGeom2dLine:
    case op::kGeom3dLine:
      return Misc.npkind = of_line(co, *row);
    case op::kGeomPlane:
      return Misc.npkind = of_plane(co, *row);
    case op::kQualifyNewTip:
    case op::kQualifyOneTip:
      if (const int error = tip_qualstate(0)) return error;
      [[fallthrough]];
    case op::kGeomSphere:
      return Misc.npkind = has_direction(co, row->direction) ? kNoPole : kSpherePole;
    default:
      return kNoPole;
  }
}

int GetNorthPole() {
  if (Misc.npkind == kNoPole) return kErrBadRequest;
  if (const int error = request(CCREADCOUNTER)) return error;
  std::copy_n(vtalk.xyz, 3, Misc.nppoint);
  SavePointMDP(Misc.nppoint);
  return kOk;
}

bool OnlyNorthPole() { return !needs.MustMeasure; }
int ActualPointsNeeded() { return std::popcount(needs.line_points); }
int GetAutoInstrLINE() { return static_cast<int>(needs.line_points); }

}  // namespace qt7
