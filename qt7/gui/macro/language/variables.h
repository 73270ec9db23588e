// The text variables of macros, written %NAME or %NAME.EXT. A variable belongs to the frame that
// made it, unless it was made global. Reserved variables answer first.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

enum VariableAttribute { kLabelVariable = 1, kLinked = 2, kSynchronised = 4, kMadeGlobal = 8 };

// 0, or kErrNoVariable with the name itself as the value.
int vartab_get(std::string_view name, std::string& value);
std::string vartab_map(std::string_view name);  // empty for what is no variable

// An error, 0, or the attributes of a variable whose value has changed. For a statement a result
// above 0 means "wait", so it passes these through `stored`.
[[nodiscard]] int vartab_put(std::string_view name, std::string_view value);
// For what was typed or picked: without outer blanks, and in upper case unless it is in quotes.
[[nodiscard]] int vartab_rput(std::string_view name, std::string_view value);
inline int stored(int result) { return result < 0 ? result : 0; }

// The name gets the value's extension; the variable keeps the value without it.
[[nodiscard]] int vartab_putlabel(std::string& name, std::string_view value);
[[nodiscard]] int vartab_declare(std::string_view name);  // empty, unless it exists
// The value counts only for a variable that doesn't exist yet.
[[nodiscard]] int vartab_global(std::string_view name, std::string_view value);
[[nodiscard]] int vartab_setattr(std::string_view name, int attributes);
void vartab_resetattr(int kept);  // of the top frame's and the global ones
void forget_global_variables();

struct VariableName {
  std::string_view base, extension;  // without "%"; with "."
};
VariableName sep_varext(std::string_view name);

}  // namespace qt7
