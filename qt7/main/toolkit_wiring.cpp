// The toolkit's host is the measuring program.
#include "qt7/gui/frame/measuring_host.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() {
  static MeasuringHost host;
  return host;
}

}  // namespace qt7
