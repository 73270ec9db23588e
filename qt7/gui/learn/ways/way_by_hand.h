// The operator's own way with the probe: the one that is known to be free.
#pragma once
#include <cstdint>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

void watch_hand(const Vec3& scales);   // the machine tells it while the window waits
void watch_touch(const Vec3& scales);  // that may be over before the machine tells where it is

// It may still lean against what it has touched last.
bool is_beside_last_touch(const Vec3& scales);

// Counts the places that have been seen.
int64_t moment_of_hand();
int64_t last_moment_near(const Vec3& scales);  // -1: none is known
// On the scales. Empty where it isn't known any longer.
std::vector<Vec3> way_by_hand(int64_t begin, int64_t end);
// The same, as far as a run may repeat it: it keeps away from what was touched on the way.
std::vector<Vec3> way_clear_of_touches(int64_t begin, int64_t end);

}  // namespace qt7
