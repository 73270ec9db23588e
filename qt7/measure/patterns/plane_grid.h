// A plane under computer control: rows of points between four corners.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// Opens the feature once more, since the corners were hits to find the plane's side.
[[nodiscard]] int measure_plane_grid(Co& co);

// Its hits and rows. 0 where the corners don't allow a pattern.
int count_grid(const Co& co, int& rows);

}  // namespace qt7
