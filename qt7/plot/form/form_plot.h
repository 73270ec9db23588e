// The form error of a circle, plane or line as a picture: in a window, in a plot file, on paper.
#pragma once
#include <functional>
#include <string>

#include "qt7/plot/engine/engine.h"

namespace qt7::plot {

enum FormOutput { kFormOnScreen = 0, kFormOnPrinter = 1, kFormOnBoth = 2 };

struct FormRequest {
  std::string data_file;
  std::string plot_file;  // empty: a temporary one for the printer
  int output = kFormOnScreen;
  double tolerance_mm = 0;  // 0: none
  std::function<int(const std::string& plot_file, bool is_temporary)> print;
};

// The form plot has an engine of its own, and `other` stays as it is. A window waits for OK, and
// only then is it printed. 0; the errors of read_form_data, Engine::open and Engine::close, or of
// printing; kErrOpen when `other` has a window and one is needed.
[[nodiscard]] int FormMain(const FormRequest& request, PlotScreen& screen, const Engine& other);

}  // namespace qt7::plot
