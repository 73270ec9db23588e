// Reported values as the screens show them.
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/report.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"

namespace qt7 {
namespace {

// The feature read last, in part coordinates.
struct ShownFeature {
  FeatureRec system, user;  // in the system's and the operator's units
} shown;

int fetch(std::string_view given, FeatureRec& feature) {
  std::string name(given);
  if (const int error = fix_feature_name(name)) return error;
  return GetFeatData(name, 0, 0, feature);
}

void convert(const AxisTable& from, AxisTable& to, void (*conversion)(int, double&)) {
  to = from;
  for (auto& values : to.values)
    for (int axis = 0; axis < axis::kCount; ++axis) conversion(axis_unit(axis), values[axis]);
}

}  // namespace

int reportppv(std::string_view feature_name, const ReportSettings& settings,
              const AxisTable& user_tolerance, std::string_view statistics_axes,
              std::string& text) {
  FeatureRec feature;
  if (const int error = fetch(feature_name, feature)) return error;
  feature.name = GetElementName(feature_name);
  AxisTable tolerance, results, user_results;
  GetTolSystem(user_tolerance, tolerance);
  text.clear();
  ReportSettings preview = settings;
  preview.NeedBanner = true;
  return report(feature, preview, tolerance, {.text = &text, .statistics_axes = statistics_axes},
                results, user_results);
}

int GetResUser(std::string_view feature_name, FeatureRec& feature) {
  if (const int error = fetch(feature_name, feature)) return error;
  feature.name = feature_name;
  if (feature.id == kPlane) {
    CalcPlaneDist(feature, feature.scn[1]);
    feature.scn[0] = feature.scn[1];
  }
  const AlignRec& part = cv()->part_alignment;
  a_mach2part(feature.xyz, !(feature.id & kUntranslated), part, feature.xyz);
  a_mach2part(feature.ijk, false, part, feature.ijk);
  shown.system = feature;

  for (double* length :
       {&feature.xyz[0], &feature.xyz[1], &feature.xyz[2], &feature.scn[0], &feature.scn[1],
        &feature.sdev, &feature.dmin, &feature.dmax, &feature.dmean, &feature.form})
    UserAxis(kLength, *length);
  UserAxis(kAngle, feature.scn[2]);
  shown.user = feature;
  return 0;
}

int GetMeasAxesUser(int stdplane, double (&axes)[18]) {
  if (stdplane < 0 || stdplane > 2) return kErrBadRequest;
  const auto& [x, y, z] = shown.system.xyz;
  const double position[] = {x, y, z, x, y};
  const double* first = position + stdplane;
  calc_coords(first[0], first[1], first[2], axes[axis::U], axes[axis::V], axes[axis::L],
              axes[axis::M], axes[axis::N]);
  for (int axis = axis::U; axis <= axis::N; ++axis) UserAxis(axis_unit(axis), axes[axis]);
  const FeatureRec& user = shown.user;
  for (int i = 0; i < 3; ++i) {
    axes[axis::X + i] = user.xyz[i];
    axes[axis::I + i] = user.ijk[i];
    axes[axis::R + i] = user.scn[i];
  }
  axes[axis::F] = user.form;
  axes[axis::S] = user.sdev;
  axes[axis::T] = 0;
  return 0;
}

void GetTolUser(AxisTable& tolerance) { convert(Tolerance, tolerance, UserAxis); }

void GetTolSystem(const AxisTable& user_tolerance, AxisTable& tolerance) {
  convert(user_tolerance, tolerance, SystemAxis);
}

}  // namespace qt7
