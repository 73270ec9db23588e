// Orders of the three axes as programs write them, such as "+X-Y+Z".
#pragma once
#include <array>
#include <string_view>

namespace qt7 {

// place[axis] and sign[place]. -158 when an axis had to be completed, which callers may accept;
// -130 and -159 for texts that are no order.
int FindXYZ(std::string_view text, std::array<int, 3>& place, std::array<int, 3>& sign);

}  // namespace qt7
