// A plain program with a window.
#include "qt7/gui/toolkit/plain_program.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() {
  static PlainHost host;
  return host;
}

// No message server sends it requests.
void CheckForMsgEv(int, bool) {}

}  // namespace qt7
