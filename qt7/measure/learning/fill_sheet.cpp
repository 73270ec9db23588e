#include "qt7/measure/learning/fill_sheet.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/fill_values.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

bool only_samples = false;

struct SheetFilling {
  Co& co;
  const MeasuringCommand& row;
  std::span<SetPoint> hits;
  FeatureRec feature = {};
  bool JustIJK = false;  // the surface is only what the command's own values say
};

int BuildSampleFeature(SheetFilling& f, int datum_state, const Vec3& datum) {
  if (surface_known()) return kOk;
  if (sm.SamplePts > 0) {
    if (std::ssize(f.hits) < sm.SamplePts) return kErrTooFewHits;
    if (const int error = fit_sample(f.hits.first(sm.SamplePts))) return error;
    sm.SavedRef = sm.RefFeat;  // the command needn't sample again when it is executed now
    f.hits = f.hits.subspan(sm.SamplePts);
    if (f.hits.empty()) return kOk;
    RestoreAllMDP(datum_state, datum.v);
    return AdjustMDP("BuildSampleFeature", &f.hits.front());
  }
  f.JustIJK = true;
  if (!has_direction(f.co, f.row.direction) || f.hits.empty()) return kOk;
  Vec3 point = f.hits.front().xyz, normal;
  if (all_given(f.co, f.row.position, 3))
    if (const int error = machine_point(f.co, f.row.position, point.v)) return error;
  if (const int error = machine_direction(f.co, f.row.direction, normal.v)) return error;
  set_surface(point, normal);
  return kOk;
}

int fill_nominal(SheetFilling& f, const Vec3& point, const Vec3& direction) {
  const int error = BuildGXYZCo(f.co, f.row.position, point);
  return error ? error : BuildIJKCo(f.co, f.row.direction, direction);
}

int fill_surface(SheetFilling& f) {
  if (const int error = point_meas(0, f.hits, f.feature)) return error;
  const Vec3 normal = surface_known() ? Vec3(sm.RefFeat.ijk) : -Vec3(f.feature.ijk);
  const SetPoint& hit = f.hits.front();
  double diameter = 0;
  const int error = tip_UseVCpt(hit.tip_address, hit.diameter_selector, hit.table_angle, normal.v,
                                f.feature.xyz, diameter);
  return error ? error : fill_nominal(f, f.feature.xyz, normal);
}

int fill_edge(SheetFilling& f) {
  if (const int error = point_meas(1, f.hits, f.feature)) return error;
  const Vec3 point = sm.EdgeRef.id ? onto_plane_of(sm.EdgeRef, f.feature.xyz) : Vec3(f.feature.xyz);
  return fill_nominal(f, point, -Vec3(f.feature.ijk));
}

int fill_hole(SheetFilling& f) {
  int error = circle_meas(false, sm.RefFeat, true, Misc.seed, f.hits, f.feature);
  if (!error) error = fill_nominal(f, onto_plane_of(sm.RefFeat, f.feature.xyz), sm.RefFeat.ijk);
  return error ? error : BuildGTZeroCo(f.co, f.row.diameter, f.feature.scn[1]);
}

// Its axis leads away from the sheet.
int fill_stud(SheetFilling& f) {
  if (const int error = cylinder_meas(Misc.seed, f.hits, f.feature)) return error;
  if (!f.JustIJK) {
    const Vec3 axis = f.feature.ijk, normal = sm.RefFeat.ijk;
    Vec3 foot;
    int error = int_lineplane(f.feature.xyz, axis.v, normal.v, foot.v, dot(sm.RefFeat.xyz, normal));
    if (!error) error = fill_nominal(f, foot, dot(axis, normal) < 0 ? -axis : axis);
    if (error) return error;
  }
  return BuildGTZeroCo(f.co, f.row.diameter, f.feature.scn[1]);
}

int fill_slot(SheetFilling& f) {
  int error = slot_meas(sm.RefFeat.ijk, cv()->part_alignment, f.hits, f.feature);
  if (!error) error = fill_nominal(f, onto_plane_of(sm.RefFeat, f.feature.xyz), sm.RefFeat.ijk);
  if (!error) error = BuildIJKCo(f.co, f.row.direction + 3, f.feature.ijk);
  return error ? error : fill_slot_size(f.co, f.row.width, f.feature);
}

}  // namespace

int CheckForSample(Co& co, bool just_sample) {
  only_samples = false;
  sm.SavedRef = {};
  if (const int error = GetSheetData(co, kSheetLearned)) return error;
  only_samples = just_sample;
  return sm.SamplePts;
}

int SamplePoints() { return sm.SamplePts; }
bool ComputeJustSample() { return only_samples; }

int fill_sheet_feature(Co& co, std::span<SetPoint> hits, int datum_state, const Vec3& datum) {
  SheetFilling filling{co, *measuring_command(co.comm_opt_num), hits};
  BuildFeature("ABC123", filling.feature);
  if (const int error = BuildSampleFeature(filling, datum_state, datum)) return error;
  if (only_samples) return kOk;
  if (filling.hits.empty()) return kErrTooFewHits;
  mark_shaft_hits(filling.hits);
  switch (co.comm_opt_num) {
    case op::kSheetMetalSurface:
      return fill_surface(filling);
    case op::kSheetMetalEdge:
      return fill_edge(filling);
    case op::kSheetMetalHole:
      return fill_hole(filling);
    case op::kSheetMetalStud:
      return fill_stud(filling);
    default:
      return fill_slot(filling);
  }
}

}  // namespace qt7
