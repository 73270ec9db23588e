// A part, made by joining and cutting solids one after the other; in its own coordinates.
#pragma once
#include <optional>
#include <vector>

#include "sim/machine/part/solids.h"

namespace qt7::sim {

class Part {
 public:
  // The planes together are the stock that the steps work on, whenever they are given.
  void add_plane(Solid plane);
  void join(Solid solid) { steps_.push_back({std::move(solid)}); }
  void cut(const Solid& given);
  void join_uncut(Solid solid) { uncut_.push_back(std::move(solid)); }  // after all the steps

  bool empty() const { return stock_.empty() && steps_.empty() && uncut_.empty(); }
  Nearest nearest(const Vec3& point) const;

 private:
  struct Step {
    Solid solid;
    std::optional<Solid> cut_as_given{};
  };
  Nearest body(const Vec3& point) const;
  double air_before(const Solid& cut, int axis, int side) const;

  std::vector<Solid> stock_, uncut_;
  std::vector<Step> steps_;
};

}  // namespace qt7::sim
