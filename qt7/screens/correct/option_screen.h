// The operator picks one of a command's options, after an error that names none or a wrong one.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

void xopt_create();
// 0 with the option's name. Else the name stays as it is: kErrNoOption when the operator has
// chosen none, or the error that ended the wait.
int OptionScreen(std::string_view title, int command, int error, std::string& name);

}  // namespace qt7
