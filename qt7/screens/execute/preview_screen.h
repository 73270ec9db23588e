// A feature's report, shown before the running program goes on.
#pragma once
#include "qt7/screens/display/preview_lines.h"

namespace qt7 {

void PPV_create();
int PPVScreen(const PreviewRecord& record);  // 0 after OK

}  // namespace qt7
