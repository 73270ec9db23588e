// The shell's roles, but for the counter board: its main program says whether that is a real one.
#include "qt7/foundation/wiring.h"

#include "qt7/foundation/program.h"
#include "qyd/windows/dialogs.h"
#include "qyd/windows/files/file_window.h"
#include "qyd/windows/life_cycle.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() { return only<qyd::ShellHost>(); }
Program& the_program() { return only<ConsoleProgram>(); }
WaitServer& the_wait_server() { return only<qyd::MotifShellWindow>(); }
qyd::ShellWindow& qyd::the_shell_window() { return only<MotifShellWindow>(); }
qyd::FilesWindow& qyd::the_files_window() { return only<MotifFilesWindow>(); }

}  // namespace qt7
