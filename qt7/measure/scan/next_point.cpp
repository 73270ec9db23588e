#include "qt7/measure/scan/next_point.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "qt7/foundation/log.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/measure/scan/scan_touch.h"

namespace qt7 {
namespace {

constexpr double kCos3Degrees = 0.998629535, kCos80Degrees = 0.173648178;
constexpr double kUsualStep_rad = 0.174532863, kWidestStep_rad = 0.698131451;

// The new point takes the slot of the oldest.
struct Slots {
  explicit Slots(int num) : oldest((num - 1) % 3), middle(num % 3), latest((num + 1) % 3) {}
  const int oldest, middle, latest;
};

int unit_chord(const Vec3& from, const Vec3& to, Vec3& chord) {
  chord = to - from;
  return normalise(chord);
}

// Along the nominal line.
int order_0(CTAPPRX& line) {
  line.approach = line.svect;
  line.guess = line.sp + (line.num - 1) * line.max_increment * line.lv;
  std::ranges::fill(line.lastvec, line.approach);
  return 0;
}

// Straight on.
int order_1(CTAPPRX& line) {
  const Slots slot(line.num);
  Vec3 chord;
  if (const int error = unit_chord(line.pts[slot.middle], line.pts[slot.latest], chord))
    return error;
  line.approach = cross(line.pv, chord);
  if (dot(line.lastvec[slot.latest], line.approach) < 0) line.approach = -line.approach;
  line.guess = line.pts[slot.latest] + line.max_increment * chord;
  line.lastvec[slot.oldest] = line.approach;
  return 0;
}

int last_chords(const CTAPPRX& line, Vec3& earlier, Vec3& later) {
  const Slots slot(line.num);
  const int error = unit_chord(line.pts[slot.oldest], line.pts[slot.middle], earlier);
  return error ? error : unit_chord(line.pts[slot.middle], line.pts[slot.latest], later);
}

// 1: the probe works inside the curve, away from its centre. -1: outside.
double probing_sense(const CTAPPRX& line, const Vec3& centre) {
  const Slots slot(line.num);
  double outwards = 0;
  for (const int i : {slot.middle, slot.oldest, slot.latest}) {
    outwards = dot(line.pts[i] - centre, line.lastvec[i]);
    if (std::abs(outwards) > kCos80Degrees) break;
  }
  return outwards >= 0 ? 1 : -1;
}

double step_rad(const CTAPPRX& line, double radius) {
  const double usual_arc = kUsualStep_rad * radius;
  if (usual_arc < line.min_increment) return std::min(line.min_increment / radius, kWidestStep_rad);
  return usual_arc > line.max_increment ? line.max_increment / radius : kUsualStep_rad;
}

// On the circle through the last three points.
int order_2(CTAPPRX& line) {
  const Slots slot(line.num);
  Vec3 earlier, later;
  if (const int error = last_chords(line, earlier, later)) return error;
  if (dot(earlier, later) < 0) {
    lprintf(0, "ORDER_2: SWITCHING THE LAST TWO SCAN POINTS !\n");
    std::printf("\a! PROBLEMS IN ORDER_2: SWITCHING THE LAST TWO SCAN POINTS !\n");
    std::swap(line.pts[slot.middle], line.pts[slot.latest]);
    if (const int error = last_chords(line, earlier, later)) return error;
  }
  if (dot(earlier, later) > kCos3Degrees) return order_1(line);

  Vec3 axis = cross(earlier, later);
  if (const int error = normalise(axis)) return error;
  const Vec3 middle = line.pts[slot.middle], latest = line.pts[slot.latest];
  FeatureRec circle;
  if (const int error = circle_3points(line.pts[slot.oldest].v, middle.v, latest.v, circle))
    return error;
  const Vec3 centre = circle.xyz;
  const double radius = circle.scn[0];
  lprintf(kScanTrace, "circle3pts: xyzr = %lf %lf %lf %lf\n", centre[0], centre[1], centre[2],
          radius);

  Vec3 x;
  if (const int error = unit_chord(centre, latest, x)) return error;
  const double sense = probing_sense(line, centre), angle = step_rad(line, radius);
  lprintf(kScanTrace, "angle = %lf\n", angle * RADI);
  const Vec3 outwards = std::cos(angle) * x + std::sin(angle) * cross(axis, x);
  line.guess = centre + radius * outwards;
  line.lastvec[slot.oldest] = line.approach = sense * outwards;
  line.lastvec[slot.middle] = sense * (middle - centre);
  line.lastvec[slot.latest] = sense * (latest - centre);
  return 0;
}

}  // namespace

int getapprox(CTAPPRX& line) {
  const auto order = line.num <= 2 ? order_0 : line.num == 3 ? order_1 : order_2;
  if (const int error = order(line)) return error;
  lprintf(kScanTrace, "getapprox:\n");
  trace_in_scan("xyz", line.guess);
  trace_in_scan("ijk", line.approach);
  return 0;
}

}  // namespace qt7
