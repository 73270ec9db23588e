// Questions after whose OK the machine moves by itself, which they say; at a desk there is none.
#pragma once
#include <string_view>

namespace qt7 {

bool confirm_move(std::string_view help, std::string_view question);

}  // namespace qt7
