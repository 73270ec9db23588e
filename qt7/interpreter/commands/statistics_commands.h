// STATISTICS commands go to the link with the statistics package as they are.
#pragma once

namespace qt7 {

void register_statistics_handlers();

}  // namespace qt7
