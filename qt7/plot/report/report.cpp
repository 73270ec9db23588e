#include "qt7/plot/report/report.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/roles/statistics.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/plot/report/report_run.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"

namespace qt7 {
namespace {

std::vector<int> axes_of(std::string_view letters) {
  std::vector<int> axes;
  for (const char letter : letters.substr(0, axis::kCount))
    if (const std::size_t axis = kReportAxes.find(letter); axis != kReportAxes.npos)
      axes.push_back(static_cast<int>(axis));
  return axes;
}

void to_user_units(ReportRun& run) {
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (axis == axis::A && !(run.feature.id & kHasAngle)) continue;
    for (AxisTable* table : {&run.results, &run.tolerance})
      for (auto& values : table->values) UserAxis(axis_unit(axis), values[axis]);
  }
  UserAxis(kLength, run.results.bonus);
  UserAxis(kAngle, run.direction);
}

// In the system's units. Position and surface deviations are judged against zero.
int feed_statistics(const ReportRun& run, const AxisTable& tolerance) {
  const auto& [measured, deviation, out] = run.judged.results.values;
  const auto& [nominal, upper, lower] = tolerance.values;
  for (const int axis : axes_of(run.target.statistics_axes)) {
    const double value = axis >= axis::T ? deviation[axis] : measured[axis];
    double values[4] = {value, nominal[axis], upper[axis], lower[axis]};
    if (axis == axis::T) {
      values[1] = values[3] = 0;
      values[2] = nominal[axis];
    }
    if (const int error = the_statistics().TS_axes(run.feature.name, kReportAxes[axis], values))
      return error;
  }
  return 0;
}

}  // namespace

int report(const FeatureRec& feature, ReportSettings& settings, const AxisTable& tolerance,
           const ReportTarget& target, AxisTable& results, AxisTable& user_results) {
  if (feature.name.empty()) return 0;
  if (!is_feature(feature.id)) return kErrFeatureKind;
  if (const int error = UpdateStdPlane(tolerance.stdplane)) return error;
  OutTol = kNotJudged;
  LastReportedName = feature.name.view();

  const std::string_view letters = settings.PrtAxes;
  ReportRun run{feature, settings, target, {}, {}, tolerance, 0, axes_of(letters), 0};
  run.judged =
      build_tol_table(feature, tolerance, settings.TolMode, letters, target.statistics_axes);
  run.results = run.judged.results;
  run.direction = run.judged.direction;
  run.decimals = std::clamp<int>(settings.DecPrec[cv()->inch ? 1 : 0], 0, 9);
  to_user_units(run);
  results = run.judged.results;
  user_results = run.results;
  if (target.device == kJudgeOnly) return 0;

  if (settings.TolFormat == kByUserFormat) {
    if (const int error = userformat(run)) return error;
  } else if (!run.axes.empty()) {
    // The other layouts have a line of their own for the position.
    if (run.judged.layout != kByAxis) std::erase(run.axes, +axis::T);
    if (const int error = write_layout(run)) return error;
  }
  return target.feeds_statistics ? feed_statistics(run, tolerance) : 0;
}

int report_unmeasured(std::string_view feature_name, ReportSettings& settings,
                      const ReportTarget& target, AxisTable& results, AxisTable& user_results) {
  constexpr int kNameWidth = 10, kMeasuredEnds = 24, kNotMeasured = 1580;
  results = user_results = {};
  OutTol = kOutOfTolerance;
  LastReportedName = feature_name;
  const bool prints = !settings.PrtAxes.empty() || settings.TolFormat == kByUserFormat;
  if (target.device == kJudgeOnly || !prints) return 0;
  FeatureRec feature;
  feature.name = feature_name;
  ReportRun run{feature, settings, target, {}, {}, {}, 0, {}, 0};
  if (target.device >= 0)
    if (const int result = CheckNewPage(1 + settings.BlankPerFeature, target.device, 0); result < 0)
      return result;
  const std::string text =
      format_text("%*s", kMeasuredEnds - kNameWidth, GetTextPtr(kText20, kNotMeasured).c_str());
  const int error = ReportLine(run)
                        .add("", Field::kName, MakeReportName(kNameWidth, feature))
                        .add("", Field::kOutside, text)
                        .send();
  return error ? error : DoBlankLines(run);
}

}  // namespace qt7
