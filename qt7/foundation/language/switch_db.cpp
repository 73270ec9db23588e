// Words that arguments offer, in the operator's language and in English.
#include "qt7/foundation/language/switch_db.h"

#include <algorithm>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/record_array.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

constexpr int kFirstColor = 5000, kFirstPaper = 6000;
constexpr int kMostColors = 150, kMostPapers = 30;
constexpr int kNoColorWord = 318, kLastColorWord = 326;  // the colours without a file
constexpr int kUnknownColor = 16;

using Word = FixedText<kSwitchTextSize>;

struct WordLists {
  std::vector<Word> words;
  std::vector<Word> colors;
  std::vector<Word> papers;
};
struct SwitchDb {
  bool loaded = false;
  bool has_english = false;    // beside another language
  std::vector<int16_t> slots;  // of switch 1, 2, ...
  WordLists own, english;
};
SwitchDb switches;

bool is_comment(std::string_view line) { return line.empty() || line.front() == '!'; }

std::string user_or_shipped(const std::string& name) {
  std::string bytes;
  if (read_file("/u/qt7/usr_data/" + name, bytes) != kOk &&
      read_file("/u/qt7/def_data/" + name, bytes) != kOk)
    bytes.clear();
  return bytes;
}

Word word_in(const std::vector<Word>& words, int n) {
  if (n < 1 || n > switch_count()) return {};
  const int slot = switches.slots[n - 1];
  return slot >= 1 && slot <= static_cast<int>(words.size()) ? words[slot - 1] : Word();
}

std::vector<Word> read_colors(char letter, const std::vector<Word>& words) {
  std::vector<Word> colors = {word_in(words, kNoColorWord)};
  for (const PlotColor& color : read_plot_colors(letter))
    if (colors.size() < kMostColors) colors.emplace_back(color.name);
  if (colors.size() == 1)
    for (int n = kNoColorWord + 1; n <= kLastColorWord; ++n) colors.push_back(word_in(words, n));
  return colors;
}

std::vector<Word> read_papers() {
  std::vector<Word> papers;
  const std::string bytes = user_or_shipped("printers/PAPER");
  for (const std::string_view line : split_lines(bytes)) {
    const auto words = split_words(line);
    if (!is_comment(line) && !words.empty() && papers.size() < kMostPapers)
      papers.emplace_back(words[0]);
  }
  if (papers.empty()) papers.emplace_back("A");
  return papers;
}

std::string find_word(const WordLists& lists, int n) {
  dberr = 0;
  const auto entry = [n](const std::vector<Word>& list, int first) -> const Word* {
    return n >= first && n < first + static_cast<int>(list.size()) ? &list[n - first] : nullptr;
  };
  if (n >= 1 && n <= switch_count()) return word_in(lists.words, n).str();
  if (const Word* color = entry(lists.colors, kFirstColor)) return color->str();
  if (const Word* paper = entry(lists.papers, kFirstPaper)) return paper->str();
  dberr = kErrSwitchNumber;
  return {};
}

bool is_unset(std::string_view word) { return word.empty() || word == "."; }

}  // namespace

int InitSwitchDb() {
  if (switches.loaded) return kOk;
  const char letter = language_letter();
  switches.has_english = letter != 'e';
  int result = read_record_array("_switch.data", switches.own.words);
  if (result == kOk) result = read_record_array("DBswitch.data", switches.slots);
  if (result == kOk && switches.has_english)
    result = read_record_array("eswitch.data", switches.english.words);
  if (result != kOk) {
    switches = {};
    return result;
  }
  switches.own.colors = read_colors(letter, switches.own.words);
  switches.own.papers = read_papers();
  if (switches.has_english) {
    switches.english.colors = read_colors('e', switches.english.words);
    switches.english.papers = switches.own.papers;
  }
  switches.loaded = true;
  return kOk;
}

void FreeSwitchDb() { switches = {}; }

std::string GetSwitch(int n) { return find_word(switches.own, n); }

std::string GetSwitchENG(int n) {
  return switches.has_english ? find_word(switches.english, n) : std::string();
}

std::string GetSwitchANY(int n) {
  const std::string word = GetSwitch(n);
  return is_unset(word) && switches.has_english ? GetSwitchENG(n) : word;
}

int GetSwitchIndex(int n) {
  dberr = 0;
  if (n >= 1 && n <= switch_count()) return switches.slots[n - 1];
  dberr = kErrSwitchNumber;
  return 0;
}

int switch_count() { return static_cast<int>(switches.slots.size()); }

int plot_color_count() { return static_cast<int>(switches.own.colors.size()); }

int PlotColorSwitchOffset(std::string_view color, bool* english) {
  if (english) *english = false;
  const auto place = [color](const std::vector<Word>& colors) {
    const auto found = std::find(colors.begin(), colors.end(), color);
    return found == colors.end() ? -1 : static_cast<int>(found - colors.begin());
  };
  int index = place(switches.own.colors);
  if (index >= 0) return index;
  index = place(switches.english.colors);
  if (index < 0) return kUnknownColor;
  if (english) *english = true;
  return index;
}

int DBGetColor(int n, std::string& name) {
  name.clear();
  if (n < 0 || n >= plot_color_count()) return -1;
  name = switches.own.colors[n].str();
  return is_unset(name) ? 1 : 0;
}

std::vector<PlotColor> read_plot_colors(char language_letter) {
  std::vector<PlotColor> colors;
  const std::string bytes = user_or_shipped(std::string("misc/") + language_letter + "plotcolors");
  for (const std::string_view line : split_lines(bytes)) {
    const auto words = split_words(line);
    if (is_comment(line) || words.size() < 3 || !parse_integer(words[0])) continue;
    colors.push_back({std::string(words[1]), std::string(words[2]),
                      std::string(words.size() > 3 ? words[3] : "*")});
  }
  return colors;
}

}  // namespace qt7
