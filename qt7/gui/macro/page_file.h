// Pages of picture buttons, each of which runs a macro or opens another page. A page file has a
// line for each button:  NAME[.MAC] ; ICON ; COLOUR LETTER ; LABEL ; HINT
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

struct PageButton {
  enum Kind : char { kPage = 'P', kMacro = 'M' };
  int number = 0;
  Kind kind = kPage;
  char letter = 'A';  // colours of its picture; lower case: swapped
  std::string name;   // without extension
  std::string picture, label, hint;
};

// letter: "A" to "Z", or that behind "-". 0, kErrMenuColour or kErrTooLong.
[[nodiscard]] int menub_cpy(PageButton&, int number, std::string_view name,
                            std::string_view picture, std::string_view letter,
                            std::string_view label, std::string_view hint);

// The first `most` buttons of the page that `page` opens. After an error, which is explained with
// file and line, `buttons` is as it was.
[[nodiscard]] int page_load_MENUB(const PageButton& page, std::size_t most,
                                  std::vector<PageButton>& buttons);

}  // namespace qt7
