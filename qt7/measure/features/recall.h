// Commands that take hits from what was measured earlier: a feature, a file of hits, a scan.
#pragma once

namespace qt7 {

void register_recall_handlers();

}  // namespace qt7
