#include "qt7/store/features/standard_plane.h"

#include <cmath>
#include <numbers>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {

int stdplXYZ[3] = {0, 1, 2};

int UpdateStdPlane(int plane) {
  if (plane < 0 || plane > 2) return kErrBadRequest;
  for (int i = 0; i < 3; ++i) stdplXYZ[i] = (plane + i) % 3;
  return 0;
}

void calc_coords(double x, double y, double z, double& polar_radius, double& polar_angle,
                 double& radius, double& azimuth, double& elevation) {
  constexpr double kSmallestRadius = 1e-6;
  polar_radius = std::hypot(x, y);
  polar_angle = polar_radius > kSmallestRadius ? std::atan2(y, x) : 0;
  if (polar_angle < 0) polar_angle += 2 * std::numbers::pi;
  radius = std::hypot(polar_radius, z);
  azimuth = polar_angle;
  elevation = radius > kSmallestRadius ? std::atan2(z, polar_radius) : 0;
}

int CalcPlaneDist(const FeatureRec& feature, double& distance) {
  const AlignRec& part = cv()->part_alignment;
  distance = feature.scn[1];
  if (feature.id != kPlane || part.state != 1) return 0;
  double along_normal = 0, length = 0;
  for (int i = 0; i < 3; ++i) {
    along_normal += part.origin[i] * feature.ijk[i];
    length += feature.ijk[i] * feature.ijk[i];
  }
  if (length > 0) distance = std::abs(along_normal - feature.scn[1]) / std::sqrt(length);
  return 0;
}

}  // namespace qt7
