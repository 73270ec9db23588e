#include "xeq/dbrefdoc/argument_texts.h"

#include <cmath>
#include <cstring>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/argument_db.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/language/proposals.h"
#include "qt7/foundation/language/recall_lists.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::dbrefdoc {

namespace {

// Remembered values before any command has changed them, in millimetres. Codes that follow the
// machine or the settings have none.
constexpr struct {
  proposal::Number code;
  double value;
} kStartValues[] = {{proposal::kFirstLimit, 0},          {proposal::kVersion, 5.02},
                    {proposal::kReferenceLength, 101.6}, {proposal::kStylusLength, 9.525},
                    {proposal::kPointSpacing, 25.4},     {proposal::kGridSpacing, 25.4},
                    {proposal::kRowSpacing, 25.4},       {proposal::kSphereLevels, 3},
                    {proposal::kSphereHits, 8},          {proposal::kTenth, 0.1}};

std::string number(double value, bool whole) {
  if (whole) return format_text("%d", static_cast<int>(value));
  std::string text = format_text("%.6f", value);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

std::string number_default(const ArgRec& argument) {
  const bool whole = argument.type == 'I';
  const int code = argument.default_setting;
  if (code == proposal::kUpperLimit) return number(GetRange(argument.last), whole);
  if (code == proposal::kLowerLimit) return number(GetRange(argument.first), whole);
  if (code >= 0 && code <= 9) return number(code, whole);
  for (const auto& start : kStartValues)
    if (start.code == code) return number(start.value, whole);
  return {};
}

std::string words(int number) { return GetTextPtr(kTextDb, number); }

std::string source_of(int list) {
  if (list == kSubroutineList) return words(47);
  if (const int kind = file_kind_of_list(list); kind >= 0) {
    std::string path;
    if (f_MakeName("a", kind, path) != 0) return {};
    return words(45) + " " + path.substr(0, path.rfind('/'));
  }
  if (list == kTipList) return words(44) + " temptip";
  if (list == kToolList) return words(49);
  if (list == kReadPortList || list == kWritePortList) return words(50);
  if (list >= kWriteDeviceList && list <= kReadDeviceList) return words(48);
  if (list == kLabelList) return words(46);
  if (list == kColourList) return words(51);
  if ((list >= kAllFeaturesList && list <= kDirectedList) || list == kTextVariableList ||
      list == kEverythingList)
    return words(110);
  if (list >= kLineTableList && list <= kViewList) return words(113);
  if ((list >= kCadTextList && list <= kAllCadList) || list == kCadNameList) return words(112);
  return {};
}

}  // namespace

std::string default_text(const ArgRec& argument) {
  const int code = argument.default_setting;
  if (code == proposal::kNone) return {};
  if (argument.type == 'S') return code >= 0 ? GetSwitchANY(argument.first + code) : std::string();
  if (std::strchr("IRXYZ", argument.type)) return number_default(argument);
  if (argument.type == 'A' && code == proposal::kScanAxes) return "XYZ";
  return {};
}

std::string list_text(const ArgRec& argument) {
  std::string source;
  switch (argument.field_letter) {
    case 'I':
      source = source_of(argument.default_value);
      break;
    case 'P':
      source = words(44) + "...";
      break;
    case 'F':
    case 'W':
      source = words(110);
      break;
    default:
      break;
  }
  return source.empty() ? source : words(10) + " " + source;
}

}  // namespace qt7::dbrefdoc
