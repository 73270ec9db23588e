#include "sim/machine/scan.h"

#include <algorithm>
#include <cmath>

#include "sim/machine/part/contact.h"

namespace qt7::sim {
namespace {

constexpr std::size_t kMostPoints = 100'000;
constexpr double kLeastTolerance = 1;  // mm

class Follower {
 public:
  Follower(const Scene& scene, const Pose& pose, const ScanOrder& order)
      : scene_(scene), pose_(pose), order_(order), axis_(unit(order.plane_normal)) {
    if (dot(heading(point_at(pose.at)), order.towards - contact(point_at(pose.at))) < 0)
      axis_ = -axis_;
  }

  Scan run() const {
    Scan scan{{point_at(pose_.at)}};
    while (!scan.reaches_end && scan.points.size() < kMostPoints) {
      const ScanPoint last = scan.points.back();
      std::optional<ScanPoint> next = step(last, order_.spacing);
      if (!next) break;
      scan.reaches_end = passes_end(last, *next, scan.points.size() == 1);
      if (scan.reaches_end) next = at_end(last, *next);
      if (length(next->at - last.at) > kPretravel) scan.points.push_back(*next);
      if (has_come_round(scan)) break;
    }
    return scan;
  }

 private:
  Pose pose_at(const Vec3& at) const { return {at, pose_.table_deg, pose_.a_deg, pose_.b_deg}; }
  ScanPoint point_at(const Vec3& at) const { return {at, scene_.normal(pose_at(at))}; }
  Vec3 heading(const ScanPoint& p) const { return unit(cross(axis_, p.normal)); }
  Vec3 out(const ScanPoint& p) const { return cross(heading(p), axis_); }
  Vec3 contact(const ScanPoint& p) const {
    return p.at - scene_.probe.ball_diameter / 2 * p.normal;
  }

  // The ball swings about its last place, from straight out until it touches again. That takes it
  // into corners and around edges alike.
  std::optional<ScanPoint> step(const ScanPoint& from, double radius) const {
    constexpr double kWidestSwing = 1.5 * D_PI;
    const Vec3 up = out(from), ahead = heading(from);
    const auto place = [&](double way) {
      return from.at + radius * (std::cos(way / radius) * up + std::sin(way / radius) * ahead);
    };
    // In small steps the swing is too short for the search, so it is made to seem longer.
    const double stretch = std::max(1 / radius, 1.);
    const std::optional<double> way = first_contact(
        [&](double gone) { return stretch * scene_.clearance(pose_at(place(gone / stretch))); },
        stretch * radius * kWidestSwing);
    if (!way || *way == 0) return std::nullopt;
    return point_at(place(*way / stretch));
  }

  // Changes its sign at the end.
  double before_end(const ScanPoint& p) const {
    return dot(order_.end - contact(p), order_.end_normal ? unit(*order_.end_normal) : heading(p));
  }

  // A closed contour ends where it begins, but not at once.
  bool passes_end(const ScanPoint& last, const ScanPoint& next, bool is_first) const {
    const double before = before_end(last), after = before_end(next);
    if (before * after > 0 || (is_first && std::abs(before) < order_.spacing / 10)) return false;
    if (order_.end_normal) return true;
    const Vec3 beside = cross(axis_, order_.end - contact(next));
    return before > 0 && length(beside) <= std::max(order_.end_tolerance, kLeastTolerance) +
                                               length(contact(next) - contact(last));
  }

  ScanPoint at_end(const ScanPoint& last, const ScanPoint& beyond) const {
    const double part = before_end(last) / (before_end(last) - before_end(beyond));
    return part * order_.spacing > kPretravel ? step(last, part * order_.spacing).value_or(beyond)
                                              : last;
  }

  // Past its second point once more: the end lies on no surface that this scan will see.
  bool has_come_round(const Scan& scan) const {
    constexpr std::size_t kSmallestRound = 5;
    const std::vector<ScanPoint>& points = scan.points;
    return points.size() > kSmallestRound &&
           length(points[points.size() - 2].at - points[1].at) < 0.75 * order_.spacing;
  }

  const Scene& scene_;
  const Pose& pose_;
  const ScanOrder& order_;
  Vec3 axis_;  // the scan goes anticlockwise around the material
};

Scan go_straight(const Vec3& from, const Vec3& to, const Vec3& away, double spacing) {
  Scan scan{{}, true};
  const double way = length(to - from);
  for (double gone = 0; gone < way - kPretravel && scan.points.size() < kMostPoints;
       gone += spacing)
    scan.points.push_back({from + (gone / way) * (to - from), away});
  scan.points.push_back({to, away});
  return scan;
}

}  // namespace

Scan follow_surface(const Scene& scene, const Pose& touching, const Vec3& away,
                    const ScanOrder& order) {
  if (scene.has_part()) return Follower(scene, touching, order).run();
  return go_straight(touching.at, order.end + scene.probe.ball_diameter / 2 * away, away,
                     order.spacing);
}

}  // namespace qt7::sim
