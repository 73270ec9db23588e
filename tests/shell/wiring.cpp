#include "tests/shell/at_the_shell.h"

namespace qt7::qyd {

ShellWindow& the_shell_window() { return window; }
BoardDevice& the_board_device() { return board; }

}  // namespace qt7::qyd
