// A part header is a template in which each run of "@" is a field for the operator to fill in. What
// stands before it in its line is the prompt.
#pragma once
#include <functional>
#include <span>
#include <string>
#include <string_view>

namespace qt7 {

struct HeaderLine {
  std::string prompt;
  std::size_t length = 0;  // of the field; 0: the line has none
  std::string value;
};

// Gets a page of up to eight lines and fills in their values. 0 or an error.
using HeaderQuestion = std::function<int(std::span<HeaderLine>)>;

// The template with its values. A value that is longer than its field gives kErrTooLong.
[[nodiscard]] int fill_header(std::string_view path, const HeaderQuestion& ask, std::string& text);
[[nodiscard]] int write_header(int device, std::string_view text);

}  // namespace qt7
