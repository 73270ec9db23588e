#include "qt7/foundation/number_text.h"

#include "qt7/foundation/format_text.h"

namespace qt7 {

std::string fixed_text(double value, int width, int decimals) {
  const std::string text = format_text("%*.*f", width, decimals, value);
  const bool is_signed_zero =
      text.find('-') != text.npos && text.find_first_not_of(" -0.") == text.npos;
  return is_signed_zero ? format_text("%*.*f", width, decimals, 0.0) : text;
}

}  // namespace qt7
