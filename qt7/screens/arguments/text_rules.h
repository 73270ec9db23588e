// What the learn screens do to texts and names that the operator has typed.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// Breaks lines between words, and cuts words that are longer than the width. The last word never
// begins a new line.
std::string TruncateText(std::string_view text, std::size_t width);

// The name with the extension of the source, or without one when the source has none.
std::string ext_cpy(std::string_view name, std::string_view source);

}  // namespace qt7
