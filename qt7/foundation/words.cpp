#include "qt7/foundation/words.h"

#include <cctype>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text.h"

namespace qt7 {
namespace {

bool is_space(char c) { return std::isspace(static_cast<unsigned char>(c)) != 0; }
bool is_line_end(char c) { return c == '\r' || c == '\n'; }
bool is_in(char c, std::string_view set) { return set.find(c) != set.npos; }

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
  if (delimiters.empty() || is_in(source.front(), delimiters)) {
    word = source.front();
    source.remove_prefix(1);
    return !source.empty();
  }
  std::size_t i = 0;
  while (i < source.size() && !is_in(source[i], delimiters) && !is_line_end(source[i])) {
    if (source[i] == '"') {
      i += copy_quoted(source.substr(i), word);
      break;
    }
    word += source[i++];
  }
  while (!word.empty() && is_space(word.back())) word.pop_back();
  if (i < source.size() && is_line_end(source[i])) i = source.size();
  source.remove_prefix(i);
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
  const bool blanks_separate = is_in(' ', delimiters) || is_in('\t', delimiters);
  bool after_delimiter = false;
  std::string word;
  while (static_cast<int>(words.size()) < n) {
    skip_space(source);
    if (source.empty() || (stop && source.front() == stop)) break;
    if (after_delimiter && !blanks_separate && is_in(source.front(), delimiters)) {
      words.emplace_back();  // nothing between two delimiters
      source.remove_prefix(1);
      continue;
    }
    get_a_word(source, word, delimiters);
    words.push_back(word);
    if (blanks_separate) skip_space(source);
    after_delimiter =
        !source.empty() && source.front() != stop && is_in(source.front(), delimiters);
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
