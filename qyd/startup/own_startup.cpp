#include "qyd/startup/own_startup.h"

#include <cctype>
#include <cstdio>

#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/controller_parameters.h"
#include "qt7/foundation/settings/settings.h"
#include "qyd/startup/own_status.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

constexpr int kNoParameters = 358;  // the text

constexpr uint64_t kWorthAReport = 0x2700;  // of the main status
constexpr int kHomingClass = 3;             // its errors:
constexpr uint64_t kHomingIncomplete = 0x200000, kHomingRefused = 0xFF000000;
constexpr std::size_t kMostStatusDigits = 20;

bool has_class(uint64_t status, int error_class) {
  return status >> (kFirstClassBit + error_class) & 1;
}

// A field that noise or the next line has broken into would read as fewer bits, and so as homed.
bool is_whole(std::string_view line, std::string_view digits) {
  const unsigned char next = line[digits.data() + digits.size() - line.data()];
  return digits.size() <= kMostStatusDigits && line.find_first_of("Nn", 1) == line.npos &&
         (next == '\r' || next == '\n' || std::isalpha(next));
}

}  // namespace

void OwnStartup::send(std::initializer_list<std::string_view> lines) {
  for (const std::string_view line : lines) line_.write(std::string(line).append(kLineEnd));
}

OwnStartup::Reply OwnStartup::parse(const std::string& line, Tag) {
  status_ = 0;
  if (line[0] != 'N' && line[0] != 'n') return {};
  const int tag = status_value(status_digits(line, "Nn")->substr(0, 8)) & 0xFF;
  const auto digits = status_digits(line, line[0] == 'N' ? "oHh" : "Hh");
  status_ = status_value(digits.value_or(""));
  if (line[0] == 'n') return {.unsolicited = (status_ & kWorthAReport) != 0};
  if (tag == kHomedTag && !(digits && is_whole(line, *digits))) return {};
  if ((tag >= kStatusTag && tag <= kFileTag) || tag == 0xFF) return {tag};
  std::printf(".");
  return {};
}

void OwnStartup::wake_up() {
  const std::string call = std::string(kLineEnd).append(kXoff).append(kAck).append(kXon);
  line_.write(call);
  line_.readoffjunk(1);
  line_.write(call + call);
  line_.readoffjunk(1);
  send({"NFFS2EU"});
  pause_s(2);
  line_.write(kAck);
  send({"NFFS20L", "NFFS2DUFF02", "NF7S24"});
  line_.readoffjunk(1);
}

int OwnStartup::ask_homed() {
  const auto answered = [this] { return send({"NF2m85"}), waitfortag(2, kHomedTag); };
  if (!answered() && (called_off() || !answered())) return kFellSilent;
  return reply_.unsolicited            ? kErrorReported
         : status_ & kHomingRefused    ? kGivenUp
         : status_ & kHomingIncomplete ? kNotHomed
                                       : kHomed;
}

bool OwnStartup::ServoReadValues() { return (parameters_ = read_servo_parameters()).has_value(); }

bool OwnStartup::has_parameters() {
  if (!parameters_) tell(about(kParameterWords, kNoParameters));
  return parameters_.has_value();
}

void OwnStartup::commandsforservo() {
  if (parameters_)
    for (const std::string& line : parameter_lines(*parameters_)) send({line});
}

void OwnStartup::begin_homing() {
  purgeservo(10);
  clear_errors();
  if (called_off()) return;
  const bool stops_on_touch =
      IntConf(setting::kProbeType) == 1 && IntConf(setting::kHomingStopsOnTouch) == 1;
  send({stops_on_touch ? "NF8M62" : "NF8M60",
        IntConf(setting::kRotaryTable) == 1 ? "NF5G5XYZW" : "NF5G5XYZ"});
  pause_s(2);
}

// The other errors of its class, such as a touch on the way, stop the machine without a report.
int OwnStartup::homing_status() {
  const int status = SerialController::homing_status();
  return status == kNotHomed && (status_ & ~kHomingIncomplete) ? kGivenUp : status;
}

int OwnStartup::CancelHoming() {
  line_.overtake();
  send({"NFFm40", "NF6m42", "NFFm41", "NF7S24", "NF1M80"});
  return waitfortag(4, kStatusTag, kToTheEnd) ? 0 : kNoAnswer;
}

uint64_t OwnStartup::ask_for_status(const std::string& request, Tag tag) {
  // Behind an error the controller takes up no command until those before it are dropped.
  drop_commands();
  send({request});
  if (!waitfortag(10, tag) || reply_.unsolicited) waitfortag(10, tag);
  return reply_.tag == kNoTag && !reply_.unsolicited ? 0 : status_;
}

std::optional<std::vector<std::string>> OwnStartup::error_texts(bool before_homing) {
  const uint64_t status = ask_for_status("NF3M80", kErrorStatusTag);
  std::optional<int> found;
  for (const int error_class : {4, 2, 1, 0})
    if (has_class(status, error_class)) found = error_class;
  if (!found && !before_homing && has_class(status, kHomingClass) &&
      (ask_for_status("NF3M85", kErrorStatusTag) & ~kHomingIncomplete))
    found = kHomingClass;
  if (!found) return {};

  std::vector<std::string> texts;
  const uint64_t bits =
      ask_for_status(std::string("NF4M") + kClassRequests[*found], kErrorWordsTag);
  if (InitServoErrorDb()) return texts;
  for (const auto& [number, text] : servo_errors_of(*found, bits)) {
    texts.push_back(text);
    std::fprintf(stderr, "SERVO ERROR %2zu: %s(%d)\n", texts.size(), text.c_str(), number);
  }
  FreeServoErrorDb();
  return texts;
}

}  // namespace qt7::qyd
