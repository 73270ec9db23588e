#include "qt7/plot/language/clipping.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace qt7::plot {
namespace {

constexpr double kChordErrorDots = 0.25;
constexpr double kShortestChordRad = 1e-9;
constexpr double kRadPerDeg = std::numbers::pi / 180;

// One of the area's four edges.
struct Edge {
  double Dot::*axis;
  double limit;
  double inwards;  // 1 or -1

  bool has_inside(Dot dot) const { return (dot.*axis - limit) * inwards >= 0; }
  // Measured from the end inside, which is the nearer one and loses no digits.
  Dot crossing(Dot inside, Dot outside) const {
    const double share = (limit - inside.*axis) / (outside.*axis - inside.*axis);
    Dot dot = {std::lerp(inside.x, outside.x, share), std::lerp(inside.y, outside.y, share)};
    dot.*axis = limit;
    return dot;
  }
};

std::array<Edge, 4> edges_of(const DotBox& area) {
  return {{{&Dot::x, area.x, 1},
           {&Dot::x, area.x + area.width, -1},
           {&Dot::y, area.y, 1},
           {&Dot::y, area.y + area.height, -1}}};
}

struct ChordFinder {
  DotBox area, box;
  std::vector<Dot> points;

  Dot at(double angle_rad) const {
    return {box.x + box.width / 2 * (1 + std::cos(angle_rad)),
            box.y + box.height / 2 * (1 - std::sin(angle_rad))};
  }

  // Adds the points behind the one at `from`, up to that at `to`.
  void follow(double from_rad, double to_rad) {
    const double span_rad = std::abs(to_rad - from_rad);
    const double bulge = std::max(box.width, box.height) * std::pow(std::sin(span_rad / 4), 2);
    Dot from = at(from_rad), to = at(to_rad);
    const DotBox within_reach = {area.x - bulge, area.y - bulge, area.width + 2 * bulge,
                                 area.height + 2 * bulge};
    if (bulge <= kChordErrorDots || span_rad < kShortestChordRad ||
        !clip_line(within_reach, from, to))
      return points.push_back(at(to_rad));
    follow(from_rad, (from_rad + to_rad) / 2);
    follow((from_rad + to_rad) / 2, to_rad);
  }
};

}  // namespace

bool clip_line(const DotBox& area, Dot& from, Dot& to) {
  for (const Edge& edge : edges_of(area)) {
    const bool starts_inside = edge.has_inside(from), ends_inside = edge.has_inside(to);
    if (!starts_inside && !ends_inside) return false;
    if (!starts_inside) from = edge.crossing(to, from);
    if (!ends_inside) to = edge.crossing(from, to);
  }
  return std::isfinite(from.x + from.y + to.x + to.y);
}

std::vector<Dot> clip_polygon(const DotBox& area, std::vector<Dot> corners) {
  for (const Edge& edge : edges_of(area)) {
    std::vector<Dot> kept;
    for (std::size_t n = 0; n < corners.size(); ++n) {
      const Dot from = corners[n], to = corners[(n + 1) % corners.size()];
      if (edge.has_inside(from)) kept.push_back(from);
      if (edge.has_inside(from) == edge.has_inside(to)) continue;
      kept.push_back(edge.has_inside(from) ? edge.crossing(from, to) : edge.crossing(to, from));
    }
    corners = std::move(kept);
  }
  return corners;
}

std::vector<Dot> arc_chords(const DotBox& area, const DotBox& box, double start_deg,
                            double extent_deg) {
  const double start_rad = std::fmod(start_deg, 360) * kRadPerDeg;
  const double quarter_rad = std::clamp(extent_deg, -360.0, 360.0) * kRadPerDeg / 4;
  ChordFinder finder{area, box, {}};
  finder.points.push_back(finder.at(start_rad));
  for (int n = 0; n < 4; ++n)
    finder.follow(start_rad + n * quarter_rad, start_rad + (n + 1) * quarter_rad);
  return std::move(finder.points);
}

}  // namespace qt7::plot
