// The commands of the scan program compiler: scan program texts into their stored form and back.
#pragma once
#include "xeq/tool_script.h"

namespace qt7 {

extern const ScriptTool scan_compiler;

}  // namespace qt7
