#include "qyd/startup/machine.h"

#include <cstdio>
#include <memory>

#include "qyd/startup/board_startup.h"
#include "qyd/startup/brand_startup.h"
#include "qyd/startup/own_startup.h"
#include "qyd/station/labels.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text {
  kInitialising = 2,
  kNoPower = 101,
  kNoPowerForHoming = 116,
  kHowToGoOnLine = 119,
  kHowToSwitchOn = 121,
  kCheckingMachine = 174
};

// With its parameters read. Null for a device of another kind.
std::unique_ptr<StartupController> make_controller() {
  std::unique_ptr<StartupController> controller;
  if (state().SERVO.kind == kOwnServo) controller = std::make_unique<OwnStartup>();
  if (state().SERVO.kind == kMorlix) controller = std::make_unique<BoardStartup>();
  if (state().SERVO.kind == kVarel) controller = std::make_unique<BrandStartup>();
  if (controller) controller->ServoReadValues();
  return controller;
}

}  // namespace

void MachineState() {
  std::printf("\nPlease wait ... checking the controller ...\n");
  Servo& servo = state().SERVO = {};
  const int kind = PORTgettype("SERVO");
  if (kind < 0) return void(std::fprintf(stderr, "defaulting to offline kerrow control!\n"));
  servo.kind = kind;
  servo.on_line = GetOnOff();
  servo.power = servo.homed = !servo.on_line;
  if (!servo.on_line || measuring().QT7Loaded()) return;
  const auto controller = make_controller();
  if (!controller || !controller->OpenServo()) return;
  servo.power = controller->ServoPowerOn() == 0;
  servo.homed = servo.power && controller->ServoHomed(false) == kHomed;
  controller->CloseServo();
}

void check_power() {
  if (!RemoveQT7()) return;
  MachineState();
  if (!state().SERVO.power) ShowNoPower(kNoPower);
  FixButtons();
}

void ask_whether_homed() {
  if (!end_program_or_tell(Run::kContinuous)) return;
  const ButtonMessage plate(GetLabText(kCheckingMachine));
  MachineState();
  FixButtons();
}

void initialise_machine() {
  if (!RemoveQT7()) return;
  const ButtonMessage plate(GetLabText(kInitialising));
  state().panel.lamp[kInitButton] = false;
  MachineState();
  Servo& servo = state().SERVO;
  if (!servo.on_line)
    ShowOffline();
  else if (!servo.power)
    ShowNoPower(kNoPowerForHoming);
  else
    make_controller()->initialise(servo.homed);
  FixButtons();
}

void ShowNoPower(int text) {
  ShowError(GetLabText(text) + " \n" + GetLabText(kHowToSwitchOn) + " \n" + kStars +
            GetLabText(kPressOk));
}

void ShowOffline() {
  ShowError(GetLabText(kOffLine) + " \n" + kStars + GetLabText(kHowToGoOnLine) + " \n" +
            GetLabText(kPressOk));
}

}  // namespace qt7::qyd
