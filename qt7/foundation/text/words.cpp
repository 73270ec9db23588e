#include "qt7/foundation/text/words.h"

#include <algorithm>
#include <bitset>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/text.h"

namespace qt7 {
namespace {

bool is_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool is_line_end(char c) { return c == '\r' || c == '\n'; }
bool is_in(char c, std::string_view set) { return set.find(c) != set.npos; }

// Long files are split with one set, so asking it must be quick.
class CharacterSet {
 public:
  explicit CharacterSet(std::string_view characters) {
    for (const char c : characters) has_.set(static_cast<unsigned char>(c));
  }
  bool has(char c) const { return has_[static_cast<unsigned char>(c)]; }
  bool empty() const { return has_.none(); }

 private:
  std::bitset<256> has_;
};

void skip_space(std::string_view& text) {
  while (!text.empty() && is_space(text.front())) text.remove_prefix(1);
}

// Copies from the opening quote to the closing one, both included; gives the characters used. The
// escapes of control characters stay as they are for whoever prints the text.
std::size_t copy_quoted(std::string_view source, std::string& word) {
  word += '"';
  std::size_t i = 1;
  for (; i < source.size() && source[i] != '"' && !is_line_end(source[i]); ++i) {
    if (source[i] == '\\' && i + 1 < source.size()) {
      if (is_in(source[i + 1], "tfnTFN")) word += '\\';
      ++i;
    }
    word += source[i];
  }
  if (i == source.size() || source[i] != '"') return i;
  word += '"';
  return i + 1;
}

// What get_a_word does; source begins with a character that is no white space.
void take_word(std::string_view& source, std::string& word, const CharacterSet& delimiters) {
  if (delimiters.empty() || delimiters.has(source.front())) {
    word = source.front();
    source.remove_prefix(1);
    return;
  }
  const auto ends_plain_part = [&](char c) {
    return c == '"' || is_line_end(c) || delimiters.has(c);
  };
  std::size_t i = 0;
  while (i < source.size() && !ends_plain_part(source[i])) ++i;
  word = source.substr(0, i);
  if (i < source.size() && source[i] == '"' && !delimiters.has('"'))
    i += copy_quoted(source.substr(i), word);
  while (!word.empty() && is_space(word.back())) word.pop_back();
  if (i < source.size() && is_line_end(source[i])) i = source.size();
  source.remove_prefix(i);
}

void upper_all(std::vector<std::string>& words) {
  for (std::string& word : words) StrUpper(word);
}

constexpr std::size_t kDalvoWords = 20;

// The words of an older line, one after another.
class DalvoLine {
 public:
  DalvoLine(std::string_view line, std::vector<std::string>& words) : rest_(line), words_(words) {
    words_.clear();
  }

  // False at the end of the line.
  bool take(std::string& word, std::string_view delimiters) {
    skip_space(rest_);
    if (rest_.empty()) return false;
    GET_A_WORD(rest_, word, delimiters);
    return true;
  }
  // The next character that is not blank, 0 at the end.
  char take_character() {
    skip_space(rest_);
    if (rest_.empty()) return 0;
    const char c = rest_.front();
    rest_.remove_prefix(1);
    return c;
  }
  void store(std::string_view word) { words_.emplace_back(word); }
  int count() const {
    return words_.size() > kDalvoWords ? kErrTooManyArguments : static_cast<int>(words_.size());
  }

 private:
  std::string_view rest_;
  std::vector<std::string>& words_;
};

int read_dalvo_arguments(DalvoLine& line) {
  constexpr std::string_view delimiters = ",!{}";
  std::string word;
  while (line.take(word, delimiters)) {
    if (word == "!") break;
    if (word.size() == 1 && is_in(word[0], delimiters)) {
      line.store("");  // nothing stands before this delimiter
      continue;
    }
    line.store(word);
    const char delimiter = line.take_character();
    if (delimiter == 0 || delimiter == '!') break;
  }
  return line.count();
}

}  // namespace

bool get_a_word(std::string_view& source, std::string& word, std::string_view delimiters) {
  word.clear();
  skip_space(source);
  if (source.empty()) return false;
  take_word(source, word, CharacterSet(delimiters));
  return !source.empty();
}

bool GET_A_WORD(std::string_view& source, std::string& word, std::string_view delimiters) {
  const bool more = get_a_word(source, word, delimiters);
  StrUpper(word);
  return more;
}

std::vector<std::string> get_n_words(std::string_view source, int n, std::string_view delimiters,
                                     char stop) {
  std::vector<std::string> words;
  const CharacterSet set(delimiters);
  const bool blanks_separate = set.has(' ') || set.has('\t');
  bool after_delimiter = false;
  while (static_cast<int>(words.size()) < n) {
    skip_space(source);
    if (source.empty() || (stop && source.front() == stop)) break;
    if (words.empty()) words.reserve(std::min(n, 8));
    std::string& word = words.emplace_back();
    if (after_delimiter && !blanks_separate && set.has(source.front())) {
      source.remove_prefix(1);  // nothing between two delimiters
      continue;
    }
    take_word(source, word, set);
    if (blanks_separate) skip_space(source);
    after_delimiter = !source.empty() && source.front() != stop && set.has(source.front());
    if (after_delimiter) source.remove_prefix(1);
  }
  return words;
}

std::vector<std::string> GET_N_WORDS(std::string_view source, int n, std::string_view delimiters,
                                     char stop) {
  std::vector<std::string> words = get_n_words(source, n, delimiters, stop);
  upper_all(words);
  return words;
}

int get_dalvo_words(std::string_view text, std::vector<std::string>& words) {
  DalvoLine line(text, words);
  std::string word;
  for (bool labelled = false;; labelled = true) {
    if (!line.take(word, "/=;,!{}") || word == "!") return labelled ? kErrSyntax : 0;
    line.store(word);
    const char next = line.take_character();
    if (next == '=' && !labelled) {
      line.store("=");
      continue;
    }
    if (labelled && (next == 0 || next == '!')) return line.count();
    if (next != '/') return kErrSyntax;
    break;
  }
  if (!line.take(word, "=;,!{}")) return kErrOptionNumber;
  if (word == "!") return line.count();
  if (word == ";") {
    line.store("");
  } else {
    line.store(word);
    if (line.take_character() != ';') return kErrSyntax;
  }
  return read_dalvo_arguments(line);
}

}  // namespace qt7
