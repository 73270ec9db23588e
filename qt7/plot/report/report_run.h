// One report while it is written: what the layouts work with.
#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/plot/report/judge_feature.h"
#include "qt7/plot/report/report.h"
#include "qt7/plot/report/report_axes.h"

namespace qt7 {

// Kinds of fields. Each has its colour on printers and in files.
enum class Field {
  kNone = -1,
  kBanner,
  kName,
  kAxis,
  kMeasured,
  kNominal,
  kUpper,
  kLower,
  kTolerance,
  kDeviation,
  kAngle,
  kStar,
  kOutside
};

struct ReportRun {
  const FeatureRec& feature;
  ReportSettings& settings;
  const ReportTarget& target;
  Judgement judged;
  AxisTable results, tolerance;  // in the operator's units
  double direction = 0;          // of the position's deviation
  std::vector<int> axes;         // in the order of printing
  int decimals = 0;

  bool reports(int axis) const { return std::ranges::find(axes, axis) != axes.end(); }
  bool has_limits(int axis) const {
    return tolerance.values[1][axis] != 0 || tolerance.values[2][axis] != 0;
  }
  // Whether the axis counts, in whichever layout. Where the position is judged, its coordinates
  // don't count once more; but one alone may have limits of its own, as a depth has.
  bool judges(int axis) const {
    if (judged.layout == kByAxis) return reports(axis);
    if (axis == axis::T) return true;
    if (judged.layout == kFeatureToFeature)
      return (axis == axis::D && judged.pair.first_bonus) ||
             (axis == axis::R && judged.pair.second_bonus);
    if (!reports(axis) || !is_coordinate(axis)) return reports(axis);
    return std::ranges::count_if(axes, is_coordinate) == 1 && judged.layout != kEllipse &&
           has_limits(axis);
  }
};

std::string MakeReportName(int width, const FeatureRec& feature);

int send_line(const ReportRun& run, std::string_view text, int line_count);
// With page breaks and escapes in the text.
int send_line_ff(const ReportRun& run, std::string_view text);

enum class Banner { kMeasured = 1, kFull, kOutside, kTruePosition, kEllipse, kFeatureToFeature };
// Before a feature's first line: looks after the page, and prints the headline when it is due.
int DoBanner(ReportRun& run, int lines, Banner banner);
int DoBlankLines(const ReportRun& run);

// A line whose fields change the colour where they have to.
class ReportLine {
 public:
  explicit ReportLine(const ReportRun& run) : run_(run) {}
  // gap stands in front, in the colour of the field before.
  ReportLine& add(std::string_view gap, Field field, std::string_view text);
  int send();

 private:
  const ReportRun& run_;
  std::string text_;
  Field last_ = Field::kNone;
};

int write_layout(ReportRun& run);  // one of the system's own
int userformat(ReportRun& run);    // one of the operator's

}  // namespace qt7
