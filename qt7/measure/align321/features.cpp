#include "qt7/measure/align321/features.h"

#include <cctype>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/align321/state.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/labels.h"

namespace qt7 {
namespace {

constexpr std::string_view kLetters = "XYZIJK";
constexpr int kFirstDirection = 3;

int evaluate(const Nom321& data, const std::string& text, double& value) {
  const auto program_unit = cv()->inch;
  cv()->inch = data.inch();
  const int result = expr(text, value);
  cv()->inch = program_unit;
  return result;
}

double millimetres(const Nom321& data, double length) {
  return data.inch() ? length * kMmPerInch : length;
}

// The feature that a field begins with, with its sign; empty for a number.
std::string feature_in(const std::string& text) {
  const std::size_t first = text.find_first_not_of("+-");
  const bool is_name = first != text.npos && std::isalpha(static_cast<unsigned char>(text[first]));
  return is_name ? GetElementName(text) : "";
}

// A feature's name alone stands for its value in this column.
int evaluate_field(const Nom321& data, int column, std::string& text, double& value) {
  const int error = evaluate(data, text, value);
  const std::string name = feature_in(text);
  if (error == 0 || name != text) return error;
  text = name + '.' + kLetters[column];
  const int again = evaluate(data, text, value);
  return again ? nominal_fault(again, "(" + name + ")") : kOk;
}

// Empty fields take their values from the feature that X, or for a direction I, names.
int ExpandFeatInfo(const Nom321& data, Nom321Feat& feature, int group, int index) {
  std::string source;
  for (int column = 0; column < std::ssize(kLetters); ++column) {
    std::string& text = feature.fields[kPositionField + column];
    if (text == "~") text = "0.0";
    const std::string name = feature_in(text);
    if (column == 0 || (column == kFirstDirection && !name.empty())) source = name;
    if (text.empty() && !source.empty()) {
      text = source + '.' + kLetters[column];
      lprintf(trace::k321, "%s: NewAxis = %s\n", "ExpandFeatInfo", text.c_str());
    }
    if (text.empty() && column < kFirstDirection)
      return missing_column(group, index, kPositionField + column);
    double value = 0;
    if (const int error = evaluate_field(data, column, text, value)) return error;
    if (column < kFirstDirection)
      feature.nominal[column] = millimetres(data, value);
    else
      feature.nominal_direction[column - kFirstDirection] = value;
  }
  const Vec3 &place = feature.nominal, &direction = feature.nominal_direction;
  lprintf(trace::k321, "%s: Name = %s; NOMFEAT = %lf %lf %lf %lf %lf %lf\n", "ExpandFeatInfo",
          feature.fields[kNameField].c_str(), place[0], place[1], place[2], direction[0],
          direction[1], direction[2]);
  return kOk;
}

int evaluate_nominals(Nom321& data) {
  double tolerance = 0, passes = 0;
  if (const int error = nominal_value(data, data.items[kToleranceItem], tolerance)) return error;
  if (const int error = nominal_value(data, data.items[kPassesItem], passes)) return error;
  data.tolerance_mm = millimetres(data, tolerance);
  data.most_passes = whole_number(passes);
  for (int group = 0; group < kNominalGroups; ++group)
    for (int index = 0; Nom321Feat & feature : data.groups[group])
      if (const int error = ExpandFeatInfo(data, feature, group, index++)) return error;
  return kOk;
}

}  // namespace

int nominal_value(const Nom321& data, const std::string& text, double& value) {
  const int error = evaluate(data, text, value);
  return error ? nominal_fault(error, "(" + text + ")") : kOk;
}

bool names_something(std::string_view expression) {
  const auto in_word = [&](std::size_t i) {
    return i < expression.size() &&
           (std::isalnum(static_cast<unsigned char>(expression[i])) ||
            std::string_view("_.$@").find(expression[i]) != expression.npos);
  };
  for (std::size_t i = 0; i < expression.size(); ++i) {
    if (!in_word(i)) continue;
    const bool number =
        std::isdigit(static_cast<unsigned char>(expression[i])) || expression[i] == '.';
    while (in_word(i)) ++i;
    const bool function = i < expression.size() && expression[i] == '(';
    if (!number && !function) return true;
  }
  return false;
}

int CheckFeats321Learn(Nom321& data) {
  for (auto& group : data.groups) {
    for (Nom321Feat& feature : group) {
      const std::string& name = feature.fields[kNameField];
      if (FindLabelRTL(name, feature.command) == kOk) continue;
      feature.command = -1;
      FeatureRec stored;
      if (Misc321.iterates && FindFeatureId(name, stored) == kErrNoFeature)
        return nominal_fault(kErrFeatureMissing, name);
    }
  }
  return kOk;
}

int load_actual(Nom321Feat& feature) {
  FeatureRec stored;
  const std::string& name = feature.fields[kNameField];
  const int found = FindFeature(name, stored);
  if ((found && found != kErrStandardFeature) || !is_feature(stored.id))
    return nominal_fault(kErrFeatureMissing, name);
  feature.actual = stored.xyz;
  m_normvect(stored.ijk, feature.actual_direction.v);  // a sphere has none
  return kOk;
}

int CheckFeats321Execute(Nom321& data) {
  if (FeatureRec clearance; FindFeature(kClearanceName, clearance) == kOk)
    Misc321.clearance = clearance.xyz;
  if (Misc321.passes == 0)
    if (const int error = evaluate_nominals(data)) return error;
  for (auto& group : data.groups)
    for (Nom321Feat& feature : group)
      if (const int error = load_actual(feature)) return error;
  return kOk;
}

}  // namespace qt7
