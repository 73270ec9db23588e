// prtalert serves nothing but its window.
#include "qt7/gui/toolkit/plain_program.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() {
  static PlainHost host;
  return host;
}

// The spooler's messages are read by the program itself, not during the toolkit's waits.
void CheckForMsgEv(int, bool) {}

}  // namespace qt7
