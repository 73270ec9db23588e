// The operator's own way with the probe: the one that is known to be free.
#pragma once
#include <cstdint>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

void watch_hand();  // the machine tells where it is while the window waits

// Counts the places that have been seen.
int64_t moment_of_hand();
int64_t last_moment_near(const Vec3& scales);  // -1: none is known
// On the scales. Empty where it isn't known any longer.
std::vector<Vec3> way_by_hand(int64_t begin, int64_t end);

}  // namespace qt7
