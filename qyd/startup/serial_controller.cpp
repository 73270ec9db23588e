#include "qyd/startup/serial_controller.h"

#include <cstdio>
#include <ctime>

#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qyd/startup/machine.h"
#include "qyd/startup/tool_changer.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text {
  kHomeNow = 66,
  kHomedAlready = 67,
  kHomingUnderWay = 76,
  kNoAnswerText = 105,
  kRetryOrGiveUp = 190,
  kHomingFailed = 357,
};

constexpr const char* kLastTimeHomed = "/u/qt7/run_data/toolchange/LastTimeHomed";
constexpr int kAttempts = 2, kShownErrors = 2;
constexpr int kLinesOfATurn = 200;  // endless input must not keep the window and the clock waiting
constexpr double kPoll_s = 0.5;

}  // namespace

bool SerialController::OpenServo() {
  PortEntry port;
  const char* fault = PORTgetcodes("SERVO", port) < 0 ? "unable to find servo in config"
                                                      : line_.open(port, port.device, true);
  if (fault) return ShowError(fault), false;
  wake_up();
  return true;
}

bool SerialController::waitfortag(double seconds, Tag tag, WaitRule rule) {
  bool answered = false;
  const auto done = [&] {
    for (int n = 0; n < kLinesOfATurn && !answered; ++n) {
      const std::optional<std::string> line = line_.next_line();
      if (!line) break;
      reply_ = parse(*line, tag);
      answered = reply_.tag == tag || reply_.unsolicited ||
                 (rule == kBusyAnswers && reply_.tag == kBusyTag);
    }
    return answered || (rule != kToTheEnd && called_off());
  };
  wait_until(done, seconds);
  if (!answered) reply_ = {};
  return answered;
}

int SerialController::purgeservo(double seconds) {
  drop_commands();
  ask_status(false);
  if (!waitfortag(seconds, kStatusTag)) return kNoAnswer;
  return reply_.unsolicited ? kErrorReported : 0;
}

int SerialController::ServoPowerOn() {
  for (int attempt = 0; attempt < kAttempts && !called_off(); ++attempt) {
    drop_commands();
    clear_errors();
    ask_status(true);
    if (waitfortag(5, kStatusTag, kBusyAnswers)) return 0;
    std::printf("timeout waiting for servo status response!\n");
  }
  return kNoAnswer;
}

int SerialController::ServoHomed(bool quick) {
  const int purged = quick ? 0 : purgeservo(2);
  if (purged == kNoAnswer) return kNoAnswer;
  if (purged == kErrorReported) clear_errors();
  return ask_homed();
}

int SerialController::homing_status() {
  const int status = ServoHomed(true);
  std::printf(status == kNotHomed ? "." : ".\n\n");
  std::fflush(stdout);
  return status;
}

// Whether the controller answers, with nothing left to do.
bool SerialController::settle() {
  ask_status(false);
  return waitfortag(4, kStatusTag);
}

int SerialController::InitServo(Download what) {
  drop_commands();
  clear_errors();
  int status = ServoHomed(false);
  if (status == kErrorReported) {
    status = kNotHomed;
    drop_commands();
    clear_errors();
  }
  if (status != kNoAnswer && status != kFellSilent) {
    if (const int result = download(what)) return result;
    if (settle() && !reply_.unsolicited) return what == Download::kHoming ? kHomed : status;
    status = kFellSilent;
  }
  ShowNoPower(kNoAnswerText);
  return status;
}

int SerialController::download(Download what) {
  for (;;) {
    purgeservo(10);
    clear_errors();
    settle();
    if (what == Download::kParameters) commandsforservo();
    drop_commands();
    clear_errors();
    settle();
    if (what == Download::kParameters) return 0;

    std::optional<bool> retry = showerrorhoming(true);
    if (!retry) {
      const int status = gohome(kStars + GetLabText(kHomingUnderWay) + " \n" + kStars, kPoll_s);
      if (status == kHomed || status == kFellSilent) return status;
      if (was_called_off()) return kGivenUp;
      retry = showerrorhoming(false);
    }
    if (!retry) return tell(GetLabText(kHomingFailed)), kNotHomed;
    if (!*retry) return kGivenUp;
  }
}

std::optional<bool> SerialController::showerrorhoming(bool before_homing) {
  const auto texts = error_texts(before_homing);
  if (!texts) return {};
  std::string message = GetLabText(kControllerError) + " \n";
  for (std::size_t n = 0; n < texts->size() && n < kShownErrors; ++n) message += (*texts)[n] + "\n";
  return ask_first(message + GetLabText(kRetryOrGiveUp));
}

void SerialController::initialise(bool& homed) {
  if (!has_parameters() || !OpenServo()) return;
  InitConfigure();
  const std::string stars = std::string(" \n") + kStars;
  const std::string question = (homed ? GetLabText(kHomedAlready) + stars : "") +
                               GetLabText(kClearTheMachine) + stars + GetLabText(kHomeNow);
  if (InitServo(Download::kParameters) >= 0 && ask_first(question)) {
    FixToolChanger(true);
    homed = InitServo(Download::kHoming) == kHomed;
    if (homed) FixToolChanger(false);
    if (homed && replace_file(kLastTimeHomed, std::to_string(std::time(nullptr))))
      tell(about(kLastTimeHomed, kCannotWrite));
  }
  CloseServo();
}

}  // namespace qt7::qyd
