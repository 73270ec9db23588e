#include "qt7/foundation/text/printer_escapes.h"

namespace qt7 {

std::string replace_escapes(
    std::string_view text, const std::function<std::string_view(std::string_view name)>& bytes_of) {
  constexpr std::string_view kEscape = "\\!";
  std::string result;
  for (std::size_t at; (at = text.find(kEscape)) != text.npos;) {
    const std::string_view rest = text.substr(at + kEscape.size());
    const bool names_code = !rest.empty() && rest[0] >= '0' && rest[0] <= '9';
    const std::string_view name = rest.substr(0, names_code ? 1 + rest[0] - '0' : 0);
    result.append(text, 0, at).append(names_code ? bytes_of(name) : kEscape);
    text = rest.substr(name.size());
  }
  return result.append(text);
}

std::string without_escapes(std::string_view text) {
  return replace_escapes(text, [](std::string_view) { return std::string_view(); });
}

}  // namespace qt7
