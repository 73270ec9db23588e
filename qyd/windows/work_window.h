// A window in the work area: two header lines, its own parts, and a toolbar. While one is open the
// main buttons are pale. One that is opened from another lies over it.
#pragma once
#include <string>

#include "qyd/windows/actions.h"
#include "qyd/windows/widgets.h"

namespace qt7::qyd {

class WorkWindow {
 public:
  static constexpr int kWidth = 571, kButtonTop = 7;  // the latter within the toolbar

  // title and hint are numbers of texts. The window is seen from `show` on.
  // A big one covers the main buttons too, and has its two header lines side by side.
  WorkWindow(const char* name, int title, int hint, bool is_big = false);
  ~WorkWindow();
  WorkWindow(const WorkWindow&) = delete;

  void set_second_line(std::string_view text, const char* color_class);  // at first: the part
  void add_line(int row, const std::string& name, const std::string& value);
  void add_merge_line(int row);  // where other stations are configured
  void add_cancel(Action action);
  void add_ok(Action action);
  void add_help(int index);
  void show(Widget with_focus = nullptr);
  void set_focus(Widget with_focus) { with_focus_ = with_focus; }  // null: OK

  Widget frame() const { return frame_; }
  Widget toolbar() const { return toolbar_; }
  Widget ok_button() const { return ok_; }
  std::string_view name() const { return name_; }
  int hint() const { return hint_; }
  void focus();
  void show_busy(bool busy);

 private:
  const char* name_;
  int hint_;
  Rectangle area_;
  Widget frame_, second_line_, toolbar_;
  Widget ok_ = nullptr, cancel_ = nullptr, with_focus_ = nullptr;
};

WorkWindow& open_window(const char* name, int title, int hint);
WorkWindow& open_big_window(const char* name, int title, int hint);
WorkWindow* current_window();  // null: none is open
void close_window();

std::string part_line();

}  // namespace qt7::qyd
