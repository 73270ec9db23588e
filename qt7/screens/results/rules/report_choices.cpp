#include "qt7/screens/results/rules/report_choices.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/plot/report/judge_feature.h"
#include "qt7/plot/report/report.h"
#include "qt7/screens/display/preview_lines.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

constexpr std::string_view kHiddenByMode[] = {"UVLMN", "XYZLMN", "XYZUV", "", "XYZUVLMN"};
constexpr std::string_view kPlaceByMode[] = {"XYZ", "UV", "LMN", "XYZ", "XYZ"};
constexpr int kModeWords[] = {399, 400, 401, 1};

bool judges_position(int tolerance_mode) {
  return tolerance_mode == kTruePosition || tolerance_mode == kTruePositionMaterial;
}

void add_true_position(Device& device) {
  if (device.PrtAxes.view().find('T') == std::string_view::npos)
    device.PrtAxes = device.PrtAxes.str() + 'T';
}

template <typename Keep>
void keep_axes(Device& device, Keep keep) {
  std::string letters = device.PrtAxes.str();
  std::erase_if(letters, [&](char letter) {
    const std::size_t axis = kReportAxes.find(letter);
    return axis == kReportAxes.npos || !keep(static_cast<int>(axis));
  });
  device.PrtAxes = letters;
}

// A position is judged against its nominal coordinates, whether or not they are printed; where all
// three count, they are. The axes of the statistics count for it like printed ones.
std::string judged_axes(const Device& device, const FeatureRec& feature, const AxisTable& tolerance,
                        const std::string& statistics_axes) {
  std::string axes = device.PrtAxes.str();
  if (axes.empty()) return axes;
  if (device.TolFormat == kByUserFormat) return std::string(kReportAxes);  // it chooses its own
  if (feature.id & kTwoFeatures) return axes + "XYZUVRDT";
  const auto prints = [&](const char* any) { return axes.find_first_of(any) != axes.npos; };
  const std::string_view in_plane = std::string_view("YZXY").substr(
      largest_component(
          free_direction(feature, feature.ijk, axes, statistics_axes, tolerance.stdplane)),
      2);
  if (judges_position(device.TolMode) || prints("T")) {
    axes += statistics_axes;
    axes.append(prints("UV") ? "UV" : in_plane).push_back('T');
  }
  if (device.TolMode == kEllipse) axes += in_plane;
  return prints("P") ? axes + "XYZ" : axes;
}

}  // namespace

int ReportChoices::begin(const pcd& record) {
  FeatureRec read;
  if (const int error = GetResUser(varlate_get(record, 0), read)) return error;
  if (!is_feature(read.id)) return kErrFeatureKind;
  feature = read;
  bool of_kind[axis::kCount];
  GetPPVAxes(PP(), of_kind);
  std::ranges::copy(of_kind, featON.begin());

  held = held_by_program();
  resFD = held.FD;
  Tolppv = held.tolerance;
  confirmed = {};
  text.clear();
  if (!has_position())
    resMODE = kNoMode;
  else if (resMODE == kNoMode)
    resMODE = kCartesian;
  if (record.minor == op::kReportFeature) take_given_axes(record);
  std::array<bool, kDevices> reports;
  std::ranges::transform(resFD, reports.begin(),
                         [](const Device& d) { return !d.PrtAxes.empty(); });
  set_resFILE();
  // What was reported last may have been a distance, and this a point.
  for (int number = 0; number < kDevices; ++number)
    if (reports[number] && resFD[number].PrtAxes.empty() && number != kStatisticsFile)
      resFD[number].PrtAxes = usual_axes();
  propose_plane();
  return kOk;
}

// Radius and angle tell the place of a hole only in its own plane.
void ReportChoices::propose_plane() {
  const int held_plane = held.tolerance.stdplane;
  const Vec3 across = free_direction(feature, feature.ijk, "", "", held_plane);
  set_standard_plane(resMODE == kPolar ? (largest_component(across) + 1) % 3 : held_plane);
}

// A report command that names its axes proposes them, and the place by the letters of the mode: for
// the file that it names, else for all devices that report. Screen or printer stands in the command
// also where the macro names none.
void ReportChoices::take_given_axes(const pcd& record) {
  constexpr int kAxesSlot = 1, kDeviceSlot = 3;
  std::string axes = varlate_get(record, kAxesSlot);
  if (axes.empty()) return;
  if (const std::size_t place = axes.find(kPlaceByMode[kCartesian]); place != axes.npos)
    axes.replace(place, kPlaceByMode[kCartesian].size(), kPlaceByMode[resMODE]);
  const int found = FindFD(varlate_get(record, kDeviceSlot)), named = found < 0 ? kTextArea : found;
  resFD[named].PrtAxes = axes;
  if (named >= kFirstDeviceFile) return;
  for (int number = 0; number < kDevices; ++number)
    if (number != kStatisticsFile && !resFD[number].PrtAxes.empty()) resFD[number].PrtAxes = axes;
}

bool ReportChoices::has_position() const { return PP() & kHasAnyPosition; }

bool ReportChoices::has_report(int row) const {
  return resINDEX[row] != kEmptyRow && resINDEX[row] != kStatisticsFile;
}

AxisFlags ReportChoices::offered_axes(bool with_true_position) const {
  AxisFlags offered = featON;
  for (const char letter : kHiddenByMode[resMODE]) offered[kReportAxes.find(letter)] = false;
  offered[axis::T] |= with_true_position;
  return offered;
}

std::string ReportChoices::usual_axes() const {
  const AxisFlags offered = offered_axes(false);
  for (const std::string_view letters : {"XYZ", "UV", "LMN", "D", "A", "IJK"})
    if (offered[kReportAxes.find(letters[0])]) return std::string(letters);
  return "";
}

AxisFlags ReportChoices::axesON() const {
  return offered_axes(resACTIVE == kStatisticsRow ||
                      (has_report(resACTIVE) && judges_position(device_of(resACTIVE).TolMode)));
}

bool ReportChoices::is_reported() const {
  return std::ranges::any_of(resFD, [](const Device& device) {
    return takes_output(device) && device.OutPutFlag && !device.PrtAxes.empty();
  });
}

AxisFlags ReportChoices::outputON() const {
  AxisFlags printed = {};
  for (const Device& device : resFD) {
    if (!takes_output(device) || !device.OutPutFlag) continue;
    const std::string judged = judged_axes(device, feature, Tolppv, statistics_axes());
    for (int axis = 0; axis < axis::kCount; ++axis)
      printed[axis] |= judged.find(kReportAxes[axis]) != judged.npos;
  }
  return printed;
}

// Those of a closed statistics file stay as they are.
std::string ReportChoices::statistics_axes() const {
  const Device& statistics = resFD[kStatisticsFile];
  if (!takes_output(statistics)) return held.FD[kStatisticsFile].PrtAxes.str();
  return statistics.OutPutFlag ? statistics.PrtAxes.str() : "";
}

bool ReportChoices::offers_tolerance_mode(int mode) const {
  switch (PP()) {
    case kPoint:
      return mode != kTruePosition;
    case kLine:
    case kPlane:
    case kCone:
      return mode == kByAxis;
    case kSphere:
    case kCircle:
    case kCylinder:
      return true;
    default:
      return !judges_position(mode);
  }
}

void ReportChoices::set_resINDEX() {
  resINDEX.fill(kEmptyRow);
  int taken = 0, next_row = 0;
  for (int number = 0; number < kDevices; ++number) {
    if (taken == kDeviceRows) filesON[number] = false;
    if (!filesON[number] || !takes_output(resFD[number])) continue;
    resINDEX[number == kStatisticsFile ? kStatisticsRow : next_row++] = number;
    ++taken;
  }
  fileACTIVE = std::clamp(next_row - 1, 0, fileACTIVE);
  if (resINDEX[resACTIVE] == kEmptyRow) resACTIVE = fileACTIVE;
}

// Each device keeps the true position by its own tolerance mode: without the letter the diameter of
// its zone would not be learned.
void ReportChoices::set_PrtAxes() {
  for (int number = 0; number < kDevices; ++number) {
    Device& device = resFD[number];
    if (!takes_output(device)) continue;
    const AxisFlags offered =
        offered_axes(judges_position(device.TolMode) || number == resINDEX[kStatisticsRow]);
    keep_axes(device, [&](int axis) { return offered[axis]; });
  }
}

void ReportChoices::set_resFILE() {
  set_resINDEX();
  for (int row = 0; row < kDeviceRows; ++row) {
    if (!has_report(row)) continue;
    Device& device = device_of(row);
    if (!offers_tolerance_mode(device.TolMode)) device.TolMode = kByAxis;
    if (judges_position(device.TolMode) && !device.PrtAxes.empty()) add_true_position(device);
  }
  set_PrtAxes();
}

void ReportChoices::files_ok(const std::vector<bool>& selected) {
  std::copy_n(selected.begin(), std::min(selected.size(), filesON.size()), filesON.begin());
  set_resFILE();
}

void ReportChoices::set_FILE_FILE(int row) {
  if (has_report(row)) fileACTIVE = row;
}

void ReportChoices::toggle_output(int row) {
  bool& live = files().FD[resINDEX[row]].OutPutFlag;
  device_of(row).OutPutFlag = live = !live;
}

void ReportChoices::report_on_all_rows() {
  for (int row = 0; row < kDeviceRows; ++row)
    if (has_report(row) && !device_of(row).OutPutFlag) toggle_output(row);
  if (!is_reported() && has_report(0)) device_of(0).PrtAxes = usual_axes();
}

void ReportChoices::propose_text_devices() {
  const auto reports = [this](int row) {
    return has_report(row) && device_of(row).OutPutFlag && !device_of(row).PrtAxes.empty();
  };
  for (int row = 0; row < kDeviceRows; ++row)
    if (reports(row) && device_of(row).TextFlag) return;
  for (int row = 0; row < kDeviceRows; ++row)
    if (reports(row)) device_of(row).TextFlag = true;
}

void ReportChoices::axes_ok(const std::vector<bool>& chosen) {
  std::string letters;
  for (std::size_t axis = 0; axis < std::min(chosen.size(), kReportAxes.size()); ++axis)
    if (chosen[axis]) letters += kReportAxes[axis];
  Device &device = device_of(resACTIVE), &paper = resFD[kPrinter];
  // Paper follows the screen as long as it shows the same, so nothing is printed unseen.
  if (resINDEX[resACTIVE] == kTextArea && !device.PrtAxes.empty() &&
      paper.PrtAxes == device.PrtAxes)
    paper.PrtAxes = letters;
  device.PrtAxes = letters;
  set_FILE_FILE(resACTIVE);
}

void ReportChoices::set_FILE_TOL(int tolerance_mode) {
  Device& device = device_of(resACTIVE);
  device.TolMode = tolerance_mode;
  if (judges_position(tolerance_mode))
    add_true_position(device);
  else
    keep_axes(device, [](int axis) { return axis != axis::T; });
  set_FILE_FILE(resACTIVE);
}

void ReportChoices::set_format(int format, std::string_view user_format) {
  Device& device = device_of(resACTIVE);
  device.TolFormat = format;
  if (format == kByUserFormat) device.UserFmt = user_format;
  set_FILE_FILE(resACTIVE);
}

void ReportChoices::set_mode(int mode) {
  resMODE = mode;
  propose_plane();
  set_PrtAxes();
}

void ReportChoices::set_standard_plane(int plane) {
  Tolppv.stdplane = plane;
  (void)GetMeasAxesUser(plane, measured);
}

int ReportChoices::preview(std::string& report) const {
  report.clear();
  // Without axes nothing is learned, though a user's format would print.
  if (!has_report(fileACTIVE) || device_of(fileACTIVE).PrtAxes.empty()) return kOk;
  return reportppv(feature.name, device_of(fileACTIVE), Tolppv, statistics_axes(), report);
}

std::string format_name(const ReportSettings& settings) {
  if (settings.TolFormat == kByUserFormat) return settings.UserFmt.str();
  return report_format_names().at(settings.TolFormat);
}

std::vector<std::string> results_mode_names() {
  std::vector<std::string> names;
  for (const int word : kModeWords) names.push_back(GetSwitchANY(word));
  return names;
}

}  // namespace qt7
