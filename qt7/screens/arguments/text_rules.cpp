#include "qt7/screens/arguments/text_rules.h"

#include <algorithm>

namespace qt7 {

std::string TruncateText(std::string_view text, std::size_t width) {
  std::string wrapped;
  for (std::size_t column = 0;;) {
    const std::size_t end = text.find_first_of(" \t\n", text.find_first_not_of(" \t"));
    if (end == text.npos) return wrapped.append(text.substr(0, width));
    const std::string_view word = text.substr(0, std::min(end + 1, width));
    if ((column += word.size()) > width) wrapped += '\n', column = word.size();
    wrapped += word;
    if (word.ends_with('\n')) column = 0;
    text.remove_prefix(end + 1);
  }
}

std::string ext_cpy(std::string_view name, std::string_view source) {
  return std::string(name.substr(0, name.find('.')))
      .append(source.substr(std::min(source.find('.'), source.size())));
}

}  // namespace qt7
