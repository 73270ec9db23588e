// What the X toolkit and the display have to complain about.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

void take_toolkit_messages();  // after the toolkit has started

// A toolkit's text with its values in place of "%s".
std::string fill_in(std::string_view text, const char* const* values, unsigned count);

}  // namespace qt7
