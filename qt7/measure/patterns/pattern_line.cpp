// Evenly spaced points on a line.
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

int free_move_to(const Vec3& approach, const double axis[3]) {
  featalign.state = 1;
  approach.copy_to(featalign.origin);
  if (build_rotmat(axis) < 0) return kErrDegenerate;
  Vec3 above;
  if (const int error = free_z(above[2])) return error;
  a_part2mach(above.v, true, featalign, vtalk.xyz);
  return request(CCFREEMOVE);
}

}  // namespace

double spacings_in(double length, double spacing) {
  constexpr double kRounding = 1e-6;
  const double quotient = length / spacing, whole = std::round(quotient);
  return std::abs(quotient - whole) <= kRounding ? whole : quotient;
}

double points_on_line(double length, double spacing) {
  if (spacing == 0) return 2;
  const double gaps = spacings_in(length, std::abs(spacing));
  return std::max(2.0, (spacing > 0 ? std::ceil(gaps) : std::floor(gaps)) + 1);
}

int auto_line(double spacing, const double start[3], const double direction[3], const double end[3],
              bool free_move, const double axis[3]) {
  const double distance = length(Vec3(end) - Vec3(start));
  if (!(distance >= kShortestLine)) return kErrCornersTooClose;
  Vec3 into_part = direction;
  if (normalise(into_part) != 0) return kErrDegenerate;
  const double wanted = points_on_line(distance, spacing);
  if (!(wanted + PointsRequested <= kMaxHits)) return kErrTooManyHits;
  const int count = static_cast<int>(wanted);
  PointsRequested += count;

  const Vec3 step = 1.0 / (count - 1) * (Vec3(end) - Vec3(start));
  // Where the ball's centre is when it touches.
  const auto point = [&](int i) { return start + i * step - probe_radius() * into_part; };
  const KeepMoveSettings keep;
  for (int i = 0; i < count; ++i) {
    const Vec3 back_off = vtalk.prehit * into_part;
    if (i == 0 && free_move && !program_settings().nofreeride)
      if (const int error = free_move_to(point(0) - back_off, axis)) return error;
    if (i == 0 || vtalk.retmode != 2) {
      (point(i) - back_off).copy_to(vtalk.xyz);
      if (const int error = request(CCFIRSTPREHIT)) return error;
    }
    if (vtalk.retmode == 2) {
      if (i == count - 1)
        vtalk.retmode = 1;
      else
        (point(i + 1) - back_off).copy_to(vtalk.nextpre);
    }
    point(i).copy_to(vtalk.xyz);
    into_part.copy_to(vtalk.ijk);
    if (const int error = request(CCMEASMOVE)) return error;
  }
  return 0;
}

}  // namespace qt7
