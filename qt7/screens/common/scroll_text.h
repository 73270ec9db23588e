// A read-only view of a long text with a scroll bar of its own. Only the rows in view are loaded;
// of a file it keeps no more than where each line begins.
#pragma once
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

class ScrollText {
 public:
  // The view stays where it is from then on: the bar calls it.
  void create(Widget text, Widget bar, int rows, int columns);

  // Both begin at the first line. A file's long lines are cut, a text's go on in the next row.
  [[nodiscard]] int show_file(std::string_view path);  // 0, kErrFileMissing or kErrRead
  void show_text(std::string_view text);
  void close();

  void set_value(int first_row);  // counts from 1; the last page is always full

 private:
  void manage();
  int total() const;
  std::string file_row(long address) const;

  Widget text_ = nullptr, bar_ = nullptr;
  int rows_ = 0, columns_ = 0, first_row_ = 1;
  std::unique_ptr<FILE, int (*)(FILE*)> file_{nullptr, fclose};
  std::vector<long> addresses_;     // of the file's lines
  std::vector<std::string> lines_;  // of a text in memory
};

}  // namespace qt7
