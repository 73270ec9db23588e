#include "iges/curve_points.h"

#include <algorithm>
#include <vector>

namespace qt7::iges {
namespace {

constexpr double kLeastSweepRad = 0.0001;  // a closed curve's ends may differ by as much

double open_or_whole(double sweep_rad) { return sweep_rad < kLeastSweepRad ? D_2PI : sweep_rad; }

Curve straight(const Vec3& start, const Vec3& end) {
  return {length(end - start),
          [start, along = unit(end - start)](double s) { return start + s * along; }, true};
}

Curve circular(const Arc& arc) {
  const auto point_after = [arc](double s) {
    return arc.centre + arc.from_centre(arc.start_rad + (arc.radius > 0 ? s / arc.radius : 0));
  };
  return {open_or_whole(arc.sweep_rad()) * arc.radius, point_after, true};
}

// A x^2 + B x y + C y^2 + D x + E y + F = 0 at the height of its ends.
struct Conic {
  double A, B, C, D, E, F;
  Vec3 start, end;

  // Senders leave rounding errors where a coefficient should be 0.
  bool lacks(double coefficient, int degree) const {
    const double reach = std::max(std::hypot(start[0], start[1]), std::hypot(end[0], end[1]));
    const double squares = std::max(std::abs(A), std::abs(C)) * reach * reach;
    return std::abs(coefficient) * std::pow(reach, degree) <= 1e-9 * squares;
  }
  bool is_centred() const { return lacks(B, 2) && lacks(D, 1) && lacks(E, 1); }

  // With x and y exchanged.
  Conic flipped() const {
    return {C, B, A, E, D, F, {start[1], start[0], start[2]}, {end[1], end[0], end[2]}};
  }
};

// A curve in its own system, from one value of its parameter to another.
struct Path {
  std::function<Vec3(double)> point;
  double from, to;
};

std::optional<Path> flipped(std::optional<Path> path) {
  if (!path) return {};
  const auto point = [unflipped = path->point](double t) {
    const Vec3 p = unflipped(t);
    return Vec3(p[1], p[0], p[2]);
  };
  return Path{point, path->from, path->to};
}

std::optional<Path> ellipse(const Conic& c) {
  if (!c.is_centred() || c.A * c.F >= 0 || c.C * c.F >= 0) return {};
  const double a = std::sqrt(-c.F / c.A), b = std::sqrt(-c.F / c.C), z = c.start[2];
  const double from = std::atan2(c.start[1] / b, c.start[0] / a);
  const double sweep = std::atan2(c.end[1] / b, c.end[0] / a) - from;
  return Path{[=](double t) { return Vec3(a * std::cos(t), b * std::sin(t), z); }, from,
              from + open_or_whole(sweep < 0 ? sweep + D_2PI : sweep)};
}

// One whose branches cross the x axis.
std::optional<Path> hyperbola(const Conic& c) {
  const bool on_one_branch = c.start[0] * c.end[0] > 0;
  if (!c.is_centred() || c.A * c.F >= 0 || c.C * c.F <= 0 || !on_one_branch) return {};
  const double a = std::copysign(std::sqrt(-c.F / c.A), c.start[0]);
  const double b = std::sqrt(c.F / c.C), z = c.start[2];
  return Path{[=](double t) { return Vec3(a * std::cosh(t), b * std::sinh(t), z); },
              std::asinh(c.start[1] / b), std::asinh(c.end[1] / b)};
}

// One around the y axis.
std::optional<Path> parabola(const Conic& c) {
  if (c.A == 0 || c.E == 0) return {};
  if (!c.lacks(c.B, 2) || !c.lacks(c.C, 2) || !c.lacks(c.D, 1) || !c.lacks(c.F, 0)) return {};
  return Path{[k = -c.A / c.E, z = c.start[2]](double x) { return Vec3(x, k * x * x, z); },
              c.start[0], c.end[0]};
}

std::optional<Path> conic_path(const IgesEntity& e) {
  enum Form { kUnknown, kEllipse, kHyperbola, kParabola };
  const Conic conic{e.real(0),
                    e.real(1),
                    e.real(2),
                    e.real(3),
                    e.real(4),
                    e.real(5),
                    {e.real(7), e.real(8), e.real(6)},
                    {e.real(9), e.real(10), e.real(6)}};
  const auto either_way = [&](auto path_of) {
    const std::optional<Path> path = path_of(conic);
    return path ? path : flipped(path_of(conic.flipped()));
  };
  switch (e.form.value) {
    case kUnknown:
    case kEllipse:
      return ellipse(conic);
    case kHyperbola:
      return either_way(hyperbola);
    case kParabola:
      return either_way(parabola);
    default:
      return {};
  }
}

// Lengths are taken along short chords; the points lie on the curve itself.
Curve measured_along(const Path& path, const Placement& placement) {
  constexpr std::size_t kChords = 2048;
  const auto point = [path](double chords) {
    return path.point(path.from + (path.to - path.from) * chords / kChords);
  };
  std::vector<double> lengths = {0};
  Vec3 last = point(0);
  for (std::size_t i = 1; i <= kChords; ++i) {
    const Vec3 next = point(static_cast<double>(i));
    lengths.push_back(lengths.back() + length(next - last));
    last = next;
  }
  const auto point_after = [=](double s) {
    const auto end = std::upper_bound(lengths.begin() + 1, lengths.end() - 1, s);
    const double chord = *end - end[-1];
    const double share = chord > 0 ? (s - end[-1]) / chord : 0;
    return placement.RotTrans(point(static_cast<double>(end - lengths.begin() - 1) + share));
  };
  return {lengths.back(), point_after, false};
}

}  // namespace

std::optional<Curve> curve_of(const IgesEntity& entity, const Placement& placement) {
  const auto point = [&](std::size_t first) {
    return placement.RotTrans(vector_at(entity, first));
  };
  switch (entity.type) {
    case kPoint:
      return straight(point(0), point(0));
    case kLine:
      return straight(point(0), point(3));
    case kCircularArc:
      return circular(Arc(entity, placement));
    case kConicArc:
      if (const std::optional<Path> path = conic_path(entity))
        return measured_along(*path, placement);
  }
  return {};
}

Spread spread_along(const Curve& curve, double spacing, double edge_offset) {
  if (curve.length == 0) return {};
  double offset = 0;
  if (curve.keeps_off_edges)
    offset = curve.length > 2 * edge_offset ? edge_offset : curve.length / 4;
  const double used = curve.length - 2 * offset;
  const double between =
      std::max(1.0, std::trunc(used / spacing) - (std::fmod(used, spacing) == 0 ? 1 : 0));
  return {offset, used / (between + 1), between + 2};
}

}  // namespace qt7::iges
