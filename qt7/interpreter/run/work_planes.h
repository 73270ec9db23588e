// A feature that names no work plane is measured in the one that the lines above it have used last.
#pragma once
#include <set>
#include <string>
#include <string_view>

namespace qt7 {

struct Co;
struct FeatureRec;
struct WhatCounts;

// A line may have reversed it, as -XY_PLANE.
std::string signed_name(const FeatureRec& plane);
std::string_view without_sign(std::string_view plane);

bool may_choose_work_plane(const Co& co);

// From the start of the current level on, or from another place above which it was followed too.
class FollowedPlane {
 public:
  FollowedPlane();
  void stands_at(const WhatCounts& counted);
  bool follow(const Co& co);  // whether the command has chosen one

  std::string standard_name() const;  // as REPORT/STD_PLANE takes it

  std::string name;  // empty: only a run knows
  // That of reports, which follows features in one of the part's own planes, and that of values
  // such as C1.U, which follows reports. Only a run knows those below 0.
  int standard = 0, polar = 0;

 private:
  std::string chosen_by(const Co& co);

  std::set<std::string> planes_;
  std::string in_work_;  // a plane that is being measured
};

// The tail followed `above` and comes behind `text` now, which begins with that. Where its first
// feature would be measured in another work plane, it names the former one; behind a jump all do.
void keep_work_plane(std::string_view above, std::string_view text, std::string& tail);

}  // namespace qt7
