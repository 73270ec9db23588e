// The port and link processes. Nobody interrupts them, and the errors of the link are their own.

#include "qt7/foundation/wiring.h"
#include "qt7/link/link_roles.h"

namespace qt7 {

Station& the_station() { return only<QuietStation>(); }

}  // namespace qt7
