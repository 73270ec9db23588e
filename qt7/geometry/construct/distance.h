// Distances between features, gauge points, and deviations from true position.
#pragma once
#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

double dist_3d(const double a[3], const double b[3]);

enum DistanceClass { kNoDistance = 0, kLikePoint = 2, kLikeAxis = 3, kLikePlane = 5 };
int dist_check(int32_t id);

void dist_remapfeat(FeatureRec& feature);  // a closest approach of two axes becomes a point

// Points that were measured without compensation are compensated along the distance.
[[nodiscard]] int dist_calc(double probe_diameter, bool in_plane, const FeatureRec& first,
                            const FeatureRec& second, const FeatureRec& workplane, FeatureRec& out);

// Where a cone or ball has the gauge's diameter, and how far that is from the plane.
[[nodiscard]] int dist_gage(double gauge_diameter, const FeatureRec& plane,
                            const FeatureRec& feature, FeatureRec& out);

// diameters: 1 the second feature's counts, 2 the first's, 3 both. Not planar: an axis, from the
// plane to a depth on the side where it was measured.
[[nodiscard]] int dist_truepos(bool planar, int diameters, bool bonus, double depth,
                               const AlignRec& alignment, const FeatureRec& first,
                               const FeatureRec& second, const FeatureRec& datum_plane,
                               FeatureRec& out);

}  // namespace qt7
