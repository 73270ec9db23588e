// Circles in the work plane and spheres: the same regression in two and three dimensions.
#include <algorithm>
#include <limits>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/solvers.h"
#include "qt7/geometry/fits/stand_off.h"
#include "qt7/geometry/form_plot_data.h"
#include "qt7/geometry/tips/tip_vector_comp.h"

namespace qt7 {
namespace {

constexpr int kMostIterations = 20;
constexpr double kExact = 1e-11;     // corrections that change no result any more
constexpr double kLeastBend = 1e-6;  // sine of the angle between chords; below it they are a line

struct Round {
  Vec3 centre;
  double radius = 0;
};

// Coordinates from `first` on count: 1 for circles that lie in the plane Y-Z, 0 for spheres.
double distance_from(const Vec3& centre, const Vec3& point, int first) {
  double squares = 0;
  for (int i = first; i < 3; ++i) squares += (centre[i] - point[i]) * (centre[i] - point[i]);
  return std::sqrt(squares);
}

// The solution of the linear equations |p|^2 = 2 c.p + k: near enough even on short arcs.
Round start_values(std::span<const Vec3> hits, int first) {
  double a[kMaxHits][kMostUnknowns], b[kMaxHits], x[kMostUnknowns];
  const int unknowns = 4 - first, count = static_cast<int>(hits.size());
  const Vec3 middle = centroid(hits);
  Round start = {middle, distance_from(middle, hits[0], first)};
  double size = 0;
  for (const Vec3& hit : hits) size = std::max(size, distance_from(middle, hit, first));
  if (size == 0) return start;
  for (int i = 0; i < count; ++i) {
    b[i] = 0;
    for (int j = first; j < 3; ++j) {
      const double d = (hits[i][j] - middle[j]) / size;
      a[i][j - first] = 2 * d;
      b[i] += d * d;
    }
    a[i][unknowns - 1] = 1;
  }
  if (householder(a, b, x, unknowns, count) != 0) return start;
  double squares = x[unknowns - 1];
  for (int j = first; j < 3; ++j) {
    squares += x[j - first] * x[j - first];
    start.centre[j] = middle[j] + size * x[j - first];
  }
  if (squares > 0) start.radius = size * std::sqrt(squares);
  return start;
}

int regress(std::span<const Vec3> hits, const StandOff& stand_off, int first, Round& round) {
  double a[kMaxHits][kMostUnknowns], b[kMaxHits];
  double delta[kMostUnknowns] = {}, before[kMostUnknowns] = {};
  const int unknowns = 4 - first, count = static_cast<int>(hits.size());
  bool converged = false;
  double last_step = 0;
  for (int iteration = 0; iteration < kMostIterations; ++iteration) {
    for (int i = 0; i < count; ++i) {
      const double distance = distance_from(round.centre, hits[i], first);
      if (distance == 0) return kErrDegenerate;
      for (int j = first; j < 3; ++j) a[i][j - first] = (round.centre[j] - hits[i][j]) / distance;
      a[i][unknowns - 1] = -1;
      b[i] = distance - round.radius - stand_off.further[i];
    }
    if (householder(a, b, delta, unknowns, count) != 0) return kErrSystem;
    for (int j = first; j < 3; ++j) round.centre[j] -= delta[j - first];
    round.radius -= delta[unknowns - 1];

    double step = 0;
    bool small = true;
    for (int j = 0; j < unknowns; ++j) {
      step = std::max(step, std::fabs(delta[j]));
      small = small && (std::fabs(delta[j]) <= D_CIRCLE_EPSILON ||
                        std::fabs(delta[j] - before[j]) <= D_CIRCLE_EPSILON);
    }
    // Once good enough, go on while it still gets better.
    if (converged && step >= last_step) break;
    converged = converged || small;
    if (converged && step <= kExact) break;
    last_step = step;
    std::copy_n(delta, unknowns, before);
  }
  return converged && round.radius > 0 ? kOk : kErrSystem;
}

double sum_of_squares(std::span<const Vec3> hits, const StandOff& stand_off, int first,
                      const Round& round) {
  double sum = 0;
  for (size_t i = 0; i < hits.size(); ++i) {
    const double e =
        distance_from(round.centre, hits[i], first) - round.radius - stand_off.further[i];
    sum += e * e;
  }
  return sum;
}

// A given start serves only when it is nearer than the hits' own: it may be left from elsewhere.
int fit_from(const Round* given, std::span<const Vec3> hits, int first, Round& round) {
  const StandOff alike;
  round = start_values(hits, first);
  if (given &&
      sum_of_squares(hits, alike, first, *given) < sum_of_squares(hits, alike, first, round))
    round = *given;
  return regress(hits, alike, first, round);
}

// Balls of different size tell by their pushes which side of the surface they touched, and which of
// two balls that four hits can lie on. Moved along them to the same distance, the hits show roughly
// where it is, or its mirror image.
int fit_unlike_balls(std::span<const Vec3> hits, std::span<const Vec3> pushes,
                     std::span<const StandOff> sides, int first, Round& round) {
  constexpr double kSameDeviation = 1e-3;
  const Vec3 middle = centroid(hits);
  Scatter scatter;
  if (!find_scatter(hits, scatter)) return kErrDegenerate;
  double best = std::numeric_limits<double>::infinity();
  for (const StandOff& side : sides) {
    std::vector<Vec3> alike(hits.begin(), hits.end());
    for (size_t i = 0; i < hits.size(); ++i)
      alike[i] = alike[i] + side.side * side.further[i] * pushes[i];
    const Round start = start_values(alike, first);
    const double above = dot(start.centre - middle, scatter.axes[2]);
    for (const double mirrored : {0.0, 2 * above}) {
      Round found = start;
      found.centre = found.centre - mirrored * scatter.axes[2];
      if (regress(hits, side, first, found) < 0) continue;
      double turned = 0;
      for (size_t i = 0; i < hits.size(); ++i) {
        Vec3 out = hits[i] - found.centre;
        if (first == 1) out[0] = 0;
        turned += 1 + side.side * dot(out, pushes[i]) / length(out);
      }
      const double deviation = std::sqrt(sum_of_squares(hits, side, first, found) / hits.size());
      const double score = turned / hits.size() + deviation / kSameDeviation;
      if (turned > hits.size() || score >= best) continue;
      best = score;
      round = found;
    }
  }
  return std::isfinite(best) ? kOk : kErrDegenerate;
}

// turn: has brought the hits where the regression wants them; null: they are as they were.
int fit_round(std::span<const Vec3> hits, std::span<const SetPoint> touched,
              const double (*turn)[3], int first, const Round* given, Round& round) {
  std::vector<StandOff> sides;
  if (const int result = possible_stand_offs(touched, sides); result < 0) return result;
  if (sides[0].side == 0) return fit_from(given, hits, first, round);
  std::vector<Vec3> pushes;
  for (const SetPoint& hit : touched) pushes.push_back(turn ? spin(turn, hit.ijk) : Vec3(hit.ijk));
  return fit_unlike_balls(hits, pushes, sides, first, round);
}

void write_size(const Round& round, FeatureRec& out) {
  out.scn[0] = round.radius;
  out.scn[1] = 2 * round.radius;
}

// Touched from inside when the probe moved away from the centre.
int32_t side_bit(const SetPoint& hit, const FeatureRec& feature) {
  return dot(Vec3(hit.xyz) - Vec3(feature.xyz), hit.ijk) > 0 ? 0 : kOutside;
}

// Up to the first compensable hit, any that moved away from the centre decides.
int32_t side_of_sphere(std::span<const SetPoint> hits, const FeatureRec& sphere) {
  for (const SetPoint& hit : hits) {
    if (m_vectleng(hit.ijk) <= D_PT5) continue;
    if (side_bit(hit, sphere) == 0) return 0;
    if (hit.tip_address != -1) break;
  }
  return kOutside;
}

// A single ring of hits lies on spheres of all sizes.
bool lie_in_a_plane(std::span<const Vec3> hits) {
  constexpr double kLeastShare = 1e-3;  // of how far they reach that they stand out of the plane
  Scatter scatter;
  return find_scatter(hits, scatter) && scatter.sizes[2] <= kLeastShare * scatter.sizes[0];
}

class CircleFit {
 public:
  CircleFit(const FeatureRec& workplane, bool no_projection)
      : workplane_(workplane), no_projection_(no_projection) {
    Vec3 normal = workplane.ijk;
    m_orthmat(r_, rt_, normal.v);
  }

  int fit(std::span<SetPoint> hits, const FeatureRec& seed, FeatureRec& out) {
    raise_small_coordinates(hits, D_EN12);
    HitPositions turned(hits);
    turned.spin(rt_);
    const Round given = {spin(rt_, seed.xyz), seed.scn[0]};
    const bool seeded = seed.id & kSeedGiven;
    const int result = fit_round(turned, hits, rt_, 1, seeded ? &given : nullptr, round_);
    lprintf(trace::kMath, "circle_meas_regress: ret = %d\n", result);
    if (result < 0) return result;
    round_.centre[0] = centroid(turned)[0];
    spin(r_, round_.centre).copy_to(out.xyz);
    trace_vector("circle: center spun after regression:", out.xyz);
    write_size(round_, out);
    return kOk;
  }

  void write_statistics(std::span<const SetPoint> hits, FeatureRec& out) const {
    HitPositions turned(hits);
    turned.spin(rt_);
    write_deviations(
        turned.size(), {4, 3},
        [&](int i) { return distance_from(round_.centre, turned[i], 1) - round_.radius; }, out);
  }

  int into_workplane(double point[3]) const {
    return no_projection_ ? kOk : proj_pointplane(point, workplane_.ijk, workplane_.scn[1], point);
  }

 private:
  const FeatureRec& workplane_;
  bool no_projection_;
  double r_[3][3], rt_[3][3];
  Round round_;
};

}  // namespace

int Circle3D(double centre[3], double& radius, const double p1[3], const double p2[3],
             const double p3[3]) {
  FeatureRec circle;
  const int result = circle_3points(p1, p2, p3, circle);
  if (result < 0) return result;
  std::copy_n(circle.xyz, 3, centre);
  radius = circle.scn[0];
  return kOk;
}

int circle_3points(const double p1[3], const double p2[3], const double p3[3], FeatureRec& out) {
  lprintf(trace::kMath, "<< circle_3points\n");
  const Vec3 a = Vec3(p2) - Vec3(p1), b = Vec3(p3) - Vec3(p2), n = cross(a, b);
  const double twice_area = length(n);
  int result = kErrCircleFit;
  if (twice_area > kLeastBend * length(a) * length(b)) {
    // Where the planes that halve both chords meet the plane of the points.
    const Vec3 chords = dot(b, b) * a + dot(a, a) * b;
    const Vec3 centre = Vec3(p2) - 1 / (2 * twice_area * twice_area) * cross(chords, n);
    centre.copy_to(out.xyz);
    (1 / twice_area * n).copy_to(out.ijk);
    write_size({centre, length(centre - Vec3(p1))}, out);
    result = kOk;
  }
  lprintf(trace::kMath, ">> circle_3points: RetVal = %d\n", result);
  return result;
}

int circle_meas(bool plot, const FeatureRec& workplane, bool no_projection, FeatureRec& seed,
                std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 3, kErrCircleFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< circle_meas\n");
  trace_vector("RefIJK = ", workplane.ijk);
  trace_positions("xyz ", hits);
  std::copy_n(workplane.ijk, 3, out.ijk);
  CircleFit circle(workplane, no_projection);
  result = circle.fit(hits, seed, out);
  if (result == kOk) {
    out.refplane = workplane.name.view();
    const SetPoint* deciding = first_compensable(hits);
    out.id = kCircle | (deciding ? side_bit(*deciding, out) : kOutside);
    if (deciding) {
      keep_as_seed(out, seed);
      result = tip_UseVCptbuff(hits, out, workplane);
      if (result == kOk) result = circle.fit(hits, seed, out);
    }
  }
  if (result == kOk) {
    lprintf(trace::kMath, "CIR_MEAS: diameter = %lf\n", out.scn[1]);
    circle.write_statistics(hits, out);
    result = circle.into_workplane(out.xyz);
  }
  if (result == kOk && plot) {
    Vec3 smallest = hits[out.minpt - 1].xyz, largest = hits[out.maxpt - 1].xyz;
    result = circle.into_workplane(smallest.v);
    if (result == kOk) result = circle.into_workplane(largest.v);
    if (result == kOk) result = setupplot(out, hits, workplane.ijk, out.xyz, smallest.v, largest.v);
  }
  result = with_own_error(result, kErrCircleFit);
  lprintf(trace::kMath, ">> circle_meas: RetVal = %d\n", result);
  return result;
}

int sphere_meas(bool compensate, FeatureRec& seed, std::span<SetPoint> hits, FeatureRec& out) {
  int result = check_hits(hits, 4, kErrSphereFit);
  if (result < 0) return result;
  lprintf(trace::kMath, "<< sphere_meas\n");
  Round round;
  const auto fit = [&] {
    raise_small_coordinates(hits, D_EN12);
    const HitPositions positions(hits);
    if (lie_in_a_plane(positions)) return kErrDegenerate;
    const Round given = {seed.xyz, seed.scn[0]};
    const bool seeded = seed.id & kSeedGiven;
    const int failed = fit_round(positions, hits, nullptr, 0, seeded ? &given : nullptr, round);
    if (failed < 0) return failed;
    round.centre.copy_to(out.xyz);
    write_size(round, out);
    return kOk;
  };
  result = fit();
  if (result == kOk) {
    out.id = (compensate ? kSphere : kUncompensatedSphere) | side_of_sphere(hits, out);
    if (compensate && first_compensable(hits)) {
      keep_as_seed(out, seed);
      result = tip_UseVCptbuff(hits, out);
      if (result == kOk) result = fit();
    }
  }
  if (result == kOk)
    write_deviations(
        static_cast<int>(hits.size()), {4, 4},
        [&](int i) { return length(Vec3(hits[i].xyz) - round.centre) - round.radius; }, out);
  lprintf(trace::kMath, ">> sphere_meas\n");
  return with_own_error(result, kErrSphereFit);
}

}  // namespace qt7
