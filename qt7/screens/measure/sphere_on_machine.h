// The reference sphere stands on the machine, while the next part lies elsewhere than this one.
#pragma once

namespace qt7 {

// The qualification that has just been learned gets its coordinates from points that stand in front
// of it in machine coordinates. The part's alignment is on while the machine moves, so whatever
// follows an error or a jump counts as it does elsewhere.
[[nodiscard]] int learn_where_the_sphere_stands();

}  // namespace qt7
