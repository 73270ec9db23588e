// A text of the running program that the operator acknowledges.
#pragma once
#include <string_view>

namespace qt7 {

void xpause_create();
int PauseScreen(std::string_view text);  // 0 after OK

}  // namespace qt7
