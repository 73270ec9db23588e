// The frame, without the screens of its modes.

#include "qt7/foundation/wiring.h"
#include "qt7/gui/frame/measuring_host.h"
#include "tests/gui/no_screens.h"
#include "tests/support/fake_roles.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() { return only<MeasuringHost>(); }
Screens& the_screens() { return only<NoScreens>(); }

}  // namespace qt7
