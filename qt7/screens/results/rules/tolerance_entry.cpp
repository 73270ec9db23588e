#include "qt7/screens/results/rules/tolerance_entry.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/plot/report/star_field.h"
#include "qt7/plot/report/tolerance_tables.h"
#include "qt7/store/features/feature_ids.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

constexpr int kLastTableRow = 5;
constexpr int kArgumentRoom = 25;
constexpr double kRounding = 1e-9;  // of inches and degrees that were kept as mm and radians

// The texts that hold nominal, upper and lower tolerance, by the type of tolerance.
constexpr AxisField kValueFields[][3] = {
    {&AxisFields::nominal, &AxisFields::upper, &AxisFields::lower},
    {&AxisFields::nominal, &AxisFields::code_upper, &AxisFields::code_lower},
    {&AxisFields::nominal, &AxisFields::derived_upper, &AxisFields::derived_lower}};

std::string StripBlanksTabs(std::string text) {
  std::erase_if(text, [](char c) { return c == ' ' || c == '\t'; });
  return text;
}

std::string rounded(double value, int decimals) {
  const double factor = std::pow(10.0, decimals);
  value = std::trunc(value * factor + (value > 0 ? 0.5 : -0.5)) / factor;
  return decimals ? fixed_text(value, decimals + 4, decimals) : fixed_text(value, 3, 0) + '.';
}

// Beyond ten decimals a double has only the noise that would make 25.399 of 25.4.
std::string cut(double value, int decimals) {
  std::string text = fixed_text(value, 14, 10);
  if (const std::size_t point = text.find('.'); point != text.npos)
    text.resize(point + 1 + decimals);
  if (leading_number(text) == 0) std::ranges::replace(text, '-', ' ');
  return text;
}

// The table has millimetres; for an angle its number counts as degrees. A thousandth of a
// millimetre must not become zero inches.
std::string table_text(int axis, double tolerance) {
  constexpr int kLeastInchDecimals = 6;
  const int decimals = cv()->decimals;
  if (axis_unit(axis) == kAngle) tolerance *= CCDEGTORAD;
  UserAxis(axis_unit(axis), tolerance);
  return user_value_text(axis_unit(axis), tolerance, 10,
                         cv()->inch ? std::max(decimals, kLeastInchDecimals) : decimals);
}

std::string written(double value) {
  std::string text;
  (void)judged_number(text, value, kArgumentRoom);
  return text;
}

// With the decimals that the program's line will have, so that the preview judges as a run does.
std::optional<double> value_of(const std::string& text) {
  if (StripBlanksTabs(text).empty()) return 0;
  const std::optional<double> value = parse_number(text);
  std::string written;
  if (!value || judged_number(written, *value, kArgumentRoom)) return {};
  return leading_number(written) + 0.0;  // never -0
}

}  // namespace

void ToleranceEntry::begin() {
  if (nomRESOLUTION < 0) nomRESOLUTION = std::clamp<int>(cv()->decimals, 0, kMostNominalDecimals);
  if (tolTYPE == kTolerancesByDecimals && !offers_decimals()) tolTYPE = kTypedTolerances;
  offered = choices_.axesON();
  open_with_present_values();
  toltype_set();
}

// "As measured" would put the part's errors in the place of nominals that were confirmed.
void ToleranceEntry::open_with_present_values() {
  AxisTable present = choices_.Tolppv;
  confirmed_ = choices_.confirmed;
  if (nomTYPE == kNominalAsBefore)
    confirmed_ = {};
  else if (confirmed_ == AxisFlags{})
    confirmed_ = confirmed_before(choices_.feature.name.str(), choices_.measured, present);
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (!offered[axis]) continue;
    AxisFields& row = fields[axis];
    const auto& [nominal, upper, lower] = present.values;
    row.nominal = confirmed_[axis] ? confirmed_text(axis, nominal[axis]) : tol_get_nominal(axis);
    const bool has_limits = upper[axis] != 0 || lower[axis] != 0;
    row.upper = has_limits ? written(upper[axis]) : "";
    row.lower = has_limits ? written(lower[axis]) : "";
    if (lower_is_negated() && lower[axis] > 0) row.lower.insert(0, 1, '+');
  }
}

bool ToleranceEntry::offers_decimals() const { return rtab.inch == (cv()->inch != 0); }

bool ToleranceEntry::has_nominal(int axis) const {
  return axis != axis::P || !(choices_.PP() & kSheetMetalFeature);
}

// The text that was typed, as long as it says the same.
std::string ToleranceEntry::confirmed_text(int axis, double value) const {
  if (!has_nominal(axis)) return "";
  const std::optional<double> typed = value_of(fields[axis].nomTYPEcurr);
  return typed && std::abs(*typed - value) < kRounding ? fields[axis].nomTYPEcurr : written(value);
}

std::string ToleranceEntry::tol_get_nominal(int axis) const {
  if (!has_nominal(axis)) return "";
  double value = choices_.measured[axis];
  if (nomTYPE == kNominalAsBefore) {
    value = choices_.Tolppv.values[0][axis];
    const std::optional<double> confirmed = value_of(fields[axis].nomTYPEcurr);
    if (confirmed && std::abs(*confirmed - value) < kRounding) return fields[axis].nomTYPEcurr;
  } else if (nomTYPE == NOM_TYPE_AUTO && AutoFeatCo().Label == choices_.feature.name.view()) {
    GetAutoFeatArg(axis, value);
  }
  if (!nomTRUNC) return cut(value, nomRESOLUTION);
  return rounded(shown_as_dms(axis) ? rounded_dms(value, nomRESOLUTION) : value, nomRESOLUTION);
}

void ToleranceEntry::nomtype_set(bool other_type) {
  if (other_type) confirmed_ = {};
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (!offered[axis]) continue;
    if (!confirmed_[axis]) fields[axis].nominal = tol_get_nominal(axis);
    set_tolnominal(axis);
  }
}

void ToleranceEntry::toltype_set() {
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (offered[axis] && tolTYPE == kTolerancesByCode) set_tolcode(axis);
    if (offered[axis] && tolTYPE == kTolerancesByDecimals) set_tolnominal(axis);
  }
}

// A lower deviation above the nominal gets the "+" that keeps it there.
bool ToleranceEntry::find_fit(int axis, std::string& fit, std::string& upper,
                              std::string& lower) const {
  const std::optional<double> diameter = parse_number(fields[axis::D].nominal);
  std::string name = StripBlanksTabs(fit), high, low;
  if (name.size() < 2 || !OkForIso(choices_.PP(), axis) || !diameter ||
      !FindIsoTolerance(choices_.PP(), *diameter, name, high, low))
    return false;
  fit = name;
  upper = high;
  lower = leading_number(low) > 0 && !low.starts_with('+') ? '+' + low : low;
  return true;
}

void ToleranceEntry::set_tolcode(int axis) {
  AxisFields& row = fields[axis];
  row.code = StripBlanksTabs(row.code);
  row.code_upper = row.code_lower = "";
  if (row.code.empty() || find_fit(axis, row.code, row.code_upper, row.code_lower)) return;
  const int code =
      row.code.size() > 1 ? 1 : std::clamp(leading_integer(row.code), 1, kLastTableRow);
  row.code = std::to_string(code);
  row.code_upper = table_text(axis, rtab.code_upper[code]);
  row.code_lower = table_text(axis, rtab.code_lower[code]);
}

void ToleranceEntry::set_tolnominal(int axis) {
  AxisFields& row = fields[axis];
  const std::string text = row.nominal + ' ';
  const std::size_t point = text.find('.');
  const std::size_t decimals =
      point == text.npos ? 0 : text.find_first_not_of("0123456789", point + 1) - point - 1;
  const std::size_t line = std::min<std::size_t>(decimals, kLastTableRow);
  row.derived_upper = table_text(axis, rtab.nominal_upper[line]);
  row.derived_lower = table_text(axis, rtab.nominal_lower[line]);
}

void ToleranceEntry::upper_left(int axis) {
  AxisFields& row = fields[axis];
  if (std::string fit = row.upper; find_fit(axis, fit, row.upper, row.lower)) lower_left(axis);
}

void ToleranceEntry::lower_left(int axis) {
  AxisFields& row = fields[axis];
  std::string& text = row.lower;
  std::string fit = text;  // serves both, in whichever it was typed
  (void)find_fit(axis, fit, row.upper, text);
  const std::size_t first = text.find_first_not_of(' ');
  if (lower_is_negated() && first != text.npos && text[first] != '-' && text[first] != '+' &&
      parse_number(text).value_or(0) != 0)
    text = '-' + text.substr(first);
}

void ToleranceEntry::field_left(int axis, AxisField field) {
  if (field == &AxisFields::nominal) set_tolnominal(axis);
  if (field == &AxisFields::code) set_tolcode(axis);
  if (field == &AxisFields::upper) upper_left(axis);
  if (field == &AxisFields::lower) lower_left(axis);
}

std::optional<RefusedField> ToleranceEntry::tolvalues_get() {
  toltype_set();
  AxisTable table = choices_.Tolppv;
  for (int axis = 0; axis < axis::kCount; ++axis) {
    if (!offered[axis]) continue;
    if (tolTYPE == kTypedTolerances) upper_left(axis), lower_left(axis);
    for (int i = 0; i < 3; ++i) {
      const AxisField field = kValueFields[tolTYPE][i];
      const std::optional<double> value = value_of(fields[axis].*field);
      if (!value) return RefusedField{axis, field};
      table.values[i][axis] = *value;
    }
    double& lower = table.values[2][axis];
    const bool has_plus = StripBlanksTabs(fields[axis].*kValueFields[tolTYPE][2]).starts_with('+');
    if (lower_is_negated() && lower > 0 && !has_plus) lower = -lower;
  }
  for (int axis = 0; axis < axis::kCount; ++axis)
    if (offered[axis]) fields[axis].nomTYPEcurr = fields[axis].nominal;
  choices_.Tolppv = table;
  choices_.confirmed = offered;
  return {};
}

}  // namespace qt7
