// The bar below a plot: its buttons, a prompt and a counter in one row.
#pragma once
#include <array>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7::plot {

class PlotBar {
 public:
  // From left to right; the prompt stands before the counter and takes the room that is left.
  enum Part { kEscape, kWarp, kPreviousPage, kCounter, kOkButton, kParts };
  using Pressed = std::function<void(Part)>;
  using Hinted = std::function<void(std::string_view)>;  // empty: the pointer has left the button

  PlotBar(Widget parent, const Pressed& pressed, const Hinted& hinted);

  static int height();
  int narrowest() const;  // in which all buttons fit
  void lay_out(int y, int width);
  void show(bool on);

  void show(Part part, bool on);
  void set_usable(Part button, bool on);
  Widget widget(Part part) const { return parts_[part]; }

  void show_prompt(std::string_view text);
  void show_counter(std::string_view text);

 private:
  void arrange();

  Widget bar_, prompt_;
  std::array<Widget, kParts> parts_;
  std::array<int, kParts> widths_;
  int width_ = 0;
};

}  // namespace qt7::plot
