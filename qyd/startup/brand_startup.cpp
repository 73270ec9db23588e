#include "qyd/startup/brand_startup.h"

#include <algorithm>
#include <cstdio>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/controller_parameters.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/text/format_text.h"
#include "qyd/station/labels.h"
#include "qyd/station/server_link.h"
#include "qyd/station/shell_window.h"
#include "qyd/station/state.h"

namespace qt7::qyd {
namespace {

enum Text { kCopyIsDone = 161, kUploading = 342 };

constexpr const char* kUploadFile = "/u/tmp/constant.upload";
constexpr int kFewestConstants = 250, kRelayChecks = 10;
constexpr double kUploadSilence_s = 2, kLongestUpload_s = 300;
constexpr std::size_t kLongestReply = 200;

constexpr struct {
  Tag tag;
  std::string_view begins;
  bool value = false;
} kAnswers[] = {{kStatusTag, "%"},
                {kStatusTag, "READY"},
                {kHomedTag, "DISABLED"},
                {kHomedTag, "ENABLED", true},
                {kParameterTag, "HAVE_PH9"},
                {kParameterTag, "JSTK_SGN"},
                {kParameterTag, "HAVE_ROTARY?"},
                {kRelaysTag, "ESTOP"},
                {kRelaysTag, "ONLIN", true},
                {kFileTag, "%"}};

bool is_error(std::string_view line) {
  return line.starts_with("ERROR") || line.starts_with("\x8fP\x8fUERROR");
}

std::string fourth_field(std::string_view line) {
  for (int field = 1; field < 4; ++field) {
    const std::size_t comma = line.find(',');
    if (comma == line.npos) return "ERROR";
    line.remove_prefix(comma + 1);
  }
  return std::string(line.substr(0, line.find_first_of(",\r\n")));
}

bool is_set(int item) { return IntConf(item) == 1; }

}  // namespace

void BrandStartup::send(const std::string& command) {
  line_.write(command.size() > 1 ? command + std::string(kLineEnd) : command);
}

bool BrandStartup::ask(const std::string& command, Tag tag) {
  send(command);
  const bool answered = waitfortag(4, tag) && !reply_.unsolicited;
  if (answered && (tag == kRelaysTag || tag == kFileTag)) line_.readoffjunk(1);
  return answered;
}

BrandStartup::Reply BrandStartup::parse(const std::string& line, Tag awaited) {
  showvalue_ = false;
  if (line.size() >= kLongestReply) return {};
  if (is_error(line)) {
    statusstring_ = line.size() > 20 ? line.substr(0, 80) : "ERROR";
    return {awaited, true};
  }
  if (line.starts_with("BUSY")) return {kBusyTag};
  for (const auto& answer : kAnswers)
    if (answer.tag == awaited && line.starts_with(answer.begins))
      return showvalue_ = answer.value, Reply{awaited};
  return {};
}

void BrandStartup::wake_up() {
  line_.write(std::string(kLineEnd).append(kXon));
  line_.readoffjunk(1);
  line_.write(std::string(kLineEnd).append(kLineEnd));
  line_.readoffjunk(3);
}

int BrandStartup::ask_homed() {
  statusstring_.clear();
  const auto answered = [this] {
    return ask_status(true), waitfortag(2, kStatusTag, kBusyAnswers);
  };
  if (!answered() && (called_off() || !answered())) return kFellSilent;
  if (reply_.tag == kBusyTag) return kNotHomed;
  if (!reply_.unsolicited) {
    send("SHOW AUTZER");
    if (!waitfortag(10, kHomedTag, kBusyAnswers)) return kNotHomed;
  }
  if (reply_.unsolicited) return clear_errors(), kErrorReported;
  return showvalue_ ? kHomed : kNotHomed;
}

bool BrandStartup::ServoReadValues() {
  if (file_exists(kBrandConstants)) return true;
  std::fprintf(stderr, "ServoParam(): can not open sysparam file!!!\n");
  return false;
}

void BrandStartup::commandsforservo() {
  const auto relays_on = [this] { return ask("ESTATUS", kRelaysTag) && showvalue_; };
  bool on = relays_on();
  if (on) send("DISABLE RELAYS");
  for (int check = 0; on && check < kRelayChecks && !called_off(); ++check) {
    on = relays_on();
    pause_s(1);
  }
  ask("SET_PAR FILE_RED", kFileTag);
  send("ENABLE RELAYS");
  const bool wrist = is_set(setting::kMotorWrist);
  ask(format_text("SET_PAR HAVE_PH9,%d", wrist), kParameterTag);
  ask(wrist ? "ENABLE ABOUT" : "DISABLE ABOUT", kStatusTag);
  const auto sign = [](int item) { return is_set(item) ? -1 : 1; };
  ask(format_text("SET_PAR JSTK_SGN,%d,%d,%d", sign(setting::kReverseJoystickX),
                  sign(setting::kReverseJoystickY), sign(setting::kReverseJoystickZ)),
      kParameterTag);
}

void BrandStartup::begin_homing() {
  purgeservo(10);
  clear_errors();
  const bool touch_probe = is_set(setting::kProbeType);
  ask(touch_probe ? "PRBTYP TP2" : "PRBTYP NUL", kStatusTag);
  ask(touch_probe && is_set(setting::kHomingStopsOnTouch) ? "DISABLE KAMIKAZE" : "ENABLE KAMIKAZE",
      kStatusTag);
  if (called_off()) return;
  send("AUTZER");
  pause_s(2);
}

int BrandStartup::CancelHoming() {
  line_.overtake();
  send("\x19");
  ask_status(true);
  return waitfortag(10, kStatusTag, kToTheEnd) ? 0 : kNoAnswer;
}

std::optional<std::vector<std::string>> BrandStartup::error_texts(bool before_homing) {
  if (before_homing || !is_error(statusstring_)) return {};
  const std::string text = fourth_field(statusstring_);
  std::fprintf(stderr, "SERVO ERROR %2d: %s\n", 1, text.c_str());
  return {{text}};
}

BrandStartup::Upload BrandStartup::GetCONSTANT_ASC() {
  if (!state().SERVO.on_line || !RemoveQT7()) return kStopped;
  if (!OpenServo()) return kNothingCame;
  const Upload result = upload();
  CloseServo();
  return result;
}

BrandStartup::Upload BrandStartup::upload() {
  ask_status(true);
  if (!waitfortag(10, kStatusTag)) return ShowError(GetLabText(kControllerError)), kNothingCame;
  send("DISABLE RELAYS");
  line_.readoffjunk(2);
  FILE* file = open_scratch(kUploadFile, "w");
  const int lines = file ? receive_constants(file) : 0;
  const bool failed = file && std::ferror(file);
  const bool written = file && std::fclose(file) == 0 && !failed;
  send("ENABLE RELAYS");
  line_.readoffjunk(2);
  if (!file) return kNothingCame;

  ShowError(kStars + GetLabText(kClearTheMachine) + " \n" + kStars);
  if (lines < kFewestConstants) return kNothingCame;
  if (!written || copy_file(kBrandConstants, kUploadFile))
    return tell(about(written ? kBrandConstants : kUploadFile, kCannotWrite)), kStopped;
  tell(GetLabText(kCopyIsDone));
  return kCopied;
}

// How many lines came; 0 when they didn't come to their end.
int BrandStartup::receive_constants(FILE* file) {
  const ButtonMessage plate(GetLabText(kUploading));
  send("SHOW CONSTS,2");
  int count = 0;
  double latest_s = the_shell_window().now_s();
  const auto has_ended = [&] {
    const double now = the_shell_window().now_s();
    for (int n = 0; n < kFewestConstants; ++n) {
      const std::optional<std::string> line = line_.next_line();
      if (!line) break;
      latest_s = now;
      if (line->size() > 2 && !line->starts_with('%')) std::fputs(line->c_str(), file), ++count;
    }
    return called_off() || now - latest_s >= kUploadSilence_s;
  };
  return wait_until(has_ended, kLongestUpload_s) && !called_off() ? count : 0;
}

}  // namespace qt7::qyd
