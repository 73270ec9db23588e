// The pages of a plot's menu: which buttons are shown, and the way back to the first page.
#pragma once
#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "qt7/gui/macro/page_file.h"

namespace qt7::plot {

inline constexpr int kPlotPageSlots = 30;

// The file name "NULL" leaves a slot empty.
inline bool is_gap(const PageButton& button) { return button.name == "NULL"; }

// Every step reads its page anew. One that fails leaves page and level as they were.
class PlotPages {
 public:
  // Puts the buttons on show: all of them, or with an error none.
  using Show = std::function<int(std::span<const PageButton>)>;
  explicit PlotPages(Show show) : show_(std::move(show)) {}

  [[nodiscard]] int open_first(std::string_view file);
  [[nodiscard]] int open(PageButton page);  // a level deeper; nothing at the deepest
  [[nodiscard]] int go_back();              // nothing at the first page

  bool can_go_back() const { return levels_.size() > 1; }
  const PageButton* button(int slot) const;  // null for an empty slot

 private:
  [[nodiscard]] int plotpage_load(const PageButton& page);

  Show show_;
  std::vector<PageButton> levels_, buttons_;
};

}  // namespace qt7::plot
