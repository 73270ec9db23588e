#include "qyd/startup/startup_controller.h"

#include <utility>

#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text { kSilentInHoming = 355, kMayStillMove = 356 };

StartupController* homing = nullptr;

}  // namespace

void StartupController::abandon_homing() {
  if (homing) std::exchange(homing, nullptr)->CancelHoming();
}

int StartupController::gohome(const std::string& box_text, double poll_s) {
  the_shell_window().DisplayHIP(box_text);
  homing = this;
  begin_homing();
  int status = kNotHomed;
  while (!called_off() && (status = homing_status()) == kNotHomed) pause_s(poll_s);
  called_off_ = called_off();
  if (called_off_) status = kGivenUp;
  const bool stands = status == kHomed || status == kErrorReported || CancelHoming() == 0;
  homing = nullptr;
  the_shell_window().RemoveHIP();

  const std::string silent = status == kFellSilent ? GetLabText(kSilentInHoming) : "";
  if (!stands)
    tell((silent.empty() ? "" : silent + "\n") + GetLabText(kMayStillMove));
  else if (!silent.empty())
    tell(silent);
  return status;
}

}  // namespace qt7::qyd
