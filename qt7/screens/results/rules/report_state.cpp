#include "qt7/screens/results/rules/report_state.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/plot/report/feature_nominals.h"
#include "qt7/plot/report/report.h"
#include "qt7/screens/display/preview_lines.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

struct SavedState {
  Devices FD;
  AxisTable Tolerance = {};
  FeatureRec plane;
  UnitModes units;
};
SavedState _ppv;
UnsureSettings unsure_of_written;  // behind the program's last line

void doubt(UnsureSettings& unsure) {
  unsure.nominals.fill(true);
  unsure.formats.fill(true);
  unsure.plane = true;
}

// Another way may end here. Reports in the buffer will run in the units that are in force then.
bool raises_doubt(const pcd& p) {
  constexpr int kCommands[] = {cmd::kLoop,       cmd::kBranch, cmd::kGoto,
                               cmd::kSubroutine, cmd::kExec,   cmd::kUnits};
  return std::ranges::find(kCommands, p.major) != std::end(kCommands);
}

int place_among(const std::vector<std::string>& words, std::string_view word) {
  const auto found = std::ranges::find(words, word);
  return found == words.end() ? -1 : static_cast<int>(found - words.begin());
}

// Follows the commands of the buffer. The results screen writes plain numbers and words; whatever
// isn't one comes from a line that has run already, so its value is the live one. A number counts
// in the units of its place.
class Follower {
 public:
  Follower() {
    static_cast<ReportState&>(held) = live_;
    held.tolerance = Tolerance;
    held.unsure = unsure_of_written;
  }

  void follow(const pcd& p) {
    if (raises_doubt(p)) doubt(held.unsure);
    switch (p.minor) {
      case op::kReportNominal:
        return nominal(p);
      case op::kReportNomaxes:
        return nominals(slot_text(p, 0));
      case op::kReportFormat:
        return format(p);
      case op::kReportGlobal:
        held.formats_in_doubt = true;
        return;
      case op::kReportFeature:
        return print_axes(p);
      case op::kReportStdPlane:
        return plane(slot_text(p, 0));
      case op::kUnitsMm:
      case op::kUnitsInch:
        units_.inch = p.minor == op::kUnitsInch;
        return;
      case op::kUnitsAngle:
        return angles(slot_text(p, 0));
      default:
        held.plane_in_doubt |= (p.type & kFeatureRecord) != 0;  // it follows the work plane
    }
  }

  HeldReportState in_user_units() const {
    HeldReportState state = held;
    for (auto& values : state.tolerance.values)
      for (int axis = 0; axis < axis::kCount; ++axis) UserAxis(axis_unit(axis), values[axis]);
    return state;
  }

 private:
  void nominal(const pcd& p) {
    const std::string letter = varlate_get(p, 0);
    const std::size_t axis = kReportAxes.find(letter);
    if (letter.size() != 1 || axis == kReportAxes.npos) return;
    held.unsure.nominals[axis] = false;
    for (int i = 0; i < 3; ++i)
      if (const std::string_view text = slot_text(p, i + 1); !text.empty()) {
        std::optional<double> value = parse_number(text);
        if (value) SystemAxis(axis_unit(static_cast<int>(axis)), *value, units_);
        held.tolerance.values[i][axis] = value.value_or(Tolerance.values[i][axis]);
      }
  }

  void angles(std::string_view format) {
    constexpr std::string_view kFormats[] = {"RADIANS", "DEGREES", "DMS"};
    const auto* found = std::ranges::find(kFormats, format);
    if (found != std::end(kFormats))
      units_.angle_format = static_cast<int32_t>(found - std::begin(kFormats));
  }

  void nominals(std::string_view letters) {
    for (const char letter : letters)
      if (const std::size_t axis = kReportAxes.find(letter); axis != kReportAxes.npos) {
        held.tolerance.values[0][axis] = Tolerance.values[0][axis];
        held.unsure.nominals[axis] = false;
      }
  }

  void format(const pcd& p) {
    const std::string_view name = slot_text(p, 0);
    const int mode = place_among(tolerance_mode_names(), slot_text(p, 1));
    const int number = FindFD(slot_text(p, 2));
    if (number < 0 || mode < 0 || name.empty() || is_variable(name)) {
      held.formats_in_doubt = true;
      return;
    }
    const int format = place_among(report_format_names(), name);
    Device& device = held.FD[number];
    held.unsure.formats[number] = false;
    device.TolMode = mode;
    device.TolFormat = format < 0 ? kByUserFormat : format;
    if (format < 0) device.UserFmt = name;
  }

  void print_axes(const pcd& p) {
    const auto take = [this](int number, std::string_view axes) {
      if (number < 0 || axes.empty()) return;
      held.FD[number].PrtAxes = is_variable(axes) ? live_.FD[number].PrtAxes.view()
                                : axes == "0"     ? ""
                                                  : axes;
    };
    take(FindFD(slot_text(p, 3)), slot_text(p, 1));
    take(kStatisticsFile, slot_text(p, 2));
  }

  void plane(std::string_view name) {
    const int number = place_among(standard_plane_names(), name);
    held.tolerance.stdplane = number < 0 ? live_.tolerance.stdplane : number;
    held.plane_in_doubt = held.unsure.plane = false;
  }

  HeldReportState held;  // in the system's units
  UnitModes units_ = _ppv.units;
  const ReportState live_ = live_report_state();
};

// In another alignment an axis has another value, for which the nominal wasn't meant.
bool is_same_place(int axis, double measured, double then) {
  constexpr double kSamePlace_mm = 1, kSameAngle = CCDEGTORAD;  // and directions
  return std::abs(measured - then) < (axis_unit(axis) == kLength ? kSamePlace_mm : kSameAngle);
}

}  // namespace

void note_confirmed(const std::string& feature, const AxisFlags& axes, const AxisTable& tolerance,
                    const double (&measured)[axis::kCount]) {
  FeatureNominals& noted = feature_nominals()[feature];
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (!axes[axis]) continue;
    noted.axes[axis] = true;
    for (int i = 0; i < 3; ++i) noted.tolerance.values[i][axis] = tolerance.values[i][axis];
    noted.measured.values[0][axis] = measured[axis];
    for (double* value : {&noted.tolerance.values[0][axis], &noted.tolerance.values[1][axis],
                          &noted.tolerance.values[2][axis], &noted.measured.values[0][axis]})
      SystemAxis(axis_unit(axis), *value);
  }
}

AxisFlags confirmed_before(const std::string& feature, const double (&measured)[axis::kCount],
                           AxisTable& tolerance) {
  AxisFlags axes = {};
  const auto noted = feature_nominals().find(feature);
  if (noted == feature_nominals().end()) return axes;
  for (int axis = 0; axis < axis::kCount; ++axis) {
    double now = measured[axis];
    SystemAxis(axis_unit(axis), now);
    axes[axis] = noted->second.axes[axis] &&
                 is_same_place(axis, now, noted->second.measured.values[0][axis]);
    for (int i = 0; i < 3 && axes[axis]; ++i)
      UserAxis(axis_unit(axis),
               tolerance.values[i][axis] = noted->second.tolerance.values[i][axis]);
  }
  return axes;
}

void forget_confirmed_nominals() { feature_nominals().clear(); }

ReportState live_report_state() {
  ReportState state;
  std::ranges::copy(files().FD, state.FD.begin());
  GetTolUser(state.tolerance);
  return state;
}

HeldReportState held_by_program() {
  Follower follower;
  pcd p;
  for (const MbNode* node = buf_first(); node; node = node->next)
    if (!(node->attributes & kBufPoint) && buf_get_data(p, node->record) == kOk) follower.follow(p);
  return follower.in_user_units();
}

void trust_report_settings() {
  unsure_of_written = {};
  forget_confirmed_nominals();
}
void doubt_report_settings() { doubt(unsure_of_written); }
void note_written_commands() { unsure_of_written = held_by_program().unsure; }

void note_discarded_commands() {
  for (int axis = 0; axis < axis::kCount; ++axis)
    for (int i = 0; i < 3; ++i)
      unsure_of_written.nominals[axis] |=
          Tolerance.values[i][axis] != _ppv.Tolerance.values[i][axis];
  for (int number = 0; number < kDevices; ++number) {
    const Device &now = files().FD[number], &before = _ppv.FD[number];
    unsure_of_written.formats[number] |=
        now.TolMode != before.TolMode || now.TolFormat != before.TolFormat;
  }
}

int PP_enter(int status) {
  std::ranges::copy(files().FD, _ppv.FD.begin());
  _ppv.Tolerance = Tolerance;
  _ppv.plane = Misc.refpl;
  _ppv.units = unit_modes();
  return status;
}

// Files stay open or closed, and their pages as far as they are written.
void RestorePreview(const char* reason) {
  mp(3, "RestorePreview: %s\n", reason);
  for (int i = 0; i < kDevices; ++i) {
    Device& device = files().FD[i];
    const Device& saved = _ppv.FD[i];
    if (device.FileDesc != saved.FileDesc) continue;
    static_cast<ReportSettings&>(device) = saved;
    device.TextFlag = saved.TextFlag;
    device.OutPutFlag = saved.OutPutFlag;
  }
  Tolerance = _ppv.Tolerance;
  Misc.refpl = _ppv.plane;
  (void)UpdateStdPlane(Tolerance.stdplane);
}

}  // namespace qt7
