// The commands of the library builder: subroutine texts into libraries, and libraries back to text.
#pragma once
#include "xeq/tool_script.h"

namespace qt7 {

extern const ScriptTool library_builder;

}  // namespace qt7
