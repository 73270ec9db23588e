#include "qyd/startup/board_startup.h"

#include "qyd/startup/own_parameters.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kPressHandButton = 310,
  kMoveHome = 311,
  kHomedAlready = 312,
  kHomeAgain = 313,
  kBoardFailed = 359
};

constexpr double kPoll_s = 0.01;  // shorter than any press of a button

}  // namespace

bool BoardStartup::ServoReadValues() { return read_servo_parameters().has_value(); }

int BoardStartup::homing_status() {
  return board_.MXDown() ? kHomed : board_.channel.ierrno() ? kErrorReported : kNotHomed;
}

void BoardStartup::initialise(bool& homed) {
  if (homed && !ask_first(GetLabText(kHomedAlready) + " \n" + kStars + GetLabText(kHomeAgain)))
    return;
  const std::string request =
      kStars + GetLabText(kMoveHome) + " \n" + GetLabText(kPressHandButton) + " \n" + kStars;
  const int not_opened = board_.OpenMX();
  homed = !not_opened && gohome(request, kPoll_s) == kHomed;
  const int failure = not_opened ? not_opened : board_.channel.ierrno();
  CloseServo();
  if (failure) tell(GetLabText(kBoardFailed) + "\n" + terror(failure));
}

}  // namespace qt7::qyd
