// A plain program with a window.

#include "qt7/foundation/wiring.h"
#include "qt7/foundation/program.h"
#include "qt7/gui/toolkit/plain_program.h"

namespace qt7 {

Program& the_program() { return only<ConsoleProgram>(); }
ToolkitHost& the_toolkit_host() { return only<PlainHost>(); }
WaitServer& the_wait_server() { return only<WindowEvents>(); }

}  // namespace qt7
