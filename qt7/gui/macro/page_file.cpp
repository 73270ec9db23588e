#include "qt7/gui/macro/page_file.h"

#include <array>

#include "qt7/foundation/containers/line_list.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/macro/language/engine.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestName = 14, kLongestLabel = 24, kLongestHint = 55;

std::string_view without_extension(std::string_view name) { return name.substr(0, name.find('.')); }

int read_button(std::string_view line, int number, PageButton& button) {
  if (line.size() > kLongestMacroLine) return kErrTooLong;
  std::array<std::string, 5> words;
  std::size_t place = 0;
  bool quoted = false;
  for (const char c : line) {
    if (c == '"')
      quoted = !quoted;
    else if (quoted || (c != ';' && c != ',' && c != '!'))
      words[place] += c;
    else if (c == '!' || ++place == words.size())
      break;
  }
  for (std::string& word : words) word = upper(StripTrailing(StripLeading(word)));
  return menub_cpy(button, number, words[0], words[1], words[2], words[3], words[4]);
}

}  // namespace

int menub_cpy(PageButton& button, int number, std::string_view name, std::string_view picture,
              std::string_view letter, std::string_view label, std::string_view hint) {
  const bool swapped = letter.starts_with('-');
  letter.remove_prefix(swapped);
  if (letter.empty() || letter[0] < 'A' || letter[0] > 'Z') return kErrMenuColour;
  if (without_extension(name).size() > kLongestName ||
      without_extension(picture).size() > kLongestName)
    return kErrTooLong;
  // A path stays whole, so that it is refused when it is opened.
  const bool is_path = name.find('/') != std::string_view::npos;
  button = {number,
            name.ends_with(dirExt(kMacroClass)) ? PageButton::kMacro : PageButton::kPage,
            static_cast<char>(swapped ? TKtolower(letter[0]) : letter[0]),
            std::string(is_path ? name : without_extension(name)),
            std::string(picture),
            std::string(label.substr(0, kLongestLabel)),
            std::string(hint.substr(0, kLongestHint))};
  return kOk;
}

int page_load_MENUB(const PageButton& page, std::size_t most, std::vector<PageButton>& buttons) {
  const std::string file = page.name + std::string(dirExt(kPageClass));
  std::string path;
  std::unique_ptr<bline> lines;
  int error = page.kind == PageButton::kPage ? dirPath(path, file, kPageClass) : kErrOpen;
  if (!error) error = bline_file(lines, path);
  if (error) return failed_in(file, error);

  std::vector<PageButton> read;
  for (const char* line; read.size() < most && (line = bline_next(lines.get()));) {
    if (is_comment(line)) continue;
    const int number = static_cast<int>(read.size());
    if ((error = read_button(line, number, read.emplace_back())))
      return failed_in(file + "[" + std::to_string(bline_lineno(lines.get())) + "]", error);
  }
  buttons = std::move(read);
  return kOk;
}

}  // namespace qt7
