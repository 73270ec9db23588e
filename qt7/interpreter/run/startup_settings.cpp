#include "qt7/interpreter/run/startup_settings.h"

#include <algorithm>
#include <ctime>
#include <initializer_list>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/text_reader.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/program/line_writer.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/view_blocks.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestLine = 200;
constexpr std::size_t kColumns = 80;
constexpr double kProgramVersion = 5.02;
constexpr double kUsualApproach = 2.54;  // mm, as in a new installation

// Numbers of the switch words that settings choose from.
enum Switch {
  kProbeOn = 128,
  kStay = 154,
  kOff = 250,
  kOn = 251,
  kProbeTypes = 259,
  kMovementModes = 264,
  kDccSwitch = 269,
  kPageFeeds = 716,
  kAngleFormats = 726
};

// A value that has no word stays a number, which the command refuses.
std::string word(int base, int item) {
  const int value = IntConf(item);
  const bool has_word = value >= 0 && value < switch_count() - base;
  return has_word ? GetSwitch(base + value) : std::to_string(value);
}

int16_t decimals(int item) {
  constexpr int kMostDecimals = 10;
  return static_cast<int16_t>(std::clamp(IntConf(item), 0, kMostDecimals));
}

std::string length_in_units(int item) {
  return format_text("%.6f",
                     IntConf(setting::kInch) ? RealConf(item) / kMmPerInch : RealConf(item));
}

std::string upper_text(int item) {
  const char* text = TextConf(item);
  return text ? upper(text) : "";
}

// 6 decimals without the zeros at their end.
std::string short_number(double value) {
  std::string text = format_text("%.6f", value);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text == "-0" ? "0" : text;
}

std::string setting_text(int code) {
  Co co;
  GetCurrentSettings(co, code);
  std::string line;
  BuildFullCmd(co, line);
  return line;
}

std::string date_text(std::string_view format) {
  const std::time_t now = std::time(nullptr);
  std::tm local;
  localtime_r(&now, &local);
  char text[kLongestLine + 1];
  const std::size_t length = std::strftime(text, sizeof text, std::string(format).c_str(), &local);
  return {text, length};
}

// The text in place of '@' and the character; false when this is no escape.
bool escape_text(char escape, std::string& text) {
  switch (escape) {
    case 'C':
      text = company_name();
      return true;
    case 'F':
      text = GetNameRTL(-1);
      return true;
    case 'P':
      text = product_name();
      return true;
    case 'u':
      text = setting_text(cmd::kUnits);
      return true;
    case 'a':
      text = setting_text(op::kUnitsAngle);
      return true;
    case 's':
      text = setting_text(op::kSetupMotion);
      return true;
    case 'v':
      text = setting_text(op::kVersion);
      return true;
    default:
      return false;
  }
}

int run(Co& co) { return execpass(co, kExecute | kCallHandler | kUseController); }

// Older settings may say 0, with which the probe would strike at full speed.
bool lacks_approach() { return !(RealConf(setting::kApproachDistance) > 0); }

int run_current(int code) {
  constexpr int kUsualApproachCounts = 1644;
  Co co;
  GetCurrentSettings(co, code);
  if (code == op::kSetupMotion && lacks_approach() && CanDoDCC('x') == 0)
    remark_on(co, kUsualApproachCounts);
  return run(co);
}

int run_command(int command, int32_t option, std::initializer_list<std::string> arguments) {
  Co co;
  InitNewCo(co, command, option, static_cast<int>(arguments.size()));
  int slot = 0;
  for (const std::string& argument : arguments) co.ar[slot++].arg = argument;
  return run(co);
}

void use_decimals() {
  StatusSegment& status = *cv();
  status.decimals = decimals(setting::kCounterDecimals);
  status.wrist_decimals = decimals(setting::kWristDecimals);
  status.table_decimals = decimals(setting::kTableDecimals);
  std::fill_n(status.resolution[0], 3, decimals(setting::kMmDecimals));
  std::fill_n(status.resolution[1], 3, decimals(setting::kInchDecimals));
}

int use_printers() {
  for (int printer = 0; printer < 3; ++printer) {
    const auto item = [&](setting::Item first) { return setting::of_printer(first, printer); };
    const auto set_up = [&](const std::string& paper) {
      return run_command(
          cmd::kPrint, op::kPrintSetup,
          {format_text("P%d", printer + 1), paper, word(kPageFeeds, item(setting::kFeedBeforePlot)),
           word(kPageFeeds, item(setting::kFeedAfterPlot))});
    };
    int error = set_up(upper_text(item(setting::kPaper)));
    // No program is to stop for a paper that the station doesn't know: the driver's usual page
    // stays.
    if (error == kErrNoSuchSwitch) error = set_up("");
    if (error) return error;
  }
  return 0;
}

void use_plot_colours() {
  std::string c[8];
  for (int i = 0; i < 8; ++i) c[i] = upper_text(setting::kContourBackground + i);
  run_command(cmd::kContour, op::kContourOutput, {c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7]});
}

// A configured directory that can't be used gives way to the part's own, when the operator agrees.
int use_part_directory() {
  const std::string part = current_part();
  // Older editors fill an empty setting with blanks.
  const char* configured = TextConf(setting::kPartDirectory);
  std::string directory = configured && !StripLeading(configured).empty() ? configured : part;
  int error = f_MakePath(directory);
  if (error && directory != part) {
    if (DoPrompt(105, directory, 106, part, true)) return kErrAborted;
    directory = part;
    error = f_MakePath(directory);
  }
  const ErrorSubject& subject = error_subject();
  if (error) DoPrompt(107, directory, 222, subject.code == error ? subject.name : "", false);
  return error;
}

}  // namespace

int ProcessStartupFile(int flags) {
  std::string path;
  TextReader file;
  if (f_FileExists("_startup", kMiscFile, 0, path) || file.open(path)) return 0;
  const int last_device = files().LastWriteFD;
  const bool echo = IntConf(setting::kPrintProgramLines) != 0;
  const bool blocks = flags & kBuildViewBlocks;
  Co co;
  std::string text;
  for (std::string line; file.next(line);) {
    if (!DecodeStartup(line, text)) continue;
    const int result = pass1(text, flags & (kParseLine | kWriteCommand), co);
    if (result && result != kErrAwaitsMoreLines) {
      BuildErrorStr(result, text);
      break;
    }
    if (blocks && BuildBlocks(result, text, co)) break;
    if (echo) DoWrite(kPrinter, text);
  }
  ResetContinuation();
  FlushAllRTL();
  Fflush(kPrinter);
  if (blocks) FlushBlock();
  files().LastWriteFD = last_device;
  return 0;
}

bool DecodeStartup(std::string_view line, std::string& text) {
  text.clear();
  bool centred = false, lacks_company = false;
  for (std::size_t i = 0; i < line.size() && line[i] != '\n' && line[i] != '\r'; ++i) {
    const char next = i + 1 < line.size() ? line[i + 1] : '\0';
    std::string insertion;
    if (line[i] != '@') {
      AppendString(text, line.substr(i, 1), false);
    } else if (next == '!') {
      break;
    } else if (next == '-') {
      centred = true;
      ++i;
    } else if (next == 'D') {
      insertion = date_text(line.substr(i + 2));
      AppendString(text, insertion.substr(0, insertion.find_first_of("\r\n")), centred);
      break;
    } else if (escape_text(next, insertion)) {
      lacks_company |= next == 'C' && insertion.empty();
      AppendString(text, insertion, centred);
      ++i;
    } else {
      AppendString(text, "@", false);
    }
  }
  // Without a company its comment would be empty.
  if (text.empty() || (lacks_company && text.find_first_not_of("! ") == text.npos)) return false;
  text += '\n';
  return true;
}

void AppendString(std::string& text, std::string_view addition, bool centred) {
  if (centred && text.size() + addition.size() < kColumns)
    text.append((kColumns - text.size() - addition.size()) / 2, ' ');
  text += addition;
  if (text.size() > kLongestLine) text.resize(kLongestLine);
}

bool GetCurrentSettings(Co& co, int code) {
  const bool inch = IntConf(setting::kInch) != 0;
  switch (code) {
    case cmd::kUnits:
      InitNewCo(co, cmd::kUnits, inch ? op::kUnitsInch : op::kUnitsMm, 0);
      return true;
    case op::kUnitsAngle:
      InitNewCo(co, cmd::kUnits, op::kUnitsAngle, 2);
      co.ar[0].arg = word(kAngleFormats, setting::kAngleFormat);
      co.ar[1].arg = word(kAngleFormats, setting::kTableAngleFormat);
      return true;
    case op::kSetupMotion: {
      constexpr int kLengths[] = {setting::kApproachDistance, setting::kRetractDistance};
      InitNewCo(co, cmd::kSetup, op::kSetupMotion, 8);
      for (int slot = 0; slot < 8; ++slot) {
        const int item = setting::kMoveSpeed + slot;
        double value = item == setting::kSearchFactor ? IntConf(item) : RealConf(item);
        if (item == setting::kApproachDistance && lacks_approach()) value = kUsualApproach;
        if (inch && std::ranges::count(kLengths, item)) value /= kMmPerInch;
        INITPNEWDOU(co, slot, value);
      }
      return true;
    }
    case op::kVersion:
      InitNewCo(co, cmd::kVersion, op::kVersion, 1);
      co.ar[0].arg = format_text("%.3f", kProgramVersion);
      return true;
    default:
      co = {};
      return false;
  }
}

void InitNewCo(Co& co, int command_number, int32_t option_code, int argument_count) {
  co = {};
  if (const CommandRec* command = GetComRec(command_number)) co.Command = command->name.view();
  co.comm_opt_num = option_code;
  co.num_args_act = argument_count;
  if (const OptionRec* option = GetOptId(option_code)) {
    co.Option = option->name.view();
    co.num_args_req = option->argument_count;
  }
}

void INITPNEWDOU(Co& co, int slot, double value) { co.ar[slot].arg = short_number(value); }

int UseSysconfed() {
  if (const int error = run_current(cmd::kUnits)) return error;
  if (const int error = run_current(op::kUnitsAngle)) return error;
  use_decimals();
  if (const int error = run_current(op::kSetupMotion)) return error;
  if (const int error =
          run_command(cmd::kSetup, op::kSetupProbe,
                      {word(kProbeTypes, setting::kProbeType), word(kOff, setting::kMotorWrist)}))
    return error;
  if (const int error = run_command(cmd::kProbe, op::kProbeState, {GetSwitch(kProbeOn)}))
    return error;
  if (const int error =
          run_command(cmd::kProbe, op::kProbeDiameter, {length_in_units(setting::kTipDiameter)}))
    return error;
  if (const int error = run_command(
          cmd::kQualify, op::kQualifySetup,
          {length_in_units(setting::kSphereDiameter), length_in_units(setting::kReferenceX),
           length_in_units(setting::kReferenceY), length_in_units(setting::kReferenceZ)}))
    return error;
  if (const int error = tip_qualsetup(0)) return error;
  Tolerance.lower_sign = IntConf(setting::kLowerToleranceSign);
  if (IntConf(setting::kErrorRecovery) == 1) XdvRun |= kMayRecover;
  if (const int error = run_command(
          cmd::kSetup, op::kSetupMeasurement,
          {word(kMovementModes, setting::kMoveMode), word(kDccSwitch, setting::kDccMode)}))
    return error;
  if (const int error =
          run_command(cmd::kSetup, op::kSetupDefault,
                      {GetSwitch(kOn), GetSwitch(kOn), word(kOff, setting::kAutoExecute),
                       word(kOff, setting::kFlatnessMode), GetSwitch(kStay),
                       word(kOff, setting::kPrintProgramLines), GetSwitch(kOff), GetSwitch(kOff)}))
    return error;
  if (const int error = use_printers()) return error;
  use_plot_colours();
  ViewBlockRTL = true;
  if (const int error = run_command(cmd::kSetup, op::kSetupDevice, {"1", GetSwitch(kOn)}))
    return error;
  return use_part_directory();
}

}  // namespace qt7
