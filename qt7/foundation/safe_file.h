// Files are replaced, never emptied and refilled: a full disk or a crash leaves the old one.
#pragma once
#include <cstdio>
#include <string>
#include <string_view>

namespace qt7 {

// Writes beside the target and takes its place at commit. Without commit the target stays as it
// was.
class SafeFile {
 public:
  SafeFile() = default;
  ~SafeFile();
  SafeFile(const SafeFile&) = delete;
  SafeFile& operator=(const SafeFile&) = delete;

  [[nodiscard]] int open(std::string_view path);  // 0 or kErrCreate
  // Both answer 0 or kErrWrite; after a failed write commit fails too.
  [[nodiscard]] int write(std::string_view bytes);
  [[nodiscard]] int write(const void* bytes, std::size_t size);
  // Scratch files needn't survive a crash: then the disk isn't waited for.
  [[nodiscard]] int commit(bool survives_crash = true);
  // For code that prints into a FILE; commit checks its error flag.
  FILE* stream() const { return file_; }

 private:
  FILE* file_ = nullptr;
  bool failed_ = false;
  std::string target_, beside_;
};

[[nodiscard]] int replace_file(std::string_view path, std::string_view bytes);
// 0, kErrFileMissing (no file) or kErrRead.
[[nodiscard]] int read_file(std::string_view path, std::string& bytes);
[[nodiscard]] int copy_file(std::string_view target, std::string_view source);

// Scratch files have well-known names in shared directories: made for the owner only, and a link
// that waits under the name is refused. mode as for fopen; null when it can't be opened.
FILE* open_scratch(std::string_view path, const char* mode);

}  // namespace qt7
