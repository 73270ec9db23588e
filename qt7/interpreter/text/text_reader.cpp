#include "qt7/interpreter/text/text_reader.h"

#include <algorithm>
#include <cstdlib>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/store/program/line_writer.h"

namespace qt7 {
namespace {

constexpr std::string_view kLetters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

std::string_view without_line_end(std::string_view text) {
  while (text.ends_with('\n') || text.ends_with('\r')) text.remove_suffix(1);
  return text;
}

// '!', '?' or 0 for a line that is a text, 'c' for a command.
char sort_of_line(std::string_view line) {
  const std::size_t text = line.find_first_of("!?");
  const std::size_t command = line.find_first_of(kLetters);
  if (command < text) return 'c';
  return text == std::string_view::npos ? '\0' : line[text];
}

// Cuts at a blank when there is one in the last third.
std::vector<std::string> cut(std::string_view text, std::string_view mark) {
  std::vector<std::string> pieces;
  while (true) {
    std::string piece(pieces.empty() ? std::string_view() : mark);
    std::size_t length = std::min(text.size(), kLongestWrittenLine - piece.size());
    if (length < text.size()) {
      const std::size_t blank = text.rfind(' ', length - 1);
      if (blank != std::string_view::npos && blank > length * 2 / 3) length = blank + 1;
    }
    piece += text.substr(0, length);
    pieces.push_back(piece);
    text.remove_prefix(length);
    if (text.empty()) return pieces;
  }
}

}  // namespace

std::vector<std::string> text_pieces(std::string_view line) {
  line = without_line_end(line);
  const char sort = sort_of_line(line);
  if (sort == '!' || sort == '?') line.remove_prefix(line.find(sort));
  return cut(line, sort == '!' || sort == '?' ? std::string_view(&sort, 1) : std::string_view());
}

bool keep_block_line(std::string_view line, std::string& kept) {
  kept = without_line_end(line);
  const std::size_t brace = kept.find_first_of("{}");
  const bool closes = brace != std::string::npos && kept[brace] == '}';
  if (closes) {
    const bool parts_words =
        brace > 0 && brace + 1 < kept.size() && kept[brace - 1] != ' ' && kept[brace + 1] != ' ';
    kept.replace(brace, 1, parts_words ? " " : "");
  }
  std::replace(kept.begin(), kept.end(), '{', '[');
  std::replace(kept.begin(), kept.end(), '}', ']');
  std::replace(kept.begin(), kept.end(), '\0', ' ');
  if (closes) {
    kept.erase(kept.find_last_not_of(' ') + 1);
    kept += ' ';  // the closing brace takes this place when the text is written back
  }
  return closes;
}

TextReader::~TextReader() {
  if (file_) TKfclose("TextReader", file_);
  std::free(buffer_);
}

int TextReader::open(std::string_view path) {
  if (!file_exists(path)) return kErrFileMissing;
  file_ = TKfopen("TextReader", std::string(path).c_str(), "r");
  if (!file_) return kErrOpen;
  // What can be opened may still be unreadable: a directory, a damaged disk.
  const int first = std::getc(file_);
  if (first == EOF && std::ferror(file_)) return kErrOpen;
  if (first != EOF) std::ungetc(first, file_);
  return 0;
}

bool TextReader::read_line(std::string& line) {
  const ssize_t length = getline(&buffer_, &room_, file_);
  if (length < 0) {
    if (!feof(file_)) error_ = kErrRead;
    return false;
  }
  line.assign(buffer_, static_cast<std::size_t>(length));
  return true;
}

bool TextReader::next(std::string& line) {
  if (pieces_.empty()) {
    if (!file_ || !read_line(line)) return false;
    ++line_number_;
    std::string kept;
    const bool closes = in_block_ && keep_block_line(line, kept);
    const std::string_view text = without_line_end(line);
    if (text.size() > kLongestWrittenLine) {
      std::vector<std::string> pieces;
      if (in_block_)
        pieces = cut(kept, {});
      else if (sort_of_line(text) != 'c')
        pieces = text_pieces(text);
      if (closes) pieces.back().back() = '}';
      for (const std::string& piece : pieces) pieces_.push_back(piece + '\n');
    }
    if (closes) in_block_ = false;
    if (pieces_.empty()) return true;
  }
  line = pieces_.front();
  pieces_.pop_front();
  return true;
}

bool TextReader::block_ends() {
  if (in_block_ || !pieces_.empty()) return true;
  const off_t here = ftello(file_);
  std::string line, kept;
  while (!in_block_ && read_line(line) && !opens_text_block(line))
    in_block_ = keep_block_line(line, kept);
  clearerr(file_);
  if (fseeko(file_, here, SEEK_SET) != 0) error_ = kErrRead;
  return in_block_;
}

}  // namespace qt7
