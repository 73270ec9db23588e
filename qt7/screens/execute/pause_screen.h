// A text of the running program that the operator acknowledges.
#pragma once
#include <string_view>

#include "qt7/gui/motif/toolkit.h"

namespace qt7 {

void xpause_create(Widget execute_form);
int PauseScreen(std::string_view text);  // 0 after OK

}  // namespace qt7
