// The window that tells the station's state.
#pragma once
#include <string>

namespace qt7::qyd {

void open_status_window();
std::string run_state_text();

}  // namespace qt7::qyd
