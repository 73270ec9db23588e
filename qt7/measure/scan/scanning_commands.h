// The commands that take the points of a scan: by hand, along a line, in a grid, or by the
// controller. Each is followed by the points that it took when it was learned, and by DONE/.
#pragma once

namespace qt7 {

void forget_scanning();  // a new scan begins: no speed changes, stop or failure of the last count

void register_scanning_handlers();

}  // namespace qt7
