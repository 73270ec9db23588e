// Error lines of the brand controller, and what the operator reads for them.
#pragma once
#include <string>
#include <string_view>

namespace qt7::ctl {

inline constexpr int kNoTouchFound = 321;  // the servo error of a touch that met nothing

struct BrandError {
  int jump_error = 0;
  std::string text;
};
// The servo error of a line that starts with "ERROR", or with the escape sequence of an error that
// belongs to no command. no_touch: the touch behind it wasn't taken by hand either.
BrandError brand_error(std::string_view line, bool no_touch);

}  // namespace qt7::ctl
