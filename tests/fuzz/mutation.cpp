#include "tests/fuzz/mutation.h"

#include <algorithm>
#include <cctype>
#include <sstream>

namespace qt7::fuzz {
namespace {

constexpr std::size_t kLongestText = 200000;

// clang-format off
constexpr const char* kNumbers[] = {
    "0", "0", "0", "-0", "1", "-1", "-1", "2", "-2", "3", "7", "19", "20", "90", "180", "255", "256",
    "360", "-360", "1000", "32767", "32768", "65536", "99999", "99999999", "-99999999", "999999999",
    "2147483647", "-2147483648", "2147483648", "4294967296", "9223372036854775807",
    "-9223372036854775808", "99999999999999999999", "0.0", "0.5", "0.0000001", "0.000001", "0.001",
    "-0.001", "1000000.0", "2147483647.0", "-999999999.0", "99999999999.0", "1E15", "1E30", "-1E30",
    "1E-30", "1E155", "1E-170", "1E300", "1.7E308", "-1.7E308", "1E-308", "5E-324"};
constexpr const char* kNoNumbers[] = {"nan", "-nan", "inf", "-inf", "1E999", "1D999", "0x7f", "1e", ".",
                                      "-", "", "1.2.3", "1/0", "--1", "1E200*1E200"};
constexpr const char* kSigns[] = {
    "\"", "'", "`", "\\", ",", ",,", ";", "/", "=", "(", ")", "[", "]", "{", "}", "$", "$1", "$99", "@",
    "#", "!", "&", "*", "^", "-", ".", ":", "?", " ", "\t", "\r", "\n", "\xff", "\xe4", "\x80", "../",
    "%", "%s", "%n", "%d", "%*d", "%999999999d", "%.999999999f", "%1$s", "\\!", "[-1]", "[2147483647]"};
// clang-format on
constexpr std::size_t kCounts[] = {2, 2, 3, 7, 13, 21, 26, 81, 133, 257, 520, 1100, 5000};

struct Piece {
  std::size_t at = 0, length = 0;
};

bool is_in_word(unsigned char c) { return std::isalnum(c) || c == '_' || c == '.'; }

// A number has its sign and its exponent.
std::vector<Piece> words_in(const std::string& line, bool numbers) {
  std::vector<Piece> words;
  for (std::size_t at = 0; at < line.size(); ++at) {
    const bool signed_number = line[at] == '-' && std::isdigit(line[at + 1] & 0xff);
    if (!signed_number && !is_in_word(line[at])) continue;
    const bool number = signed_number || std::isdigit(line[at] & 0xff);
    std::size_t end = at + 1;
    while (is_in_word(line[end])) ++end;
    if (number || !numbers) words.push_back({at, end - at});
    at = end - 1;
  }
  return words;
}

std::string repeated(const std::string& text, std::size_t count) {
  std::string all;
  while (count-- && all.size() < kLongestText / 4) all += text;
  return all;
}

struct Work {
  Dice& dice;
  Texts lines, others;

  std::string& line() { return lines[dice.below(lines.size())]; }
  auto place() { return lines.begin() + dice.below(lines.size()); }
  std::size_t column(const std::string& text) { return dice.below(text.size() + 1); }
  std::size_t count() { return dice.one_of(kCounts); }

  void replace(bool number, const auto& by) {
    for (int tries = 0; tries < 20; ++tries) {
      std::string& text = line();
      const auto words = words_in(text, number);
      if (words.empty()) continue;
      const Piece word = dice.one_of(words);
      text.replace(word.at, word.length, by(text.substr(word.at, word.length)));
      return;
    }
  }
  std::string word_of(const Texts& texts) {
    const std::string& text = dice.one_of(texts);
    const auto words = words_in(text, false);
    const Piece word = words.empty() ? Piece{} : dice.one_of(words);
    return text.substr(word.at, word.length);
  }
};

using Word = const std::string&;

// Some formats want a point in a real number, and refuse one in a whole number.
void change_number(Work& w) {
  w.replace(true, [&](Word old) {
    std::string number = awkward_number(w.dice);
    if (old.find('.') != old.npos && number.find('.') == number.npos)
      number.insert(std::min(number.find('E'), number.size()), ".0");
    return number;
  });
}

// Things that collapse, or lie far away as a whole.
void level_numbers(Work& w) {
  std::string& line = w.line();
  const std::string number = awkward_number(w.dice);
  const auto words = words_in(line, true);
  for (auto word = words.rbegin(); word != words.rend(); ++word)
    if (w.dice.one_in(2)) line.replace(word->at, word->length, number);
}

void double_lines(Work& w) {
  const auto first = w.place();
  const Texts some(first, first + std::min<long>(1 + w.dice.below(6), w.lines.end() - first));
  *first = repeated(text_of(some), w.count() - 1) + *first;
}

void double_letters(Work& w) {
  std::string& line = w.line();
  const std::size_t at = w.column(line);
  line.insert(at, repeated(line.substr(at, 1 + w.dice.below(8)), w.count()));
}

void nest(Work& w) {
  const std::size_t depth = w.count();
  w.replace(true, [&](Word old) { return repeated("(", depth) + old + repeated(")", depth); });
}

void insert(Work& w, const std::string& text) {
  std::string& line = w.line();
  line.insert(w.column(line), text);
}

void cut_line(Work& w) {
  std::string& line = w.line();
  line.resize(w.column(line));
}

const struct Change {
  int weight;
  void (*make)(Work&);
} kChanges[] = {
    {24, change_number},
    {5, level_numbers},
    {3, [](Work& w) { w.replace(true, [&](Word) { return w.dice.one_of(kNoNumbers); }); }},
    {3, [](Work& w) { w.replace(true, [&](Word) { return std::to_string(w.dice.below(12)); }); }},
    {3, [](Work& w) { w.replace(false, [&](Word) { return w.word_of(w.lines); }); }},
    {2, [](Work& w) { w.replace(false, [&](Word) { return w.word_of(w.others); }); }},
    {2, [](Work& w) { w.replace(false, [](Word) { return ""; }); }},
    {2, [](Work& w) { w.replace(false, [&](Word old) { return repeated(old, w.count()); }); }},
    {1, nest},
    {4, [](Work& w) { insert(w, w.dice.one_of(kSigns)); }},
    {1, [](Work& w) { insert(w, std::string(1, static_cast<char>(w.dice.below(256)))); }},
    {1, [](Work& w) { insert(w, std::string(1, '\0')); }},
    {2, double_letters},
    {2, cut_line},
    {3, double_lines},
    {3, [](Work& w) { std::swap(w.line(), w.line()); }},
    {4, [](Work& w) { w.lines.erase(w.place()); }},
    {5, [](Work& w) { w.lines.insert(w.place(), w.dice.one_of(w.others)); }},
    {1, [](Work& w) { w.lines.erase(w.place(), w.lines.end()); }}};

const Change& some_change(Dice& dice) {
  constexpr int kHeaviest = 24;
  for (;;)
    if (const Change& change = dice.one_of(kChanges);
        static_cast<int>(dice.below(kHeaviest)) < change.weight)
      return change;
}

}  // namespace

Texts lines_of(const std::string& text) {
  Texts lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

std::string text_of(const Texts& lines) {
  std::string text;
  for (const std::string& line : lines) text += line + '\n';
  return text;
}

std::string awkward_number(Dice& dice) { return dice.one_of(kNumbers); }

std::string mutated(const std::string& text, const std::string& other, Dice& dice) {
  Work work = {dice, lines_of(text), lines_of(other + "\n")};
  for (std::size_t changes = 1 + dice.below(1 << dice.below(4)); changes && !work.lines.empty();
       --changes)
    some_change(dice).make(work);
  std::string result = text_of(work.lines);
  if (dice.one_in(20) && !result.empty()) result.pop_back();
  return result.substr(0, kLongestText);
}

}  // namespace qt7::fuzz
