// The layouts of the system's own reports. The columns stand below those of the headlines: values
// end in columns 24, 35, 46, 57, 68 and 79.
#include <cmath>
#include <initializer_list>
#include <span>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/plot/report/report_run.h"
#include "qt7/plot/report/star_field.h"

namespace qt7 {
namespace {

constexpr int kWidth = 10;

enum class Value { kMeasured, kNominal, kUpper, kLower, kBand, kDeviation, kOutside, kStar };
struct Column {
  std::string_view gap;
  Field field;
  Value value;
  int width = kWidth;
};

constexpr Column kMeasured = {"  ", Field::kMeasured, Value::kMeasured},
                 kNominal = {" ", Field::kNominal, Value::kNominal},
                 kUpper = {" ", Field::kUpper, Value::kUpper},
                 kLower = {" ", Field::kLower, Value::kLower},
                 kDeviation = {" ", Field::kDeviation, Value::kDeviation},
                 kStar = {" ", Field::kStar, Value::kStar},
                 kTolerance = {" ", Field::kTolerance, Value::kUpper},
                 kBand = {" ", Field::kTolerance, Value::kBand};
// A surface point has a tolerance only: measured and nominal stay empty.
constexpr std::string_view kPastNominal = "                        ";
constexpr std::string_view kPastAngle = "            ";
static_assert(kPastNominal.size() == 24 && kPastAngle.size() == 12);
constexpr Column kLateStar = {kPastAngle, Field::kStar, Value::kStar};

constexpr Column kMeasuredColumns[] = {kMeasured};
constexpr Column kFullColumns[] = {kMeasured, kNominal, kUpper, kLower, kDeviation, kStar};
constexpr Column kFullSurface[] = {
    {kPastNominal, Field::kUpper, Value::kUpper}, kLower, kDeviation, kStar};
constexpr Column kOutsideColumns[] = {
    kMeasured, kNominal, kUpper, kLower, kDeviation, {" ", Field::kOutside, Value::kOutside}};
constexpr Column kPositionColumns[] = {kMeasured, kNominal};
constexpr Column kEllipseColumns[] = {kMeasured, kNominal, kTolerance};
constexpr Column kSizeColumns[] = {kMeasured, kNominal, kTolerance, kDeviation, kLateStar};
constexpr Column kBandColumns[] = {kMeasured, kNominal, kBand, kDeviation, kLateStar};
constexpr Column kPositionSurface[] = {
    {kPastNominal, Field::kTolerance, Value::kUpper}, kDeviation, kLateStar};

Field star_field_kind(std::string_view star) {
  const char last = star.size() == kWidth ? star.back() : ' ';
  return last >= '0' && last <= '9' ? Field::kOutside : Field::kStar;
}

class Layout {
 public:
  explicit Layout(ReportRun& run) : run_(run), name_(MakeReportName(kWidth, run.feature)) {}

  int by_axis();
  int by_position();
  int by_ellipse();
  int two_features();

 private:
  int format() const { return run_.settings.TolFormat; }
  bool is_outside(int axis) const { return outside(run_.judged.results.values[2][axis]); }
  void judge(int axis) const {
    if (format() != kMeasuredOnly) check_outtol(run_.judged.results, axis);
  }
  std::string number(double value, int width = kWidth, int kind = kNoUnit) const {
    return user_value_text(kind, value, width, run_.decimals);
  }
  bool as_dms(int axis) const { return run_.judged.layout != kEllipse && shown_as_dms(axis); }
  std::string angle(double value) const {
    return as_dms(axis::V) ? ReturnDMSstring(value) : number(value, kWidth, kAngle);
  }
  double value_of(int axis, Value value) const;
  std::string star_of(int axis) const {
    return axis_star(run_.results, run_.tolerance, axis, kWidth, run_.decimals);
  }

  ReportLine start_line(std::string_view label);
  int axis_line(int axis, std::span<const Column> columns, std::string_view label = {});
  int size_line(int axis);
  int summary(int title, std::string_view gap, int width, double tolerance, std::string_view star);
  int lines_in_plane() const;

  ReportRun& run_;
  std::string name_;  // on the first line only
};

double Layout::value_of(int axis, Value value) const {
  const auto& [measured, deviation, out] = run_.results.values;
  const auto& [nominal, upper, lower] = run_.tolerance.values;
  switch (value) {
    case Value::kMeasured:
      return measured[axis];
    case Value::kNominal:
      return nominal[axis];
    case Value::kUpper:
      return upper[axis];
    case Value::kLower:
      return lower[axis];
    case Value::kBand:
      return upper[axis] - lower[axis];
    case Value::kDeviation:
      return deviation[axis];
    default:
      return out[axis];
  }
}

ReportLine Layout::start_line(std::string_view label) {
  ReportLine line(run_);
  line.add("", Field::kName, name_).add(" ", Field::kAxis, label);
  name_.assign(name_.size(), ' ');
  return line;
}

int Layout::axis_line(int axis, std::span<const Column> columns, std::string_view label) {
  ReportLine line = start_line(label.empty() ? kReportAxes.substr(axis, 1) : label);
  for (const Column& column : columns) {
    // A label of two letters takes one of the blanks behind it.
    const std::string_view gap =
        &column == columns.data() && label.size() == 2 ? column.gap.substr(1) : column.gap;
    if (column.value == Value::kStar) {
      const std::string star = star_of(axis);
      line.add(gap, star_field_kind(star), star);
    } else if (as_dms(axis)) {
      const std::string blanks(static_cast<std::size_t>(column.width - kWidth), ' ');
      line.add(std::string(gap) + blanks, column.field,
               ReturnDMSstring(value_of(axis, column.value)));
    } else {
      line.add(gap, column.field,
               number(value_of(axis, column.value), column.width, axis_unit(axis)));
    }
  }
  return line.send();
}

int Layout::by_axis() {
  const auto printed = [&](int axis) {
    return format() == kOnlyOutside ? is_outside(axis)
                                    : format() != kMeasuredOnly || axis != axis::P;
  };
  if (format() == kOnlyOutside) {
    for (const int axis : run_.axes) judge(axis);
    if (std::ranges::none_of(run_.axes, printed)) return 0;
  }
  const auto count =
      format() == kOnlyOutside ? std::ranges::count_if(run_.axes, printed) : std::ssize(run_.axes);
  const Banner banner = format() == kFullReport    ? Banner::kFull
                        : format() == kOnlyOutside ? Banner::kOutside
                                                   : Banner::kMeasured;
  if (const int error = DoBanner(run_, static_cast<int>(count), banner)) return error;
  for (const int axis : run_.axes) {
    judge(axis);
    if (!printed(axis)) continue;
    std::span<const Column> columns = kMeasuredColumns;
    if (format() == kOnlyOutside) columns = kOutsideColumns;
    if (format() == kFullReport)
      columns = axis == axis::P ? std::span<const Column>(kFullSurface) : kFullColumns;
    if (const int error = axis_line(axis, columns)) return error;
  }
  return DoBlankLines(run_);
}

int Layout::lines_in_plane() const {
  return run_.reports(axis::X) + run_.reports(axis::Y) + run_.reports(axis::Z);
}

// What is judged beside a position.
int Layout::size_line(int axis) {
  judge(axis);
  if (axis == axis::P) return axis_line(axis, kPositionSurface);
  const bool has_band = axis == axis::D || is_coordinate(axis);
  return axis_line(axis, has_band ? std::span<const Column>(kBandColumns) : kSizeColumns);
}

int Layout::summary(int title, std::string_view gap, int width, double tolerance,
                    std::string_view star) {
  constexpr int kTitleWidth = 24;
  return ReportLine(run_)
      .add("", Field::kName, format_text("%*s", kTitleWidth, GetTextPtr(kText20, title).c_str()))
      .add(gap, Field::kTolerance, number(tolerance, width))
      .add(" ", Field::kDeviation, number(run_.results.values[1][axis::T]))
      .add(" ", Field::kAngle, angle(run_.direction))
      .add(" ", star_field_kind(star), star)
      .send();
}

int Layout::by_position() {
  constexpr int kFirstTitle = 63;
  if (format() == kOnlyOutside) {
    bool any = is_outside(axis::T);
    for (const int axis : run_.axes) any |= run_.judges(axis) && is_outside(axis);
    if (!any) {
      judge(axis::T);
      return 0;
    }
  }
  if (const int error = DoBanner(run_, 1 + lines_in_plane(), Banner::kTruePosition)) return error;
  for (const int axis : run_.axes) {
    int error = 0;
    if (!run_.judges(axis))
      error = axis_line(axis, kPositionColumns);
    else if (format() != kOnlyOutside || is_coordinate(axis) || is_outside(axis))
      error = size_line(axis);
    if (error) return error;
  }
  judge(axis::T);
  const double allowed = run_.tolerance.values[0][axis::T] + run_.results.bonus;
  if (const int error =
          summary(kFirstTitle + run_.judged.layout, " ", 21, allowed, star_of(axis::T)))
    return error;
  return DoBlankLines(run_);
}

int Layout::by_ellipse() {
  constexpr int kTitle = 66;
  if (const int error = DoBanner(run_, 1 + lines_in_plane(), Banner::kEllipse)) return error;
  for (const int axis : run_.axes) {
    const int error = axis <= axis::Z   ? axis_line(axis, kEllipseColumns)
                      : axis <= axis::N ? axis_line(axis, kPositionColumns)
                                        : size_line(axis);
    if (error) return error;
  }
  judge(axis::T);
  const double zone = run_.results.bonus;
  const std::string star =
      nsdraw_star(run_.results.values[2][axis::T], run_.results.values[1][axis::T], 0, zone, 0,
                  kWidth, run_.decimals);
  if (const int error = summary(kTitle, "", 22, zone, star)) return error;
  return DoBlankLines(run_);
}

int Layout::two_features() {
  constexpr int kFirstLabel = 8;
  const FeatureToFeature& pair = run_.judged.pair;
  const int lines = 3 + pair.in_space + pair.first_bonus + pair.second_bonus;
  if (const int error = DoBanner(run_, lines, Banner::kFeatureToFeature)) return error;

  constexpr Column kColumns[] = {
      kMeasured, kNominal, {" ", Field::kDeviation, Value::kDeviation, 32}};
  for (int i = 0; i < 2; ++i)
    if (const int error = axis_line(pair.polar ? axis::U + i : (pair.normal + 1 + i) % 3, kColumns))
      return error;
  for (const auto& [wanted, axis, label] : {std::tuple{pair.first_bonus, +axis::D, "D1"},
                                            std::tuple{pair.second_bonus, +axis::R, "D2"}}) {
    if (!wanted) continue;
    judge(axis);
    if (const int error = axis_line(axis, kFullColumns, label)) return error;
  }
  const auto& [measured, deviation, out] = run_.results.values;
  if (pair.in_space) {
    const int error = ReportLine(run_)
                          .add("", Field::kAxis, format_text("%12s", "L"))
                          .add("  ", Field::kMeasured, number(measured[axis::F]))
                          .add(" ", Field::kDeviation, number(deviation[axis::F], 43))
                          .send();
    if (error) return error;
  }
  judge(axis::T);
  const std::string star = star_of(axis::T);
  const std::string label = GetSwitchANY(kFirstLabel + pair.second_bonus + 2 * pair.first_bonus);
  const int error = ReportLine(run_)
                        .add("", Field::kName, format_text("%-*s", kWidth, label.c_str()))
                        .add(" ", Field::kAxis, "TP")
                        .add(" ", Field::kTolerance,
                             number(run_.tolerance.values[0][axis::T] + run_.results.bonus, 32))
                        .add(" ", Field::kDeviation, number(deviation[axis::T], 21))
                        .add(" ", star_field_kind(star), star)
                        .send();
  return error ? error : DoBlankLines(run_);
}

}  // namespace

bool is_line_outside(std::string_view line) {
  constexpr std::size_t kLastColumnEnds = 79;
  return line.size() >= kLastColumnEnds && line.back() >= '0' && line.back() <= '9';
}

int write_layout(ReportRun& run) {
  Layout layout(run);
  switch (run.judged.layout) {
    case kTruePosition:
    case kTruePositionMaterial:
      return layout.by_position();
    case kEllipse:
      return layout.by_ellipse();
    case kFeatureToFeature:
      return layout.two_features();
    default:
      return layout.by_axis();
  }
}

}  // namespace qt7
