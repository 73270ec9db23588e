// What RUN does with a name: another macro, a built-in action, or a command about the program
// itself, which starts when all macros have ended.
#pragma once
#include <string>

namespace qt7 {

int RunFunc(const std::string& name);  // as a statement answers
bool IsExecRun();                      // such a command waits
int ExecRun(int result);               // queues it; gives the result back

}  // namespace qt7
