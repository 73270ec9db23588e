// How many hits the learn screens ask for.
#pragma once
#include <cstdint>

namespace qt7 {

int AutoPoints(int32_t code);  // from which the arguments of an automatic command are filled
int GeomPoints(int32_t code);  // for measuring by hand; it becomes Misc.minpts

}  // namespace qt7
