// The small picture buttons beside a plot, two abreast, as many as its height has room for.
#pragma once
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "qt7/gui/macro/page_file.h"
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7::plot {

class IconColumn {
 public:
  using Pressed = std::function<void(int slot)>;
  using Pointed = std::function<void(int slot, bool enters)>;

  IconColumn(Widget parent, int height, const Pressed& pressed, const Pointed& pointed);
  ~IconColumn();

  static int width();
  void show(bool on);
  // 0, or kErrIcon for a missing picture, and then the buttons stay as they were.
  [[nodiscard]] int plotpage_manage(std::span<const PageButton> page);
  void SetSensitive_wMenu(bool on);

 private:
  class Icon;
  void paint();

  Widget column_;
  std::vector<Widget> buttons_;
  std::vector<std::unique_ptr<Icon>> icons_;  // of each button; null while it is hidden
  bool usable_ = true;
};

}  // namespace qt7::plot
