// The reference sphere stands on the machine, while the next part lies elsewhere than this one.
#pragma once

namespace qt7 {

// The tip's qualification, which has just been learned, gets machine coordinates; behind it the
// part's own count again. The alignment of the sitting stays on.
[[nodiscard]] int learn_where_the_sphere_stands();

}  // namespace qt7
