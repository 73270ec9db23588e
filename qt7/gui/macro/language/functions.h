// The functions of macro expressions: %LABEL, %READ, %FD, %ICON, %BASE and %FILE.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/gui/macro/language/values.h"

namespace qt7 {

// 0 or an error.
using MacroFunction = int (*)(const std::string& first, const std::string& second, MacroValue&);
MacroFunction isfunc(std::string_view word);  // null for other words

// The option's next free default name; with option 0 the label with the next free number. The
// label's extension stays behind it.
[[nodiscard]] int macro_deflabel(int32_t option, std::string_view label, std::string& name);

}  // namespace qt7
