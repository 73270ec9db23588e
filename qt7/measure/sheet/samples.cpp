#include "qt7/measure/sheet/samples.h"

#include <vector>

#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

enum Way { kStraight, kOnArcs, kOnArcsOnly };  // the brand controller cuts arcs short unless told

int touch_samples(std::span<const Vec3> local, Way way) {
  const Vec3 contact = {0, 0, probe_radius()}, above = contact + Vec3(0, 0, vtalk.prehit);
  if (const int error = free_move_above(local.front())) return error;
  in_machine(above, true).copy_to(vtalk.center);
  vtalk.retmode = 1;
  for (const Vec3& point : local) {
    const bool on_arc = way != kStraight && &point != &local.front();
    if (const int error = request_at(point + above, on_arc ? CCCIRCMOVE : CCFIRSTPREHIT))
      return error;
    in_machine({0, 0, -1}, false).copy_to(vtalk.ijk);
    const bool keeps_to_arc = on_arc && way == kOnArcsOnly;
    if (const int error = request_at(point + contact, keeps_to_arc ? CCMEASMOVECIRC : CCMEASMOVE))
      return error;
  }
  return CheckPoints(PointsRequested, 0);
}

int sample(std::span<const Vec3> local, double approach, Way way) {
  if (const int error = expect_hits(static_cast<int>(local.size()))) return error;
  if (const int error = run_with_distance(approach, [&] { return touch_samples(local, way); }))
    return error;
  FeatureHits hits;
  if (const int error = take_hits(hits)) return error;
  if (local.size() > 1) return fit_sample(hits);
  FeatureRec point;
  if (const int error = point_meas(1, hits, point)) return error;
  set_surface(point.xyz, in_machine({0, 0, 1}, false));
  return kOk;
}

}  // namespace

int surf_level(const SampleCircle& circle, double height) {
  const double sweep = circle.angles.end - circle.angles.start;
  const int steps = circle.count - 1;
  if (steps > 0 && !(circle.radius * sweep > D_EN03)) return kErrDegenerate;  // all in one place
  std::vector<Vec3> points;
  for (int i = 0; i <= steps; ++i)
    points.push_back(
        cyltorect(circle.radius, circle.angles.start + (i ? sweep * i / steps : 0), 0));
  if (circle.stud > 0)
    if (const int error =
            free_move_around({circle.stud, circle.angles, circle.count}, circle.radius))
      return error;
  return sample(points, height - probe_radius(), circle.stud > 0 ? kOnArcsOnly : kOnArcs);
}

int sample_points(std::span<const Vec3> local, double approach) {
  return sample(local, approach, kStraight);
}

int expect_hits(int count) {
  PointsRequested = count;
  return ResetPB();
}

}  // namespace qt7
