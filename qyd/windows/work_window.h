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
  WorkWindow(const char* name, int title, int hint);
  ~WorkWindow();
  WorkWindow(const WorkWindow&) = delete;

  void set_second_line(std::string_view text, const char* color_class);  // at first: the part
  void add_line(int row, const std::string& name, const std::string& value);
  void add_merge_line(int row);  // where other stations are configured
  void add_cancel(Action action);
  void add_ok(Action action);
  void add_help(int index);
  void show(Widget with_focus = nullptr);

  Widget frame() const { return frame_; }
  Widget toolbar() const { return toolbar_; }
  std::string_view name() const { return name_; }
  int hint() const { return hint_; }
  void focus();
  void show_busy(bool busy);

 private:
  const char* name_;
  int hint_;
  Widget frame_, second_line_, toolbar_;
  Widget ok_ = nullptr, cancel_ = nullptr, with_focus_ = nullptr;
};

WorkWindow& open_window(const char* name, int title, int hint);
WorkWindow* current_window();  // null: none is open
void close_window();

std::string part_line();

}  // namespace qt7::qyd
