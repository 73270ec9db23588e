// The mean of hits, and the line through them in the work plane.
#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/stand_off.h"
#include "qt7/geometry/form_plot_data.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

bool all_compensated(std::span<const SetPoint> hits) {
  return std::all_of(hits.begin(), hits.end(),
                     [](const SetPoint& hit) { return hit.tip_address == -1; });
}

void average(std::span<const SetPoint> hits, FeatureRec& out) {
  Vec3 direction;
  for (const SetPoint& hit : hits) direction = direction + Vec3(hit.ijk);
  m_normvect(direction.v, out.ijk);
  centroid(HitPositions(hits)).copy_to(out.xyz);
}

struct Line {
  Vec3 place, direction;
  double extent = 0;  // sum of the squared distances from the middle
};

// The principal direction of the hits within the plane Y-Z, from the first hit to the last.
Line principal_line(const HitPositions& hits) {
  const Vec3 middle = centroid(hits);
  double mixed = 0, difference = 0, extent = 0;
  for (const Vec3& hit : std::span<const Vec3>(hits)) {
    const Vec3 d = hit - middle;
    mixed += d[1] * d[2];
    difference += d[1] * d[1] - d[2] * d[2];
    extent += d[1] * d[1] + d[2] * d[2];
  }
  const double angle = difference != 0 ? std::atan(2 * mixed / difference) / 2 : D_PI4;
  const auto squares_beside = [&](const Vec3& direction) {
    double sum = 0;
    for (const Vec3& hit : std::span<const Vec3>(hits)) {
      const double beside =
          direction[2] * (hit[1] - middle[1]) - direction[1] * (hit[2] - middle[2]);
      sum += beside * beside;
    }
    return sum;
  };
  Vec3 along = {0, std::cos(angle), std::sin(angle)};
  const Vec3 across = {0, -along[2], along[1]};
  if (squares_beside(along) > squares_beside(across)) along = across;
  const Vec3 whole = hits[hits.size() - 1] - hits[0];
  return {middle, whole[1] * along[1] + whole[2] * along[2] < 0 ? -along : along, extent};
}

int line_meas_dev(std::span<const SetPoint> hits, const FeatureRec& workplane, FeatureRec& out) {
  Vec3 place = out.xyz, direction = out.ijk;
  if (hits.size() >= 3)
    if (const int result = proj_lineplane(place.v, direction.v, workplane.ijk, workplane.scn[1]);
        result < 0)
      return result;
  // Positive on the side that direction x normal points to.
  const Vec3 across = cross(direction, workplane.ijk);
  write_deviations(
      static_cast<int>(hits.size()), {3, 2},
      [&](int i) { return dot(Vec3(hits[i].xyz) - place, across); }, out);
  return kOk;
}

int plot_line(const FeatureRec& workplane, bool no_projection, std::span<const SetPoint> hits,
              const FeatureRec& out) {
  Vec3 smallest = hits[out.minpt - 1].xyz, largest = hits[out.maxpt - 1].xyz;
  if (!no_projection)
    for (Vec3* extreme : {&smallest, &largest})
      if (const int result =
              proj_pointplane(extreme->v, workplane.ijk, workplane.scn[1], extreme->v);
          result < 0)
        return result;
  return setupplot(out, hits, workplane.ijk, out.xyz, smallest.v, largest.v);
}

int fit_line(const FeatureRec& workplane, bool no_projection, std::span<const SetPoint> hits,
             FeatureRec& out) {
  double r[3][3], rt[3][3];
  Vec3 normal = workplane.ijk;
  m_orthmat(r, rt, normal.v);
  HitPositions turned(hits);
  turned.spin(rt);
  Line line = principal_line(turned);
  if (!(line.extent > D_EN08)) return kErrDegenerate;
  line.place = spin(r, line.place);
  line.direction = spin(r, line.direction);
  if (!no_projection)
    if (const int result =
            proj_lineplane(line.place.v, line.direction.v, workplane.ijk, workplane.scn[1]);
        result < 0)
      return result;
  line.place.copy_to(out.xyz);
  return m_normvect(line.direction.v, out.ijk);
}

// Balls of different size turn the line through their centres, and so the way back to the surface:
// each round takes most of what is left.
int fit_centres(const FeatureRec& workplane, bool no_projection, std::span<const SetPoint> hits,
                FeatureRec& out) {
  constexpr int kMostRounds = 10;
  constexpr double kSettled = 1e-10;
  std::vector<StandOff> sides;
  int result = possible_stand_offs(hits, sides);
  if (result == kOk) result = fit_line(workplane, no_projection, hits, out);
  if (sides[0].side == 0) return result;
  const Vec3 push = first_compensable(hits)->ijk;
  Vec3 before;
  for (int i = 0; i < kMostRounds && result == kOk && length(before - out.ijk) > kSettled; ++i) {
    before = out.ijk;
    const Vec3 side = cross(before, workplane.ijk);
    const Vec3 outwards = dot(side, push) > 0 ? -side : side;
    result = fit_line(workplane, no_projection, at_equal_distance(hits, sides[0], outwards), out);
  }
  return result;
}

}  // namespace

void SetProbeCompInfo(FeatureRec& out, int32_t tip_address, int diameter_selector, int mode,
                      double table_angle) {
  out.scn[0] = mode == 1 ? -1.0 : tip_address;
  out.scn[1] = table_angle;
  out.scn[2] = diameter_selector;
  out.probecomp = mode == 1;
}

int point_meas(int compensate, std::span<SetPoint> hits, FeatureRec& out) {
  if (const int result = check_hits(hits, 1, kErrDegenerate); result < 0) return result;
  lprintf(trace::kMath, "<< point_meas\n");
  out.id = kPoint;
  const int32_t tip_address = hits[0].tip_address;
  if (compensate == 1)
    if (const int result = tip_UseVCptbuff(hits, out); result < 0) return result;
  average(hits, out);
  const int minpt = out.minpt, maxpt = out.maxpt;
  write_deviations(
      static_cast<int>(hits.size()), {2, 1},
      [&](int i) { return length(Vec3(hits[i].xyz) - Vec3(out.xyz)); }, out);
  out.minpt = minpt;
  out.maxpt = maxpt;
  SetProbeCompInfo(out, tip_address, hits[0].diameter_selector,
                   all_compensated(hits) ? 1 : compensate, hits[0].table_angle);
  lprintf(trace::kMath, ">> point_meas\n");
  return kOk;
}

int line_meas(bool plot, const FeatureRec& workplane, bool no_projection, std::span<SetPoint> hits,
              FeatureRec& out) {
  int result = check_hits(hits, 2, kErrLineFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< line_meas\n");
  const bool compensate = first_compensable(hits) != nullptr;
  out.refplane = workplane.name.view();
  out.id = kLine;
  raise_small_coordinates(hits, D_EN06);
  result = fit_centres(workplane, no_projection, hits, out);
  if (result == kOk && compensate) {
    result = tip_UseVCptbuff(hits, out, workplane);
    if (result == kOk) result = fit_line(workplane, no_projection, hits, out);
  }
  if (result == kOk) result = line_meas_dev(hits, workplane, out);
  if (result == kOk) {
    SetProbeCompInfo(out, hits[0].tip_address, hits[0].diameter_selector, compensate,
                     hits[0].table_angle);
    if (plot) result = plot_line(workplane, no_projection, hits, out);
  }
  result = with_own_error(result, kErrLineFit);
  lprintf(trace::kMath, ">> line_meas: RetVal = %d\n", result);
  return result;
}

}  // namespace qt7
