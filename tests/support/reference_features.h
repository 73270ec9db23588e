// Hits on features whose true answer is known: the deviations are at right angles to everything
// that a fit can change, so that the least-squares feature is exactly the nominal one.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7::reference {

class Random {
 public:
  explicit Random(uint64_t seed) : state_(seed * 2 + 1) {}
  double between(double low, double high) {
    state_ ^= state_ << 13, state_ ^= state_ >> 7, state_ ^= state_ << 17;
    return low + (high - low) * static_cast<double>(state_ >> 11) / 9007199254740992.0;
  }
  int whole(int low, int high) { return static_cast<int>(between(low, high + 0.999999)); }
  Vec3 direction() {
    const double z = between(-1, 1), a = between(0, D_2PI), s = std::sqrt(1 - z * z);
    return {s * std::cos(a), s * std::sin(a), z};
  }

 private:
  uint64_t state_;
};

struct Shape {
  int32_t kind = kCylinder;
  double radius = 10;  // of a cone half way up; half the side of a plane, half a line's length
  double height = 20;
  double arc = D_2PI;         // of the circumference that is touched
  double half_angle = D_PI6;  // of a cone
  double noise = 0;           // largest deviation, roughly
  int hits = 16;
  int levels = 2;
  bool in_space = false;  // a line that deviates in both directions
  Vec3 place, axis = {0, 0, 1};
};

struct Truth {
  std::vector<SetPoint> hits;
  Vec3 place, axis;  // a cone's place is its apex, and its axis points there
  double radius = 0, half_angle = 0;
  double form = 0, squares = 0;
};

namespace detail {

struct SurfacePoint {
  Vec3 at, normal;
  double along = 0;  // the generator of a cone
};

inline Vec3 beside(const Vec3& axis) {
  const Vec3 unit = std::fabs(axis[0]) < 0.7 ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
  const Vec3 x = cross(unit, axis);
  return 1 / length(x) * x;
}

inline SurfacePoint surface_point(const Shape& shape, double around, double up) {
  const Vec3 x = beside(shape.axis), y = cross(shape.axis, x);
  const Vec3 out = std::cos(around) * x + std::sin(around) * y;
  switch (shape.kind) {
    case kLine:
      return {shape.place + up * shape.radius * 2 * x, y};
    case kPlane:
      return {shape.place + shape.radius * std::sqrt(std::fabs(up + 0.5) + 0.1) * out, shape.axis};
    case kCircle:
      return {shape.place + shape.radius * out, out};
    case kSphere: {
      const Vec3 n = std::cos(up * 2) * out + std::sin(up * 2) * shape.axis;
      return {shape.place + shape.radius * n, n};
    }
    case kCone: {
      const double t = up * shape.height;
      const double radius = shape.radius - t * std::tan(shape.half_angle);
      return {shape.place + t * shape.axis + radius * out,
              std::cos(shape.half_angle) * out + std::sin(shape.half_angle) * shape.axis,
              t / std::cos(shape.half_angle)};
    }
    default:
      return {shape.place + up * shape.height * shape.axis + shape.radius * out, out};
  }
}

// Takes all that shifts, turns and changes of size could explain out of the deviations.
inline void keep_unexplained(const std::vector<SurfacePoint>& points, const Vec3& middle,
                             double size, std::vector<double>& deviations) {
  std::vector<std::vector<double>> columns(8);
  for (const SurfacePoint& point : points) {
    const Vec3 turn = cross(1 / size * (point.at - middle), point.normal);
    for (int i = 0; i < 3; ++i) {
      columns[i].push_back(point.normal[i]);
      columns[3 + i].push_back(turn[i]);
    }
    columns[6].push_back(1);
    columns[7].push_back(point.along / size);
  }
  const auto product = [](const std::vector<double>& a, const std::vector<double>& b) {
    double sum = 0;
    for (size_t i = 0; i < a.size(); ++i) sum += a[i] * b[i];
    return sum;
  };
  const auto take_out = [&](const std::vector<double>& unit, std::vector<double>& from) {
    const double part = product(unit, from);
    for (size_t i = 0; i < from.size(); ++i) from[i] -= part * unit[i];
  };
  std::vector<std::vector<double>> units;
  for (std::vector<double>& column : columns) {
    const double before = std::sqrt(product(column, column));
    for (int twice = 0; twice < 2; ++twice)
      for (const auto& unit : units) take_out(unit, column);
    const double after = std::sqrt(product(column, column));
    if (after <= 1e-9 * before || after == 0) continue;
    for (double& value : column) value /= after;
    units.push_back(column);
  }
  for (int twice = 0; twice < 2; ++twice)
    for (const auto& unit : units) take_out(unit, deviations);
}

}  // namespace detail

inline void shuffle(std::vector<SetPoint>& hits, Random& random) {
  for (int i = static_cast<int>(hits.size()) - 1; i > 0; --i)
    std::swap(hits[i], hits[random.whole(0, i)]);
}

// Hits go round level by level, as a measuring program takes them.
inline Truth make_truth(const Shape& shape, Random& random) {
  std::vector<detail::SurfacePoint> points;
  const int per_level = (shape.hits + shape.levels - 1) / shape.levels;
  const double start = random.between(0, D_2PI);
  const double step = shape.arc / (shape.arc > 6.28 ? per_level : std::max(per_level - 1, 1));
  for (int i = 0; i < shape.hits; ++i) {
    const int level = i / per_level;
    const double up = shape.kind == kLine ? static_cast<double>(i) / (shape.hits - 1) - 0.5
                      : shape.levels > 1  ? static_cast<double>(level) / (shape.levels - 1) - 0.5
                                          : 0;
    points.push_back(detail::surface_point(shape, start + step * (i % per_level), up));
  }
  std::vector<double> deviations, sideways;
  Vec3 middle;
  for (const auto& point : points) {
    deviations.push_back(random.between(-shape.noise, shape.noise));
    sideways.push_back(shape.in_space ? random.between(-shape.noise, shape.noise) : 0);
    middle = middle + 1.0 / shape.hits * point.at;
  }
  double size = 0;
  for (const auto& point : points) size = std::max(size, length(point.at - middle));
  detail::keep_unexplained(points, middle, size, deviations);
  if (shape.in_space) {
    std::vector<detail::SurfacePoint> turned = points;
    for (auto& point : turned) point.normal = shape.axis;
    detail::keep_unexplained(turned, middle, size, sideways);
  }

  Truth truth;
  for (size_t i = 0; i < points.size(); ++i) {
    SetPoint hit;
    (points[i].at + deviations[i] * points[i].normal + sideways[i] * shape.axis).copy_to(hit.xyz);
    (-points[i].normal).copy_to(hit.ijk);
    hit.tip_address = -1;
    truth.hits.push_back(hit);
    truth.squares += deviations[i] * deviations[i] + sideways[i] * sideways[i];
  }
  const auto [least, most] = std::minmax_element(deviations.begin(), deviations.end());
  truth.form = *most - *least;
  if (shape.in_space) {
    // Distances from a line in space have no sign.
    truth.form = 0;
    for (size_t i = 0; i < points.size(); ++i)
      truth.form = std::max(truth.form, std::hypot(deviations[i], sideways[i]));
  }
  truth.place = shape.place;
  truth.axis = shape.kind == kLine ? detail::beside(shape.axis) : shape.axis;
  truth.radius = shape.radius;
  if (shape.kind == kCone) {
    truth.half_angle = shape.half_angle;
    truth.place = shape.place + shape.radius / std::tan(shape.half_angle) * shape.axis;
  }
  return truth;
}

}  // namespace qt7::reference
