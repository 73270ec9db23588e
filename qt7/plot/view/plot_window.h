// The plot's window above the main window: the picture, for a plot that waits or has a menu a bar
// below it, and beside it the menu's icons.
#pragma once
#include <memory>
#include <optional>

#include "qt7/gui/toolkit/toolkit_host.h"
#include "qt7/plot/engine/plot_screen.h"
#include "qt7/plot/engine/window_place.h"
#include "qt7/plot/view/icon_column.h"
#include "qt7/plot/view/plot_bar.h"
#include "qt7/plot/view/plot_pages.h"

namespace qt7::plot {

class Picture;

class ToolkitPlotScreen : public PlotScreen {
 public:
  std::optional<Point> display_size() override;
  std::shared_ptr<PlotWindow> open_window(const DotBox& place, const WindowStyle& style) override;
};

// What the bar's buttons answer during a wait; none: the button is not offered.
struct ButtonAnswers {
  std::optional<int> escape = {}, ok = {};
};

class ToolkitPlotWindow : public PlotWindow,
                          public std::enable_shared_from_this<ToolkitPlotWindow> {
 public:
  static std::shared_ptr<ToolkitPlotWindow> open(const DotBox& place, const WindowStyle& style);
  static std::shared_ptr<ToolkitPlotWindow> current();  // null while none is open
  ~ToolkitPlotWindow() override;

  Canvas& canvas() override;
  void picture_changed() override;
  void hold_picture(bool held) override;
  void set_exclusive(bool on) override;
  int save_bitmap(std::string_view path, const DotBox& box) override;
  void move_to(Dot place_on_screen) override;
  void park() override;
  int warp_pointer(Dot dot, int seconds) override;
  int wait_for_ok() override;
  int follow_pointer(const Pointer& pointer, const Follower& follower) override;
  DotBox show_label(Dot corner, bool stands_on_corner, const std::string& font,
                    std::span<const std::string> lines) override;
  void show_counter(std::string_view text) override;
  void plotMENUiconmanage() override;
  void close() override;

  void MoveDraw();
  void MoveDrawBack();

  bool has_menu() const { return style_.has_menu; }
  bool is_picking() const { return pick_answers_.has_value(); }
  void set_menu_usable(bool on);
  void show_prompt(std::string_view text);
  void cover_prompt(std::string_view notice);  // empty: the prompt shows again
  // The bar shows prompt, counter and these buttons for the waits of `pick`.
  int pick_with_bar(std::string_view prompt, ButtonAnswers answers,
                    const std::function<int()>& pick);

 private:
  explicit ToolkitPlotWindow(const WindowStyle& style);
  void build(const DotBox& place);
  void lay_out();
  void show_buttons();
  Dot position() const;
  void go_to(Dot position);

  void plotMENU(Widget board, int height);
  void use_menu(const std::function<void()>& action);
  void change_page(const std::function<int()>& step);
  void plotpage_ok(int slot);
  void prevpage_esc();
  void plotpage_arm(int slot);
  void hint(std::string_view text);

  int wait(const char* name, unsigned long cursor, ButtonAnswers answers, Widget offered);
  void answer(int result);
  void press(PlotBar::Part button);
  void take_event(const XEvent& event);
  void tell_where_pointer_is();
  void tell_follower(Dot dot, bool clicked);
  static void on_event(Widget, void* window, XEvent* event, char*);
  static void on_jog_key(JogKey);

  WindowStyle style_;
  Widget shell_ = nullptr, area_ = nullptr;  // null once it is closed
  std::unique_ptr<Picture> picture_;
  std::optional<PlotBar> bar_;
  std::optional<WindowPlace> place_;
  unsigned long repaint_timer_ = 0;
  bool held_ = false;
  std::string prompt_;

  std::optional<IconColumn> icons_;  // none in a plot that was opened by an executing program
  PlotPages pages_;
  bool menu_is_busy_ = false;

  int wait_level_ = 0;  // 0: nobody waits for an answer
  ButtonAnswers answers_;
  std::optional<ButtonAnswers> pick_answers_;  // during pick_with_bar
  const Follower* follower_ = nullptr;
  bool button_is_down_ = false;  // since this wait began
};

}  // namespace qt7::plot
