// The screens behind the display services.
#pragma once

namespace qt7 {

// The running program reaches its screens from now on; before the program starts.
void connect_display_screens();
void create_display_screens();  // once the execute window stands

}  // namespace qt7
