#include "qt7/plot/view/plot_window.h"

#include <X11/cursorfont.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/plot_colours.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/window/keyboard.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/ipc/processes/system_sleep.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/view/picture.h"

namespace qt7::plot {
namespace {

constexpr int kPlotTitle = 421, kFormTitle = 422;  // short texts
constexpr int kRepaintMs = 20;
constexpr int kBorder = 2;  // of a popup's shell
constexpr EventMask kAreaEvents =
    ExposureMask | PointerMotionMask | ButtonPressMask | ButtonReleaseMask;

std::weak_ptr<ToolkitPlotWindow> open_window;

std::string title_of(const WindowStyle& style) {
  return GetTextPtr(kText20, style.is_form ? kFormTitle : kPlotTitle);
}

Widget make_area(const char* name, Widget parent, int width, int height) {
  return XtVaCreateManagedWidget(name, xmDrawingAreaWidgetClass, parent, XmNwidth, width, XmNheight,
                                 height, XmNmarginWidth, 0, XmNmarginHeight, 0, XmNresizePolicy,
                                 XmRESIZE_NONE, nullptr);
}

::Cursor make_cursor(const Pointer& pointer) {
  Display* const display = toolkit().display;
  const int last_shape = XC_num_glyphs / 2 - 1;
  const ::Cursor cursor = XCreateFontCursor(display, 2 * std::clamp(pointer.shape, 0, last_shape));
  XColor colours[2] = {};
  colours[0].pixel = plot_color_pixel(pointer.colour);
  colours[1].pixel = plot_color_pixel(pointer.background);
  XQueryColors(display, toolkit().colormap, colours, 2);
  XRecolorCursor(display, cursor, &colours[0], &colours[1]);
  return cursor;
}

}  // namespace

std::optional<Point> ToolkitPlotScreen::display_size() {
  if (!toolkit().toplevel) return std::nullopt;
  return Point{1.0 * usable_width(), 1.0 * usable_height()};
}

std::shared_ptr<PlotWindow> ToolkitPlotScreen::open_window(const DotBox& place,
                                                           const WindowStyle& style) {
  return ToolkitPlotWindow::open(place, style);
}

// Opening and closing

std::shared_ptr<ToolkitPlotWindow> ToolkitPlotWindow::open(const DotBox& place,
                                                           const WindowStyle& style) {
  const std::shared_ptr<ToolkitPlotWindow> window(new ToolkitPlotWindow(style));
  window->build(place);
  open_window = window;
  return window;
}

std::shared_ptr<ToolkitPlotWindow> ToolkitPlotWindow::current() { return open_window.lock(); }

void ToolkitPlotWindow::build(const DotBox& place) {
  // Of a plot that is larger than the screen the rest is cut off, so that the bar stays in reach.
  const bool has_bar = style_.waits || style_.has_menu;
  const bool has_icons = style_.has_menu && !style_.page.empty() && cv()->LearnMode != kExecuteMode;
  const int width =
      std::min(dround(place.width), usable_width() - (has_icons ? IconColumn::width() : 0));
  const int height =
      std::min(dround(place.height), usable_height() - (has_bar ? PlotBar::height() : 0));

  shell_ = make_popup_shell("plotSHELL", title_of(style_));
  XtVaSetValues(shell_, XmNallowShellResize, True, nullptr);
  Widget board = make_area("plotFORM", shell_, width, height);
  SetLabelFGBG(board, "Toolbar", kForgetLabel, kFrame.foreground, kFrame.background);
  area_ = make_area("DrawingArea", board, width, height);
  XtVaSetValues(area_, XmNtraversalOn, False, nullptr);
  XtAddEventHandler(area_, kAreaEvents, False, on_event, this);
  name_window(area_);
  if (has_bar) {
    const auto window = weak_from_this();
    bar_.emplace(
        board,
        [window](PlotBar::Part button) {
          if (const auto alive = window.lock()) alive->press(button);
        },
        [window](std::string_view text) {
          if (const auto alive = window.lock()) alive->hint(text);
        });
  }
  if (has_icons) plotMENU(board, height);

  const Dot corner = {place.x + (style_.is_form ? screen_x(0) : 0), place.y};
  place_.emplace(DotBox{corner.x, corner.y}, Point{1.0 * usable_width(), 1.0 * usable_height()},
                 scale_factor());
  lay_out();
  show_buttons();
  go_to(corner);
  XtRealizeWidget(shell_);
  picture_ = std::make_unique<Picture>(XtWindow(area_), width, height, style_.is_form);
  keep_keyboard();
  XtPopup(shell_, XtGrabNone);
  picture_changed();
}

// Hidden icons take the bar with them, unless it has something to ask.
void ToolkitPlotWindow::lay_out() {
  if (!shell_) return;
  const bool icons_shown = icons_ && style_.shows_icons;
  const bool bar_shown = bar_ && (!icons_ || icons_shown || style_.waits || is_picking());
  Dimension width = 0, height = 0;
  XtVaGetValues(area_, XmNwidth, &width, XmNheight, &height, nullptr);
  const int left = icons_shown ? IconColumn::width() : 0;
  const int whole_width = std::max(left + width, bar_shown ? bar_->narrowest() : 0);
  const int whole_height = height + (bar_shown ? PlotBar::height() : 0);

  XtVaSetValues(XtParent(area_), XmNwidth, whole_width, XmNheight, whole_height, nullptr);
  XtVaSetValues(area_, XmNx, left, nullptr);
  if (icons_) icons_->show(icons_shown);
  if (bar_shown) bar_->lay_out(height, whole_width);
  if (bar_) bar_->show(bar_shown);
  place_->resize({whole_width + 2.0 * kBorder, whole_height + 2.0 * kBorder});
}

ToolkitPlotWindow::ToolkitPlotWindow(const WindowStyle& style)
    : style_(style), pages_([this](std::span<const PageButton> page) {
        return icons_ ? icons_->plotpage_manage(page) : kOk;
      }) {}

ToolkitPlotWindow::~ToolkitPlotWindow() { ToolkitPlotWindow::close(); }

void ToolkitPlotWindow::close() {
  if (!shell_) return;
  if (!toolkit().display) {
    // The program is about to end, and nothing that was on its display can be given back.
    static const auto* const abandoned [[maybe_unused]] = new auto(open_window.lock());
    open_window.reset();
    return;
  }
  answer(kErrAborted);
  open_window.reset();
  if (repaint_timer_) XtRemoveTimeOut(std::exchange(repaint_timer_, 0));
  XtRemoveEventHandler(std::exchange(area_, nullptr), kAreaEvents, False, on_event, this);
  picture_.reset();
  icons_.reset();
  bar_.reset();
  Widget shell = std::exchange(shell_, nullptr);
  widget_pop_with_those_above(shell);
  XtPopdown(shell);
  XtDestroyWidget(shell);
  XFlush(toolkit().display);
}

// The picture

Canvas& ToolkitPlotWindow::canvas() { return picture_->canvas(); }

// However much is drawn meanwhile, the window gets one copy.
void ToolkitPlotWindow::picture_changed() {
  if (repaint_timer_ || held_ || !picture_) return;
  const auto repaint = [](XtPointer data, XtIntervalId*) {
    auto& window = *static_cast<ToolkitPlotWindow*>(data);
    window.repaint_timer_ = 0;
    if (!window.held_) window.picture_->repaint();
  };
  repaint_timer_ = XtAppAddTimeOut(toolkit().context, kRepaintMs, repaint, this);
}

void ToolkitPlotWindow::hold_picture(bool held) {
  held_ = held;
  if (!held && picture_) picture_->repaint();
}

void ToolkitPlotWindow::set_exclusive(bool on) {
  if (picture_) picture_->canvas().set_exclusive(on);
}

int ToolkitPlotWindow::save_bitmap(std::string_view path, const DotBox& box) {
  return picture_ ? picture_->canvas().save_bitmap(path, box) : kErrNotOpen;
}

DotBox ToolkitPlotWindow::show_label(Dot corner, bool stands_on_corner, const std::string& font,
                                     std::span<const std::string> lines) {
  return picture_ ? picture_->show_label(corner, stands_on_corner, font, lines) : DotBox();
}

// Its place

Dot ToolkitPlotWindow::position() const {
  Position x = 0, y = 0;
  if (shell_) XtVaGetValues(shell_, XmNx, &x, XmNy, &y, nullptr);
  return {1.0 * x, 1.0 * y};
}

void ToolkitPlotWindow::go_to(Dot place) {
  if (shell_) XtVaSetValues(shell_, XmNx, dround(place.x), XmNy, dround(place.y), nullptr);
}

void ToolkitPlotWindow::move_to(Dot place) { go_to(place_->MovePlotWindow(place)); }
void ToolkitPlotWindow::park() { go_to(place_->park_for_good()); }
void ToolkitPlotWindow::MoveDraw() { go_to(place_->MoveDraw(position())); }
void ToolkitPlotWindow::MoveDrawBack() { go_to(place_->MoveDrawBack(position())); }

int ToolkitPlotWindow::warp_pointer(Dot dot, int seconds) {
  if (!picture_) return kOk;
  const auto within_screen = [](double at, int size) {
    return std::clamp(dround(at), -size, size);
  };
  XWarpPointer(toolkit().display, 0, XtWindow(area_), 0, 0, 0, 0,
               within_screen(dot.x, usable_width()), within_screen(dot.y, usable_height()));
  if (!held_) picture_->repaint();
  return SystemSleep("WarpTo", seconds, false);
}

// The bar

void ToolkitPlotWindow::show_prompt(std::string_view text) {
  prompt_ = text;
  cover_prompt("");
}

void ToolkitPlotWindow::cover_prompt(std::string_view notice) {
  if (bar_) bar_->show_prompt(notice.empty() ? prompt_ : notice);
}

void ToolkitPlotWindow::show_counter(std::string_view text) {
  if (bar_) bar_->show_counter(text);
}

// A plot that waits shows its two buttons from the start, pale until they act.
void ToolkitPlotWindow::show_buttons() {
  if (!bar_) return;
  for (const auto& [button, result] :
       {std::pair{PlotBar::kEscape, answers_.escape}, std::pair{PlotBar::kOkButton, answers_.ok}}) {
    bar_->show(button, style_.waits || result);
    bar_->set_usable(button, result.has_value());
  }
  bar_->show(PlotBar::kWarp, style_.has_menu && !pick_answers_);
  bar_->show(PlotBar::kPreviousPage, pages_.can_go_back() && !pick_answers_);
  bar_->show(PlotBar::kCounter, pick_answers_.has_value());
}

int ToolkitPlotWindow::pick_with_bar(std::string_view prompt, ButtonAnswers answers,
                                     const std::function<int()>& pick) {
  pick_answers_ = answers;
  lay_out();
  show_prompt(prompt);
  show_counter(" ");
  const int result = pick();
  pick_answers_.reset();
  show_prompt("");
  show_buttons();
  lay_out();
  return result;
}

void ToolkitPlotWindow::press(PlotBar::Part button) {
  if (button == PlotBar::kPreviousPage) return prevpage_esc();
  // A window that holds the pointer would take it along into the corner.
  if (button == PlotBar::kWarp)
    return wait_level_ ? ring_bell() : go_to(place_->MoveDrawToggle(position()));
  if (const std::optional<int> result = button == PlotBar::kEscape ? answers_.escape : answers_.ok)
    answer(*result);
}

// Waiting for the operator

int ToolkitPlotWindow::wait_for_ok() {
  if (!bar_) return kOk;
  return wait_for_operator(Driving::kAside, [this] {
    return wait("CloseDraw", window_cursor(kHandCursor), {kErrAborted, kOk},
                bar_->widget(PlotBar::kOkButton));
  });
}

int ToolkitPlotWindow::follow_pointer(const Pointer& pointer, const Follower& follower) {
  if (!shell_ || wait_level_) return kErrNotOpen;
  const ::Cursor cursor = make_cursor(pointer);
  ButtonAnswers answers;
  if (style_.waits) answers.escape = kErrAborted;
  follower_ = &follower;
  button_is_down_ = false;
  const int result = wait("PlotReadHook", cursor, pick_answers_.value_or(answers), nullptr);
  follower_ = nullptr;
  show_label({}, false, "", {});
  XFreeCursor(toolkit().display, cursor);
  return result;
}

int ToolkitPlotWindow::wait(const char* name, unsigned long cursor, ButtonAnswers answers,
                            Widget offered) {
  const auto keeps_alive = shared_from_this();
  Display* const display = toolkit().display;
  go_to(place_->whole_on_screen(position()));
  hold_picture(false);
  XRaiseWindow(display, XtWindow(shell_));
  XDefineCursor(display, XtWindow(shell_), cursor);
  // While a program runs, its own buttons in the main window stay in reach.
  if (style_.is_form || learning()) widget_push(shell_, cursor, -1, -1);
  if (!shell_) return kErrAborted;

  answers_ = answers;
  show_buttons();
  if (offered) await_sight(shell_), offer_button(offered), question_came_up();
  the_toolkit_host().take_jog_keys(name, on_jog_key, false);
  wait_level_ = wait_level() + 1;
  XSync(display, False);
  tell_where_pointer_is();
  the_toolkit_host().question_asked(name, title_of(style_));
  const int result = WaitLoop(name, false);
  wait_level_ = 0;
  the_toolkit_host().give_back_jog_keys(on_jog_key);

  answers_ = {};
  if (!shell_) return result;
  show_buttons();
  XUndefineCursor(display, XtWindow(shell_));
  if (!offered) widget_pop_but_stay_up(shell_);  // after OK it goes altogether
  return result;
}

void ToolkitPlotWindow::answer(int result) {
  if (!wait_level_) return;
  question_answered();
  end_wait(std::exchange(wait_level_, 0), "PlotWindow", result);
}

void ToolkitPlotWindow::on_jog_key(JogKey) {
  if (const auto window = current()) window->answer(kOk);
}

void ToolkitPlotWindow::on_event(Widget, void* window, XEvent* event, char*) {
  static_cast<ToolkitPlotWindow*>(window)->shared_from_this()->take_event(*event);
}

void ToolkitPlotWindow::take_event(const XEvent& event) {
  if (event.type == Expose && event.xexpose.count == 0) picture_->repaint();
  if (event.type == Expose || !follower_ || !wait_level_) return;
  const bool is_button = event.type != MotionNotify;
  if (is_button && event.xbutton.button > Button3) return;  // the wheel
  const bool clicked = event.type == ButtonRelease && button_is_down_;
  if (is_button) button_is_down_ = event.type == ButtonPress;
  tell_follower(is_button ? Dot{1.0 * event.xbutton.x, 1.0 * event.xbutton.y}
                          : Dot{1.0 * event.xmotion.x, 1.0 * event.xmotion.y},
                clicked);
}

// It may rest in the window already, and then no event comes before DONE on the jog box.
void ToolkitPlotWindow::tell_where_pointer_is() {
  Dimension width = 0, height = 0;
  XtVaGetValues(area_, XmNwidth, &width, XmNheight, &height, nullptr);
  ::Window root, child;
  int root_x, root_y, x, y;
  unsigned buttons;
  if (follower_ &&
      XQueryPointer(toolkit().display, XtWindow(area_), &root, &child, &root_x, &root_y, &x, &y,
                    &buttons) &&
      x >= 0 && x < width && y >= 0 && y < height)
    tell_follower({1.0 * x, 1.0 * y}, false);
}

void ToolkitPlotWindow::tell_follower(Dot dot, bool clicked) {
  // Events that are served while the follower works are dropped.
  const Follower* const follower = std::exchange(follower_, nullptr);
  const std::optional<int> result = (*follower)(dot, clicked);
  follower_ = follower;
  if (result) answer(*result);
}

}  // namespace qt7::plot
