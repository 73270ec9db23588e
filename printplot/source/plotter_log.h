// What a pen plotter was told at the start of its latest plot, and of fonts and pens: for whoever
// writes a code file.
#pragma once
#include <cstdio>
#include <string>

#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::driver {

class PlotterLog {
 public:
  explicit PlotterLog(int printer)
      : file_(open_scratch(format_text("/u/tmp/vecplot%ddebug", printer + 1), "w")) {}
  ~PlotterLog() {
    if (file_) std::fclose(file_);
  }
  PlotterLog(const PlotterLog&) = delete;

  void write(const std::string& text) {
    if (file_) std::fwrite(text.data(), 1, text.size(), file_);
  }

 private:
  FILE* file_;
};

}  // namespace qt7::driver
