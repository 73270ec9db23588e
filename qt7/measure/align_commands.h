// Commands that set, keep and change the part alignment.
#pragma once

namespace qt7 {

void register_alignment_handlers();

}  // namespace qt7
