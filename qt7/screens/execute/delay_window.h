// In single-step execution, the next command is shown for some seconds before it runs.
#pragma once
#include <string_view>

namespace qt7 {

void xdelay_create();
// 0 when the time has run out, 1 when the operator wants to step, kErrAborted.
int x_delay(const char* name, int seconds, std::string_view text);

}  // namespace qt7
