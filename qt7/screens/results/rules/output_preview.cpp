#include "qt7/screens/results/rules/output_preview.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/learn/command_buffer.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/measure/learning/modify_command.h"
#include "qt7/screens/display/preview_lines.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

constexpr double kSameValue = 1e-6;
constexpr int kNothingWritten = 1;
constexpr const char* kNoAxes = "0";  // an empty argument would keep those of the last report

int learn(int command, int32_t code, const LearnedValues& values) {
  pcd Dt;
  return std::min(do_pcd(Dt, {ValuesFrom::kReport, InBuffer::kInsert, OnScreen::kUpdate},
                         Interpret::kNothing, command, code, values),
                  0);
}

bool same_format(const ReportSettings& a, const ReportSettings& b) {
  return a.TolMode == b.TolMode && format_name(a) == format_name(b);
}

class ReportWriter {
 public:
  explicit ReportWriter(const ReportChoices& choices) : choices_(choices) {}

  int standard_plane() const {
    const int plane = choices_.Tolppv.stdplane;
    const AxisFlags printed = choices_.outputON();
    const bool restated = held_.unsure.plane && (printed[axis::U] || printed[axis::V]);
    if (!restated && plane == held_.tolerance.stdplane &&
        (!held_.plane_in_doubt || plane == Tolerance.stdplane))
      return kOk;
    return learn(cmd::kReport, op::kReportStdPlane, {{standard_plane_names().at(plane)}, {}});
  }

  int nominals() const {
    const AxisFlags printed = choices_.outputON();
    for (int axis = 0; axis < axis::kCount; ++axis) {
      LearnedValues values{{}, {}, kReportAxes[axis]};
      bool differs = choices_.confirmed[axis] && held_.unsure.nominals[axis];
      for (int i = 0; i < 3; ++i) {
        values.numbers.push_back(choices_.Tolppv.values[i][axis]);
        differs |= std::abs(values.numbers[i] - held_.tolerance.values[i][axis]) >= kSameValue;
      }
      if (printed[axis] && differs)
        if (const int error = learn(cmd::kReport, op::kReportNominal, values)) return error;
    }
    return kOk;
  }

  int reports() {
    bool reported = false;
    for (int number = 0; number < kDevices; ++number) {
      if (number == kStatisticsFile || !reports_on(number)) continue;
      if (const int error = text(edited_[number])) return error;
      if (const int error = format(number)) return error;
      const int result = report_feature(number);
      if (result < 0) return result;
      reported |= result != kNothingWritten;
    }
    return reported || !reports_on(kStatisticsFile) ? kOk : std::min(report_statistics(), 0);
  }

 private:
  bool reports_on(int number) const {
    return files().FD[number].OutPutFlag && takes_output(edited_[number]);
  }
  bool has_axes(int number) const {
    return !edited_[number].PrtAxes.empty() || !held_.FD[number].PrtAxes.empty();
  }

  int text(const Device& device) const {
    if (choices_.text.empty() || !device.TextFlag) return kOk;
    // In the program it stands between braces.
    std::string line = choices_.text.substr(0, kLongestReportText);
    std::ranges::replace(line, '{', '(');
    std::ranges::replace(line, '}', ')');
    return learn(cmd::kText, op::kTextWrite, {{device.FileDesc.str(), line}, {}});
  }

  int format(int number) const {
    const Device& device = edited_[number];
    const bool restated = held_.unsure.formats[number] && !device.PrtAxes.empty() &&
                          choices_.confirmed != AxisFlags{};
    if (!restated && same_format(device, held_.FD[number]) &&
        (!held_.formats_in_doubt || same_format(device, files().FD[number])))
      return kOk;
    const std::string mode = tolerance_mode_names().at(device.TolMode);
    return learn(cmd::kReport, op::kReportFormat,
                 {{format_name(device), mode, device.FileDesc.str()}, {}});
  }

  // Only the first report of a feature feeds the statistics.
  std::string take_statistics_axes() {
    const Device& statistics = edited_[kStatisticsFile];
    if (std::exchange(statistics_done_, true) || !takes_output(statistics) ||
        !has_axes(kStatisticsFile))
      return "";
    return statistics.OutPutFlag && !statistics.PrtAxes.empty() ? statistics.PrtAxes.str()
                                                                : kNoAxes;
  }

  int learn_report(const std::string& axes, const std::string& counted, int number) const {
    return learn(
        cmd::kReport, op::kReportFeature,
        {{choices_.feature.name.str(), axes, counted, edited_[number].FileDesc.str()}, {}});
  }

  int report_feature(int number) {
    const std::string axes = edited_[number].PrtAxes.str();
    if (axes.empty()) return mp(3, "report_feature: NO OUTPUT\n"), kNothingWritten;
    return learn_report(axes, take_statistics_axes(), number);
  }

  // The statistics follow a report to the screen that prints nothing.
  int report_statistics() {
    const std::string counted = take_statistics_axes();
    if (held_.FD[kTextArea].PrtAxes.empty() && counted.empty())
      return mp(3, "report_feature: NO OUTPUT - NULL COMMAND\n"), kNothingWritten;
    return learn_report(has_axes(kTextArea) ? kNoAxes : "", counted, kTextArea);
  }

  const ReportChoices& choices_;
  const HeldReportState& held_ = choices_.held;
  const Devices& edited_ = choices_.resFD;
  bool statistics_done_ = false;
};

// The next feature starts with the same text flags; all else follows from the commands.
void AdvancePreview(const ReportChoices& choices) {
  for (int number = 0; number < kDevices; ++number)
    files().FD[number].TextFlag = choices.resFD[number].TextFlag;
}

// The last command with that label, or null.
MbNode* find_labelled(std::string_view label, pcd& p) {
  for (MbNode* node = buf_current(); node; node = node->prev)
    if (!(node->attributes & kBufPoint) && buf_get_data(p, node->record) == kOk && is_labelled(p) &&
        slot_text(p, 0) == label)
      return node;
  return nullptr;
}

bool is_named_behind(const MbNode* node, std::string_view name) {
  pcd p;
  while ((node = node->next) && buf_get_data(p, node->record) == kOk)
    for (int i = first_argument(p); i < p.nargs; ++i)
      if (in_use(p, i) && p.major != cmd::kMacro && mentions(upper(slot_text(p, i)), name))
        return true;
  return false;
}

// A label that is a macro variable changes with the variable.
int relabel(pcd& record, const std::string& name) {
  pcd command;
  MbNode* node = find_labelled(slot_text(record, 0), command);
  if (!node) return kErrNoFeature;
  if (const int error = varlate_put(command, 0, name)) return error;
  const int32_t stored = buf_save_data(command);
  if (stored < 0) return stored;
  node->record = stored;
  set_slot_text(record, 0, slot_text(command, 0));
  return kOk;
}

}  // namespace

bool can_be_renamed(const pcd& record) {
  pcd command;
  const std::string_view label = slot_text(record, 0);
  if (!is_labelled(record) && !is_variable(label)) return false;
  const MbNode* node = find_labelled(label, command);
  return node && !is_named_behind(node, varlate_get(record, 0));
}

int rename_feature(ReportChoices& choices, pcd& record, std::string_view typed) {
  const std::string former = choices.feature.name.str();
  std::string name = upper(typed);
  std::erase_if(name, [](char c) { return c == ' ' || c == '\t'; });
  if (name.empty() || name == former) return kOk;
  if (name.size() > choices.feature.name.capacity()) return error_about(kErrTooLong, name);
  if (!may_take_name(name, former)) return kErrAborted;

  // The command first: a feature that the new name replaces can't be brought back.
  if (const int error = relabel(record, name)) return error;
  FeatureRec plane = Misc.refpl;
  const int32_t standard_plane = Tolerance.stdplane;
  if (const int error = ChangeNodeName(former, name)) {
    (void)relabel(record, former);
    return error_about(error, name);
  }
  // A new name makes no plane the work plane, since it wouldn't in a run.
  if (plane.name == former) plane.name = name;
  Misc.refpl = plane;
  Tolerance.stdplane = standard_plane;
  choices.feature.name = name;
  return kOk;
}

int OutputPreview(const ReportChoices& choices) {
  ReportWriter writer(choices);
  int error = writer.standard_plane();
  if (!error) error = writer.nominals();
  if (!error) error = writer.reports();
  if (error) return error;
  AdvancePreview(choices);
  note_confirmed(choices.feature.name.str(), choices.confirmed, choices.Tolppv, choices.measured);
  return kOk;
}

}  // namespace qt7
