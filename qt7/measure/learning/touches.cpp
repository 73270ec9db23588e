#include "qt7/measure/learning/touches.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

constexpr int kPartPlanes = 3;

double whole_degrees(double angle) {
  return std::fmod(std::round(angle / CCDEGTORAD), D_360) * CCDEGTORAD;
}
double made_positive(double angle) { return angle < 0 ? angle + D_2PI : angle; }
double sweep(const ArcAngles& arc) { return made_positive(arc.end - arc.start); }

// What lies in the feature's plane: the pushes, and the ways from touch to touch. A joystick may
// not push aslant, and no hand touches twice at one height, so that short ways say less.
std::vector<Vec3> ways_in_plane(std::span<const SetPoint> touches, const Vec3& along) {
  constexpr double kLongWay = 10;
  std::vector<Vec3> ways;
  const auto add = [&ways](const Vec3& way, double least) {
    if (length(way) > 0) ways.push_back(1 / std::max(length(way), least) * way);
  };
  add(along, kLongWay);
  for (std::size_t i = 0; i < touches.size(); ++i) {
    add(touches[i].ijk, D_1);
    add(Vec3(touches[(i + 1) % touches.size()].xyz) - Vec3(touches[i].xyz), kLongWay);
  }
  return ways;
}

// Root mean square of the sines between them and the plane.
double out_of_plane(const std::vector<Vec3>& ways, const FeatureRec& plane) {
  double squares = 0;
  for (const Vec3& way : ways) squares += dot(way, plane.ijk) * dot(way, plane.ijk);
  return std::sqrt(squares / static_cast<double>(ways.size()));
}

}  // namespace

const FeatureRec* plane_of_touches(std::span<const SetPoint> touches, const Vec3& along) {
  constexpr double kSineOf20Degrees = 0.342;
  constexpr double kAsNearAsAJoystick = 0.42;  // comes to a plane that leans by 45 degrees
  const std::vector<Vec3> ways = ways_in_plane(touches, along);
  const auto off = [&ways](const FeatureRec& plane) { return out_of_plane(ways, plane); };
  if (ways.empty() || off(Misc.refpl) <= kSineOf20Degrees) return &Misc.refpl;
  const auto best = std::ranges::min_element(std::span(StandList).first(kPartPlanes), {}, off);
  if (off(*best) <= kSineOf20Degrees) return &*best;
  return off(Misc.refpl) <= kAsNearAsAJoystick ? &Misc.refpl : nullptr;
}

bool follow_touches(int32_t code, std::span<const SetPoint> touches) {
  if (without_controller() || (code != op::kGeomCircle && code != op::kGeom2dLine)) return false;
  const FeatureRec* plane = plane_of_touches(touches);
  if (!plane || plane == &Misc.refpl) return false;
  Misc.refpl = *plane;
  return true;
}

std::optional<ArcAngles> touched_arc(std::span<const SetPoint> touches, const Vec3& centre,
                                     const Vec3& axis) {
  // Who shows a whole bore from three sides comes near to half of it, too.
  constexpr double kClearlyLess = 150 * CCDEGTORAD;
  if (place_frame(centre, 1 / length(axis) * axis) != kOk) return {};
  std::vector<double> angles;
  for (const SetPoint& touch : touches) {
    Vec3 local;
    a_mach2part(touch.xyz, true, featalign, local.v);
    angles.push_back(made_positive(std::atan2(local[1], local[0])));
  }
  std::ranges::sort(angles);
  ArcAngles arc = {angles.front(), angles.back()};
  // It may begin behind a gap instead, and lead over angle 0.
  for (std::size_t i = 1; i < angles.size(); ++i)
    if (const double over_0 = D_2PI - (angles[i] - angles[i - 1]); over_0 < sweep(arc))
      arc = {angles[i], angles[i - 1]};
  if (sweep(arc) >= kClearlyLess) return {};
  return ArcAngles{whole_degrees(arc.start), whole_degrees(arc.end)};
}

std::optional<ArcAngles> touched_cap(std::span<const SetPoint> touches, const Vec3& centre,
                                     const Vec3& pole) {
  constexpr double kNearTheEquator = 87 * CCDEGTORAD;
  double farthest = 0;
  for (const SetPoint& touch : touches) {
    const Vec3 out = Vec3(touch.xyz) - centre;
    farthest = std::max(farthest, std::atan2(length(cross(pole, out)), dot(pole, out)));
  }
  if (farthest >= kNearTheEquator) return {};
  return ArcAngles{0, whole_degrees(farthest)};
}

}  // namespace qt7
