// The way of one move: straight, on an arc or around a corner, with table and wrist turning along.
#pragma once
#include "sim/machine/machine.h"

namespace qt7::sim {

class Way {
 public:
  Way(const Pose& from, const Move& move);
  double length() const { return length_; }  // of the reference point
  Pose at(double part) const;                // 0 to 1

 private:
  Vec3 place(double part) const;

  Pose from_, to_;
  double length_;
  std::optional<Vec3> corner_;
  Vec3 centre_, axis_;
  double arc_deg_ = 0;  // 0: no arc
};

}  // namespace qt7::sim
