// Names of macro variables that stand for the program's state: those of the macro language, and the
// values that part programs know (%CIR1_X for CIR1.X). Names come without "%".
#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "qt7/gui/frame/macro_button.h"

namespace qt7 {

// 1 done, 0 no such name, or an error.
int resv_get(std::string_view name, std::string& value);
int resv_put(std::string_view name, std::string_view value);

bool IsLLFReserved(std::string_view name, std::string& value);
std::optional<double> reserved_number(std::string_view name);  // of such a name that is a number
bool isresv(std::string_view word);                            // this one with its "%"

// What macros set for screens that are built later. Those attach their widgets to the buttons.
struct ScreenValues {
  std::string learn_macro;  // runs when learning begins
  bool learn_more = false;  // a feature takes more hits than it needs
  bool reference_length_on = false;
  std::string reference_length;
  MacroButton MEAS_TIP, MEAS_MOVE, MEAS_RECALL, MEAS_SUBS, MEAS_HIT;
  std::array<MacroButton, 5> SCAN;
};
ScreenValues& screen_values();

}  // namespace qt7
