#include "qt7/measure/patterns/pattern_steps.h"

#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/machine.h"

namespace qt7 {

int place_frame(const Vec3& origin, const Vec3& axis) {
  featalign.state = 1;
  origin.copy_to(featalign.origin);
  return build_rotmat(axis.v) < 0 ? kErrDegenerate : 0;
}

void set_frame(const Vec3& origin, const Vec3& x, const Vec3& y, const Vec3& z) {
  featalign.state = 1;
  origin.copy_to(featalign.origin);
  for (int i = 0; i < 3; ++i) Vec3(x[i], y[i], z[i]).copy_to(featalign.matrix[i]);
}

void move_frame(const Vec3& by) {
  for (int i = 0; i < 3; ++i) featalign.origin[i] += by[i];
}

Vec3 in_machine(const Vec3& local, bool position) {
  Vec3 result;
  a_part2mach(local.v, position, featalign, result.v);
  return result;
}

Vec3 cyltorect(double radius, double angle, double height) {
  return {radius * std::cos(angle), radius * std::sin(angle), height};
}

Vec3 sphtorect(double radius, double azimuth, double polar) {
  return {radius * std::sin(polar) * std::cos(azimuth),
          radius * std::sin(polar) * std::sin(azimuth), radius * std::cos(polar)};
}

void target(const Vec3& local) { in_machine(local, true).copy_to(vtalk.xyz); }

int request_at(const Vec3& local, ControllerCode code) {
  target(local);
  return request(code);
}

int free_move_above(Vec3 local, bool always) {
  if (program_settings().nofreeride && !always) return 0;
  if (const int error = free_z(local[2])) return error;
  return request_at(local, CCFREEMOVE);
}

int read_position(Vec3& local) {
  if (const int error = request(CCREADCOUNTER)) return error;
  a_mach2part(vtalk.xyz, true, featalign, local.v);
  return 0;
}

int move_along(const std::vector<Vec3>& corners) {
  for (const Vec3& corner : corners)
    if (const int error = request_at(corner, CCFREEMOVE)) return error;
  return 0;
}

int free_move_around(const StandingRound& feature, double beside, bool always) {
  Vec3 from;
  if (const int error = read_position(from)) return error;
  const Vec3 start = cyltorect(beside, feature.arc.start, from[2]);
  if (const int error = move_along(way_round(from, start, feature))) return error;
  return program_settings().nofreeride && !always ? 0 : request_at(start, CCFREEMOVE);
}

int use_distances(double approach, double retract) {
  vtalk.prehit = approach;
  vtalk.retract = retract;
  search_far_enough();
  return request(CCMOVEDEFAULT);
}

int run_with_distances(double approach, double retract, const std::function<int()>& pattern) {
  int result = 0;
  {
    const KeepMoveSettings keep;
    if (const int error = use_distances(approach, retract)) return error;
    result = pattern();
  }
  const LeaveLinkErrors for_the_next_request;
  // It may wait until the machine has made most of the pattern, and be stopped meanwhile.
  const int restored = request(CCMOVEDEFAULT);
  return result ? result : restored;
}

int run_with_distance(double distance, const std::function<int()>& pattern) {
  return run_with_distances(distance, distance, pattern);
}

int check_count(int hits) {
  if (hits < 1) return kErrTooFewHits;
  return hits > kMaxHits ? kErrTooManyHits : 0;
}

int check_probe_fits(const char* feature, int side, double diameter) {
  const double probe = cv()->tip.data.prbdia;
  if (side == kOuter || diameter >= probe) return 0;
  lprintf(0, "CANNOT MEASURE %s: diam=%lf pd=%lf\n", feature, diameter, probe);
  return kErrProbeTooLarge;
}

double away_from(int side, double distance) { return side == kOuter ? distance : -distance; }

ArcAngles forwards(ArcAngles angles) {
  if (angles.end < angles.start) angles.end += D_2PI;
  return angles;
}

ArcAngles turned(const ArcAngles& angles, bool back) {
  return back ? ArcAngles{angles.end, angles.start} : angles;
}

LevelPattern level_of(const Clearance& clearance, double radius, int count, ArcAngles angles) {
  LevelPattern level;
  level.outer = clearance.side == kOuter;
  level.straight_retract = clearance.side == kInner;
  level.circular = clearance.circular;
  level.radius = radius;
  level.approach = level.retract = clearance.distance;
  level.count = count;
  level.angles = angles;
  return level;
}

}  // namespace qt7
