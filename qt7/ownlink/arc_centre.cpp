#include "qt7/ownlink/arc_centre.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"

namespace qt7::own {
namespace {

constexpr int kMostRounds = 10;
constexpr double kShortest_mm = 0.001, kAgreement_counts = 10, kFlattest = 1e-9;

bool GoodCenter(const Vec3& a, const Vec3& b, const double scale[3]) {
  const auto counts = [scale](const Vec3& v) {
    return length({v[0] * scale[0], v[1] * scale[1], v[2] * scale[2]});
  };
  const double difference = std::abs(counts(a) - counts(b));
  lprintf(trace::kVmodule, "GoodCenter: difference (in ticks) = %lf\n", difference);
  return difference <= kAgreement_counts;
}

// From the chord's middle to the centre, as one of the two radii has it.
double distance_by(const Vec3& radius, const Vec3& chord) {
  const double half = length(chord) / 2;
  return std::sqrt(std::max(0.0, dot(radius, radius) + half * half - std::abs(dot(radius, chord))));
}

int degenerate() {
  lprintf(trace::kVmodule, "adjust_center: ERROR => E_MATH\n");
  return kErrDegenerate;
}

}  // namespace

int adjust_center(const Vec3& start, const Vec3& end, const double counts_per_mm[3], Vec3& centre) {
  const Vec3 chord = end - start, middle = 0.5 * (start + end);
  for (int round = 0; round < kMostRounds; ++round) {
    const Vec3 a = start - centre, b = end - centre;
    if (std::min({length(a), length(b), length(chord) / 2}) < kShortest_mm) return degenerate();
    Vec3 across = cross(cross(a, b), chord);
    // Half a circle, which could lie in any plane.
    if (!(length(across) > kFlattest * length(a) * length(b) * length(chord))) return degenerate();
    if (dot(centre - middle, across) < 0) across = -across;
    centre = middle + (distance_by(a, chord) + distance_by(b, chord)) / 2 / length(across) * across;
    if (GoodCenter(a, b, counts_per_mm)) return 0;
  }
  lprintf(trace::kVmodule, "adjust_center - will not converge\n");
  return kErrDegenerate;
}

}  // namespace qt7::own
