#include "qyd/station/shell_window.h"

#include "qyd/station/labels.h"

namespace qt7::qyd {

bool wait_until(const std::function<bool()>& done, double limit_s) {
  ShellWindow& window = the_shell_window();
  const double end = window.now_s() + limit_s;
  for (; !done(); window.pass_time())
    if (window.now_s() >= end) return false;
  return true;
}

void wait_until(const std::function<bool()>& done) {
  while (!done()) the_shell_window().pass_time();
}

bool called_off() { return the_shell_window().ending() || the_shell_window().homing_cancelled(); }

void pause_s(double seconds) { wait_until(called_off, seconds); }

void tell(std::string_view text) { ShowError(std::string(text) + "\n" + GetLabText(kPressOk)); }

}  // namespace qt7::qyd
