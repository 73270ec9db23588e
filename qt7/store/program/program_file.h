// One open file of a stored program, read and written at given places.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

namespace qt7 {

class ProgramFile {
 public:
  // mode "r", "r+" or "w+". Null when it can't be opened.
  static std::shared_ptr<ProgramFile> open(std::string_view path, const char* mode);
  explicit ProgramFile(FILE* file);
  ~ProgramFile() { close(); }
  ProgramFile(const ProgramFile&) = delete;
  ProgramFile& operator=(const ProgramFile&) = delete;

  int64_t size() const { return size_; }
  // Bytes read; fewer than asked for at the end, -1 on a failure.
  int64_t read(int64_t offset, void* bytes, std::size_t count) const;
  // Whole or not at all: what a full disk leaves half-written at the end is cut off again.
  bool write(int64_t offset, const void* bytes, std::size_t count);
  bool truncate(int64_t size);
  bool close();

 private:
  // Loops read the same few records again and again, so what was read stays in memory.
  static constexpr int64_t kPageSize = 4096;
  struct Page {
    int64_t number = -1;
    std::string bytes;
  };
  const Page* page_at(int64_t offset) const;  // null when it can't be read
  void forget_pages(int64_t from, int64_t to);

  FILE* file_;
  int64_t size_ = 0;
  mutable std::array<Page, 64> pages_;
};

// The line that begins at offset, with its line end. False when there is none before end.
bool read_line(const ProgramFile& file, int64_t offset, int64_t end, std::string& line);

}  // namespace qt7
