// The work windows in which an option is chosen and carried out with OK.
#pragma once
#include "qyd/windows/options.h"

namespace qt7::qyd {

void open_menu(Menu menu);
void open_pause_window();  // pauses a running program
bool is_pause_window_open();

}  // namespace qt7::qyd
