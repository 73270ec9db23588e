// Holes, studs and slots of a sheet: first its surface around them, then their walls.
#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/sheet/samples.h"
#include "qt7/measure/sheet/sheet_patterns.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/measure/sheet/through_sheet.h"

namespace qt7 {
namespace {

// The nominal centre and normal become those of the sheet as it is known or sampled.
int find_sheet(const std::function<int()>& take_samples) {
  if (surface_known())
    sm.SamplePts = 0;
  else if (sm.SamplePts == 0)
    set_surface(sm.CoXYZ, sm.CoIJK);
  else if (const int error = take_samples())
    return error;
  sm.CoXYZ = onto_plane_of(sm.RefFeat, sm.CoXYZ);
  sm.CoIJK = sm.RefFeat.ijk;
  return place_frame(sm.CoXYZ, sm.CoIJK);
}

int sample_round(const RoundInSheet& round) {
  constexpr double kLeastGap = 1.5;  // between the ball and a stud, which may stand off its place
  SampleCircle circle = {sm.SamplePts, round.diameter / 2 + sm.SampleInc, forwards(round.angles)};
  if (round.side == kOuter && round.from_top) {
    circle.radius = sm.SampleInc;
  } else if (round.side == kOuter) {
    circle.radius = std::max(circle.radius, round.diameter / 2 + probe_radius() + kLeastGap);
    circle.stud = round.diameter / 2;
  }
  if (const int error = place_frame(sm.CoXYZ, sm.CoIJK)) return error;
  return surf_level(circle, std::max(vtalk.prehit, 2 * probe_radius()));
}

// How much nearer than at the surface a slanting shaft comes to the wall.
double slant_allowance() {
  Vec3 shijk;
  if (!shaft_direction(shijk)) return 0;
  const double tilt = shaft_tilt(shijk);
  if (std::cos(tilt) * sm.Overhang <= sm.Thickness) return std::abs(std::sin(tilt) * sm.Overhang);
  return std::max(std::sin(tilt) * std::abs(sm.Overhang - sm.Thickness / std::cos(tilt)),
                  std::tan(tilt) * sm.Thickness);
}

// Straight up from the last sample, which was taken at the stud's foot.
int rise_over(const RoundInSheet& stud) {
  double height = 0;
  if (const int error = free_z(height)) return error;
  (Vec3(vtalk.xyz) + std::max(0.0, stud.height + 2 * probe_radius() - height) * sm.CoIJK)
      .copy_to(vtalk.xyz);
  return request(CCFREEMOVE);
}

int touch_stud(const RoundInSheet& stud, const Clearance& clearance, double spacing) {
  const HitLevels levels = split_into_levels(stud.count);
  const ArcAngles angles = forwards(stud.angles);
  const double radius = stud.diameter / 2;
  const double beside = radius + away_from(stud.side, clearance.distance);
  const bool sampled = sm.SamplePts > 0;
  if (sampled && !stud.from_top)
    if (const int error = rise_over(stud)) return error;
  const int error = stud.side == kOuter
                        ? free_move_around({radius, angles, levels.size(0)}, beside, sampled)
                        : free_move_above({0, 0, 0}, sampled);
  if (error) return error;
  for (int i = 0; i < levels.count; ++i) {
    move_frame((stud.from_top ? -spacing : spacing) * sm.CoIJK);
    const bool back = i % 2 != 0;
    LevelPattern level = level_of(clearance, radius, levels.size(i), turned(angles, back));
    level.clockwise = back;
    level.straight_retract = false;
    if (const int error = request_at(cyltorect(beside, level.angles.start, 0), CCFIRSTPREHIT))
      return error;
    if (const int error = autolevel(level)) return error;
  }
  return kOk;
}

int sample_slot(const SlotShape& slot) {
  const double x = slot.length / 2 + sm.SampleInc, y = slot.width / 2 + sm.SampleInc;
  const Vec3 points[] = {{x, 0, 0}, {0, -y, 0}, {-x, 0, 0}, {0, y, 0}};
  return sample_points(std::span(points).first(sm.SamplePts == 1 ? 1 : 4), slot_approach(slot));
}

}  // namespace

int sm_hole(const RoundInSheet& hole) {
  if (const int error = check_count(hole.count)) return error;
  if (const int error = check_probe_fits("HOLE", hole.side, hole.diameter)) return error;
  if (const int error = find_sheet([&] { return sample_round(hole); })) return error;
  if (const int error = expect_hits(hole.count)) return error;

  const double radius = hole.diameter / 2;
  Clearance clearance = getradii(radius, vtalk.retract, hole.side);
  clearance.distance += slant_allowance();
  if (hole.side != kOuter && clearance.distance >= radius) clearance = {kInner, radius, false};
  LevelPattern level = level_of(clearance, radius, hole.count, forwards(hole.angles));
  level.with_shaft = true;
  const double beside = radius + away_from(hole.side, clearance.distance);
  const auto passage = [&](double angle) {
    return cyltorect(hole.side == kOuter ? beside : 0, angle, 0);
  };
  return run_with_distance(clearance.distance, [&] {
    if (hole.side == kOuter)
      if (const int error = free_move_around({radius, level.angles, hole.count}, beside))
        return error;
    return through_sheet(passage(level.angles.start), passage(level.angles.end), [&] {
      if (const int error = request_at(cyltorect(beside, level.angles.start, 0), CCFIRSTPREHIT))
        return error;
      return autolevel(level);
    });
  });
}

int sm_stud(const RoundInSheet& stud) {
  constexpr int kLeastHits = 5;  // of a cylinder
  if (const int error = check_count(stud.count)) return error;
  const int levels = split_into_levels(stud.count).count;
  if (levels < 2) return kErrDegenerate;
  if (stud.count < kLeastHits) return kErrTooFewHits;
  const double spacing = stud.height / (levels + 1);
  if (!(spacing > probe_radius())) return kErrLevelsTooClose;
  if (const int error = check_probe_fits("CYLINDER", stud.side, stud.diameter)) return error;
  if (const int error = find_sheet([&] { return sample_round(stud); })) return error;
  if (const int error = expect_hits(stud.count)) return error;
  const Clearance clearance = getradii(stud.diameter / 2, vtalk.retract, stud.side);
  return run_with_distance(clearance.distance,
                           [&] { return touch_stud(stud, clearance, spacing); });
}

int sm_slot(double width, double length, bool six) {
  const auto slot = [&] { return SlotShape{sm.CoXYZ, sm.CoOrient, sm.CoIJK, width, length, six}; };
  if (const int error = place_slot(slot())) return error;
  if (const int error = find_sheet([&] { return sample_slot(slot()); })) return error;
  if (const int error = ResetPB()) return error;
  return auto_slot(true, slot());
}

}  // namespace qt7
