// What the fits have in common: checks of the hits, copies to compute with, and the statistics.
#pragma once
#include <array>
#include <span>

#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

// Positions of hits to compute with, so that the caller's stay as they are.
class HitPositions {
 public:
  explicit HitPositions(std::span<const SetPoint> hits) : count_(static_cast<int>(hits.size())) {
    for (int i = 0; i < count_; ++i) at_[i] = hits[i].xyz;
  }
  void spin(const double m[3][3]) {
    for (int i = 0; i < count_; ++i) at_[i] = qt7::spin(m, at_[i]);
  }
  int size() const { return count_; }
  const Vec3& operator[](int i) const { return at_[i]; }
  operator std::span<const Vec3>() const { return {at_.data(), static_cast<size_t>(count_)}; }

 private:
  std::array<Vec3, kMaxHits> at_;
  int count_;
};

// kErrTooFewHits, kErrTooManyHits, or the fit's own error for values that are no finite numbers.
int check_hits(std::span<const SetPoint> hits, int least, int own_error);

// Coordinates nearer to 0 become the limit itself.
void raise_small_coordinates(std::span<SetPoint> hits, double limit);

// The first hit that is a ball centre and knows where the probe came from; null: none needs
// compensation.
const SetPoint* first_compensable(std::span<const SetPoint> hits);

Vec3 centroid(std::span<const Vec3> points);

struct Scatter {
  std::array<Vec3, 3> axes;  // the last is that of the least scatter
  double sizes[3] = {};      // mean distances along them
};
bool find_scatter(std::span<const Vec3> points, Scatter& scatter);

double distance_from_axis(const Vec3& point, const Vec3& axis_point, const Vec3& axis);

// kOutside unless the probe moved away from the feature's axis.
int32_t side_of_axis(const SetPoint& hit, const FeatureRec& feature);

// Degenerate geometry and failed mathematical functions are reported as the fit's own error.
int with_own_error(int result, int own_error);

// Into the log while debug word MATH is on.
void trace_vector(const char* label, const Vec3& v);
void trace_positions(const char* label, std::span<const SetPoint> hits);

// Keeps a first result as the start of the second fit.
void keep_as_seed(const FeatureRec& result, FeatureRec& seed);

inline constexpr uint32_t kAnyCategory = 0x3fffffff;  // of the log

struct DeviationRules {
  int least_hits;    // with fewer everything is 0
  int unknowns;      // of the feature; taken off the hits for the standard deviation
  double start = 0;  // of the smallest deviation; the largest starts with the opposite
};

// Statistics and form error of the record; at(i) is the deviation of hit i.
template <typename DeviationAt>
void write_deviations(int hits, const DeviationRules& rules, DeviationAt at, FeatureRec& out) {
  out.pts = hits;
  out.minpt = out.maxpt = 1;
  out.sdev = out.dmin = out.dmax = out.dmean = out.form = 0;
  if (hits < rules.least_hits) return;
  double smallest = rules.start, largest = -rules.start, sum = 0, squares = 0;
  for (int i = 0; i < hits; ++i) {
    const double d = at(i);
    if (d < smallest) smallest = d, out.minpt = i + 1;
    if (d > largest) largest = d, out.maxpt = i + 1;
    sum += d;
    squares += d * d;
  }
  out.dmin = smallest;
  out.dmax = largest;
  out.dmean = sum / hits;
  if (hits > rules.unknowns) out.sdev = std::sqrt(squares / (hits - rules.unknowns));
  out.form = std::fabs(largest - smallest);
}

}  // namespace qt7
