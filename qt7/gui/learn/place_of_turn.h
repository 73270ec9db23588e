// A run turns wrist and table where the operator did: the place to which he has driven the probe
// meanwhile is learned in front of the turn.
#pragma once
#include <cstdint>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/learn/learned_commands.h"

namespace qt7 {

// How the machine stands before a command that is to be learned.
class PlaceOfTurn {
 public:
  explicit PlaceOfTurn(const pcd& p);
  // Once it has run; state: the machine's before it.
  [[nodiscard]] int learn(const pcd& p, int32_t state) const;

 private:
  LearnedValues probe_;
  Vec3 scales_;
  double wrist_[2] = {};
  double table_;
};

}  // namespace qt7
