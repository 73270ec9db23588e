#include "qt7/plot/language/strokes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qt7::plot {
namespace {

constexpr double kUsualHalfSize[] = {2.0, 0.0625, 3.0};  // by Unit
constexpr double kMostChords = 3600;                     // whatever angles a file names

// In half sizes around the centre.
std::vector<Stroke> marker_shape(int type) {
  const Stroke rising = {{-1, -1}, {1, 1}}, falling = {{1, -1}, {-1, 1}};
  const Stroke level = {{-1, 0}, {1, 0}}, upright = {{0, -1}, {0, 1}};
  switch (type) {
    case kDot:
      return {Stroke{{0, 0}, {0, 0}}};
    case kCaret:
      return {Stroke{{-1, -1}, {0, 0}, {1, -1}}};
    case kVee:
      return {Stroke{{-1, 1}, {0, 0}, {1, 1}}};
    case kDiagonalCross:
      return {rising, falling};
    case kStar:
      return {rising, falling, level, upright};
    case kCross:
      return {level, upright};
    case kSquare:
      return {Stroke{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}}};
    default:
      return {};
  }
}

}  // namespace

Point marker_half_size(const Marker& marker, const Transform& transform) {
  const auto half = [&](double size, double scale) {
    const double length = size == kUsualSize ? kUsualHalfSize[transform.unit] : size / 2;
    return marker.follows_scale || scale == 0 ? length : length / scale;
  };
  const double up = transform.rows_count_downwards() ? -1 : 1;
  return {half(marker.width, transform.scale.x), up * half(marker.height, transform.scale.y)};
}

std::vector<Stroke> marker_strokes(int type, Point centre, Point half_size) {
  std::vector<Stroke> strokes = marker_shape(type);
  for (Stroke& stroke : strokes)
    for (Point& point : stroke)
      point = {centre.x + point.x * half_size.x, centre.y + point.y * half_size.y};
  return strokes;
}

Point RemapPlot(const Triple& world_point, int view) {
  const auto [x, y, z] = world_point;
  return view == kViewYZ ? Point{y, z} : view == kViewZX ? Point{z, x} : Point{x, y};
}

Stroke entity_arc_stroke(const EntityArc& arc) {
  const double span = arc.start <= arc.end ? arc.end - arc.start : 360 - arc.start + arc.end;
  const int chords = static_cast<int>(std::clamp(std::abs(span), 1.0, kMostChords));
  const EntityAxes axes = TKdx3_arb_axis({arc.i, arc.j, arc.k});
  Stroke stroke;
  for (int n = 0; n <= chords; ++n) {
    const double angle_rad = (arc.start + n * span / chords) * std::numbers::pi / 180;
    const Triple point = {arc.radius * std::cos(angle_rad) + arc.x,
                          arc.radius * std::sin(angle_rad) + arc.y, arc.z};
    stroke.push_back(RemapPlot(TKdx3_ecs_to_wcs(point, axes), arc.view));
  }
  return stroke;
}

}  // namespace qt7::plot
