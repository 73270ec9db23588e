// What the console tools are made of.

#include "qt7/foundation/wiring.h"
#include "qt7/foundation/program.h"
#include "qt7/store/roles/program_view.h"
#include "qt7/store/roles/stored_programs.h"
#include "xeq/tool_roles.h"

namespace qt7 {

Program& the_program() { return only<ConsoleProgram>(); }
Operator& the_operator() { return only<AgreeingOperator>(); }
ProgramStore& the_program_store() { return only<StoredPrograms>(); }
Language& the_language() { return only<ToolLanguage>(); }
ProgramView& the_program_view() { return only<NoProgramView>(); }

}  // namespace qt7
