// Questions after whose OK the machine moves by itself, which they say.
#pragma once
#include <string_view>

namespace qt7 {

bool confirm_move(std::string_view help, std::string_view question);

}  // namespace qt7
