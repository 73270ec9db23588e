// The status segment of a running instance as lines of text.
#pragma once
#include <string>
#include <vector>

#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {

std::vector<std::string> current_values(const StatusSegment& status);

}  // namespace qt7
