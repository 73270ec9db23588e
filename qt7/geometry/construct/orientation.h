// Orientation, coaxiality, concentricity and runout of a feature against a datum. The tolerance
// value is in scn[0] and scn[1] of the result.
#pragma once
#include <span>

#include "qt7/foundation/option_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

enum OrientationCode : int32_t {  // the next code is the same without a reference plane
  kAngularity = op::kToleranceAnglePlane,
  kParallelism = op::kToleranceParallelPlane,
  kPerpendicularity = op::kToleranceSquarePlane
};

// Surfaces (circle, plane) have a normal, axis features (line, cylinder, cone) a direction.
bool form_check(int32_t id, bool surface);

// Over the reference length, or, when that is 0, the zone that holds the hits.
[[nodiscard]] int form_compute(bool in_plane, int32_t code, double nominal_angle_rad,
                               double reference_length, std::span<const SetPoint> hits,
                               const FeatureRec& workplane, const FeatureRec& feature,
                               const FeatureRec& datum, FeatureRec& out);
[[nodiscard]] int form_coax(double length, const FeatureRec& feature, const FeatureRec& datum,
                            FeatureRec& out);
[[nodiscard]] int form_conc(const FeatureRec& feature, const FeatureRec& datum,
                            const FeatureRec& workplane, FeatureRec& out);
[[nodiscard]] int form_runout(std::span<const SetPoint> hits, const FeatureRec& feature,
                              const FeatureRec& datum, FeatureRec& out);
int CalcFormErrUser(const FeatureRec& feature, double& form);

}  // namespace qt7
