#include "xeq/dxf/ring.h"

#include <algorithm>

namespace qt7::dxf {
namespace {

constexpr double kStepRad = 5 * CCDEGTORAD;  // of a round piece, as the probe's place sees it
const double kMostTurn = std::cos(50 * CCDEGTORAD);    // from touch to touch around an outer corner
const double kMostSmooth = std::cos(30 * CCDEGTORAD);  // from piece to piece of a curve

Vec3 unit(const Vec3& v) {
  const double size = length(v);
  return size > 0 ? 1 / size * v : v;
}

}  // namespace

Ring::Ring(const Outline& outline, const ProbeStand& probe)
    : outline_(outline), beside_(probe.beside) {
  double along = 0, area = 0, turn_rad = 0;
  Vec3 from = outline.front().curve.front().at(0) - probe.place;
  for (const Stretch& stretch : outline) {
    for (const Piece& piece : stretch.curve) {
      if (piece.length() == 0) continue;
      pieces_.push_back(piece);
      ends_.push_back(along += piece.length());
      const double steps = std::ceil(piece.sweep_rad / kStepRad) + 1;
      for (double step = 1; step <= steps; ++step) {
        const Vec3 to = piece.at(step / steps) - probe.place;
        const double swept = dot(cross(from, to), probe.up);
        area += swept;
        turn_rad += std::atan2(swept, dot(from, to));
        from = to;
      }
    }
  }
  is_around_probe_ = std::abs(turn_rad) > D_PI;
  axis_ = (area > 0) == is_around_probe_ ? probe.up : -probe.up;
  for (const double turn : {-whole(), 0.0, whole()})
    for (const double end : ends_)
      if (is_inner_corner(end)) inner_corners_.push_back(end + turn);
}

Ring::Place Ring::find(double along) const {
  along -= std::floor(along / whole()) * whole();
  const auto end = std::ranges::upper_bound(ends_, along);
  const std::size_t i = std::min<std::size_t>(end - ends_.begin(), pieces_.size() - 1);
  return {pieces_[i], 1 - (ends_[i] - along) / pieces_[i].length()};
}

Vec3 Ring::at(double along) const {
  const auto [piece, t] = find(along);
  return piece.at(t);
}

Vec3 Ring::into_wall(double along) const {
  const auto [piece, t] = find(along);
  return unit(cross(piece.direction(t), axis_));
}

bool Ring::is_inner_corner(double along) const {
  const Vec3 before = into_wall(along - least()), after = into_wall(along + least());
  const Vec3 onwards = cross(axis_, after);
  return dot(before, after) < kMostSmooth && dot(onwards, before) < 0;
}

// At an outer corner it leads between both walls.
Touch Ring::touch_at(double along) const {
  return {at(along), unit(into_wall(along - least()) + into_wall(along + least()))};
}

// Whether the ball doesn't meet the other wall of an inner corner, neither there nor on its way.
bool Ring::is_free(double along) const {
  const double ball = std::min(beside_, whole() / 14);  // so that a triangle has points, too
  const auto [place, way] = touch_at(along);
  const double reach = 3 * ball;
  for (auto corner = std::ranges::lower_bound(inner_corners_, along - reach);
       corner != inner_corners_.end() && *corner < along + reach; ++corner) {
    const Vec3 other = into_wall(*corner + std::copysign(least(), *corner - along));
    const double nearer = ball * dot(way, other);
    const double room = dot(at(*corner) - place, other) + std::min(nearer, 2 * nearer);
    if (room < ball - least()) return false;
  }
  return true;
}

// The probe goes straight from one touch to the next.
void Ring::touch_between(double from, double to, std::vector<Touch>& touches) const {
  if (to - from < 3 * least()) return;
  const Vec3 first = into_wall(from + least()), last = into_wall(to - least());
  const double stands_out = dot(at(to) - at(from), first - last) / 4;
  if (stands_out <= 0 || (stands_out < beside_ / 2 && dot(first, last) > kMostTurn)) return;

  double furthest = (from + to) / 2;
  const auto height = [&](double along) { return -dot(at(along), first + last); };
  for (auto end = std::ranges::upper_bound(ends_, from + least());
       end != ends_.end() && *end < to - least(); ++end)
    if (height(*end) > height(furthest)) furthest = *end;
  touch_between(from, furthest, touches);
  if (is_free(furthest)) touches.push_back(touch_at(furthest));
  touch_between(furthest, to, touches);
}

std::vector<Touch> Ring::touches() const {
  std::vector<Touch> touches;
  double along = 0;
  for (const auto& [curve, count] : outline_) {
    const double spacing = length_of(curve) / count;
    for (int i = 0; i < count; ++i, along += spacing) {
      const double next = along + spacing, last = next - spacing / 8;
      double touched = along;
      while (touched < last && !is_free(touched)) touched += spacing / 4;
      touch_between(along, touched, touches);
      if (touched < last) touches.push_back(touch_at(touched));
      touch_between(touched, next, touches);
    }
  }
  return touches;
}

}  // namespace qt7::dxf
