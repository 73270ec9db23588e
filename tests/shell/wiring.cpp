#include "tests/shell/at_the_files.h"

namespace qt7::qyd {

ShellWindow& the_shell_window() { return window; }
FilesWindow& the_files_window() { return files_window; }
BoardDevice& the_board_device() { return board; }

}  // namespace qt7::qyd
