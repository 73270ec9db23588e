// What the options of the work windows do: one table for all of them.
#pragma once
#include <span>

#include "qt7/foundation/settings/access_table.h"

namespace qt7::qyd {

enum class Menu { kExecute, kPause, kProgram, kUtilities, kService, kFiles };

struct Option {
  static constexpr int kInToolbar = 0;  // as row

  Menu menu;
  const char* color_class;  // which names its picture
  int column, row;          // 1, 3 or 5
  int hint;                 // also its caption
  right::Function right;
  void (*act)();                // none: the option is pale
  bool (*usable)() = nullptr;   // none: always
  bool (*check)() = nullptr;    // before the password is asked for; false ends it
  bool closes = false;          // the window, once the check is passed
  bool (*offered)() = nullptr;  // none: always
};
std::span<const Option> all_options();

}  // namespace qt7::qyd
