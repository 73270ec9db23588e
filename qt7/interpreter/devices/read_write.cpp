#include "qt7/interpreter/devices/read_write.h"

#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/devices/checked_format.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/labels.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kLongestField = 100;
constexpr int kLongestLine = 198;

bool separates(char c) { return c == ' ' || c == '\t' || c == ','; }

// The fields of an input line.
class Fields {
 public:
  explicit Fields(std::string_view line)
      : rest_(line.substr(0, line.find_first_of(std::string_view("\n\r\0", 3)))) {}

  std::optional<std::string_view> next() {
    const auto start = std::find_if_not(rest_.begin(), rest_.end(), separates);
    rest_.remove_prefix(static_cast<std::size_t>(start - rest_.begin()));
    if (rest_.empty()) return std::nullopt;
    const auto end = std::find_if(rest_.begin(), rest_.end(), separates);
    const std::string_view field = rest_.substr(
        0, std::min<std::size_t>(static_cast<std::size_t>(end - rest_.begin()), kLongestField));
    rest_.remove_prefix(field.size());
    return field;
  }
  std::string_view rest() const { return rest_.substr(0, kLongestField); }

 private:
  std::string_view rest_;
};

std::optional<double> number_of(std::string_view field, bool real) {
  if (field.starts_with('+')) field.remove_prefix(1);
  const char* end = field.data() + field.size();
  if (real) {
    double value = 0;
    const auto [stop, error] = std::from_chars(field.data(), end, value);
    if (error != std::errc() || !std::isfinite(value)) return std::nullopt;
    return value;
  }
  int32_t value = 0;
  const auto [stop, error] = std::from_chars(field.data(), end, value);
  if (error == std::errc::result_out_of_range) return field[0] == '-' ? INT32_MIN : INT32_MAX;
  return error == std::errc() ? std::optional<double>(value) : std::nullopt;
}

int store_number(std::string_view variable, const Co& co, std::string_view field, bool real) {
  const auto [name, extension] = split_name(variable);
  if (IsItRsvName(name) || IsItMath(name)) return kErrStandardFeature;
  FeatureRec feature;
  const int found = FindFeature(name, feature);
  if (found == kErrNoFeature) {
    BuildFeature(name, feature);
    InitMiscFeatureInfo(co, feature);
    if (extension.empty()) feature.id = kNumericVariable;
  } else if (found) {
    return found;
  }
  const std::optional<double> value = number_of(field, real);
  if (!value) return kErrInputNoNumber;
  if (const int error = PutExtValue(*value, feature, extension)) return error;
  return UpdateFeatureFile(feature);
}

int scan_count = 0;

// Arguments 1 and 2 of the reading and writing commands.
int take_format(Co& co, std::string& format) {
  const int error = GetStringArg(co, 1, format);
  return error ? mark_argument(co, 1, error) : 0;
}

int take_port(Co& co, PortDirection direction, int& port) {
  const int error = CanUsePort(co.ar[0].arg.view(), direction, port);
  return error ? mark_argument(co, 0, error) : 0;
}

// The next line is the next one of the file. Of a number that is cut in two nothing is read.
void drop_rest_of_line(FILE* stream, std::string& line) {
  constexpr std::string_view kBetween = " \t\r\n,;";
  int letter = std::getc(stream);
  const bool cut = letter != EOF && kBetween.find(static_cast<char>(letter)) == kBetween.npos;
  while (letter != '\n' && letter != EOF) letter = std::getc(stream);
  if (const std::size_t blank = line.find_last_of(kBetween); cut && blank != line.npos)
    line.resize(blank);
}

int read_device_line(int device, std::string& line) {
  if (device == kKeyboard) return the_run_display().UpdateKeyboard(line);
  char buffer[kLongestLine + 1] = "";
  FILE* stream = files().FD[device].fd;
  if (!stream || !fgets(buffer, sizeof buffer, stream)) return kErrEndOfFile;
  line = buffer;
  if (line.size() == kLongestLine && line.back() != '\n') drop_rest_of_line(stream, line);
  return 0;
}

// FILE/READ
int N_10096(Co& co, int) {
  int device = 0;
  std::string format, line;
  if (const int error = CanRead(co, 0, device)) return error;
  if (co.num_args_act > 2)
    if (const int error = take_format(co, format)) return error;
  files().LastReadFD = device;
  if (device == kKeyboard && learning()) return 0;
  if (const int error = read_device_line(device, line))
    return error == kErrEndOfFile ? mark_argument(co, 0, error) : error;
  return co.num_args_act > 2 ? DoScanf(line, format, co) : 0;
}

// FILE/WRITE
int N_10097(Co& co, int) {
  int device = 0;
  std::string format;
  if (const int error = CanWriteNull(co, 0, device)) return error;
  if (const int error = take_format(co, format)) return error;
  return DoPrintf(device, format, co);
}

// PORT/READ
int N_1301(Co& co, int) {
  constexpr int kLongestPortLine = 200;
  int port = 0;
  std::string format, line;
  if (const int error = take_port(co, kPortRead, port)) return error;
  if (co.num_args_act > 2)
    if (const int error = take_format(co, format)) return error;
  files().PortDLastRead = port;
  const int result = PortReader(port, kLongestPortLine, line);
  if (result == kErrTimeOut) return 0;  // the program goes on at the label
  if (result || co.num_args_act <= 2) return result;
  return DoScanf(line, format, co);
}

// PORT/WRITE
int N_1302(Co& co, int) {
  int port = 0;
  std::string format;
  if (const int error = take_port(co, kPortWrite, port)) return error;
  if (const int error = take_format(co, format)) return error;
  return DoPrintf(port, format, co);
}

// PORT/FLUSH: forget what a port has received
int N_1303(Co& co, int) {
  int port = 0;
  if (const int error = take_port(co, kPortRead, port)) return error;
  return tcflush(files().PortD[port].fd, TCIFLUSH) ? kErrRead : 0;
}

// PORT/SETUP: how a port is read
int N_1304(Co& co, int) {
  int port = 0;
  if (const int error = take_port(co, kPortRead, port)) return error;
  Port& settings = files().PortD[port];
  int terminator = 0, timeout_s = 0;
  std::string label;
  if (const int error = GetIntNull(co, 1, settings.terminator, terminator)) return error;
  if (const int error = GetIntNull(co, 2, settings.timeout_s, timeout_s)) return error;
  if (has_value(co, 3))
    if (const int error = GetStrnNull(co, 3, "", label)) return error;
  settings.terminator = terminator;
  settings.timeout_s = timeout_s;
  settings.time_out_label = label;
  return 0;
}

// TEXT/WRITE
int N_20009(Co& co, int) {
  int device = 0;
  std::string text;
  if (const int error = CanWriteNull(co, 0, device)) return error;
  if (co.NumLines <= 0) return 0;
  if (device == kTextArea && (learning() || the_run_display().UpdateTextWrite(co) == 0)) return 0;
  if (const int error = ReadTextBufferRTL(co, text)) return error;
  return CheckFormFeed(device, kFeedOnly, text);
}

}  // namespace

void register_read_write_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kPortRead, N_1301},  {op::kPortWrite, N_1302},
                                         {op::kPortFlush, N_1303}, {op::kPortSetup, N_1304},
                                         {op::kFileRead, N_10096}, {op::kFileWrite, N_10097},
                                         {op::kTextWrite, N_20009}};
  add_handlers(kRows);
}

int DoPrintf(int device, std::string& format, Co& co) {
  const int32_t code = co.comm_opt_num;
  const bool to_port = code == op::kPortWrite, to_device = code == op::kFileWrite;
  int slot = to_port || to_device || code == op::kCadmanPrompt ? 2 : 1;
  std::string output;
  CheckedFormat elements(format);
  for (FormatPiece e = elements.next(); e.kind != FormatPiece::end; e = elements.next()) {
    if (e.kind == FormatPiece::bad) return kErrTextForNumber;
    if (e.kind == FormatPiece::literal)
      output += e.text;
    else if (const int error = format_value(e, co, slot++, output))
      return error;
  }
  if (to_port || to_device)
    return CheckFormFeed(to_port ? kDevices + device : device, kFeedOnly, output);
  format = output;
  return 0;
}

int DoScanf(std::string_view line, std::string_view format, Co& co) {
  scan_count = 0;
  CheckedFormat conversions(format);
  Fields fields(line);
  const int arguments = std::min(co.num_args_act, kMaxArguments);
  for (int slot = 2; slot < arguments; ++slot) {
    const FormatPiece e = conversions.next_conversion();
    if (e.kind != FormatPiece::conversion || co.ar[slot].ArgError) return kErrTextForNumber;
    const std::string_view variable = co.ar[slot].arg.view();
    if (e.letter == 'S') {
      const int error = AddStringFeature(variable, co, kTextVariable, fields.rest());
      scan_count += error == 0;
      return error;
    }
    const auto field = fields.next();
    if (!field) return kErrInputTooShort;
    const int error = e.letter == 's' || e.letter == 'c'
                          ? AddStringFeature(variable, co, kTextVariable, *field)
                          : store_number(variable, co, *field, is_real(e));
    if (error) return error;
    ++scan_count;
  }
  return 0;
}

int DoScanfCount() { return scan_count; }

int PortReader(int number, int max_length, std::string& line) {
  using Clock = std::chrono::steady_clock;
  const auto start = Clock::now();
  const Port& port = files().PortD[number];
  line.clear();
  while (static_cast<int>(line.size()) < max_length - 1) {
    if (const int action = the_station().CheckForAction("PortReader")) {
      line.clear();
      return action;
    }
    char byte = 0;
    if (read(port.fd, &byte, 1) == 1) {
      line += static_cast<char>(byte & 0x7f);
      if (line.back() == static_cast<char>(port.terminator)) return 0;
      continue;
    }
    if (port.timeout_s > 0 && Clock::now() - start > std::chrono::seconds(port.timeout_s)) {
      if (learning()) return 0;
      const int error = BranchRTL(port.time_out_label.view());
      return error ? error : kErrTimeOut;
    }
    pollfd waiting = {port.fd, POLLIN, 0};
    if (poll(&waiting, 1, 20) != 0 && !(waiting.revents & POLLIN)) usleep(20000);
  }
  return 0;
}

}  // namespace qt7
