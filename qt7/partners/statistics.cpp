#include "qt7/partners/statistics.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <sstream>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/link/server/partner.h"
#include "qt7/partners/statistics_file.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/number_rows.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

enum When : int32_t { kNever, kOutsideRuns, kInRuns };

struct StatSettings {
  std::string part;
  int32_t file_mode = kInRuns, contact_mode = kInRuns;
  int32_t error_mode = 1;  // 1: a missing exchange file is an error
} StatInfo;

bool applies(int32_t when) {
  const bool in_run = cv()->LearnMode == kExecuteMode;
  return when == kOutsideRuns ? !in_run : when == kInRuns ? in_run : when != kNever;
}
bool StatCommunicate() { return applies(StatInfo.contact_mode); }
bool StatCreateSFILE() { return applies(StatInfo.file_mode); }

std::string StatPartName(std::string_view text) {
  if (!text.empty()) return std::string(text);
  if (!StatInfo.part.empty()) return StatInfo.part;
  return default_part().empty() ? current_part() : default_part();
}

// Only commands that send are able to miss the package, and they all go on without it.
int StatMapErrors(int result) {
  if (result == kErrStatisticsNotOpen && StatInfo.error_mode != 1) return kOk;
  return result == kErrNoStatistics ? kOk : result;
}

std::string_view text_of(const Co& co, int slot) {
  return given(co, slot) ? co.ar[slot].arg.view() : "";
}
int32_t number_of(const Co& co, int slot, int32_t otherwise = 0) {
  return given(co, slot) ? co.ar[slot].u.i : otherwise;
}
double real_of(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.d : 0; }

// Requests

int as_statistics_error(int result) { return result == kErrNoReceiver ? kErrNoStatistics : result; }

int send_path(const char* name, int32_t kind, const std::string& path, int32_t number) {
  if (path.size() >= kStatisticsPathRoom) return error_about(kErrTooLong, path);
  ServerMessage request;
  request.set(StatisticsRequest{.kind = kind, .number = number, .names = {}});
  path.copy(request.data.data() + kStatisticsPathAt, path.size());
  return as_statistics_error(tell_partner(name, kStatisticsCommand, request));
}

struct Answer {
  int32_t number = 0;
  std::string drop_file;
};

int ask(const char* name, StatisticsRequest question, std::string_view part, Answer& answer) {
  const std::string part_name = StatPartName(part);
  if (part_name.size() > question.names.part.capacity()) return error_about(kErrTooLong, part_name);
  question.names.part = part_name;
  ServerMessage message;
  message.set(question);
  if (const int error = ask_partner(name, kStatisticsCommand, kStatisticsMessage, message))
    return as_statistics_error(error);
  answer.number = message.get<StatisticsRequest>().number;
  const std::string_view path(message.data.data() + kStatisticsPathAt, kStatisticsPathRoom);
  answer.drop_file = path.substr(0, path.find('\0'));
  return kOk;
}

StatisticsRequest about(int32_t kind, std::string_view feature, std::string_view axis) {
  StatisticsRequest request{.kind = kind, .names = {}};
  request.names.feature = feature;
  request.names.axis = axis.empty() ? '\0' : axis[0];
  return request;
}

// The package names its files itself: only plain ones are read, and only its own are removed.

bool is_plain_file(const std::string& path) {
  struct stat file;
  return lstat(real_path(path).c_str(), &file) == 0 && S_ISREG(file.st_mode);
}

bool may_remove(const std::string& path) {
  const std::string plain = normalised_path(path);
  return plain.starts_with("/u/tmp/") || plain.starts_with("/temp/") ||
         plain.starts_with("/u/tallyset/");
}

// Each line is a name and a number.
bool is_sound(const std::string& path, std::size_t longest_name) {
  std::string text;
  if (!is_plain_file(path) || read_file(path, text)) return false;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string name, rest;
    double number;
    if (!(words >> name)) continue;
    if (name.size() > longest_name || !(words >> number) || words >> rest) return false;
  }
  return true;
}

int CheckTSVersion(double minimum) {
  std::string text;
  double version = 0;
  if (read_file("/u/tallyset/VERSION", text) == kOk) std::istringstream(text) >> version;
  if (version >= minimum) return kOk;
  set_explanation(kErrWithOwnText,
                  format_text("%s %.2lf", GetError(kErrStatisticsVersion).c_str(), minimum));
  return kErrWithOwnText;
}

// Commands

// STATISTICS/SETUP
int TS_setup(Co& co, int) {
  if (given(co, 0)) StatInfo.part = text_of(co, 0);
  StatInfo.file_mode = number_of(co, 1, StatInfo.file_mode);
  StatInfo.contact_mode = number_of(co, 2, StatInfo.contact_mode);
  StatInfo.error_mode = number_of(co, 3, StatInfo.error_mode);
  return kOk;
}

// STATISTICS/UPDATE
int TS_update(Co& co, int) {
  constexpr int kNoValues = 1654, kNobodyTookThem = 1655;
  std::string path;
  int result = SFileEnabled();
  // Reports that have named some may be of features that are missing.
  if (lacks_values() && files().FD[kStatisticsFile].PrtAxes.empty()) remark_on(co, kNoValues);
  if (result == kOk) result = CloseSFile(false, path);
  if (result == kOk && !path.empty() && StatCommunicate())
    result = send_path("STAT/UPDATE;", StatisticsRequest::kUpdate, path, 0);
  if (result == kErrNoStatistics) remark_on(co, kNobodyTookThem);
  return StatMapErrors(result);
}

// STATISTICS/NEW_PART
int TS_newpart(Co& co, int) {
  enum { kKeep, kNew, kSendFirst };
  if (SFileEnabled() == kOk) {
    const int mode = number_of(co, 2, kNew);
    if (mode == kKeep) return kOk;
    if (mode != kNew && mode != kSendFirst) return kErrNewPartMode;
    if (mode == kSendFirst)
      if (const int error = TS_update(co, 0)) return error;
  }
  if (!StatCreateSFILE()) return enable_without_writing(), kOk;
  std::string name;
  if (given(co, 1))
    if (const int error = GetStringArg(co, 1, name, kNameFound | kPlainText))
      return set_status(co, 1, error);
  NewPartData record;
  name = StatPartName(name);
  if (name.size() > record.part.capacity()) return error_about(kErrTooLong, name);
  record.part = name;
  record.flag = static_cast<uint8_t>(number_of(co, 0, 1));
  const int result = OpenSFile(record);
  lprintf(trace::kFeat, "TS_newpart >%s<: RetVal = %d; SState = %d; SWrite = %d\n", name.c_str(),
          result, *SStatePtr(), *SStatePtr());
  return result;
}

// The header is written to the device of that name, like any other, and read back.
int fill_header(const std::string& template_path, std::string& text) {
  Device& scratch = files().FD[kStatisticsFile];
  scratch.fd = open_scratch(scratch.FileName, "w+");
  if (!scratch.fd) return error_about(kErrOpen, scratch.FileName);
  const int32_t was_open = std::exchange(scratch.OpenFlag, 1);
  int result = the_run_display().UpdateHeader(template_path, kStatisticsFile);
  scratch.OpenFlag = was_open;
  if (std::fclose(std::exchange(scratch.fd, nullptr)) != 0 && result == kOk) result = kErrWrite;
  if (result == kOk) result = read_file(scratch.FileName, text);
  (void)remove_file(scratch.FileName);
  return result == 1 ? kOk : result;  // the operator has left it out
}

// STATISTICS/PART_HEADER
int TS_parthead(Co& co, int) {
  if (const int missing = SFileEnabled()) return StatMapErrors(missing);
  std::string path, text;
  if (const int error = f_FileExists(co.ar[0].arg, kTemplateFile, 0, path))
    return set_status(co, 0, error);
  if (const int error = fill_header(path, text)) return error;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    HeaderLineData record;
    record.line = line;
    if (const int error = write_statistics(&record)) return error;
  }
  return kOk;
}

int use_chart(const Co& co, const std::string& path) {
  constexpr int kPlotter = 1;
  if (!is_plain_file(path)) return error_about(kErrStatisticsChart, path);
  if (co.ar[0].u.i == 0) return plot::print_plot("STAT/CHART;", path, kPlotter, may_remove(path));
  const int result = plot::current_plot().PlotFileAdd(path, learning(), true, false,
                                                      {real_of(co, 1), real_of(co, 2)});
  if (may_remove(path)) (void)remove_file(path);
  return plot::name_bad_line(result, path);
}

// STATISTICS/CHART
int TS_chart(Co& co, int) {
  if (!StatCommunicate()) return kOk;
  StatisticsRequest request =
      about(StatisticsRequest::kChart + co.ar[0].u.i, text_of(co, 5), text_of(co, 6));
  request.names.unit = cv()->inch;
  for (int i = 0; i < 2; ++i)
    request.limits[i] = real_of(co, 3 + i) * (cv()->inch ? kMmPerInch : 1);
  Answer answer;
  int result = ask("STAT/CHART;", request, text_of(co, 7), answer);
  if (result == kOk) result = answer.number ? kErrStatisticsChart : use_chart(co, answer.drop_file);
  lprintf(trace::kFeat, "TS_chart: RetVal = %d\n", result);
  return StatMapErrors(result);
}

int store_feedback(double value) {
  if (const int error = PutNumericAXIS_(kStatFeedbackRecord, number::whole, value, CurFeat))
    return error;
  const int result = UpdateFeatureFile(CurFeat);
  if (result != kErrIsVariable) return result;
  // Programs give it a value before they ask; then it stays a number variable.
  CurFeat.id = kNumericVariable;
  CurFeat.scn[0] = value;
  return UpdateFeatureFile(CurFeat);
}

// STATISTICS/FEEDBACK
int TS_feedback(Co& co, int) {
  if (const int error = StartCurFeat(co, false, 0)) return error;
  Answer answer;
  if (StatCommunicate()) {
    StatisticsRequest request = about(StatisticsRequest::kFeedback, text_of(co, 0), text_of(co, 1));
    request.number = number_of(co, 2);
    if (const int error = StatMapErrors(ask("STAT/FEEDBACK;", request, text_of(co, 3), answer)))
      return error;
  }
  return store_feedback(answer.number);
}

// STATISTICS/MACRO
int TS_macro(Co& co, int) {
  std::string path;
  if (const int error = f_FileExists(co.ar[0].arg, kInfoFile, 0, path))
    return set_status(co, 0, error);
  if (!StatCommunicate()) return kOk;
  return StatMapErrors(send_path("STAT/MACRO;", StatisticsRequest::kMacro, path, number_of(co, 1)));
}

// Lists of exceptions and of values

std::string test_exceptions() {
  return "CIRC1.X   2\nCIRC1.Y   3\nCIRC1.D   1\nPOINT1.X  0\nPOINT2.Y -1\n";
}

std::string test_values() {
  std::string text;
  double value = 10;
  for (const char* name :
       {"NSG", "OPS", "NUM", "MIN", "MAX", "SDV", "MEA", "LSL", "USL", "CP",  "CPK", "PP",  "PPK",
        "IXL", "IXC", "IXU", "IRL", "IRC", "IRU", "SXL", "SXC", "SXU", "SRL", "SRC", "SRU", "MED"})
    text += format_text("%-3s %.1f\n", name, value++);
  return text;
}

struct ListKind {
  const char* name;
  int failure;
  std::size_t longest_name;
  const char* own_file;
  std::string (*test_data)();
};
constexpr ListKind kExceptions = {"STAT/EXCEPTION;", kErrStatisticsExceptions, 23,
                                  "/u/tmp/QT7_STATEXCEPT", test_exceptions};
constexpr ListKind kValues = {"STAT/VALUES;", kErrStatisticsValues, 3, "/u/tmp/QT7_STATVALUES",
                              test_values};

// Without the package the list is empty.
int fetch_list(const ListKind& kind, const StatisticsRequest& request, std::string_view part,
               std::string& path) {
  constexpr double kFirstVersionWithLists = 1.639;
  path = kind.own_file;
  if (!StatCommunicate()) return replace_file(path, kind.test_data());
  if (const int error = CheckTSVersion(kFirstVersionWithLists)) return error;
  Answer answer;
  const int result = ask(kind.name, request, part, answer);
  if (result == kErrNoStatistics) return replace_file(path, "");
  if (result) return result;
  path = answer.drop_file;
  return answer.number == 0 && is_sound(path, kind.longest_name) ? kOk : kind.failure;
}

// STATISTICS/EXCEPTION
int TS_exception(Co& co, int) {
  if (const int error = StartCurFeat(co, false, 0)) return error;
  StatisticsRequest request = about(StatisticsRequest::kException, text_of(co, 1), "");
  request.names.unit = number_of(co, 0, cv()->inch);
  request.number = number_of(co, 2);
  std::string path;
  if (const int error = fetch_list(kExceptions, request, text_of(co, 3), path)) return error;
  const int result = PutStatException(path, CurFeat);
  if (may_remove(path)) (void)remove_file(path);
  return result;
}

// STATISTICS/VALUES
int TS_values(Co& co, int) {
  if (const int error = StartCurFeat(co, false, 0)) return error;
  StatisticsRequest request = about(StatisticsRequest::kValues, text_of(co, 0), text_of(co, 1));
  request.number = number_of(co, 2);
  std::string path;
  if (const int error = fetch_list(kValues, request, text_of(co, 3), path)) return error;
  const int result = PutStatValues(path, CurFeat);
  if (may_remove(path)) (void)remove_file(path);
  return result ? result : UpdateFeatureFile(CurFeat);
}

}  // namespace

void StatisticsLink::ResetStat() {
  StatInfo = {};
  drop_statistics_file();
}

bool StatisticsLink::SFileEnabled() { return qt7::SFileEnabled() == kOk; }

int StatisticsLink::TS_axes(std::string_view feature, char axis, const double values[4]) {
  AxisData record;
  record.feature = feature;
  record.inch = static_cast<uint8_t>(cv()->inch);
  record.axis = axis;
  std::copy_n(values, 4, record.values);
  return StatMapErrors(write_value(record));
}

int64_t StatisticsLink::reported() { return values_written(); }
void StatisticsLink::values_come_again(int64_t since) { qt7::values_come_again(since); }

void register_statistics_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kStatisticsUpdate, TS_update},     {op::kStatisticsNewPart, TS_newpart},
      {op::kStatisticsChart, TS_chart},       {op::kStatisticsPartHeader, TS_parthead},
      {op::kStatisticsFeedback, TS_feedback}, {op::kStatisticsMacro, TS_macro},
      {op::kStatisticsSetup, TS_setup},       {op::kStatisticsException, TS_exception},
      {op::kStatisticsValues, TS_values}};
  add_handlers(kRows);
  bind_reserved(kRsvStatistics, 0, SStatePtr());
}

}  // namespace qt7
