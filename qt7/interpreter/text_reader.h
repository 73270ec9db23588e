// The lines of a program text, whole however long they are.
#pragma once
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

namespace qt7 {

class TextReader {
 public:
  TextReader() = default;
  ~TextReader();
  TextReader(const TextReader&) = delete;
  TextReader& operator=(const TextReader&) = delete;

  [[nodiscard]] int open(std::string_view path);  // 0, kErrFileMissing or kErrOpen
  // The next line with its line end, as far as the file has one. False at the end or when reading
  // fails: error() tells them apart.
  bool next(std::string& line);
  int error() const { return error_; }

  // After a line that opens a text block: whether the block is closed further down. If not, the
  // opening line is a faulty one (kErrSyntax) and the lines after it are commands.
  bool block_ends();

 private:
  FILE* file_ = nullptr;
  int error_ = 0;
  int64_t last_closing_ = -1;  // offset of the last line that closes a block; -1 not yet looked for
  char* line_ = nullptr;
  size_t room_ = 0;
};

}  // namespace qt7
