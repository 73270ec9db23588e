#include "cedit/source/texts.h"

#include <array>
#include <map>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"

namespace qt7::cedit {
namespace {

constexpr std::size_t kLines = 103, kLongestLine = 79, kLongestError = 127;
constexpr int kErrorSlots = 150;

struct Texts {
  std::array<std::string, kLines> lines;
  std::map<int, std::string> errors;
} texts;

}  // namespace

std::string read_language_file() {
  const std::string path = GetLangDb("_edcnt.txt");
  std::string bytes;
  if (read_file(path, bytes)) return path;
  const std::vector<std::string_view> lines = split_lines(bytes);
  for (std::size_t i = 0; i < kLines; ++i)
    texts.lines[i] = i < lines.size() ? lines[i].substr(0, kLongestLine) : "";
  return {};
}

std::string read_error_texts() {
  const std::string path = "/u/qt7/database/errlang.txt";
  std::string bytes;
  if (read_file(path, bytes)) return path;
  for (std::string_view line : split_lines(bytes)) {
    line = line.substr(0, line.find('#'));
    const std::vector<std::string_view> words = split_words(line);
    const long long number = words.size() < 2 ? -1 : parse_integer(words[0]).value_or(-1);
    const std::size_t text = line.find_first_not_of("0123456789 \t");
    if (number >= 0 && number < kErrorSlots && text != line.npos)
      texts.errors[static_cast<int>(number)] = StripTrailing(line.substr(text, kLongestError));
  }
  return {};
}

const std::string& lang_line(int number) { return texts.lines.at(number); }

std::string error_text(int system_error) {
  const auto found = texts.errors.find(system_error);
  return found != texts.errors.end() ? found->second : format_text("[%d]", system_error);
}

}  // namespace qt7::cedit
