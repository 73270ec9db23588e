// The window that asks the operator to take a missed touch by hand. It is a process of its own, so
// that the link goes on whatever becomes of the display.
#pragma once
#include <optional>
#include <string_view>

namespace qt7::ctl {

// The program's exit status. Any other, or none, counts as kAbortChoice.
enum PopupChoice : int { kAbortChoice = 0, kManualPointChoice = 11, kOkayChoice = 12 };

class PointPopup {
 public:
  explicit PointPopup(std::string_view error);
  ~PointPopup();  // takes it down
  PointPopup(const PointPopup&) = delete;

  void point_was_taken();                          // from now on the operator can go on
  std::optional<PopupChoice> choice(int wait_ms);  // none: it is still open

 private:
  int process_ = -1;
  int channel_ = -1;  // its standard input: a byte for each point
};

}  // namespace qt7::ctl
