// Commands that open, close, lay out, print, copy and delete the files of a part program.
#pragma once

namespace qt7 {

void register_file_handlers();

}  // namespace qt7
