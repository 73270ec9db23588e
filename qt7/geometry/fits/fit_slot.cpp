// Slots from single hits on their sides and ends, or from both round ends.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/distance.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/ipc/segments/coordinate_frames.h"

namespace qt7 {
namespace {

constexpr int kSidesAndEnds = 5;

struct Slot {
  Vec3 centre, direction;
  double width = 0, length = 0;
};

// Seen along the normal: how deep each hit was taken says nothing about the slot.
Vec3 at_height_of(const Vec3& other, const Vec3& point, const Vec3& normal) {
  return point + dot(other - point, normal) * normal;
}

// Hits 1 and 2 lie on one side, 3 on the other, 4 and 5 on the ends.
int slot_from_sides(std::span<const SetPoint> hits, const Vec3& normal, const AlignRec& alignment,
                    Slot& slot) {
  lprintf(trace::kLevel, "   5-point slot\n");
  constexpr int kMostRounds = 10;
  constexpr double kSettled = 1e-10;
  Vec3 centre[kSidesAndEnds], p[kSidesAndEnds];  // of the balls; on the surface
  double radius[kSidesAndEnds];
  for (int i = 0; i < kSidesAndEnds; ++i) {
    a_mach2part(at_height_of(hits[0].xyz, hits[i].xyz, normal).v, true, alignment, centre[i].v);
    p[i] = centre[i];
    if (const int result = tip_diameter_of(hits[i], radius[i]); result < 0) return result;
    radius[i] /= 2;
  }
  // Balls of different size turn the side, and so the way from their centres to it.
  Vec3 along, across, before;
  for (int round = 0; round < kMostRounds; ++round) {
    along = p[1] - p[0];
    if (const int result = normalise(along); result < 0) return result;
    if (round > 0 && length(along - before) <= kSettled) break;
    before = along;
    across = p[2] - p[0] - dot(p[2] - p[0], along) * along;
    if (const int result = normalise(across); result < 0) return result;
    for (int i = 0; i < 3; ++i) p[i] = centre[i] + (i == 2 ? radius[i] : -radius[i]) * across;
  }
  Vec3 end_to_end = centre[3] - centre[4];
  if (const int result = normalise(end_to_end); result < 0) return result;
  p[3] = centre[3] + radius[3] * end_to_end;
  p[4] = centre[4] - radius[4] * end_to_end;
  slot.width = dot(p[2] - p[0], across);
  slot.length = dist_3d(p[3].v, p[4].v);
  const Vec3 middle =
      p[0] + dot(0.5 * (p[3] + p[4]) - p[0], along) * along + slot.width / 2 * across;
  a_part2mach(middle.v, true, alignment, slot.centre.v);
  a_part2mach(along.v, false, alignment, slot.direction.v);
  return kOk;
}

int slot_from_ends(std::span<SetPoint> hits, const double normal[3], Slot& slot) {
  lprintf(trace::kLevel, "\tSLOT_MEAS: doing CIRCULAR\n      6-point slot\n");
  FeatureRec plane, ends[2];
  plane.id = kPlane;
  std::copy_n(normal, 3, plane.ijk);
  for (int i = 0; i < 2; ++i) {
    FeatureRec no_seed;
    if (const int result =
            circle_meas(false, plane, true, no_seed, hits.subspan(3 * i, 3), ends[i]);
        result < 0)
      return result;
  }
  sym_point(ends[0].xyz, ends[1].xyz, slot.centre.v);
  for (FeatureRec& end : ends) at_height_of(slot.centre, end.xyz, normal).copy_to(end.xyz);
  slot.direction = ends[0].xyz;
  slot.width = (ends[0].scn[1] + ends[1].scn[1]) / 2;
  slot.length = dist_3d(ends[0].xyz, ends[1].xyz) + slot.width;
  return line_2points(ends[1].xyz, slot.direction.v) < 0 ? kErrDegenerate : kOk;
}

}  // namespace

int slot_meas(const double normal[3], const AlignRec& alignment, std::span<SetPoint> hits,
              FeatureRec& out) {
  if (const int result = check_hits(hits, kSidesAndEnds, kErrSlotFit); result < 0) return result;
  lprintf(trace::kMath, "<< slot_meas\n");
  Slot slot;
  const int result = hits.size() == kSidesAndEnds ? slot_from_sides(hits, normal, alignment, slot)
                                                  : slot_from_ends(hits, normal, slot);
  if (result == kOk) {
    slot.centre.copy_to(out.xyz);
    slot.direction.copy_to(out.ijk);
    out.id = kSlot;
    out.scn[0] = slot.width;
    out.scn[1] = slot.length;
    out.scn[2] = 0;
    out.pts = static_cast<int32_t>(hits.size());
    lprintf(trace::kLevel, "width:  %lf\nlength: %lf\n", slot.width, slot.length);
  }
  lprintf(trace::kMath, ">> slot_meas\n");
  return result == kErrDegenerate ? kErrSlotFit : result;
}

}  // namespace qt7
