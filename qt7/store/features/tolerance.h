// The tolerances that features are judged with, and the outcome of the last report.
#pragma once
#include <string_view>

#include "qt7/store/record_dumps.h"

namespace qt7 {

inline constexpr std::string_view kReportAxes = "XYZUVLMNIJKRDAFSTP";

// values: nominal, upper and lower tolerance of each report axis, in the system's units.
extern AxisTable Tolerance;
// values: measured, deviation, and by how much it lies outside; in both kinds of units.
extern AxisTable TolResults, UserTolResults;

enum OutOfTolerance : int { kNotJudged = -1, kInTolerance = 0, kOutOfTolerance = 1 };
extern int OutTol;  // of the last feature reported
extern FixedText<25> LastReportedName;

}  // namespace qt7
