// Inside the system every text is Latin-1. Files and terminals outside it are often UTF-8.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

// Bytes that aren't UTF-8 as a whole stay as they are. A byte order mark is dropped; typographic
// dashes, apostrophes and the signs for diameter and micro become their likes, other letters '?'.
std::string latin1_if_utf8(std::string_view bytes);
std::string utf8_of(std::string_view latin1);

}  // namespace qt7
