// The operator chooses the line at which the program goes on.
#pragma once
#include <cstdint>

namespace qt7 {

void j2l_create();
// 0 with the chosen command's position, else position stays as it is: kErrAborted, or why the
// program can't be listed.
int jump2line_entry(int64_t& position, int line);

}  // namespace qt7
