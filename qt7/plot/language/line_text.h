// A command of the plot language as a line of text, and back.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "qt7/plot/language/commands.h"

namespace qt7::plot {

inline constexpr std::size_t kLongestString = 199;

// Whether the language can hold a real: it is finite and has 19 characters at most.
bool can_hold(double value);
// Six decimals without their trailing zeros, but at least one: "1.0", "-0.125".
std::string S0(double value);
// What a string becomes in a file: without double quotes and control characters, and not too long.
std::string writable_text(std::string_view text);

bool is_writable(const Command& command);  // no reader would refuse it for its numbers
// The line with its line feed; none unless the command is writable.
std::optional<std::string> line_of(const Command& command);

// The printer drivers take a backslash in a string as an escape.
enum class Dialect { kEngine, kDriver };
// None for a syntax error, an empty SCALERANGE, and a WINDOW of an unknown unit or without size.
std::optional<Command> parse_line(std::string_view line, Dialect dialect = Dialect::kEngine);

}  // namespace qt7::plot
