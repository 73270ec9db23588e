#include "qt7/plot/view/window_plot_view.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/interpreter/devices/checked_format.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/commands/shown_model.h"
#include "qt7/plot/view/plot_window.h"

namespace qt7::plot {
namespace {

constexpr int kCountText = 444;  // short text
constexpr int kCounterDecimals = 2;
constexpr std::size_t kLongestPrompt = 199;

std::shared_ptr<ToolkitPlotWindow> window_with_menu() {
  const auto window = ToolkitPlotWindow::current();
  return window && window->has_menu() ? window : nullptr;
}

void set_menu_usable(bool on) {
  const auto window = window_with_menu();
  if (!window) return;
  if (on || !window->is_picking()) window->set_menu_usable(on);
  if (!window->is_picking()) window->show_prompt("");
}

std::optional<int> stops_if(bool offered) {
  return offered ? std::optional(kErrAborted) : std::nullopt;
}

}  // namespace

int WindowPlotView::CloseDraw(bool at_once) { return plot::CloseDraw(at_once); }

void WindowPlotView::MoveDraw() {
  if (const auto window = ToolkitPlotWindow::current()) window->MoveDraw();
}

void WindowPlotView::MoveDrawBack() {
  if (const auto window = ToolkitPlotWindow::current()) window->MoveDrawBack();
}

void WindowPlotView::plotMENUunmanage() { set_menu_usable(false); }
void WindowPlotView::plotMENUmanage() { set_menu_usable(true); }

void WindowPlotView::UpdatePWPrompt(bool bell, std::string_view text) {
  const auto window = window_with_menu();
  if (!window) return;
  text = text.substr(0, kLongestPrompt);
  last_given_.assign(text.begin(),
                     std::ranges::find_if(text, [](unsigned char c) { return c < ' '; }));
  window->show_prompt(last_given_);
  if (bell && !last_given_.empty()) ring_bell();
}

void WindowPlotView::UpdatePWPromptPts(int taken, int required) {
  const auto window = window_with_menu();
  if (!window) return;
  const std::string count = format_numbers(GetTextPtr(kText20, kCountText), {{taken, required}});
  window->show_prompt((last_given_ + " " + count).substr(0, kLongestPrompt));
}

void WindowPlotView::UpdatePWWait(bool busy) {
  if (const auto window = window_with_menu(); window && learning())
    window->cover_prompt(busy ? "PLEASE WAIT..." : "");
}

int WindowPicking::plotMENUgetclick(std::string_view prompt, double point[3]) {
  const auto window = ToolkitPlotWindow::current();
  if (!window) return kErrNotOpen;
  const ReadOut read_out = {
      window->has_menu() ? ReadOut::kInCounter : ReadOut::kInPlot, {}, kCounterDecimals};
  return window->pick_with_bar(prompt, {.escape = stops_if(cv()->LearnMode != kExecuteMode)}, [&] {
    Triple position = {};
    const int result = GetButtonEvent(current_plot(), read_out, start_pick(), position);
    std::ranges::copy(position, point);
    return result;
  });
}

int pick_features(const FeatureClick& click, std::string_view prompt) {
  const auto window = window_with_menu();
  if (!window) return kErrNoPlotMenu;
  ButtonAnswers answers = {.escape = stops_if(learning())};
  if (click.many || !learning()) answers.ok = kPickDone;
  return window->pick_with_bar(prompt, answers,
                               [&] { return the_shown_model().GetFeatureClick(click); });
}

int WindowPicking::plotMENUgetfeatclick(std::string_view result_name, std::string_view prompt,
                                        std::string_view highlight_colour, int pick_type) {
  return pick_features({result_name, highlight_colour, "GRAY", pick_type, false}, prompt);
}

int WindowPicking::plotMENUgetfeatclickmany(std::string_view result_name, std::string_view prompt,
                                            std::string_view highlight_colour,
                                            std::string_view selection_colour, int pick_type) {
  return pick_features({result_name, highlight_colour, selection_colour, pick_type, true}, prompt);
}

}  // namespace qt7::plot
