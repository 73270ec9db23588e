// A program states its units, and the nominals, limits and formats of its reports, only where they
// change. So lines that are inserted for another feature would change what those behind them mean.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// The text's lines that set such things.
std::string setting_lines(std::string_view text);

// Those that would set what the current level begins with.
std::string settings_at_start();

// Lines that let the tail count as it did behind `above`, now that it comes behind `text`, which
// begins with that. Only what a report in front of the tail has used is put back: any other change
// was meant for the tail.
std::string restated_settings(std::string_view above, std::string_view text, std::string_view tail);

}  // namespace qt7
