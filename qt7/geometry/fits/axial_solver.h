// Surfaces around an axis, from a start to the least sum of squared deviations. Which start leads
// to the surface that was touched is for the callers to find.
#pragma once
#include <algorithm>
#include <span>

#include "qt7/geometry/fits/fit_axial.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/fits/stand_off.h"
#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

// Up to so many hits, chance may decide which surface leaves the least deviations.
inline constexpr int kFewHits = 12;

inline constexpr StandOff kEqualBalls;

struct AxialHits {
  std::span<const Vec3> at;
  AxialKind kind;
  const StandOff* stand_off = &kEqualBalls;

  int count() const { return static_cast<int>(at.size()); }
  int unknowns() const { return kind == AxialKind::kConeSurface ? 6 : 5; }
  // Hits that are left over: the fewer, the more surfaces go through all of them by chance.
  int spare() const { return std::max(count() - unknowns(), 1); }
};

struct Refined {
  int result;
  double squares;
  bool determined = false;  // the equations leave no change free
};

// A search needs the surface only to tell it from others.
enum class Care { kSearch, kResult };

Refined refine(const AxialHits& hits, Care care, AxialSurface& surface);

// To the last digit. Few hits may hold the surface so weakly in some direction that it never
// settles there; then it is as good as the search has it.
[[nodiscard]] int settle(const AxialHits& hits, AxialSurface& surface);

// With a known axis the rest follows from linear equations. False when they have no solution.
bool start_along(const AxialHits& hits, const Vec3& axis, const Vec3& middle, AxialSurface& start);

double reach_of(std::span<const Vec3> hits);  // from their middle

double sum_of_squares(const AxialHits& hits, const AxialSurface& surface);

// Two directions at right angles to an axis.
struct Sides {
  Vec3 x, y;
  explicit Sides(const Vec3& axis);
};

// Where only the roughness of the hits tilts the axis.
bool is_single_level(const Scatter& scatter, const AxialSurface& surface);

// Where an axis may point, the likeliest first, and `others` spread over all directions.
std::vector<Vec3> likely_directions(std::span<const Vec3> hits, const Scatter& scatter, int others);

// What the least determined change of the surface moves the hits, squared; 0 when it is free.
double least_hold(const AxialHits& hits, AxialSurface surface);

}  // namespace qt7
