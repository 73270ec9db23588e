#include "qt7/plot/report/report_commands.h"

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/roles/run_display.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/run/remarks.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/feature_nominals.h"
#include "qt7/plot/report/judge_feature.h"
#include "qt7/plot/report/report.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/plot/report/tolerance_tables.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kBannerWhenChanged = 1, kBannerEachFeature = 2;  // BannerMode
constexpr int32_t kSurfacePoint = 4097;

int axis_of(char letter) { return getindex(kReportAxes, letter); }

// One number of an axis, in the system's units; left empty, the old one stays.
int take_axis_value(Co& co, int slot, int axis, double& value) {
  if (slot >= co.num_args_act || co.ar[slot].ArgError == kErrArgumentNotGiven) return 0;
  const int error =
      GetDoubleNull(co, slot, static_cast<UnitKind>(GetConversion(axis)), value, value);
  return error ? mark_argument(co, slot, error) : 0;
}

// REPORT/NOMINAL
int N_2001(Co& co, int) {
  const std::string_view letter = co.ar[0].arg;
  if (letter.size() != 1) return mark_argument(co, 0, kErrTextForNumber);
  const int axis = axis_of(letter[0]);
  if (axis < 0) return mark_argument(co, 0, kErrNoSuchValue);
  double values[3];
  for (int i = 0; i < 3; ++i) {
    values[i] = Tolerance.values[i][axis];
    if (const int error = take_axis_value(co, i + 1, axis, values[i])) return error;
  }
  for (int i = 0; i < 3; ++i) Tolerance.values[i][axis] = values[i];
  return 0;
}

// REPORT/NOMAXES: nominals of several axes
int N_2007(Co& co, int) {
  const std::string_view letters = co.ar[0].arg;
  if (co.Option == "NOM" && letters.size() == 1 && co.num_args_act >= 3) return N_2001(co, 0);
  if (!std::ranges::all_of(letters, [](char letter) { return axis_of(letter) >= 0; }))
    return mark_argument(co, 0, kErrNoSuchValue);
  for (int i = 0; i < static_cast<int>(letters.size()) && given(co, i + 1); ++i) {
    const int axis = axis_of(letters[i]);
    if (const int error = take_axis_value(co, i + 1, axis, Tolerance.values[0][axis])) return error;
  }
  return 0;
}

// A report format: one of the system's, or a file of the user's.
struct Format {
  int32_t number = 0;
  FixedText<26> file;
};

// Leaves the format alone when the slot is empty.
int take_format(Co& co, int slot, Format& format) {
  if (!given(co, slot)) return 0;
  if (co.ar[slot].u.i >= 0) {
    format.number = co.ar[slot].u.i;
    constexpr int kNoFormatNamedText = 1661;
    if (format.number != kByUserFormat || !format.file.empty()) return 0;
    if (learning()) return mark_argument(co, slot, kErrBadRequest);
    remark_on(co, kNoFormatNamedText);
    return 0;
  }
  std::string path;
  if (const int error = f_FileExists(co.ar[slot].arg, kFormatFile, 0, path))
    return mark_argument(co, slot, error);
  format = {kByUserFormat, co.ar[slot].arg.view()};
  return 0;
}

// Values under the headline of another format would be misread.
void use_format(Device& device, int32_t mode, const Format& format) {
  const bool changed =
      mode != device.TolMode || format.number != device.TolFormat || format.file != device.UserFmt;
  if (changed && device.BannerMode == kBannerWhenChanged) device.NeedBanner = true;
  device.TolMode = mode;
  device.TolFormat = format.number;
  device.UserFmt = format.file;
}

// The device whose settings a command changes; a new name may take a free entry.
int device_to_set(Co& co, int slot) {
  if (!given(co, slot)) return files().LastWriteFD;
  return CanWriteSetup(co, slot, FindFD(co.ar[slot].arg), false);
}

// A device that isn't open yet keeps its settings under the name.
void settings_changed(const Co& co, int slot, int number, DeviceReset group) {
  files().FDDoReset[number] &= ~group;
  if (files().FD[number].OpenFlag)
    files().LastWriteFD = number;
  else if (given(co, slot))
    files().FD[number].FileDesc = co.ar[slot].arg.view();
}

// REPORT/FORMAT: format and tolerance mode
int N_2002(Co& co, int) {
  constexpr int kDeviceSlot = 2;
  const int number = device_to_set(co, kDeviceSlot);
  if (number < 0) return number;
  Device& device = files().FD[number];
  Format format{device.TolFormat, device.UserFmt};
  if (const int error = take_format(co, 0, format)) return error;
  const int32_t mode = given(co, 1) ? co.ar[1].u.i : device.TolMode;
  use_format(device, mode, format);
  settings_changed(co, kDeviceSlot, number, kResetTolerance);
  return 0;
}

// REPORT/TABLE: report table and table of fits
int N_2003(Co& co, int) {
  const int first = given(co, 0) ? mark_argument(co, 0, LoadReportTable(co.ar[0].arg)) : 0;
  const int second = given(co, 1) ? mark_argument(co, 1, LoadIsoTable(co.ar[1].arg)) : 0;
  return first ? first : second;
}

// REPORT/STD_PLANE
int N_2005(Co& co, int) {
  if (const int error = UpdateStdPlane(co.ar[0].u.i)) return error;
  Tolerance.stdplane = co.ar[0].u.i;
  return 0;
}

// REPORT/COLORS
int N_2006(Co& co, int) {
  const int number = device_to_set(co, 0);
  if (number < 0) return number;
  auto& columns = files().FD[number].columns;
  if (given(co, 1)) std::ranges::fill(columns, static_cast<int16_t>(co.ar[1].u.i));
  for (int i = 0; i < 12; ++i)
    if (given(co, i + 2)) columns[i] = static_cast<int16_t>(co.ar[i + 2].u.i);
  settings_changed(co, 0, number, kResetColumns);
  return 0;
}

// REPORT/FEATURE

struct ReportAxes {
  bool given = false;
  std::string letters;
};

ReportAxes take_axes(const Co& co, int slot, std::string_view usual) {
  const bool has_axes = given(co, slot);
  const std::string_view letters = has_axes ? co.ar[slot].arg.view() : usual;
  return {has_axes, letters == "0" ? std::string() : std::string(letters)};
}

// A point on a surface is judged by its distance along the normal, others have none.
std::string axes_for(int32_t id, const std::string& letters) {
  if (id == kSurfacePoint && (letters == "XYZDP" || letters == "XYZD")) return "XYZP";
  if (!(id & kSheetMetalFeature) && letters == "XYZDP") return "XYZD";
  return letters;
}

int report_device(Co& co, int slot, int& device) {
  if (given(co, slot) && FindFD(co.ar[slot].arg) == kStatisticsFile) {
    device = kStatisticsFile;
    return 0;
  }
  return CanWriteNull(co, slot, device);
}

// The statistics get their values from the reports of one device.
void choose_statistics_source(int device, int target, bool axes_given) {
  Device& statistics = files().FD[kStatisticsFile];
  if (axes_given || device == kStatisticsFile)
    statistics.spool = target;
  else if (statistics.spool == target && !the_statistics().SFileEnabled())
    statistics.PrtAxes = "";
}

int keep_vector_deviation(FeatureRec& feature, std::string_view axes) {
  if (!(feature.id & kSheetMetalFeature) || axes.find_first_of("XYZP") == axes.npos) return 0;
  set_field_at(feature, kVectorDeviationAt, TolResults.values[0][axis::P]);
  return store_feature(feature);
}

// A value of a feature with what it was compared with, and how that came out.
struct Characteristic {
  char letter;
  int verdict;
  std::array<double, 3> limits;
  auto operator<=>(const Characteristic&) const = default;
};

std::vector<Characteristic> reported_characteristics(std::string_view letters) {
  std::vector<Characteristic> reported;
  bool any_outside = false;
  for (const char letter : letters) {
    const int axis = axis_of(letter);
    if (axis < 0) continue;
    const bool is_bad = OutTol == kOutOfTolerance && outside(TolResults.values[2][axis]);
    any_outside |= is_bad;
    const int verdict = OutTol == kOutOfTolerance && !is_bad ? int{kInTolerance} : OutTol;
    const auto& [nominal, upper, lower] = Tolerance.values;
    reported.push_back({letter, verdict, {nominal[axis], upper[axis], lower[axis]}});
  }
  // Some formats judge a position that has no letter.
  if (reported.empty() || (OutTol == kOutOfTolerance && !any_outside))
    reported.push_back({0, OutTol, {}});
  return reported;
}

// One result that goes to several devices, each with a command of its own, is counted once. It
// counts as often as the device got it that got it most often. Where a device only shows what was
// measured, that is the result which another one compares.
struct CountedReports {
  using OnDevices = std::array<int, kDevices>;
  struct OfValue {
    std::map<Characteristic, OnDevices> judged;
    OnDevices shown{};
    int results() const {
      int different = 0;
      for (const auto& [characteristic, on_devices] : judged)
        different += std::ranges::max(on_devices);
      return std::max(different, std::ranges::max(shown));
    }
  };
  struct OfFeature {
    int64_t stored = 0;
    std::map<char, OfValue> values;
  };
  std::map<std::string, OfFeature, std::less<>> features;
  int32_t total = 0;  // another one in the program's counter: it was reset
} counted;

struct NewResult {
  bool counts = false;
  int verdict = kNotJudged;  // on what no other device has compared yet
};

// When the feature was stored last; below 0 when this run has failed to measure it.
int64_t latest_attempt(std::string_view feature) {
  const int64_t failure = unmeasured(Measurement::kFeature, feature);
  return failure ? -failure : last_stored(feature);
}

// stored: that of the feature before this report.
NewResult new_result(const FeatureRec& feature, std::string_view letters, int64_t stored,
                     int device) {
  if (counted.total != GetRsvLONG(kRsvStatus, 0)) counted = {};
  CountedReports::OfFeature& reports = counted.features[feature.name.str()];
  if (reports.stored != stored) reports = {};
  reports.stored = latest_attempt(feature.name);  // the report may have kept a deviation in it
  NewResult result;
  for (const Characteristic& reported : reported_characteristics(letters)) {
    CountedReports::OfValue& value = reports.values[reported.letter];
    const int before = value.results();
    ++value.shown[device];
    if (reported.verdict != kNotJudged) {
      auto& on_devices = value.judged[reported];
      const int most = std::ranges::max(on_devices);
      if (++on_devices[device] > most) result.verdict = std::max(result.verdict, reported.verdict);
    }
    result.counts |= value.results() > before;
  }
  return result;
}

int count_report(const FeatureRec& feature, std::string_view letters, int64_t stored, int device) {
  const auto count = [](int entry) {
    const int32_t number = GetRsvLONG(kRsvStatus, entry) + 1;
    UpdateRsvLONG(kRsvStatus, entry, number);
    return number;
  };
  const NewResult result = new_result(feature, letters, stored, device);
  if (result.counts) counted.total = count(0);
  if (result.verdict == kInTolerance) count(1);
  if (result.verdict != kOutOfTolerance) return 0;
  count(2);
  return cv()->LearnMode & kExecuteMode ? CheckOutTol() : 0;
}

int report_feature(FeatureRec& feature, int number, const std::string& axes, bool names_axes,
                   bool for_statistics) {
  Device& device = files().FD[number];
  if (device.BannerMode == kBannerEachFeature) device.NeedBanner = true;
  const bool on_screen = number == kTextArea || number == kStatisticsFile;
  const int target = on_screen ? kTextOnly : number;
  choose_statistics_source(number, target, for_statistics);

  std::string text;
  ReportTarget output{target, &text, files().FD[kStatisticsFile].PrtAxes, false, names_axes};
  output.feeds_statistics = files().FD[kStatisticsFile].spool == target;
  // The device itself, because a new page may ask it for a headline.
  const FixedText own_axes = device.PrtAxes;
  device.PrtAxes = axes;
  const int64_t stored = latest_attempt(feature.name);
  const bool is_missing = stored < 0;
  const int error =
      is_missing ? report_unmeasured(feature.name, device, output, TolResults, UserTolResults)
                 : report(feature, device, Tolerance, output, TolResults, UserTolResults);
  device.PrtAxes = own_axes;
  if (error) return error;
  if (cv()->LearnMode & kExecuteMode) note_judged(feature.name.str(), axes);
  if (is_missing) {
    if (number == kTextArea) the_run_display().UpdateText(text);
    return count_report(feature, axes, stored, number);
  }
  if (const int unstored = keep_vector_deviation(feature, axes)) return unstored;
  if (number == kTextArea && (cv()->LearnMode & kExecuteMode) && !axes.empty())
    if (const int shown = the_run_display().UpdatePPV(feature.name, text)) return shown;
  return count_report(feature, axes, stored, number);
}

// REPORT/FEATURE
int N_2004(Co& co, int) {
  FileTable& table = files();
  int number = 0;
  if (const int error = report_device(co, 3, number)) return error;
  FeatureRec feature;
  const bool named = given(co, 0);
  if (named && unmeasured(Measurement::kFeature, GetElementName(co.ar[0].arg)))
    feature.name = GetElementName(co.ar[0].arg);
  else if (named)
    if (const int error = GetFeatData(co.ar[0].arg, 0, 0, feature))
      return mark_argument(co, 0, error);

  Device& statistics = table.FD[kStatisticsFile];
  const ReportAxes printed = take_axes(co, 1, table.FD[number].PrtAxes);
  const ReportAxes counted = take_axes(co, 2, statistics.PrtAxes);
  table.FD[number].PrtAxes = printed.letters;
  statistics.PrtAxes = counted.letters;
  table.LastWriteFD = number;
  if (!named) return 0;
  return report_feature(feature, number, axes_for(feature.id, printed.letters), printed.given,
                        counted.given);
}

// Commands for several devices

constexpr int kDeviceSlots = 4;

// Devices that the first four arguments name; none given: all.
int chosen_devices(Co& co, std::vector<int>& devices) {
  devices.clear();
  if (!given(co, 0)) {
    devices.resize(kDevices);
    std::iota(devices.begin(), devices.end(), 0);
    return 0;
  }
  for (int slot = 0; slot < kDeviceSlots; ++slot) {
    if (!given(co, slot)) continue;
    const std::string_view name = co.ar[slot].arg;
    const bool statistics = name == "STATISTICS";
    const int number = statistics ? kStatisticsFile : CanWriteSetup(co, slot, FindFD(name), false);
    if (number < 0) return number;
    if (!statistics && !files().FD[number].OpenFlag) files().FD[number].FileDesc = name;
    devices.push_back(number);
  }
  return 0;
}

// REPORT/GLOBAL
int N_2008(Co& co, int) {
  constexpr int kAxesSlot = 4, kStatisticsSlot = 5, kFormatSlot = 6, kModeSlot = 7;
  Format format{0, files().FDglobal.UserFmt};
  if (const int error = take_format(co, kFormatSlot, format)) return error;
  if (format.number != kByUserFormat) format.file = "";
  std::vector<int> devices;
  if (const int error = chosen_devices(co, devices)) return error;

  const bool axes = given(co, kAxesSlot), for_statistics = given(co, kStatisticsSlot),
             new_format = given(co, kFormatSlot), new_mode = given(co, kModeSlot);
  for (const int number : devices) {
    Device& device = files().FD[number];
    if (number == kStatisticsFile && for_statistics) {
      device.PrtAxes = co.ar[kStatisticsSlot].arg.view();
      device.spool = kPrinter;
      continue;
    }
    if (number != kStatisticsFile && axes) device.PrtAxes = co.ar[kAxesSlot].arg.view();
    use_format(device, new_mode ? co.ar[kModeSlot].u.i : device.TolMode,
               new_format ? format : Format{device.TolFormat, device.UserFmt});
  }
  ReportDefaults& defaults = files().FDglobal;
  if (axes) defaults.PrtAxes = co.ar[kAxesSlot].arg.view();
  if (for_statistics) defaults.StatAxes = co.ar[kStatisticsSlot].arg.view();
  if (new_format) {
    defaults.TolFormat = format.number;
    defaults.UserFmt = format.file;
  }
  if (new_mode) defaults.TolMode = co.ar[kModeSlot].u.i;
  return 0;
}

// REPORT/AUTO
int N_2009(Co& co, int) {
  const bool all = !given(co, 0);
  std::vector<int> devices;
  if (const int error = chosen_devices(co, devices)) return error;
  auto& wanted = files().FDAutoReport;
  for (const int number : devices)
    if (!all || (number != kTextArea && number != kStatisticsFile))
      wanted[number] = co.ar[kDeviceSlots].u.i;
  wanted[kDevices] = std::accumulate(wanted, wanted + kDevices, 0);
  return 0;
}

}  // namespace

void register_report_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kReportNominal, N_2001}, {op::kReportFormat, N_2002},   {op::kReportTable, N_2003},
      {op::kReportFeature, N_2004}, {op::kReportStdPlane, N_2005}, {op::kReportColors, N_2006},
      {op::kReportNomaxes, N_2007}, {op::kReportGlobal, N_2008},   {op::kReportAuto, N_2009}};
  add_handlers(kRows);
}

}  // namespace qt7
