// Least-squares features from probe hits, in machine coordinates.
//
// The first fit of hits that are ball centres decides where the surface is; the hits are moved
// there by the tip's effective radius and fitted again. So the caller's hits change. The output is
// a record made by BuildFeature; on an error it may hold the first result.
#pragma once
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int point_meas(int compensate, std::span<SetPoint> hits, FeatureRec& out);
[[nodiscard]] int line_meas(bool plot, const FeatureRec& workplane, bool no_projection,
                            std::span<SetPoint> hits, FeatureRec& out);
[[nodiscard]] int line3d_meas(int compensate, std::span<SetPoint> hits, FeatureRec& out);
[[nodiscard]] int circle_meas(bool plot, const FeatureRec& workplane, bool no_projection,
                              FeatureRec& seed, std::span<SetPoint> hits, FeatureRec& out);
// minimum_zone: the form error is that of the closest pair of parallel planes.
[[nodiscard]] int plane_meas(bool plot, bool minimum_zone, std::span<SetPoint> hits,
                             FeatureRec& out);
// Without compensation the feature's kind is 11.
[[nodiscard]] int sphere_meas(bool compensate, FeatureRec& seed, std::span<SetPoint> hits,
                              FeatureRec& out);
[[nodiscard]] int cylinder_meas(FeatureRec& seed, std::span<SetPoint> hits, FeatureRec& out);
// ijk points to the apex, xyz; scn[2] is the included angle. no_side: neither side nor
// compensation.
[[nodiscard]] int cone_meas(bool no_side, FeatureRec& seed, std::span<SetPoint> hits,
                            FeatureRec& out);
// Five hits: two on a side, one on the other, one on each end. Six: three on each round end.
[[nodiscard]] int slot_meas(const double normal[3], const AlignRec& alignment,
                            std::span<SetPoint> hits, FeatureRec& out);

// Exact circle through three points: centre, normal, radius and diameter.
[[nodiscard]] int circle_3points(const double p1[3], const double p2[3], const double p3[3],
                                 FeatureRec& out);
[[nodiscard]] int Circle3D(double centre[3], double& radius, const double p1[3], const double p2[3],
                           const double p3[3]);

// How points and lines remember what their hits still need. mode 1: nothing.
void SetProbeCompInfo(FeatureRec& out, int32_t tip_address, int diameter_selector, int mode,
                      double table_angle);

// Levels that hits of a cylinder, cone or pattern are split into: the count is the square root of
// the number of hits, and the first levels take one more when it doesn't divide.
struct HitLevels {
  int count, least, with_one_more;
  int size(int level) const { return least + (level < with_one_more ? 1 : 0); }
};
HitLevels split_into_levels(int hits);

}  // namespace qt7
