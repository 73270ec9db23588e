// Lines of a macro that are commands of the part program. They become learn records and go the same
// way as commands that the operator fills in. All answer as a statement does.
#pragma once
#include <string>

namespace qt7 {

int macro_dollf(const std::string& line);          // runs and learns it
int macro_doargument(const std::string& line);     // opens its screen with the defaults
int macro_doargumentcpy(const std::string& line);  // opens its screen with the line's values

}  // namespace qt7
