// A point on the surface of a sheet, and one on its edge.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/sheet/samples.h"
#include "qt7/measure/sheet/sheet_patterns.h"
#include "qt7/measure/sheet/sheet_state.h"

namespace qt7 {
namespace {

double point_approach() {
  return vtalk.prehit <= probe_radius() ? 2 * probe_radius() : vtalk.prehit;
}

// Of the part; either way along it, whichever is on the side of the nominal direction.
Vec3 part_axis(int index) {
  Vec3 axis;
  axis[index] = 1;
  a_part2mach(axis.v, false, cv()->part_alignment, axis.v);
  return dot(axis, sm.CoIJK) < -D_EN06 ? -axis : axis;
}

// contact: where the ball's centre is when it touches.
int touch(const Vec3& contact, const Vec3& direction, double from) {
  (contact - from * direction).copy_to(vtalk.xyz);
  if (const int error = request(CCFIRSTPREHIT)) return error;
  contact.copy_to(vtalk.xyz);
  direction.copy_to(vtalk.ijk);
  vtalk.retmode = 1;
  return request(CCMEASMOVE);
}

int sample_surface() {
  const int count = sm.SamplePts;
  if (const int error = place_frame(sm.CoXYZ, sm.CoIJK)) return error;
  return surf_level({count, count > 1 ? sm.SampleRadius : 0, {0, D_2PI - D_2PI / count}},
                    std::max(point_approach(), 2 * probe_radius()));
}

Vec3 out_of_edge(int selector) {
  constexpr int kAxes = 3;
  if (selector < 1) return sm.CoIJK;
  return part_axis(selector <= kAxes ? selector - 1 : (selector - 2) % kAxes);
}

// X points out of the edge, square to the shaft.
int place_edge_frame(Vec3 along, const Vec3& shijk) {
  if (normalise(along) != 0) return kErrDegenerate;
  Vec3 out = cross(shijk, along);
  if (normalise(out) != 0) return kErrDegenerate;
  set_frame(sm.CoXYZ, out, along, shijk);
  sm.CoIJK = -out;
  return kOk;
}

int touch_edge(double along, double from) {
  SetBallShaft();
  return touch(in_machine({contact_radius(), along, -sm.Overhang}, true), sm.CoIJK, from);
}

int sample_edge(const Vec3& shijk) {
  if (const int error = expect_hits(2)) return error;
  for (const double along : {-sm.SampleRadius, sm.SampleRadius})
    if (const int error = touch_edge(along, vtalk.prehit)) return error;
  if (const int error = CheckPoints(2, 0)) return error;
  return place_edge_frame(Vec3(GetPointAddr()[1].xyz) - Vec3(GetPointAddr()[0].xyz), shijk);
}

}  // namespace

int sm_surface(int axis) {
  if (!surface_known() && sm.SamplePts > 0)
    if (const int error = sample_surface()) return error;
  if (surface_known()) sm.CoIJK = sm.RefFeat.ijk;
  Vec3 direction = -sm.CoIJK;
  if (axis > 0 && !surface_known()) direction = -part_axis(axis - 1);
  if (const int error = expect_hits(1)) return error;
  return run_with_distances(point_approach(), vtalk.retract, [&] {
    return touch(sm.CoXYZ + probe_radius() * sm.CoIJK, direction, vtalk.prehit);
  });
}

int sm_edge(int selector) {
  Vec3 shijk;
  if (!shaft_direction(shijk)) return require_shaft();
  if (sm.EdgeRef.id) sm.CoXYZ = onto_plane_of(sm.EdgeRef, sm.CoXYZ);
  if (const int error = place_edge_frame(cross(out_of_edge(selector), shijk), shijk)) return error;
  // Where the shaft touches, the ball still has to pass the edge.
  const double ball_beyond = std::max(0.0, probe_radius() - contact_radius());
  return run_with_distances(point_approach() + ball_beyond, vtalk.retract + ball_beyond, [&] {
    if (sm.SamplePts > 0)
      if (const int error = sample_edge(shijk)) return error;
    if (const int error = expect_hits(1)) return error;
    return touch_edge(0, vtalk.prehit + probe_radius());
  });
}

}  // namespace qt7
