// What the X toolkit and the display have to complain about.
#pragma once

namespace qt7 {

void take_toolkit_messages();  // after the toolkit has started

}  // namespace qt7
