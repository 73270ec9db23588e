#include "qt7/gui/editor/texts.h"

#include <cmath>
#include <utility>

#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::editor {
namespace {

const std::string kDatabase = "/u/qt7/database/";
constexpr std::size_t kLongestLine = 159;
constexpr int kLastLanguage = 8;

Lines misclines, english_lines;

}  // namespace

std::optional<Lines> read_lines(const std::string& name) {
  std::string text;
  if (read_file(kDatabase + name, text)) return {};
  Lines read;
  for (const std::string_view line : split_lines(text))
    read.lines.emplace_back(line.substr(0, std::min(line.find_first_of("\r\n"), kLongestLine)));
  return read;
}

char letter_of(int language) {
  return static_cast<char>('e' + (language >= 0 && language <= kLastLanguage ? language : 0));
}

bool has_language_file(int language, std::string_view name) {
  return file_exists(kDatabase + letter_of(language) + std::string(name));
}

std::optional<Lines> read_language_file(int language, std::string_view name) {
  return read_lines(letter_of(has_language_file(language, name) ? language : 0) +
                    std::string(name));
}

bool load_messages(int language) {
  const std::optional<Lines> read = read_language_file(language, "misc.txt");
  if (!read) return false;
  misclines = *read;
  english_lines = read_language_file(0, "misc.txt").value_or(Lines());
  return true;
}

std::string message(Message line) {
  return misclines[line].empty() ? english_lines[line] : misclines[line];
}

std::string message(Message line, std::string_view about) {
  return message(line) + ":\n" + std::string(about);
}

Options read_options(int argc, char** argv) {
  constexpr std::string_view kKinds[] = {"-KERROW", "-MORLIX", "-VAREL"};
  Options options;
  for (int n = 1; n < argc; ++n) {
    const std::string_view word = argv[n];
    options.read_only |= word.starts_with("-R");
    for (int kind = 0; kind < std::ssize(kKinds); ++kind)
      if (word.starts_with(kKinds[kind])) options.CONTROL = kind + 1;
  }
  return options;
}

std::optional<int32_t> whole_value(std::string_view text) {
  const auto value = parse_integer(text);
  if (!value || !std::in_range<int32_t>(*value)) return {};
  return static_cast<int32_t>(*value);
}

std::optional<double> real_value(std::string_view text) {
  const auto value = parse_number(text);
  return value && std::isfinite(*value) ? value : std::nullopt;
}

}  // namespace qt7::editor
