#include "qt7/screens/results/rules/result_lines.h"

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

constexpr int kFirstFormErrorText = 434, kFirstAngleUnitWord = 726;

std::string number(double value) { return fixed_text(value, 10, cv()->decimals); }

std::string cell(const ReportChoices& choices, char letter) {
  const std::size_t axis = kReportAxes.find(letter);
  const std::string name{' ', letter, ':', ' '};
  if (!choices.featON[axis]) return name + "    -";
  const std::string text = name + user_value_text(axis_unit(static_cast<int>(axis)),
                                                  choices.measured[axis], 10, cv()->decimals);
  return axis == axis::A ? text + ' ' + GetSwitchANY(kFirstAngleUnitWord + cv()->angle_format)
                         : text;
}

}  // namespace

ResultLines result_lines(const ReportChoices& choices) {
  ResultLines lines;
  for (std::size_t i = 0; i < lines.values.size(); ++i)
    lines.values[i] = cell(choices, "XIRYJDZKA"[i]);
  const FeatureRec& feature = choices.feature;
  for (int i = 0; const double value : {feature.form, feature.dmin, feature.dmax, feature.sdev}) {
    lines.form_errors[i] =
        ' ' + GetTextPtr(kText20, kFirstFormErrorText + i) + "  " + number(value);
    ++i;
  }
  lines.form_error_mm = feature.form;
  SystemAxis(kLength, lines.form_error_mm);
  return lines;
}

}  // namespace qt7
