#include "qt7/measure/learning/fill_arguments.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/fill_sheet.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/measure/learning/north_pole.h"
#include "qt7/measure/learning/touches.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

using Position = std::span<const double, 9>;
constexpr int kWristAt = 6, kTableAt = 8;

// --- Moves

// The counter shows degrees; a move reads the angle in the table's own format.
int fill_table_angle(Co& co, int slot, Position position) {
  const int format = unit_modes().second_angle_format;
  const double degrees = position[kTableAt];
  const int decimals = IntConf(setting::kProgramDecimals);
  const double angle = format == 1   ? degrees
                       : format == 2 ? rounded_dms(getdms(degrees), decimals)
                                     : degrees * CCDEGTORAD;
  return FillDoubleCo(co, slot, {&angle, 1}, kNoUnit);
}

int fill_all_axes(Co& co, Position position) {
  constexpr int kWrist = 3, kTip = 5, kTable = 6;
  int error = FillDoubleCo(co, 0, position.first(3), kNoUnit);
  if (!error && CanDoDCC('W') == 0 && !given(co, kTip))
    error = FillDoubleCo(co, kWrist, position.subspan(kWristAt, 2), kNoUnit);
  return !error && CanDoDCC('T') == 0 ? fill_table_angle(co, kTable, position) : error;
}

int fill_move(Co& co, Position position) {
  switch (co.comm_opt_num) {
    case op::kMeasure:
    case op::kMeasureValues:
      return FillDoubleCo(co, 0, position.first(6), kNoUnit, touched_number);
    case op::kMoveProbe:
      return FillDoubleCo(co, 0, position.first(3), kNoUnit);
    case op::kMoveWrist:
      return FillDoubleCo(co, 0, position.subspan(kWristAt, 2), kNoUnit);
    case op::kMoveAll:
      return fill_all_axes(co, position);
    case op::kMoveTable:
      return fill_table_angle(co, 1, position);
    case op::kQualifyDirection:
      return FillDoubleCo(co, 0, position.subspan(3, 3), kNoUnit, touched_number);
    default:
      return kErrBadRequest;
  }
}

// --- Features

// A fit moves its hits to the surface; `touched` keeps where the ball was.
struct Filling {
  Co& co;
  const MeasuringCommand& row;
  FeatureHits touched = {}, hits = {};
  FeatureRec feature = {};
  std::span<const SetPoint> touches() { return std::span<SetPoint>(touched); }
};

// Where the axis passes three hits that were taken at one height.
Vec3 centre_of_level(const Filling& f, int first_hit) {
  Vec3 sum;
  const int end = std::min(first_hit + 3, f.touched.count);
  for (int i = first_hit; i < end; ++i) sum = sum + Vec3(f.touched.at[i].xyz);
  const Vec3 on_axis = f.feature.xyz, axis = f.feature.ijk;
  return on_axis + dot(1.0 / (end - first_hit) * sum - on_axis, axis) * axis;
}

int BuildCenterCo(Filling& f, int slot, int first_hit) {
  return BuildGXYZCo(f.co, slot, centre_of_level(f, first_hit));
}

// At the centre that the command has, which may have been typed.
int BuildConicalCo(Filling& f, int slot, int centre_slot) {
  Vec3 centre;
  if (const int error = machine_point(f.co, centre_slot, centre.v)) return error;
  return BuildGTZeroCo(f.co, slot,
                       2 * length(centre - Vec3(f.feature.xyz)) * std::tan(f.feature.scn[2] / 2));
}

int fill_line_point(Filling& f, int slot, int hit) {
  if (hit >= f.hits.count) return kErrTooFewHits;
  if (const int error = point_meas(1, {&f.hits.at[hit], 1}, f.feature)) return error;
  return BuildGXYZCo(f.co, slot, f.feature.xyz);
}

// The face that was measured last is the work plane, and the next feature may lie in another one.
int take_plane_of_touches(Filling& f, const Vec3& along = {}) {
  constexpr int kMeasureItsFace = 1590;
  if (const int error = read_reference_plane(f.co, f.row.plane)) return error;
  if (without_controller()) return kOk;
  const FeatureRec* plane = plane_of_touches(f.touches(), along);
  if (!plane)
    return set_status(f.co, f.row.plane,
                      error_about(kErrPlaneNeeded, GetTextPtr(kText20, kMeasureItsFace)));
  if (plane == &Misc.refpl) return kOk;
  Misc.refpl = *plane;
  put_text(f.co, f.row.plane, plane->name);
  return kOk;
}

int BuildLineIJKCo(Filling& f) {
  Vec3 start, end, beside = Misc.nppoint;
  if (const int error = machine_point(f.co, f.row.position, start.v)) return error;
  if (const int error = machine_point(f.co, f.row.second_position, end.v)) return error;
  Vec3 along = end - start;
  if (f.row.plane >= 0) {
    if (const int error = take_plane_of_touches(f, along)) return error;
    for (Vec3* point : {&start, &end, &beside}) *point = onto_plane_of(Misc.refpl, *point);
    along = end - start;
  }
  if (Misc.npkind == kNoPole) return kOk;
  if (const int error = normalise(along)) return error;
  const Vec3 foot = start + dot(beside - start, along) * along;
  return BuildIJKCo(f.co, f.row.position + 3, foot - beside);
}

int fill_line(Filling& f) {
  const int points = GetAutoInstrLINE();
  int error = points & kLineStart ? fill_line_point(f, f.row.position, 0) : kOk;
  if (!error && (points & kLineEnd))
    error = fill_line_point(f, f.row.second_position, points & kLineStart ? 1 : 0);
  return error ? error : BuildLineIJKCo(f);
}

// Beyond the touches there may be no surface but a wall, as at a rounded corner, or the face on
// which a dome stands. part: touched_arc or touched_cap, about the centre that the command has.
template <typename TouchedPart>
int ask_how_far_round(Filling& f, const Vec3& axis, TouchedPart part) {
  constexpr int kOnlyThatPart = 1591, kOrAllRound = 1592;
  const int slot = f.row.angles;
  if (given(f.co, slot) || given(f.co, slot + 1)) return kOk;
  Vec3 centre;
  if (const int error = machine_point(f.co, f.row.position, centre.v)) return error;
  const std::optional<ArcAngles> touched = part(f.touches(), centre, axis);
  if (!touched) return kOk;
  const std::string question =
      GetTextPtr(kText20, kOnlyThatPart) + "\n" + GetTextPtr(kText20, kOrAllRound);
  return the_operator().MsgeConfirm("", question) ? fill_arc(f.co, slot, *touched) : kOk;
}

int fill_circle(Filling& f) {
  int error = take_plane_of_touches(f);
  if (!error)
    error = circle_meas(false, Misc.refpl, Misc.msystem != 0, Misc.seed, f.hits, f.feature);
  if (!error) error = CheckIDOD(f.feature.id, f.co, f.row.selector);
  if (!error) error = BuildCenterCo(f, f.row.position, 0);
  if (!error) error = BuildGTZeroCo(f.co, f.row.diameter, f.feature.scn[1]);
  return error ? error : ask_how_far_round(f, Misc.refpl.ijk, touched_arc);
}

constexpr int kCorners = 4;

void fill_plane_side(Co& co, Vec3 normal) {
  a_mach2part(normal.v, false, cv()->part_alignment, normal.v);
  if (!has_plane_side(co)) BuildPlaneIJKCo(co, normal);
}

int fill_side_of_typed_plane(Filling& f) {
  f.hits.count = kCorners;
  for (int i = 0; i < kCorners; ++i) {
    SetPoint& corner = f.hits.at[i] = {};
    corner.tip_address = -1;
    if (const int error = machine_point(f.co, f.row.position + 3 * i, corner.xyz)) return error;
  }
  if (const int error = plane_meas(false, false, f.hits, f.feature)) return error;
  Vec3 normal = Vec3(Misc.nppoint) - onto_plane_of(f.feature, Misc.nppoint);
  if (const int error = normalise(normal)) return error;
  fill_plane_side(f.co, normal);
  return kOk;
}

int FillAutoPlane(Filling& f) {
  if (f.hits.count == 0) return Misc.npkind == kNoPole ? kOk : fill_side_of_typed_plane(f);
  if (f.hits.count < kCorners) return kErrTooFewHits;
  if (const int error = plane_meas(false, false, f.hits, f.feature)) return error;
  for (int i = 0; i < kCorners; ++i)
    if (const int error = BuildGXYZCo(f.co, f.row.position + 3 * i,
                                      onto_plane_of(f.feature, f.touched.at[i].xyz)))
      return error;
  fill_plane_side(f.co, f.feature.ijk);
  return kOk;
}

// Of a cylinder or cone that has been fitted: three hits at each end.
int fill_axis(Filling& f) {
  if (f.touched.count < 6) return kErrTooFewHits;
  int error = CheckIDOD(f.feature.id, f.co, f.row.selector);
  if (!error) error = BuildCenterCo(f, f.row.position, 0);
  if (!error) error = BuildCenterCo(f, f.row.second_position, 3);
  Vec3 first, second;
  if (!error) error = machine_point(f.co, f.row.position, first.v);
  if (!error) error = machine_point(f.co, f.row.second_position, second.v);
  return error ? error : ask_how_far_round(f, second - first, touched_arc);
}

int fill_cylinder(Filling& f) {
  int error = cylinder_meas(Misc.seed, f.hits, f.feature);
  if (!error) error = fill_axis(f);
  return error ? error : BuildGTZeroCo(f.co, f.row.diameter, f.feature.scn[1]);
}

int fill_cone(Filling& f) {
  int error = cone_meas(false, Misc.seed, f.hits, f.feature);
  if (!error) error = fill_axis(f);
  if (!error) error = BuildConicalCo(f, f.row.diameter, f.row.position);
  return error ? error : BuildConicalCo(f, f.row.second_diameter, f.row.second_position);
}

int fill_sphere(Filling& f) {
  const bool qualifies = f.row.code != op::kGeomSphere;
  int error = qualifies ? tip_qualstate(1) : kOk;
  if (!error) error = sphere_meas(!qualifies, Misc.seed, f.hits, f.feature);
  if (!error) error = CheckIDOD(f.feature.id, f.co, f.row.selector);
  if (!error) error = BuildGXYZCo(f.co, f.row.position, f.feature.xyz);
  if (!error) error = BuildGTZeroCo(f.co, f.row.diameter, f.feature.scn[1]);
  if (!error && Misc.npkind != kNoPole)
    error = BuildIJKCo(f.co, f.row.direction, Vec3(Misc.nppoint) - Vec3(f.feature.xyz));
  if (error || qualifies) return error;
  Vec3 pole;
  error = machine_direction(f.co, f.row.direction, pole.v);
  return error ? error : ask_how_far_round(f, pole, touched_cap);
}

int fill_slot(Filling& f) {
  int error = take_plane_of_touches(f);
  if (!error) error = slot_meas(Misc.refpl.ijk, cv()->part_alignment, f.hits, f.feature);
  if (!error) error = BuildGXYZCo(f.co, f.row.position, f.feature.xyz);
  if (!error) error = BuildIJKCo(f.co, f.row.direction, f.feature.ijk);
  return error ? error : fill_slot_size(f.co, f.row.width, f.feature);
}

constexpr struct FillRow {
  int32_t code;
  int (*fill)(Filling&);
} kFills[] = {{op::kGeom2dLine, fill_line},       {op::kGeom3dLine, fill_line},
              {op::kGeomCircle, fill_circle},     {op::kGeomPlane, FillAutoPlane},
              {op::kGeomCylinder, fill_cylinder}, {op::kGeomCone, fill_cone},
              {op::kGeomSphere, fill_sphere},     {op::kGeomSlot, fill_slot},
              {op::kQualifyNewTip, fill_sphere},  {op::kQualifyOneTip, fill_sphere}};

int fill_feature(Co& co, const MeasuringCommand& row) {
  int datum_state = kNoDatum;
  Vec3 datum;
  SaveAllMDP(datum_state, datum.v);
  if (const int error = AdjustMDP("BuildAutoCo", nullptr)) return error;
  Filling filling{co, row};
  if (const int error = take_hits(filling.hits)) return error;
  if (IsSheetMetalFeature(row.code))
    return fill_sheet_feature(co, filling.hits, datum_state, datum);
  filling.touched = filling.hits;
  BuildFeature("ABC123", filling.feature);
  const auto found = std::ranges::find(kFills, row.code, &FillRow::code);
  return found == std::end(kFills) ? kErrBadRequest : found->fill(filling);
}

int check_table_turn(const Co& co) {
  constexpr int kByAngle = 3, kTurnedByHand = 2;
  const int table = CanDoDCC('T');
  if (table) return table == kTurnedByHand ? kErrTableAngleNeeded : table;
  return co.ar[0].u.i == kByAngle ? kErrLearnRelativeTurn : kErrArgumentEmpty;
}

// Without a nominal place a point of a sheet is made of hits of the program, as other features are.
bool is_made_of_hits_that_follow(const Co& co) {
  const bool point =
      co.comm_opt_num == op::kSheetMetalSurface || co.comm_opt_num == op::kSheetMetalEdge;
  if (learning() || !point) return false;
  const MeasuringCommand& row = *measuring_command(co.comm_opt_num);
  for (int i = 0; i < 3; ++i)
    if (given(co, row.position + i) || given(co, row.direction + i)) return false;
  return hits_follow();
}

}  // namespace

int CheckAutoCo(Co& co, int& still_empty) {
  const int32_t code = co.comm_opt_num;
  const OptionRec* option = GetOptId(code);
  if (!option ||
      !((option->flags & option_bit::kAutomatic) || option->option_class == kAutomaticMove))
    return kErrBadRequest;
  if (code == op::kMoveTable) return check_table_turn(co);
  if (is_made_of_hits_that_follow(co)) return kOk;
  // The feature that is named gives the direction.
  if ((code == op::kSheetMetalSurface || code == op::kSheetMetalHole ||
       code == op::kSheetMetalSlot) &&
      given(co, 0)) {
    const int first = measuring_command(code)->direction;
    for (int slot = first; slot < first + 3; ++slot)
      if (co.ar[slot].ArgError) co.ar[slot].ArgError = 0, --still_empty;
  }
  return still_empty > 0 ? kErrArgumentEmpty : kOk;
}

int BuildAutoCo(Co& co, Position position) {
  Misc.seed = {};
  const MeasuringCommand* row = measuring_command(co.comm_opt_num);
  return row ? fill_feature(co, *row) : fill_move(co, position);
}

}  // namespace qt7
