// Circles, cylinders, cones and spheres as levels of points around an axis.
#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

// A cylinder is a cone that doesn't grow.
struct Taper {
  Vec3 first, axis;
  double length, radius, growth;  // growth: of the radius from end to end

  double slant() const { return std::hypot(length, growth); }
  // Radius at which the probe keeps a distance from the surface.
  double beside(int side, double at, double distance) const {
    return at + away_from(side, distance * length / slant());
  }
  double radius_at(double height) const {
    return radius + std::clamp(height / length, 0., 1.) * growth;
  }
};

// At its present height the probe may find less room beside a cone than where the pattern begins.
// It then goes along the axis first, and sideways at the end.
int move_to_first_level(const Taper& shape, int side, double retract, double aside, double axial,
                        const StandingRound& feature) {
  const bool free_move = !program_settings().nofreeride;
  if (!free_move && side != kOuter) return 0;
  Vec3 from;
  if (const int error = read_position(from)) return error;
  const double radius = shape.radius_at(from[2]);
  const double here = shape.beside(side, radius, getradii(radius, retract, side).distance);
  const double room = side == kOuter ? std::max(aside, here) : std::min(aside, here);
  const Vec3 above = cyltorect(room, feature.arc.start, from[2]);
  if (side == kOuter)
    if (const int error = move_along(way_round(from, above, {radius, feature.arc, feature.hits})))
      return error;
  if (!free_move) return 0;
  if (const int error = request_at(above, CCFREEMOVE)) return error;
  return room == aside ? 0 : request_at(cyltorect(room, feature.arc.start, axial), CCFREEMOVE);
}

int run_levels(const Taper& shape, int side, const Clearance& first_clearance, double retract,
               const ArcAngles& angles) {
  const HitLevels levels = split_into_levels(PointsRequested);
  const double steps = levels.count > 1 ? levels.count - 1 : 1;
  Clearance clearance = first_clearance;
  double radius = shape.radius;
  const auto beside = [&] { return shape.beside(side, radius, clearance.distance); };
  const auto axial = [&] {
    return -away_from(side, clearance.distance * shape.growth / shape.slant());
  };

  if (const int error = move_to_first_level(shape, side, retract, beside(), axial(),
                                            {radius, angles, levels.size(0)}))
    return error;
  for (int i = 0; i < levels.count; ++i) {
    const bool back = i % 2 != 0;
    const ArcAngles turn = turned(angles, back);
    if (clearance.distance != vtalk.prehit)
      if (const int error = use_distances(clearance.distance, clearance.distance)) return error;
    if (const int error = request_at(cyltorect(beside(), turn.start, axial()), CCFIRSTPREHIT))
      return error;
    LevelPattern level = level_of(clearance, radius, levels.size(i), turn);
    level.clockwise = back;
    level.slope = radius * shape.growth / shape.length;
    if (const int error = autolevel(level)) return error;
    move_frame(shape.length / steps * shape.axis);
    if (shape.growth == 0) continue;
    radius += shape.growth / steps;
    clearance = getradii(radius, retract, side);
  }
  return 0;
}

int find_axis(const double first[3], const double second[3], double radius, double second_radius,
              Taper& shape) {
  shape = {first, Vec3(second) - Vec3(first), 0, radius, second_radius - radius};
  shape.length = length(shape.axis);
  if (normalise(shape.axis) != 0) return kErrDegenerate;
  return place_frame(shape.first, shape.axis);
}

}  // namespace

int auto_circ(const double centre[3], int side, double diameter, ArcAngles angles) {
  angles = forwards(angles);
  if (const int error = check_count(PointsRequested)) return error;
  if (const int error = place_frame(centre, Misc.refpl.ijk)) return error;
  if (const int error = check_probe_fits("CIRCLE", side, diameter)) return error;
  const double radius = diameter / 2, retract = vtalk.retract;
  const Clearance clearance = getradii(radius, retract, side);
  const double beside = radius + away_from(side, clearance.distance);
  const Taper shape = {centre, Misc.refpl.ijk, 1, radius, 0};
  return run_with_distance(clearance.distance, [&] {
    if (const int error =
            move_to_first_level(shape, side, retract, beside, 0, {radius, angles, PointsRequested}))
      return error;
    if (const int error = request_at(cyltorect(beside, angles.start, 0), CCFIRSTPREHIT))
      return error;
    return autolevel(level_of(clearance, radius, PointsRequested, angles));
  });
}

int auto_cyl(const double first[3], const double second[3], int side, double diameter,
             ArcAngles angles) {
  angles = forwards(angles);
  if (const int error = check_count(PointsRequested)) return error;
  Taper shape;
  if (const int error = find_axis(first, second, diameter / 2, diameter / 2, shape)) return error;
  if (const int error = check_probe_fits("CYLINDER", side, diameter)) return error;
  const double retract = vtalk.retract;
  const Clearance clearance = getradii(shape.radius, retract, side);
  return run_with_distance(clearance.distance,
                           [&] { return run_levels(shape, side, clearance, retract, angles); });
}

int auto_cone(const double first[3], const double second[3], int side, double first_diameter,
              double second_diameter, ArcAngles angles) {
  angles = forwards(angles);
  if (const int error = check_count(PointsRequested)) return error;
  Taper shape;
  if (const int error = find_axis(first, second, first_diameter / 2, second_diameter / 2, shape))
    return error;
  // On a slope the ball reaches into a somewhat narrower circle than its own.
  const bool to_the_end = split_into_levels(PointsRequested).count > 1;
  const double narrowest = shape.radius + std::min(0.0, to_the_end ? shape.growth : 0);
  const double room = 2 * narrowest * std::hypot(shape.length, shape.growth) / shape.length;
  if (const int error = check_probe_fits("CONE", side, room)) return error;
  const double retract = vtalk.retract;
  const Clearance clearance = getradii(shape.radius, retract, side);
  return run_with_distance(clearance.distance,
                           [&] { return run_levels(shape, side, clearance, retract, angles); });
}

namespace {

struct SpherePattern {
  Vec3 centre, axis;
  double radius;
  int side;
  Clearance clearance;
  ArcAngles polar, azimuths;
  int levels, points_per_level;
  bool start_pole, end_pole;

  // A pole is aimed at where the ball's centre is when it touches, unless its approach would then
  // begin beyond the middle of a hollow.
  bool is_narrow() const { return side != kOuter && clearance.distance + probe_radius() > radius; }
  double ball() const { return is_narrow() ? 0 : away_from(side, probe_radius()); }
  double approach() const { return away_from(side, clearance.distance); }
};

bool is_pole(double polar) { return polar == 0 || polar == D_PI; }

void centre_frame(const SpherePattern& sphere) { sphere.centre.copy_to(featalign.origin); }

int touch_pole(const SpherePattern& sphere, double polar) {
  Vec3 direction = sphtorect(sphere.radius, 0, polar);
  if (sphere.side == kOuter) direction = -direction;
  if (normalise(direction) != 0) return kErrDegenerate;
  a_part2mach(direction.v, false, featalign, vtalk.ijk);
  vtalk.retmode = 1;
  target(sphtorect(sphere.radius + sphere.ball(), 0, polar));
  return sphere.is_narrow() ? MEASIT(false) : request(CCMEASMOVE);
}

// Over the sphere's surface to the next approach point.
int move_around(const SpherePattern& sphere, const Vec3& local) {
  centre_frame(sphere);
  sphere.centre.copy_to(vtalk.center);
  return request_at(local, sphere.clearance.circular ? CCCIRCMOVE : CCFIRSTPREHIT);
}

// At the present height to above the first point, and around the ball where that leads through it.
// In a hollow the straight way is always free, but that height may not be.
int move_to_start(const SpherePattern& sphere, double beside) {
  const bool free_move = !program_settings().nofreeride, outer = sphere.side == kOuter;
  if (!free_move && !outer) return 0;
  Vec3 from;
  if (const int error = read_position(from)) return error;
  const double polar = sphere.polar.start;
  const Vec3 start = sphtorect(beside + (sphere.start_pole ? sphere.ball() : 0), 0, polar);
  const Vec3 above = cyltorect(beside * std::sin(polar), 0, from[2]);
  if (free_move) {
    const bool clear =
        outer ? clears_ball(from, above, sphere.radius) && clears_ball(above, start, sphere.radius)
              : length(from) > sphere.radius || length(above) <= beside + D_EN06;
    if (clear) return request_at(above, CCFREEMOVE);
  }
  const std::vector<Vec3> way =
      outer ? way_over_ball(from, start, sphere.radius) : std::vector<Vec3>();
  if (const int error = move_along(way)) return error;
  return free_move || !way.empty() ? request_at(start, CCFREEMOVE) : 0;
}

int run_sphere(const SpherePattern& sphere, double polar_step) {
  const double beside = sphere.radius + sphere.approach();
  double polar = sphere.polar.start;
  if (const int error = move_to_start(sphere, beside)) return error;
  if (sphere.start_pole) {
    if (const int error = touch_pole(sphere, polar)) return error;
    polar += polar_step;
  }
  if (const int error = request(CCVALWAIT)) return error;

  for (int i = 0; i < sphere.levels; ++i, polar += polar_step) {
    const bool back = i % 2 != 0, comes_from_above = i > 0 || sphere.start_pole;
    const ArcAngles turn = turned(sphere.azimuths, back);
    if (comes_from_above)
      if (const int error = move_around(sphere, sphtorect(beside, turn.start, polar))) return error;
    const double height = sphere.radius * std::cos(polar);
    centre_frame(sphere);
    move_frame(height * sphere.axis);
    autolevelforcecircular = comes_from_above;
    LevelPattern level =
        level_of(sphere.clearance, sphere.radius * std::sin(polar), sphere.points_per_level, turn);
    level.clockwise = back;
    level.slope = -height;
    if (const int error = autolevel(level)) return error;
  }
  if (!sphere.end_pole) return 0;
  if (const int error = move_around(sphere, sphtorect(beside + sphere.ball(), 0, sphere.polar.end)))
    return error;
  return touch_pole(sphere, sphere.polar.end);
}

}  // namespace

int auto_sph(bool keep_frame, const double centre[3], const double axis[3], int levels,
             int points_per_level, int side, double diameter, ArcAngles polar) {
  if (points_per_level < 1) return kErrDegenerate;
  SpherePattern sphere = {centre,
                          axis,
                          diameter / 2,
                          side,
                          getradii(diameter / 2, vtalk.retract, side),
                          polar,
                          {0, D_2PI * (points_per_level - 1) / points_per_level},
                          levels,
                          points_per_level,
                          is_pole(polar.start),
                          is_pole(polar.end)};
  if (normalise(sphere.axis) != 0) return kErrDegenerate;
  if (const int error = place_frame(sphere.centre, sphere.axis)) return error;
  if (const int error = check_probe_fits("SPHERE", side, diameter)) return error;
  const int poles = sphere.start_pole + sphere.end_pole, steps = levels - 1 + poles;
  if (steps < 1) return kErrDegenerate;
  if (int64_t{levels} * points_per_level + poles > kMaxHits) return kErrTooManyHits;
  PointsRequested = levels * points_per_level + poles;

  const int result = run_with_distance(sphere.clearance.distance, [&] {
    return run_sphere(sphere, (polar.end - polar.start) / steps);
  });
  if (result == 0 && keep_frame)
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) cv()->tip.data.spmat[i][j] = featalign.matrix[i][j];
  return result;
}

}  // namespace qt7
