// Plot files, read and written line by line, so that their length doesn't matter.
#pragma once
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "qt7/plot/language/line_text.h"

namespace qt7::plot {

// DXF/TOPLOT lists what can be picked in a plot under the plot's name, in the part's folder for
// texts. After FILE/PATHS with a path both lie in one folder, and the list has an ending.
std::string pick_list_name(std::string_view plot);

struct FileCloser {
  void operator()(FILE* file) const { std::fclose(file); }
};

class Reader {
 public:
  explicit Reader(Dialect dialect = Dialect::kEngine) : dialect_(dialect) {}

  [[nodiscard]] int open(std::string_view path);  // 0 or kErrOpen
  // 0, kErrEndOfFile after the last line, kErrSyntax or kErrRead.
  [[nodiscard]] int next(Command& command);

  // The line that was read last, with its line feed, and its number from 1.
  std::string_view line() const { return line_; }
  int line_number() const { return line_number_; }

 private:
  Dialect dialect_;
  std::unique_ptr<FILE, FileCloser> file_;
  char line_[499] = "";  // the rest of a longer line counts as a line of its own
  int line_number_ = 0;
};

// Writes in place and hands over every line at once: a plot may be printed or copied while it is
// open. (Who makes a whole file in one go puts the lines of line_of into a SafeFile.)
class Writer {
 public:
  // Closes the file that was open. 0, or kErrOpen and then that file stays.
  [[nodiscard]] int open(std::string_view path, bool append = false);
  // 0, or kErrWrite when any line was lost.
  [[nodiscard]] int close();

  bool is_open() const { return file_ != nullptr; }
  const std::string& path() const { return path_; }
  bool writes_to(std::string_view path) const;  // under whatever name
  bool failed() const { return failed_; }

  // False, and nothing is written, for a command that the language can't hold.
  bool write(const Command& command);
  // Writes the lines that a reader needs to draw with this pen from here on.
  void catch_up(const Pen& pen);

 private:
  void follow_pen(const Command& command);

  std::unique_ptr<FILE, FileCloser> file_;
  std::string path_;
  bool failed_ = false;
  Pen pen_;  // as the file has it
};

}  // namespace qt7::plot
