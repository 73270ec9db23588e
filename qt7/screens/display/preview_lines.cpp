#include "qt7/screens/display/preview_lines.h"

#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/store/report_settings.h"

namespace qt7 {
namespace {

std::vector<std::string> argument_words(int code, int argument) {
  std::vector<std::string> words;
  const OptionRec* option = GetOptId(code);
  const ArgRec* record = option ? GetArgRec(option->arguments[argument]) : nullptr;
  if (record && record->type == 'S')
    for (int n = record->first; n <= record->last; ++n) words.push_back(GetSwitchANY(n));
  return words;
}

std::string word(const std::vector<std::string>& words, int index) {
  return index >= 0 && index < static_cast<int>(words.size()) ? words[index] : "";
}

std::string line(int text, const std::string& value) {
  return GetTextPtr(kText20, text) + "   " + value;
}

std::string line(int text, double value) {
  return GetTextPtr(kText20, text) + " " + fixed_text(value, 10, 4);
}

}  // namespace

std::vector<std::string> report_format_names() { return argument_words(op::kReportFormat, 0); }
std::vector<std::string> tolerance_mode_names() { return argument_words(op::kReportFormat, 1); }
std::vector<std::string> standard_plane_names() { return argument_words(op::kReportStdPlane, 0); }

PreviewLines preview_lines(const PreviewRecord& r) {
  return {"REPORT/FEATURE; " + r.name,
          line(438, r.axes),
          line(439,
               r.format == kByUserFormat ? r.custom_format : word(report_format_names(), r.format)),
          line(440, word(tolerance_mode_names(), r.tolerance_mode)),
          line(441, word(standard_plane_names(), r.standard_plane)),
          line(434, r.form_error),
          line(435, r.minimum),
          line(436, r.maximum),
          line(437, r.deviation)};
}

}  // namespace qt7
