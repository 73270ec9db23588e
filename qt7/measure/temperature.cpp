#include "qt7/measure/temperature.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/messages/thermcomp_message.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/comp_client.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {

TemperatureInfo TempInfo;

namespace {

constexpr double kMillionth = 1e-6;
constexpr int32_t kCorrectedPoint = 9;  // kind of the feature that holds it

struct GivenInThisRun {
  bool temperatures = false, coefficient = false;
} given_in_run;

using Origin = std::optional<std::array<double, 3>>;  // of the part alignment, if there is one

Origin present_origin() {
  const AlignRec& part = cv()->part_alignment;
  return part.state == 1 ? Origin(std::to_array(part.origin)) : std::nullopt;
}

struct Switching {
  Origin last_origin;             // when it was switched off
  std::optional<Co> for_nothing;  // switched it on, and no feature has been measured since
} switching;

// Degrees are larger steps in Celsius, so that the part grows more with each.
double per_celsius(double per_degree) { return cv()->fahrenheit ? per_degree * 1.8 : per_degree; }
double per_user_degree(double per_degree) {
  return cv()->fahrenheit ? per_degree / 1.8 : per_degree;
}

// At a desk there is nothing to correct: settings are only remembered.
template <typename Request>
int tell_server(Request request) {
  return has_compensation() ? request() : kOk;
}

int switch_temperature(int on) {
  const int error = tell_server([on] { return TCOnOff(static_cast<int16_t>(on)); });
  if (error == kOk) TempInfo.on = on;
  return error;
}

// COMPENSATE/UNIT
int N_3002(Co& co, int) {
  PrintCo(co);
  const int16_t unit = static_cast<int16_t>(co.ar[0].u.i);
  const int error = tell_server([unit] { return TCUnits(unit); });
  if (error == kOk) cv()->fahrenheit = unit;
  return error;
}

int set_coefficient(double coefficient) {
  const int error = tell_server([coefficient] { return TCCoeff(coefficient); });
  if (error == kOk) TempInfo.coefficient = coefficient;
  return error;
}

// COMPENSATE/COEFFICIENT
int N_3003(Co& co, int) {
  PrintCo(co);
  double millionths;
  if (const int error = GetNewUnits(co, 0, kNoUnit, {&millionths, 1})) return error;
  const int error = set_coefficient(per_celsius(millionths) * kMillionth);
  if (error == kOk) given_in_run.coefficient = true;
  return error;
}

// A stored program must get today's temperatures from somewhere; numbers in its text would stay.
int check_variables(Co& co) {
  for (int slot = 0; slot < 4; ++slot) {
    const CoArg& argument = co.ar[slot];
    if (slot > 0 && (slot >= co.num_args_act || argument.ArgError == kErrArgumentEmpty)) continue;
    FeatureRec found;
    const bool variable = argument.ArgError == kOk &&
                          FindFeature(GetElementName(argument.arg), found) == kOk &&
                          in_memory_only(found.id);
    if (!variable) return kErrOnlyVariables;
  }
  return kOk;
}

// COMPENSATE/DEGREES
int N_3004(Co& co, int) {
  PrintCo(co);
  if (GuiInterFlag & kWholeProgram)
    if (const int error = check_variables(co)) return error;
  double degrees[4];  // part, X, Y, Z
  if (const int error = GetNewUnits(co, 0, kTemperature, {degrees, 1})) return error;
  for (int i = 1; i < 4; ++i)
    if (const int error = GetDoubleNull(co, i, kTemperature, degrees[0], degrees[i])) return error;
  // That of another program's part isn't this one's.
  if (!given_in_run.coefficient)
    if (const int error = set_coefficient(kUsualExpansion)) return error;
  if (const int error = tell_server([&degrees] { return TCTemps(degrees); })) return error;
  given_in_run.temperatures = true;
  TempInfo.part = degrees[0];
  std::copy_n(degrees + 1, 3, TempInfo.axes);
  return kOk;
}

enum ReportKind : int { kCoefficientReport = 0, kTemperatureReport = 1, kWholeReport = 2 };

int ask_server(int kind, bool* by_sensors = nullptr) {
  if (kind != kTemperatureReport) {
    TemperatureReport report;
    if (const int error = TCReport(report)) return error;
    TempInfo.coefficient = report.temperatures[0][0];
  }
  if (kind != kCoefficientReport) {
    constexpr int kGivenTemperatures = 999;  // as opposed to those of sensors
    TemperatureReport report;
    report.kind = 1;
    if (const int error = TCReport(report)) return error;
    if (by_sensors) *by_sensors = report.word2 != kGivenTemperatures;
    if (report.word2 == kGivenTemperatures) {
      TempInfo.part = report.temperatures[0][0];
      std::copy_n(report.temperatures[0] + 1, 3, TempInfo.axes);
    }
  }
  return kOk;
}

std::vector<std::string> report_lines(int kind) {
  constexpr int kCoefficientText = 155, kPartText = 156;
  const int decimals = static_cast<int>(cv()->resolution[cv()->inch ? 1 : 0][0]);
  std::vector<std::string> lines;
  const auto add = [&](int text_number, double value) {
    std::string text;
    GetTextStr(kText20, text_number, text);
    lines.push_back(text + format_text(" %10.*lf\n", std::clamp(decimals, 0, 10), value));
  };
  if (kind != kTemperatureReport)
    add(kCoefficientText, per_user_degree(TempInfo.coefficient / kMillionth));
  if (kind != kCoefficientReport) {
    double degrees[4] = {TempInfo.part, TempInfo.axes[0], TempInfo.axes[1], TempInfo.axes[2]};
    for (int i = 0; i < 4; ++i) {
      UserAxis(kTemperature, degrees[i]);
      add(kPartText + i, degrees[i]);
    }
  }
  return lines;
}

int show_on_screen(const std::vector<std::string>& lines) {
  enum { kReplace = 0, kShow = 1, kAppend = 2 };
  RunDisplay& display = the_run_display();
  if (const int error = display.UpdateSummary(kReplace, "")) return error;
  for (const std::string& line : lines)
    if (const int error = display.UpdateSummary(kAppend, line)) return error;
  return display.UpdateSummary(kShow, "");
}

// A program may count on what another one has given, and nobody would see whose part that was.
int name_last_values(const Co& co) {
  constexpr int kLastValuesCount = 1640;
  if (!has_compensation() || given_in_run.temperatures) return kOk;
  bool by_sensors = false;
  if (const int error = ask_server(kWholeReport, &by_sensors)) return error;
  if (by_sensors && given_in_run.coefficient) return kOk;
  std::string values;
  for (const std::string& line : report_lines(by_sensors ? kCoefficientReport : kWholeReport))
    values += line;
  remark_on(co, kLastValuesCount, values);
  return kOk;
}

// An alignment that is in force was found without the correction: its places stay right when the
// part shrinks towards its origin. One that stands since the last switching off was found with it.
void keep_alignment_in_place() {
  const Origin origin = present_origin();
  if (origin != switching.last_origin) set_place_at_rest(origin ? origin->data() : nullptr);
}

// COMPENSATE/TEMPERATURE
int N_3001(Co& co, int) {
  PrintCo(co);
  const int on = co.ar[0].u.i;
  if (on)
    if (const int error = name_last_values(co)) return error;
  if (on && !TempInfo.on) keep_alignment_in_place();
  if (!on && TempInfo.on) switching.last_origin = present_origin();
  switching.for_nothing = on ? std::optional(co) : std::nullopt;
  return switch_temperature(on);
}

// COMPENSATE/REPORT
int N_3005(Co& co, int) {
  PrintCo(co);
  int device;
  if (const int error = CanWriteNull(co, 1, device)) return set_status(co, 1, error);
  const int kind = co.ar[0].u.i;
  if (const int error = tell_server([kind] { return ask_server(kind); })) return error;
  const std::vector<std::string> lines = report_lines(kind);
  if (device == kTextArea) return show_on_screen(lines);
  if (const int error = CheckNewPage(static_cast<int>(lines.size()), device, 1); error < 0)
    return error;
  for (const std::string& line : lines)
    if (const int error = WriteNLine(line, 1, device)) return error;
  return kOk;
}

// COMPENSATE/RELOAD
int N_3006(Co& co, int) {
  PrintCo(co);
  return tell_server(reloadcomp) < 0 ? kErrCompensationReload : kOk;
}

// The corrections that are made for one point only.
class OtherCorrections {
 public:
  ~OtherCorrections() { (void)restore(); }

  int use(int mode) {
    enum { kNone = 0, kAsTheyAre = 1, kAll = 3 };
    if (mode == kAsTheyAre) return kOk;
    volumetric_ = cv()->volcomp_switch;
    temperature_ = TempInfo.on;
    comp_force(mode != kNone);
    const int error = switch_temperature(mode == kAll);
    changed_ = error == kOk;
    if (error) restore_volumetric();
    return error;
  }
  int restore() {
    if (!changed_) return kOk;
    changed_ = false;
    restore_volumetric();
    return switch_temperature(temperature_);
  }

 private:
  void restore_volumetric() {
    int before;
    comp_toggle(volumetric_, before);
  }
  bool changed_ = false;
  int volumetric_ = 0, temperature_ = 0;
};

struct PointToCorrect {
  double point[3], table_angle = cv()->table_angle, probe[3];
  int direction = 0, mode = 1;
};

int read_point(const Co& co, PointToCorrect& in) {
  if (const int error = GetNewUnits(co, 0, kLength, in.point)) return error;
  a_part2mach(in.point, true, cv()->part_alignment, in.point);
  if (const int error = GetDoubleNull(co, 3, kAngleFirst, in.table_angle, in.table_angle))
    return error;
  const bool other_probe = co.num_args_act > 4 && co.ar[4].ArgError == kOk;
  std::copy_n(cv()->tip.data.xyz, 3, in.probe);
  for (int i = 0; i < 3; ++i)
    if (const int error = other_probe ? GetDoubleNull(co, 4 + i, kLength, 0, in.probe[i])
                                      : GetDoubleNull(co, 4 + i, kLength, in.probe[i], in.probe[i]))
      return error;
  enum { kToTrue = 1, kToMachine = 2 };
  int direction;
  if (const int error = GetIntNull(co, 7, kToTrue, direction)) return error;
  in.direction = direction == kToTrue ? 0 : direction == kToMachine ? 1 : 2;
  return GetIntNull(co, 8, 1, in.mode);
}

// COMPENSATE/POINT
int N_3007(Co& co, int) {
  PrintCo(co);
  PointToCorrect in;
  if (const int error = read_point(co, in)) return error;
  if (const int error = StartCurFeat(co, false, 0)) return error;
  OtherCorrections corrections;
  if (const int error = corrections.use(in.mode)) return set_status(co, 8, error);
  double table_angle;
  const int result =
      dovolcomp(in.point, in.table_angle, in.probe, in.direction, CurFeat.xyz, table_angle);
  if (const int error = corrections.restore()) return set_status(co, 8, error);
  if (result) return result;
  CurFeat.scn[0] = CurFeat.scn[1] = length(Vec3(in.point) - Vec3(CurFeat.xyz));
  CurFeat.id = kCorrectedPoint;
  return UpdateFeatureFile(CurFeat);
}

}  // namespace

void register_temperature_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kCompensateTemperature, N_3001}, {op::kCompensateUnit, N_3002},
      {op::kCompensateCoefficient, N_3003}, {op::kCompensateDegrees, N_3004},
      {op::kCompensateReport, N_3005},      {op::kCompensateReload, N_3006},
      {op::kCompensatePoint, N_3007}};
  add_handlers(kRows);
}

// The server keeps the values, for stored programs count on those that another one has given.
void ResetTempComp() {
  TempInfo = {};
  given_in_run = {};
  switching = {};
  cv()->fahrenheit = 0;
  cv()->temperature_switch = 0;
  set_place_at_rest(nullptr);
}

void note_measuring() { switching.for_nothing.reset(); }

void end_with_program() {
  constexpr int kEndsWithProgram = 1646;
  if (switching.for_nothing && has_compensation())
    remark_on(*switching.for_nothing, kEndsWithProgram);
}

}  // namespace qt7
