#include "xeq/dxf/ring.h"

#include <algorithm>

namespace qt7::dxf {
namespace {

constexpr double kStepRad = 5 * CCDEGTORAD;  // of a round piece, as the probe's place sees it
const double kMostTurn = std::cos(50 * CCDEGTORAD);  // from touch to touch around an outer corner
constexpr double kLeastPart = 1e-6;  // of an outline, for which places count as the same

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

// Near a corner it leads between both walls.
Touch Ring::touch_at(double along) const {
  const double beside = std::min(beside_, whole() / 4);
  return {at(along), unit(cross(at(along + beside) - at(along - beside), axis_))};
}

// The probe goes straight from one touch to the next.
void Ring::touch_between(double from, double to, std::vector<Touch>& touches) const {
  const double least = kLeastPart * whole();
  if (to - from < 3 * least) return;
  const Vec3 first = into_wall(from + least), last = into_wall(to - least);
  const double stands_out = dot(at(to) - at(from), first - last) / 4;
  if (stands_out <= 0 || (stands_out < beside_ / 2 && dot(first, last) > kMostTurn)) return;

  double furthest = (from + to) / 2;
  const auto height = [&](double along) { return -dot(at(along), first + last); };
  for (auto end = std::ranges::upper_bound(ends_, from + least);
       end != ends_.end() && *end < to - least; ++end)
    if (height(*end) > height(furthest)) furthest = *end;
  touch_between(from, furthest, touches);
  touches.push_back(touch_at(furthest));
  touch_between(furthest, to, touches);
}

std::vector<Touch> Ring::touches() const {
  std::vector<Touch> touches;
  double along = 0;
  for (const auto& [curve, count] : outline_) {
    const double spacing = length_of(curve) / count;
    std::vector<Vec3> places;
    sample(curve, static_cast<int>(count), places);
    for (const Vec3& place : places) {
      touches.push_back({place, touch_at(along).way});
      touch_between(along, along + spacing, touches);
      along += spacing;
    }
  }
  return touches;
}

}  // namespace qt7::dxf
