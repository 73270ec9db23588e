// The editors serve nothing but their windows, and always end with status 0.
#include "qt7/foundation/wiring.h"

#include <cstdio>
#include <cstdlib>

#include "qt7/foundation/program.h"
#include "qt7/gui/toolkit/plain_program.h"

namespace qt7 {
namespace {

class EditorHost : public PlainHost {
  void leave() override {
    std::fflush(nullptr);
    std::_Exit(0);
  }
};

}  // namespace

ToolkitHost& the_toolkit_host() { return only<EditorHost>(); }
Program& the_program() { return only<ConsoleProgram>(); }
WaitServer& the_wait_server() { return only<WindowEvents>(); }

}  // namespace qt7
