#include "qyd/startup/servo_test.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <utility>

#include "qt7/foundation/language/servo_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qyd/startup/own_status.h"
#include "qyd/station/labels.h"
#include "qyd/station/shell_window.h"

namespace qt7::qyd {
namespace {

enum Text { kNoServoPort = 87, kNoServoTexts = 88 };

constexpr const char* kDevice = "/dev/M_SERVO";
constexpr const char* kInstructions = "/u/qt7/database/estest.data";
constexpr std::size_t kInstructionWidth = 80, kLongestLine = 79, kShownLines = 9;
constexpr int kFirstBitLine = 24, kFirstClassLine = 32, kClosingReads = 20;
constexpr double kQuiet_s = 0.2, kQuietInCheck_s = 0.5, kLongestRead_s = 2;

const std::string kGoOn = std::string(kAck).append(kXon);

std::string status_request(const char* what) { return format_text("NAD%sm%s\r\n", what, what); }

}  // namespace

bool ServoTest::open() {
  PortEntry port;
  if (PORTgetcodes("SERVO", port) < 0) return ShowError(GetLabText(kNoServoPort)), false;
  if (const char* fault =
          line_.open(port, file_exists(kDevice) ? kDevice : port.device.view(), false))
    return ShowError(fault), false;
  if (InitServoErrorDb()) return ShowError(GetLabText(kNoServoTexts)), false;
  complete_ = read_file(kInstructions, instructions_) != 0;
  if (complete_) AddToList(std::string(kInstructions) + " " + GetLabText(kDoesNotExist));
  return true;
}

std::string ServoTest::read_until_quiet(double quiet_s) {
  std::string bytes;
  double latest_s = the_shell_window().now_s();
  const auto is_quiet = [&] {
    const double now = the_shell_window().now_s();
    if (const std::string more = line_.read(); !more.empty()) bytes += more, latest_s = now;
    return now - latest_s >= quiet_s || called_off();
  };
  wait_until(is_quiet, kLongestRead_s);
  for (char& byte : bytes) byte &= 0x7F;
  return bytes;
}

void ServoTest::check_mode() {
  line_.write(kGoOn);
  read_until_quiet(kQuietInCheck_s);
  line_.write(kLineEnd);
  mode_ = read_until_quiet(kQuietInCheck_s).find('.') != std::string::npos ? kDebug : kNormal;
}

void ServoTest::inecho() {
  if (complete_) return pause_s(kQuiet_s);
  if (!debugging()) line_.write(kGoOn);
  for (const char byte : read_until_quiet(kQuiet_s)) {
    if (byte == '\n' && !received_.empty()) {
      const std::string line = std::exchange(received_, "");
      mode_ == kStatus ? stat_get(line) : AddToList(line);
    } else if (byte != '\n' && byte != '\r' && !(byte == '.' && received_.empty())) {
      if (received_.size() == kLongestLine) received_.clear();
      received_ += byte;
    }
  }
  if (!debugging()) line_.write(kXoff);
  // A lost line must not look like a controller that has nothing to say.
  if (const int error = line_.error()) {
    AddToList(std::string("inecho: ") + std::strerror(error));
    std::fprintf(stderr, "%s\n", output_.back().c_str());
    complete_ = true;
  }
}

void ServoTest::inread(const std::string& text) {
  if (mode_ != kStatus)
    return line_.write(text + std::string(kLineEnd).append(debugging() ? kXon : ""));
  line_.write(status_request("80"));
  error_class_ = -1;
  received_.clear();
}

void ServoTest::type(std::string command) {
  std::erase_if(command, [](char c) { return c == '\r' || c == '\n'; });
  std::ranges::replace(command, '~', '\033');
  inread(command);
}

void ServoTest::debug_on() {
  if (std::exchange(mode_, kDebug) != kDebug) inread("\033DEBUG");
}

void ServoTest::debug_off() {
  if (std::exchange(mode_, kNormal) == kDebug) inread("EXIT");
}

void ServoTest::ask_status() {
  if (debugging()) return;
  mode_ = kStatus;
  classes_left_ = 0;
  inread("");
}

void ServoTest::stat_get(const std::string& line) {
  // The answer to an earlier press of the button would be read as errors of this class.
  if (error_class_ >= 0 && line.starts_with("NAD80")) return;
  const auto digits = status_digits(line, "H");
  const uint64_t bits = status_value(digits.value_or(""));
  if (!digits) {
    AddToList(line);
    AddToList("This is not a status message since there is no H.");
  } else if (error_class_ >= 0) {
    for (const ServoErrorText& error : servo_errors_of(error_class_, bits)) AddToList(error.text);
  } else if (digits->empty()) {
    AddToList("Status: clear.");
  } else {
    for (int bit = 0; bit < kFirstClassBit; ++bit)
      if (bits >> bit & 1) show_instruction(kFirstBitLine + bit);
    classes_left_ = static_cast<uint8_t>(bits >> kFirstClassBit);
  }
  nxt_typ();
}

void ServoTest::nxt_typ() {
  error_class_ = std::countr_zero(classes_left_);
  if (classes_left_) show_instruction(kFirstClassLine + error_class_);
  classes_left_ &= classes_left_ - 1;
  if (error_class_ < kErrorClasses)
    line_.write(status_request(kClassRequests[error_class_]));
  else
    mode_ = kNormal;
}

void ServoTest::show_instruction(int n) {
  const std::size_t start = std::min(n * kInstructionWidth, instructions_.size());
  const std::string text = instructions_.substr(start, kInstructionWidth);
  AddToList(text.substr(0, text.find_last_not_of(" \r\n") + 1));
}

void ServoTest::AddToList(const std::string& line) {
  if (line.empty() || line == ".") return;
  output_.push_back(line);
  if (output_.size() > kShownLines) output_.pop_front();
}

void ServoTest::close() {
  if (debugging()) debug_off(), inecho();
  ask_status();
  for (int read = 0; read < kClosingReads && mode_ == kStatus && !complete_; ++read) inecho();
  line_.write(kGoOn + std::string(kXon).append(kLineEnd));
  FreeServoErrorDb();
  line_.close();
}

}  // namespace qt7::qyd
