// The plot window: its menu of macros, which works while a program is learned.
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/gui/frame/command_messages.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/macro/language/engine.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/view/plot_window.h"

namespace qt7::plot {
namespace {

// Presses are served inside its lines and between them too.
bool macro_is_at_work() { return top_frame() && (!top_frame()->branchVal || !IsEmptyCall()); }

}  // namespace

void ToolkitPlotWindow::plotMENU(Widget board, int height) {
  const auto window = weak_from_this();
  icons_.emplace(
      board, height,
      [window](int slot) {
        if (const auto alive = window.lock()) alive->plotpage_ok(slot);
      },
      [window](int slot, bool enters) {
        if (const auto alive = window.lock()) enters ? alive->plotpage_arm(slot) : alive->hint("");
      });
  set_menu_usable(learning());
  // A popup would wait in the middle of the command that opens the plot.
  if (const int error = pages_.open_first(style_.page))
    AddCall("plotpage_load", [error, text = explained_error(error)] {
      set_explanation(error, text);
      show_error(error);
    });
}

void ToolkitPlotWindow::plotMENUiconmanage() {
  if (!icons_ || std::exchange(style_.shows_icons, true)) return;
  lay_out();
  go_to(place_->whole_on_screen(position()));
}

void ToolkitPlotWindow::set_menu_usable(bool on) {
  if (!icons_) return;
  icons_->SetSensitive_wMenu(on);
  bar_->set_usable(PlotBar::kPreviousPage, on);
}

// A macro that is started clears all others away, also the one that waits for this window.
void ToolkitPlotWindow::use_menu(const std::function<void()>& action) {
  if (wait_level_ || is_picking() || !learning()) return ring_bell();
  if (macro_is_at_work() || std::exchange(menu_is_busy_, true)) return;
  action();
  menu_is_busy_ = false;
}

void ToolkitPlotWindow::change_page(const std::function<int()>& step) {
  WaitOn("plotpage_activate");
  const int error = step();
  WaitOff("plotpage_activate");
  show_prompt("");
  show_buttons();
  if (error) show_error(error);
}

void ToolkitPlotWindow::plotpage_ok(int slot) {
  if (!pages_.button(slot)) return;
  use_menu([&, button = *pages_.button(slot)] {
    if (button.kind == PageButton::kMacro) {
      macrob_activate(button.name);  // which shows its errors, and may close this window
    } else {
      change_page([&] { return pages_.open(button); });
      plotpage_arm(slot);
    }
  });
}

void ToolkitPlotWindow::prevpage_esc() {
  use_menu([&] { change_page([&] { return pages_.go_back(); }); });
}

void ToolkitPlotWindow::plotpage_arm(int slot) {
  if (const PageButton* button = pages_.button(slot)) hint(button->hint);
}

// It covers the prompt only while the pointer is on its button: that may ask for hits.
void ToolkitPlotWindow::hint(std::string_view text) {
  if (!is_picking()) cover_prompt(text);
}

}  // namespace qt7::plot
