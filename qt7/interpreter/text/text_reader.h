// The lines of a program text, whole however long they are.
#pragma once
#include <cstdint>
#include <cstdio>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace qt7 {

class TextReader {
 public:
  TextReader() = default;
  ~TextReader();
  TextReader(const TextReader&) = delete;
  TextReader& operator=(const TextReader&) = delete;

  [[nodiscard]] int open(std::string_view path);  // 0, kErrFileMissing or kErrOpen
  // The next line with its line end, as far as the file has one. Comments and texts that are longer
  // than a program line come as several. False at the end or when reading fails: error() tells them
  // apart.
  bool next(std::string& line);
  int error() const { return error_; }
  int line_number() const { return line_number_; }  // in the file, from 1

  // To be asked when pass 1 wants more lines: whether the text block is closed before the next
  // one opens. If not, the line that opens it is a faulty one (kErrSyntax) and the lines after it
  // are commands.
  bool block_ends();

 private:
  bool read_line(std::string& line);

  FILE* file_ = nullptr;
  int error_ = 0;
  int line_number_ = 0;
  bool in_block_ = false;
  char* buffer_ = nullptr;
  size_t room_ = 0;
  std::deque<std::string> pieces_;
};

// What a text block keeps of a line. True when the line closes the block.
bool keep_block_line(std::string_view line, std::string& kept);

// A comment or kept line, each piece short enough for a program line and of the same sort.
std::vector<std::string> text_pieces(std::string_view line);

}  // namespace qt7
