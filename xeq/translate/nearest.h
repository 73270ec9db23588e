// The nearest of many points, for chaining them into a path. The answer is exactly that of a loop
// over all of them, ties included, however the points lie.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

class NearestPoints {
 public:
  // Points are known by their index here. Each has a rank, at first its index.
  explicit NearestPoints(std::span<const Vec3> points);

  struct Found {
    int index;
    double distance;  // length(point - from)
  };
  // Of equally near points that of the lowest rank. None when no point is nearer than `limit`.
  std::optional<Found> nearest(const Vec3& from, double limit) const;

  // The points that are nearer than `limit` to a shape, and perhaps some others. `distance` tells
  // how far the shape is from a place.
  using DistanceFrom = std::function<double(const Vec3&)>;
  std::vector<int> near_shape(const DistanceFrom& distance, double limit) const;

  void remove(int index);
  void set_rank(int index, int rank);  // also brings a removed point back

 private:
  // The points are halved again and again, so that lines and far clusters cost no more than a
  // cloud.
  struct Box {
    Vec3 low, high;
    int begin = 0, end = 0;  // of its entries
    int lowest_rank = 0;
  };
  struct Entry {
    Vec3 point;
    int index, rank;
  };
  struct Best;

  void build(std::size_t box, int begin, int end);
  void find_lowest_rank(std::size_t box);
  void search(std::size_t box, double box_distance, const Vec3& from, Best& best) const;

  std::vector<Entry> entries_;
  std::vector<Box> boxes_;  // from 1; the halves of box n are 2n and 2n + 1
  std::vector<int> entry_of_index_, box_of_index_;
};

}  // namespace qt7
