// A run begins a command where the operator did: the way on which he has driven the probe there
// since the last learned command is learned in front of it.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

struct PlaceInRun;

// How the machine stands before a command that is to be learned.
class WayHere {
 public:
  // is_followed: by lines that are there already, and begin where the operator has the probe.
  explicit WayHere(const pcd& p, bool is_followed = false);
  bool counts() const { return counts_; }
  std::vector<Vec3> places() const;  // on the way, of the ball
  // Asks where a run would go through what was touched.
  bool may_be_learned() const;
  void note_failure(const pcd& p) const;
  // Once it has run; state: the machine's before it.
  [[nodiscard]] int learn(const pcd& p, int32_t state) const;

 private:
  [[nodiscard]] int learn_move(const Vec3& ball, int32_t state, uint32_t extra) const;
  bool has_turned() const;
  void go_back_to_first_touch(const PlaceInRun& start);

  bool counts_ = false;       // whether a run begins the command at its place
  bool was_shown_ = false;    // the operator has touched the feature, for the machine to measure it
  bool has_not_run_ = false;  // the last feature, so nobody knows where a run stands
  bool from_plan_ = false;    // only a run comes from the last feature: nobody has been there yet
  std::optional<Vec3> lift_;  // first, by a distance
  std::optional<std::vector<Vec3>> out_ = std::vector<Vec3>();  // of the last feature
  Vec3 ball_, scales_;
  int64_t when_ = 0;          // as way_by_hand counts
  bool went_away_ = false;    // from where the run stands
  bool turns_first_ = false;  // a run may find the head or table turned otherwise
  double wrist_[2] = {};
  double table_ = 0;
};

}  // namespace qt7
