// A closed outline in the plane in which the probe stands: it is touched from the probe's side.
#pragma once
#include <vector>

#include "xeq/dxf/outlines.h"

namespace qt7::dxf {

class Ring {
 public:
  Ring(const Outline& outline, const ProbeStand& probe);

  bool is_around_probe() const { return is_around_probe_; }
  // At the outline's points, which move on where an inner corner leaves the ball no room, and at
  // more where the wall stands out between two: the probe goes straight from one to the next.
  std::vector<Touch> touches() const;

 private:
  struct Place {
    const Piece& piece;
    double t;
  };
  double whole() const { return ends_.back(); }
  double least() const { return 1e-6 * whole(); }  // places so near count as the same
  Place find(double along) const;                  // beyond the end it goes on from the start
  Vec3 at(double along) const;
  Vec3 into_wall(double along) const;
  bool is_inner_corner(double along) const;
  Touch touch_at(double along) const;
  bool is_free(double along) const;
  void touch_between(double from, double to, std::vector<Touch>& touches) const;

  const Outline& outline_;
  const double beside_;
  Curve pieces_;
  std::vector<double> ends_;  // of the pieces, along the outline
  bool is_around_probe_;
  std::vector<double> inner_corners_;  // along the outline, and along one turn before and behind
  Vec3 axis_;  // of the plane; seen against it the outline runs with the wall at its right
};

}  // namespace qt7::dxf
