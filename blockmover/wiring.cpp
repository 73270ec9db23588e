// What blockmover is made of: a console tool with a window, which listens to the block builder.

#include "qt7/foundation/wiring.h"
#include "blockmover/part_reader.h"
#include "qt7/foundation/program.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/store/roles/stored_programs.h"
#include "xeq/tool_roles.h"

namespace qt7 {

Program& the_program() { return only<ConsoleProgram>(); }
ToolkitHost& the_toolkit_host() { return only<PlainHost>(); }
WaitServer& the_wait_server() { return only<WindowEvents>(); }
Operator& the_operator() { return only<NoOperator>(); }
ProgramStore& the_program_store() { return only<StoredPrograms>(); }
Language& the_language() { return only<ToolLanguage>(); }
ProgramView& the_program_view() { return only<blockmover::BlockListener>(); }

}  // namespace qt7
