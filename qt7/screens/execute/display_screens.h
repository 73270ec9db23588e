// The screens behind the display services.
#pragma once

namespace qt7 {

void create_display_screens();  // once the execute window stands

}  // namespace qt7
