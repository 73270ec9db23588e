#include "qt7/cad/view/nearness.h"

#include <limits>

#include "qt7/cad/view/outline.h"

namespace qt7::cad {
namespace {

Vec3 flat(const Vec3& point) { return {point[0], point[1], 0}; }

}  // namespace

Target::Target(const CadFeatureRec& record, Tables& tables) {
  const auto add_circle = [&](const Ring& ring) {
    circles.push_back({stored_to_view(ring.centre), stored_to_view(ring.normal, kAsDirection),
                       CadStored2Display1(ring.radius),
                       face_on_span(ring, CadMapDegOfArc(record))});
  };
  if (is_text(record.id)) {
    anchor = stored_to_view(record.text.position);
  } else if (record.id == kCadLine) {
    path = {block(record, kFirst), second_point(record, tables)};
  } else if (record.id == kCadPolyline) {
    static_cast<void>(read_vertices(record, path));  // as far as it is drawn
  } else if (kind_of(record.id).diameters > 0) {
    add_circle(Ring(record));
    if (const std::optional<Ring> second = second_ring(record)) add_circle(*second);
  }
  for (Vec3& point : path) point = stored_to_view(point);
}

Vec3 Target::meet(Vec3 click) const {
  constexpr double kEdgeOn = 0.005;
  double least = std::numeric_limits<double>::infinity();
  const auto take = [&](double distance, double z) {
    if (distance < least) least = distance, click[2] = z;
  };
  for (const Circle& circle : circles) {
    const Vec3 offset = flat(click - circle.centre);
    const double facing = circle.normal[2];
    const double rise = std::abs(facing) > kEdgeOn ? -dot(offset, circle.normal) / facing : 0;
    take(std::abs(length(offset) - circle.radius), circle.centre[2] + rise);
  }
  for (std::size_t i = 1; i < path.size(); ++i) {
    const Vec3 from = path[i - 1], along = path[i] - from;
    const double place = dot(click - from, flat(along)) / dot(along, flat(along));
    const Vec3 foot = from + std::clamp(place, 0.0, 1.0) * along;
    take(length(flat(click - foot)), foot[2]);
  }
  return click;
}

bool Nearness::is_best_so_far(const Target& target) {
  for (std::size_t i = 1; i < target.path.size(); ++i)
    if (CadCheckLine(target.path[i - 1], target.path[i])) return true;
  for (const Target::Circle& circle : target.circles)
    if (CadCheckArc(circle)) return true;
  if (!target.anchor) return false;
  const double distance = length(*target.anchor - cursor_);
  return distance <= trigger_ && CadCheckPlotFeat(distance);
}

// A cursor beyond an end never picks the line.
bool Nearness::CadCheckLine(const Vec3& from, const Vec3& to) {
  const Vec3 along = flat(to - from), offset = flat(cursor_ - from);
  const double place = dot(offset, along), end = dot(along, along);
  if (!(end > D_EN08 && place >= 0 && place <= end)) return false;
  const double distance = length(offset - place / end * along);
  depth_ = std::min(std::abs(from[2] - front_), std::abs(to[2] - front_));
  return distance <= trigger_ && CadCheckPlotFeat(distance);
}

// Inside a circle the cursor may be as far from it as it likes.
bool Nearness::CadCheckArc(const Target::Circle& circle) {
  const Vec3 offset = flat(cursor_ - circle.centre);
  const double outside = length(offset) - circle.radius;
  depth_ = std::abs(circle.centre[2] - front_);
  if (!(outside <= trigger_)) return false;
  if (circle.span && !circle.span->is_full() && !circle.span->contains(direction_deg(offset)))
    return false;
  return CadCheckPlotFeat(std::abs(outside));
}

bool Nearness::CadCheckPlotFeat(double distance) {
  if (!(depth_ <= best_depth_ ? distance <= best_distance_ : distance < best_distance_))
    return false;
  best_distance_ = distance;
  best_depth_ = depth_;
  return true;
}

}  // namespace qt7::cad
