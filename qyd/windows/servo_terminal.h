// The window of the servo test.
#pragma once

namespace qt7::qyd {

void StestWidgets();  // comes back when it is closed

}  // namespace qt7::qyd
