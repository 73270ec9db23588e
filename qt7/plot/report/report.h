// Features are reported: their values beside nominals and tolerances, on a device or as a text.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/features/tolerance.h"
#include "qt7/store/records.h"
#include "qt7/store/report_settings.h"

namespace qt7 {

enum ReportDevice : int { kJudgeOnly = -2, kTextOnly = -1 };

struct ReportTarget {
  int device = kTextOnly;       // a number of the file table, or a ReportDevice
  std::string* text = nullptr;  // gets what is written
  std::string_view statistics_axes = {};
  bool feeds_statistics = false;  // the statistics follow the reports of this device
  bool names_axes = true;         // itself; otherwise they are those of an earlier report
};

// results and user_results: measured, deviation, out of tolerance, in the system's and the
// operator's units. kErrFeatureKind for records that can't be reported.
[[nodiscard]] int report(const FeatureRec& feature, ReportSettings& settings,
                         const AxisTable& tolerance, const ReportTarget& target, AxisTable& results,
                         AxisTable& user_results);

// In place of it, for a feature that this run has failed to measure. Always out of tolerance.
[[nodiscard]] int report_unmeasured(std::string_view feature_name, ReportSettings& settings,
                                    const ReportTarget& target, AxisTable& results,
                                    AxisTable& user_results);

// What `report` would write, for a stored feature and tolerances in the operator's units.
[[nodiscard]] int reportppv(std::string_view feature_name, const ReportSettings& settings,
                            const AxisTable& user_tolerance, std::string_view statistics_axes,
                            std::string& text);

// Values for screens, in the operator's units and part coordinates. GetMeasAxesUser gives the
// axes of the feature that GetResUser read last.
[[nodiscard]] int GetResUser(std::string_view feature_name, FeatureRec& feature);
[[nodiscard]] int GetMeasAxesUser(int stdplane, double (&axes)[18]);
void GetTolUser(AxisTable& tolerance);
void GetTolSystem(const AxisTable& user_tolerance, AxisTable& tolerance);

}  // namespace qt7
