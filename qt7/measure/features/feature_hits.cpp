#include "qt7/measure/features/feature_hits.h"

#include <algorithm>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

struct Fitted {
  FeatureRec feature;
  std::vector<SetPoint> hits;
};
std::optional<Fitted> fitted;

// A feature that was renamed or copied is still the one that was measured.
bool is_same(const FeatureRec& a, const FeatureRec& b) {
  return a.name == b.name || (a.id == b.id && a.pts == b.pts && a.form == b.form &&
                              std::ranges::equal(a.xyz, b.xyz) && std::ranges::equal(a.scn, b.scn));
}

}  // namespace

void note_open_feature(const FeatureRec& feature) {
  fitted.reset();
  if (feature.comm_opt_num != op::kGeomEmpty) note_fitted_hits(feature, {});
}

void note_fitted_hits(const FeatureRec& feature, std::span<const SetPoint> compensated) {
  fitted = Fitted{feature, {compensated.begin(), compensated.end()}};
}

int check_hits_are_of(const FeatureRec& feature) {
  if (!fitted || is_same(fitted->feature, feature)) return kOk;
  return error_about(kErrTooFewHits, feature.name);
}

int surface_hits(const FeatureRec& feature, std::vector<SetPoint>& hits) {
  if (const int error = check_hits_are_of(feature)) return error;
  const int count = std::clamp(PointsRequested, 0, kMaxHits);
  // Hits that were taken or recalled after the fit belong to no feature.
  if (fitted && !fitted->hits.empty() && std::ssize(fitted->hits) <= count) {
    hits = fitted->hits;
    return kOk;
  }
  hits.assign(GetPointAddr(), GetPointAddr() + count);
  FeatureRec surface = feature;
  if ((surface.id & kKindBits) == kCone) surface.scn[2] /= 2;  // as during its fit
  return tip_UseVCptbuff(hits, surface);
}

}  // namespace qt7
