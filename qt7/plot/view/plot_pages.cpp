#include "qt7/plot/view/plot_pages.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/text.h"

namespace qt7::plot {
namespace {

constexpr std::size_t kDeepestLevel = 6;  // the first page is level 0

}  // namespace

int PlotPages::open_first(std::string_view file) {
  PageButton page;
  if (const int error = menub_cpy(page, 0, upper(file), "", "A", "", "Plot options")) return error;
  return open(page);
}

int PlotPages::open(PageButton page) {
  if (levels_.size() > kDeepestLevel) return kOk;
  if (const int error = plotpage_load(page)) return error;
  levels_.push_back(std::move(page));
  return kOk;
}

int PlotPages::go_back() {
  if (!can_go_back()) return kOk;
  if (const int error = plotpage_load(levels_[levels_.size() - 2])) return error;
  levels_.pop_back();
  return kOk;
}

int PlotPages::plotpage_load(const PageButton& page) {
  std::vector<PageButton> buttons;
  if (const int error = page_load_MENUB(page, kPlotPageSlots, buttons)) return error;
  if (const int error = show_(buttons)) return error;
  buttons_ = std::move(buttons);
  return kOk;
}

const PageButton* PlotPages::button(int slot) const {
  return slot < std::ssize(buttons_) && !is_gap(buttons_[slot]) ? &buttons_[slot] : nullptr;
}

}  // namespace qt7::plot
