#include "qt7/geometry/fits/axial_solver.h"

#include <array>
#include <limits>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/solvers.h"

namespace qt7 {
namespace {

constexpr int kMostIterations = 100, kMostSearching = 40;
constexpr double kMostDamping = 1e10;
// What an unknown must change at the hits beyond all others, squared. Too few places, or a single
// level, leave one without effect.
constexpr double kLeastAdded = 1e-13;

using Unknowns = std::array<double, kMostUnknowns>;

// Moves the place along the axis to where it is next to the middle of the hits: there a shift and a
// tilt of the axis hardly depend on each other.
void recentre(const Vec3& middle, AxialSurface& surface) {
  const double along = dot(middle - surface.place, surface.axis);
  surface.place = surface.place + along * surface.axis;
  surface.offset -= along * std::sin(surface.angle);
}

// Normal equations for small changes: two shifts and two tilts across the axis, the offset, and for
// cones the angle. So no direction of the axis is special.
class Equations {
 public:
  Equations(const AxialSurface& surface, int unknowns)
      : surface_(surface), sides_(surface.axis), unknowns_(unknowns) {}

  bool build(const AxialHits& hits) {
    const double c = std::cos(surface_.angle), s = std::sin(surface_.angle);
    for (int hit = 0; hit < hits.count(); ++hit) {
      const Vec3 d = hits.at[hit] - surface_.place;
      const double x = dot(d, sides_.x), y = dot(d, sides_.y), h = dot(d, surface_.axis);
      const double radius = std::sqrt(x * x + y * y);
      if (!(radius > 0)) return false;
      const double e = radius * c + h * s - surface_.offset - hits.stand_off->further[hit];
      const double along = s - c * h / radius;
      const Unknowns row = {-c * x / radius,   -c * y / radius, along * x, along * y, -1,
                            h * c - radius * s};
      for (int i = 0; i < unknowns_; ++i) {
        right_[i] -= e * row[i];
        for (int j = i; j < unknowns_; ++j) matrix_[i][j] += row[i] * row[j];
      }
    }
    for (int i = 0; i < unknowns_; ++i)
      for (int j = 0; j < i; ++j) matrix_[i][j] = matrix_[j][i];
    return true;
  }

  bool solve(Care care, double damping, AxialSurface& next) const {
    double m[kMostUnknowns][kMostUnknowns];
    std::copy_n(&matrix_[0][0], kMostUnknowns * kMostUnknowns, &m[0][0]);
    for (int i = 0; i < unknowns_; ++i) m[i][i] *= 1 + damping;
    Unknowns change = right_;
    if (care == Care::kSearch) {
      if (!solve_symmetric(m, change)) return false;
    } else {
      int rows[kMostUnknowns];
      double sign;
      if (ludcmp(m, unknowns_, rows, sign) != 0) return false;
      lubksb(m, unknowns_, rows, change.data());
    }
    next = surface_;
    next.place = next.place + change[0] * sides_.x + change[1] * sides_.y;
    next.axis = next.axis + change[2] * sides_.x + change[3] * sides_.y;
    next.axis = 1 / length(next.axis) * next.axis;
    next.offset += change[4];
    next.angle += change[5];
    return true;
  }

  // What the least determined change moves the hits, squared. 0 when they leave the surface free.
  double least_hold(double size) const {
    const double units[] = {1, 1, size, size, 1, size};  // tilts and angles move hits this far
    double m[kMostUnknowns][kMostUnknowns];
    for (int i = 0; i < unknowns_; ++i)
      for (int j = 0; j < unknowns_; ++j) m[i][j] = matrix_[i][j] / (units[i] * units[j]);
    double added = 0;
    for (int step = 0; step < unknowns_; ++step) {
      int largest = 0;
      for (int i = 1; i < unknowns_; ++i)
        if (m[i][i] > m[largest][largest]) largest = i;
      added = m[largest][largest];
      if (!(added > 0)) return 0;
      Unknowns row;
      std::copy_n(m[largest], unknowns_, row.begin());
      for (int i = 0; i < unknowns_; ++i)
        for (int j = 0; j < unknowns_; ++j) m[i][j] -= row[i] * row[j] / added;
      m[largest][largest] = 0;
    }
    return added;
  }

 private:
  // Without looking for the switch of the debug file each time, as the general solver does.
  bool solve_symmetric(double m[][kMostUnknowns], Unknowns& x) const {
    for (int k = 0; k < unknowns_; ++k) {
      if (!(m[k][k] > 1e-14 * matrix_[k][k])) return false;
      for (int i = k + 1; i < unknowns_; ++i) {
        const double factor = m[k][i] / m[k][k];
        for (int j = i; j < unknowns_; ++j) m[i][j] -= factor * m[k][j];
        x[i] -= factor * x[k];
      }
    }
    for (int k = unknowns_ - 1; k >= 0; --k) {
      for (int j = k + 1; j < unknowns_; ++j) x[k] -= m[k][j] * x[j];
      x[k] /= m[k][k];
    }
    return true;
  }

  const AxialSurface& surface_;
  Sides sides_;
  int unknowns_;
  double matrix_[kMostUnknowns][kMostUnknowns] = {};
  Unknowns right_ = {};
};

}  // namespace

Sides::Sides(const Vec3& axis) {
  Vec3 unit;
  unit[std::fabs(axis[0]) < 0.6 ? 0 : 1] = 1;
  x = cross(axis, unit);
  x = 1 / length(x) * x;
  y = cross(axis, x);
}

double reach_of(std::span<const Vec3> hits) {
  const Vec3 middle = centroid(hits);
  double reach = 0;
  for (const Vec3& hit : hits) reach = std::max(reach, length(hit - middle));
  return reach;
}

double sum_of_squares(const AxialHits& hits, const AxialSurface& surface) {
  const double c = std::cos(surface.angle), s = std::sin(surface.angle);
  double sum = 0;
  for (int i = 0; i < hits.count(); ++i) {
    const Vec3 d = hits.at[i] - surface.place;
    const double h = dot(d, surface.axis);
    const double e =
        length(d - h * surface.axis) * c + h * s - surface.offset - hits.stand_off->further[i];
    sum += e * e;
  }
  return sum;
}

// Gauss-Newton steps, damped where a full one would lead away.
Refined refine(const AxialHits& hits, Care care, AxialSurface& surface) {
  const bool searching = care == Care::kSearch;
  const double count = hits.count(), enough = searching ? 1e-6 : 1e-12;
  const Vec3 middle = centroid(hits.at);
  double damping = 0, squares = sum_of_squares(hits, surface);
  bool settled = false;
  for (int iteration = searching ? kMostIterations - kMostSearching : 0;
       iteration < kMostIterations; ++iteration) {
    recentre(middle, surface);
    Equations equations(surface, hits.unknowns());
    if (!equations.build(hits)) return {kErrDegenerate, squares};
    AxialSurface next;
    double next_squares;
    for (;;) {
      next_squares = std::numeric_limits<double>::infinity();
      if (equations.solve(care, damping, next)) next_squares = sum_of_squares(hits, next);
      if (next_squares <= squares * (1 + 1e-12) + count * 1e-24) break;
      damping = damping == 0 ? 1e-3 : damping * 10;
      if (damping > kMostDamping) {
        next = surface;
        next_squares = squares;
        break;
      }
    }
    const double change = std::fabs(squares - next_squares);
    surface = next;
    squares = next_squares;
    damping = damping > 1e-6 ? damping / 10 : 0;
    // Sums of large parts never repeat to the last digit, so the change is also seen against them.
    const bool small = change <= count * 1e-14 || change <= enough * squares;
    if (small && settled)
      return {kOk, squares, searching || equations.least_hold(reach_of(hits.at)) > kLeastAdded};
    settled = small;
  }
  return {searching ? kOk : kErrSystem, squares};
}

int settle(const AxialHits& hits, AxialSurface& surface) {
  AxialSurface settled = surface;
  const int result = refine(hits, Care::kResult, settled).result;
  if (result == kErrSystem && hits.count() <= kFewHits)
    return refine(hits, Care::kSearch, surface).result;
  surface = settled;
  return result;
}

bool start_along(const AxialHits& hits, const Vec3& axis, const Vec3& middle, AxialSurface& start) {
  const bool cone = hits.kind == AxialKind::kConeSurface;
  const int unknowns = cone ? 4 : 3, count = hits.count();
  const Sides sides(axis);
  double a[kMaxHits][kMostUnknowns], b[kMaxHits], x[kMostUnknowns] = {};
  const double size = reach_of(hits.at);
  double lowest = 0, highest = 0;
  for (int i = 0; i < count; ++i) {
    const Vec3 d = 1 / size * (hits.at[i] - middle);
    const double px = dot(d, sides.x), py = dot(d, sides.y), h = dot(d, axis);
    a[i][0] = 2 * px;
    a[i][1] = 2 * py;
    a[i][2] = 1;
    a[i][3] = h;
    b[i] = px * px + py * py;
    lowest = std::min(lowest, h);
    highest = std::max(highest, h);
  }
  if (householder(a, b, x, unknowns, count) != 0) return false;
  const double squared_radius = x[2] + x[0] * x[0] + x[1] * x[1];
  const auto radius_at = [&](double h) {
    return std::sqrt(std::max(squared_radius + x[3] * h, 0.0));
  };
  const double slope =
      cone && highest > lowest ? (radius_at(lowest) - radius_at(highest)) / (highest - lowest) : 0;
  start.axis = axis;
  start.place = middle + size * (x[0] * sides.x + x[1] * sides.y);
  start.angle = std::atan(slope);
  start.offset = size * (radius_at(lowest) + slope * lowest) * std::cos(start.angle);
  return true;
}

std::vector<Vec3> likely_directions(std::span<const Vec3> hits, const Scatter& scatter,
                                    int others) {
  constexpr size_t kHitsForLevels = 9;
  std::vector<Vec3> directions(scatter.axes.begin(), scatter.axes.end());
  // A long feature is found only from a start very near its axis. In whatever order they were
  // taken, three of the first hits mostly lie on one level.
  const size_t first = std::min(hits.size(), kHitsForLevels);
  for (size_t i = 0; i < first; ++i)
    for (size_t j = 0; j < i; ++j)
      for (size_t k = 0; k < j; ++k) {
        const Vec3 normal = cross(hits[j] - hits[i], hits[k] - hits[i]);
        if (length(normal) > 0) directions.push_back(1 / length(normal) * normal);
      }
  const double turn = D_PI * (3 - std::sqrt(5.0));
  for (int i = 0; i < others; ++i) {
    const double z = (i + 0.5) / others, across = std::sqrt(1 - z * z);
    directions.emplace_back(across * std::cos(i * turn), across * std::sin(i * turn), z);
  }
  return directions;
}

bool is_single_level(const Scatter& scatter, const AxialSurface& surface) {
  constexpr double kLeastHeight = 1e-3, kUpright = 0.9;
  return scatter.sizes[2] <= kLeastHeight * scatter.sizes[0] &&
         std::fabs(dot(surface.axis, scatter.axes[2])) > kUpright;
}

double least_hold(const AxialHits& hits, AxialSurface surface) {
  recentre(centroid(hits.at), surface);
  Equations equations(surface, hits.unknowns());
  return equations.build(hits) ? equations.least_hold(reach_of(hits.at)) : 0;
}

}  // namespace qt7
