// A slot from five points (two on a side, one on the other, one on each end) or six (three on each
// round end).
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/projection.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/ipc/coordinate_frames.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/point_pattern.h"
#include "qt7/store/set_points.h"

namespace qt7 {
namespace {

struct SlotPoint {
  Vec3 at, direction;    // in the slot's frame: X along its length
  bool on_wall = false;  // else it is the ball's centre when it touches
};

void aim_at_wall(SlotPoint& point) {
  if (!std::exchange(point.on_wall, true)) point.at = point.at + probe_radius() * point.direction;
}

std::vector<SlotPoint> five_points(double width, double length, double approach) {
  const double ball = probe_radius(), end = length / 2 - ball;
  const double from_middle = ball <= length / 4 ? 0.1 * length : length / 2 - 1.25 * ball;
  const bool narrow = width / 2 - ball < approach;
  const double side = narrow ? width / 2 : width / 2 - ball;
  return {{{-from_middle, -side, 0}, {0, -1, 0}, narrow},
          {{from_middle, -side, 0}, {0, -1, 0}, narrow},
          {{0, side, 0}, {0, 1, 0}, narrow},
          {{end, 0, 0}, {1, 0, 0}},
          {{-end, 0, 0}, {-1, 0, 0}}};
}

std::vector<SlotPoint> six_points(double width, double length) {
  const double ball = probe_radius(), end = length / 2 - ball, side = width / 2 - ball;
  const double round_centre = (length - width) / 2;
  return {{{round_centre, side, 0}, {0, 1, 0}},
          {{end, 0, 0}, {1, 0, 0}},
          {{round_centre, -side, 0}, {0, -1, 0}},
          {{-round_centre, -side, 0}, {0, -1, 0}},
          {{-end, 0, 0}, {-1, 0, 0}},
          {{-round_centre, side, 0}, {0, 1, 0}}};
}

void target(const Vec3& local, double machine[3]) {
  a_part2mach(local.v, true, featalign, machine);
}

int place_frame(const double centre[3], double along[3], const double normal[3]) {
  const double distance = dot(centre, normal);
  Vec3 origin = centre;
  if (proj_lineplane(origin.v, along, normal, distance) != 0) return kErrDegenerate;
  const Vec3 across = cross(normal, along);
  featalign.state = 1;
  std::copy_n(centre, 3, featalign.origin);
  for (int i = 0; i < 3; ++i) {
    featalign.matrix[i][0] = along[i];
    featalign.matrix[i][1] = across[i];
    featalign.matrix[i][2] = normal[i];
  }
  return 0;
}

Vec3 approach_of(const SlotPoint& point) { return point.at - vtalk.prehit * point.direction; }

int go_to_first(const SlotPoint& first) {
  Vec3 start = approach_of(first);
  if (!program_settings().nofreeride) {
    Vec3 above = start;
    if (const int error = free_z(above[2])) return error;
    target(above, vtalk.xyz);
    if (const int error = request(CCFREEMOVE)) return error;
  }
  target(start, vtalk.xyz);
  return request(CCFIRSTPREHIT);
}

int touch(std::vector<SlotPoint> points) {
  // Beyond the middle the ball would come too near the opposite wall.
  for (SlotPoint& point : points)
    if (dot(approach_of(point), point.direction) < 0) aim_at_wall(point);
  if (const int error = go_to_first(points.front())) return error;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const bool last = i + 1 == points.size();
    target(points[i].at, vtalk.xyz);
    a_part2mach(points[i].direction.v, false, featalign, vtalk.ijk);
    if (!last) target(approach_of(points[i + 1]), vtalk.nextpre);
    vtalk.retmode = last ? 1 : 2;
    if (const int error = points[i].on_wall ? MEASIT(false) : request(CCMEASMOVE)) return error;
  }
  return 0;
}

}  // namespace

int auto_slot(const double centre[3], double along[3], double width, double length,
              const double normal[3], bool six) {
  constexpr double kNarrow = 6, kLeastTravel = 3;
  const double probe = cv()->tip.data.prbdia;
  if (width < probe || length < probe) {
    lprintf(0, "CANNOT MEASURE SLOT: w=%lf l=%lf pd=%lf\n", width, length, probe);
    return kErrProbeTooLarge;
  }
  if (const int error = place_frame(centre, along, normal)) return error;
  int result = 0;
  {
    const KeepMoveSettings keep;
    const double usual_approach = vtalk.prehit, half = std::min(width, length) / 2;
    if (half < kNarrow || half < vtalk.retract + probe_radius() + kLeastTravel)
      vtalk.retract = half;
    vtalk.prehit = vtalk.retract;
    if (const int error = request(CCMOVEDEFAULT)) return error;
    const std::vector<SlotPoint> points =
        six ? six_points(width, length) : five_points(width, length, usual_approach);
    PointsRequested = static_cast<int>(points.size());
    result = touch(points);
  }
  const LeaveLinkErrors for_the_next_request;
  (void)request(CCMOVEDEFAULT);  // the pattern's own result counts
  return result;
}

}  // namespace qt7
