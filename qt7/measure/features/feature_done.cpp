#include "qt7/measure/features/feature_done.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/construct/locate_hole.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/explain_failure.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/machine.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {
namespace {

// Where a point's hits get their probing direction from; below these they keep their own.
enum DirectionMode : int { kFromHits = 1, kFromFeature, kSpaceDiagonal, kFromAxis, kFromOrigin };

Vec3 facing(const Vec3& direction, const Vec3& like) {
  return dot(direction, like) < 0 ? -direction : direction;
}

Vec3 nearest_diagonal(const Vec3& measured) {
  Vec3 sum;
  for (int i = 0; i < 3; ++i) sum = sum + facing(StandList[i].ijk, measured);
  return sum;
}

Vec3 from_origin(const SetPoint& hit) {
  constexpr int kOrigin = 6;
  return facing(Vec3(hit.xyz) - Vec3(StandList[kOrigin].xyz), hit.ijk);
}

int direct_hit(SetPoint& hit) {
  const Vec3 reference = point_reference.ijk;
  Vec3 direction = hit.ijk;
  switch (ProbeCompState) {
    case kFromFeature:
      direction = facing(reference, direction);
      break;
    case kSpaceDiagonal:
      direction = nearest_diagonal(direction);
      break;
    case kFromAxis:
      direction = from_origin(hit);
      direction = direction - dot(direction, reference) * reference;
      break;
    case kFromOrigin:
      direction = from_origin(hit);
      break;
  }
  const int result = normalise(direction);
  if (result == 0) direction.copy_to(hit.ijk);
  return result;
}

// Older programs name no feature for a point on their work plane. From the side the ball would be
// taken off in a wrong direction.
bool has_reference(const Co& co, std::span<const SetPoint> hits) {
  constexpr double kFromAbove = 0.7;  // less than 45 degrees beside the normal
  if (!(point_reference.id & kHasDirection)) return false;
  return learning() || given(co, 1) || std::ranges::all_of(hits, [](const SetPoint& hit) {
           return std::abs(dot(hit.ijk, point_reference.ijk)) >= kFromAbove * length(hit.ijk);
         });
}

int direct_hits(Co& co, FeatureHits& hits) {
  if (ProbeCompState <= kFromHits) return 0;
  int result = 0;
  if (ProbeCompState == kFromFeature && !has_reference(co, std::span<SetPoint>(hits)))
    result = kErrDirectionNeeded;
  if (ProbeCompState == kFromAxis && !is_plane(point_reference.id)) result = kErrPlaneNeeded;
  if (result) {
    co.ar[1].ArgError = static_cast<int16_t>(result);
    return explain_failure(co, result, result);  // DONE/ has no such argument
  }
  for (SetPoint& hit : std::span<SetPoint>(hits))
    if (const int error = direct_hit(hit)) return error;
  ProbeCompState = kFromHits;
  return 0;
}

int fit_point(Co& co, FeatureHits& hits) {
  if (const int error = direct_hits(co, hits)) return error;
  return point_meas(ProbeCompState, hits, CurFeat);
}

int fit_line(Co&, FeatureHits& hits) {
  return line_meas(Misc.formplot, Misc.refpl, Misc.msystem != 0, hits, CurFeat);
}

int fit_line3d(Co&, FeatureHits& hits) { return line3d_meas(ProbeCompState, hits, CurFeat); }

int fit_circle(Co&, FeatureHits& hits) {
  return circle_meas(Misc.formplot, Misc.refpl, Misc.msystem != 0, Misc.seed, hits, CurFeat);
}

int fit_plane(Co&, FeatureHits& hits) {
  return plane_meas(Misc.formplot, Misc.flatness, hits, CurFeat);
}

int fit_cylinder(Co&, FeatureHits& hits) { return cylinder_meas(Misc.seed, hits, CurFeat); }
int fit_cone(Co&, FeatureHits& hits) { return cone_meas(false, Misc.seed, hits, CurFeat); }
int fit_sphere(Co&, FeatureHits& hits) { return sphere_meas(true, Misc.seed, hits, CurFeat); }

int fit_slot(Co&, FeatureHits& hits) {
  if (const int error = slot_meas(slot_normal, cv()->part_alignment, hits, CurFeat)) return error;
  CurFeat.refplane = Misc.refpl.name;
  return proj_pointplane(CurFeat.xyz, Misc.refpl.ijk, Misc.refpl.scn[1], CurFeat.xyz);
}

int fit_located(Co&, FeatureHits& hits) {
  return locate_meas(cv()->tip.data, Misc.refpl, std::span<SetPoint>(hits), CurFeat);
}

enum AfterFit { kNothingMore, kFollowPlane, kBecomePlane };

constexpr struct {
  int32_t code;
  int (*fit)(Co& co, FeatureHits& hits);
  AfterFit after;
} kFits[] = {
    {op::kGeomPoint, fit_point, kNothingMore},   {op::kGeom2dLine, fit_line, kFollowPlane},
    {op::kGeom3dLine, fit_line3d, kNothingMore}, {op::kGeomCircle, fit_circle, kFollowPlane},
    {op::kGeomPlane, fit_plane, kBecomePlane},   {op::kGeomCylinder, fit_cylinder, kNothingMore},
    {op::kGeomCone, fit_cone, kNothingMore},     {op::kGeomSphere, fit_sphere, kNothingMore},
    {op::kGeomSlot, fit_slot, kFollowPlane},     {op::kGeomCenter, fit_located, kFollowPlane},
};

auto fit_of(const Co& co) {
  return std::ranges::find(kFits, co.comm_opt_num, [](const auto& fit) { return fit.code; });
}

// A subroutine may open the feature that its caller completes, and the other way round.
bool opened_elsewhere() { return Misc.donepending && !open_feature_began_here(); }

// The command that opened the current feature, as the program has it.
int read_creator(Co& co) {
  if (opened_elsewhere()) {
    co = LastCo();
    return 0;
  }
  if (ReadCoPosRTL(co, CurFeat.CommAddr, true) != 0 ||
      native_code(co.comm_opt_num) != CurFeat.comm_opt_num)
    return kErrNoHandler;
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && option->kind_letter == 'D' ? 0 : kErrNoHandler;
}

int complete(Co& co) {
  const Handler handler = FindFunc(co);
  if (!handler) return kErrNoHandler;
  if (co.comm_opt_num != op::kGeomEmpty) note_fitted_hits(CurFeat, {});
  if (const int error = handler(co, 1)) return error;
  return DoMultBuffer();
}

}  // namespace

int take_hits(FeatureHits& hits) {
  if (PointsRequested > kMaxHits) return kErrTooManyHits;
  // The link may store further hits meanwhile: only those that are counted now are read.
  hits.count = std::clamp(std::min(PointsRequested, NumberToBeReadPB()), 0, kMaxHits);
  std::copy_n(GetPointAddr(), hits.count, hits.at);
  return 0;
}

int fit_feature(Co& co, FeatureHits& hits) {
  const auto row = fit_of(co);
  return row == std::end(kFits) ? kErrNoHandler : row->fit(co, hits);
}

Trial::Trial() : feature_(CurFeat), context_(Misc), compensation_(ProbeCompState) {
  Misc.formplot = 0;
}

Trial::~Trial() {
  CurFeat = feature_;
  Misc = context_;
  ProbeCompState = compensation_;
}

int complete_feature(Co& co) {
  const auto row = fit_of(co);
  if (row == std::end(kFits)) return kErrNoHandler;
  FeatureHits hits;
  if (const int error = take_hits(hits)) return error;
  if (const int error = row->fit(co, hits)) return error;
  note_fitted_hits(CurFeat, std::span<SetPoint>(hits));
  if (const int error = UpdateFeatureFile(CurFeat)) return error;
  if (row->after == kBecomePlane) Misc.refpl = CurFeat;
  if (row->after != kNothingMore) UpdatePlane();
  return 0;
}

// DONE/
int N_38199(Co&, int) {
  constexpr int kLearnWait = 5;
  if (const int error = CheckPoints(PointsRequested, learning() ? kLearnWait : 0)) return error;
  if (const int error = AdjustMDP("DONE/;", nullptr)) return error;
  if (learning()) {
    if (const int error = complete(LastCo())) return error;
  } else {
    Co creator;
    if (const int error = read_creator(creator)) return error;
    if (const int error = complete(creator)) return error;
    // The program goes back only within itself.
    const int again = opened_elsewhere() ? 0 : the_measure_display().ReMeasure(CurFeat, creator);
    if (again < 0) return again;
    if (again)
      if (const int error = SetPosRTL(kCommandSection, CurFeat.CommAddr)) return error;
  }
  Misc.donepending = 0;
  return 0;
}

}  // namespace qt7
