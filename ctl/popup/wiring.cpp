// A plain program with a window.
#include "qt7/gui/toolkit/plain_program.h"

#include "qt7/foundation/program.h"
#include "qt7/foundation/wiring.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() { return only<PlainHost>(); }
Program& the_program() { return only<ConsoleProgram>(); }
WaitServer& the_wait_server() { return only<WindowEvents>(); }

}  // namespace qt7
