#include "qt7/interpreter/commands/feature_commands.h"

#include <cmath>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/devices/read_write.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/number_rows.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

constexpr int kLongestExpression = 200;

using Triple = double[3];

// What a label names: an existing record or a fresh one.
struct Target {
  FeatureRec feature;
  std::string name, element, extension;
  bool exists = false;
};

int start_target(Co& co, Target& target) {
  const int result =
      StartNewFeature(co, false, target.feature, target.name, target.element, target.extension);
  target.exists = result == 0;
  return result < 0 ? result : 0;
}

// A value that is written into a missing feature doesn't make it a measured one. The others aren't
// those of the part before.
bool awaits_measurement(const FeatureRec& feature) {
  const OptionRec* option = GetOptId(feature.comm_opt_num);
  return option && option->kind_letter == 'D' && unmeasured(Measurement::kFeature, feature.name);
}

void forget_former_part(FeatureRec& feature) {
  if (awaits_measurement(feature) && unmeasured(Measurement::kValues, feature.name))
    BuildFeature(feature);
}

int store_value(FeatureRec& feature) {
  const bool stays_missing = awaits_measurement(feature);
  if (const int error = UpdateFeatureFile(feature)) return error;
  if (stays_missing) note_unmeasured(Measurement::kFeature, feature.name);
  return 0;
}

int store_current(FeatureRec& feature) {
  if (const int error = UpdateFeatureFile(feature)) return error;
  CurFeat = feature;
  return 0;
}

// True for "XYZ", false for "IJK"; an error for other extensions.
int triple_kind(std::string_view extension, bool& position) {
  position = extension == "XYZ";
  return position || extension == "IJK" ? 0 : kErrExtension;
}

bool has_triples(int32_t id) {
  return id != kNumericVariable && id != kTextVariable && id < kFirstCadItem;
}

// As it is stored: machine coordinates and millimetres. A '-' before the name negates it.
int GetVector(std::string_view name, Triple& triple, FeatureRec& feature, bool& position) {
  const bool negative = name.starts_with('-');
  if (negative || name.starts_with('+')) name.remove_prefix(1);
  const auto [element, extension] = split_name(name);
  if (const int error = triple_kind(extension, position)) return error;
  if (IsItRsvName(element) || IsItMath(element)) return kErrStandardFeature;
  const int found = FindFeature(element, feature);
  if (found && found != kErrStandardFeature) return found;
  if (const int missing = refuse_unmeasured(Measurement::kValues, element)) return missing;
  if (!has_triples(feature.id)) return kErrFeatureKind;
  for (int i = 0; i < 3; ++i) {
    triple[i] = position ? feature.xyz[i] : feature.ijk[i];
    if (negative) triple[i] = -triple[i];
  }
  return 0;
}

int GetVector(std::string_view name, Triple& triple) {
  FeatureRec feature;
  bool position = false;
  return GetVector(name, triple, feature, position);
}

int PutVector(std::string_view extension, FeatureRec& feature, const Triple& triple) {
  bool position = false;
  if (const int error = triple_kind(extension, position)) return error;
  if (!has_triples(feature.id)) return kErrFeatureKind;
  std::copy_n(triple, 3, position ? feature.xyz : feature.ijk);
  if (!position)
    feature.id |= kHasDirection;
  else if (!(feature.id & kHasLoosePosition))
    feature.id |= kHasPosition;
  return 0;
}

double user_length() { return cv()->inch ? kMmPerInch : 1.0; }

// In part coordinates and the operator's unit of length.
int GetVectorConvert(std::string_view name, Triple& triple) {
  FeatureRec feature;
  bool position = false;
  if (const int error = GetVector(name, triple, feature, position)) return error;
  if (position && !(feature.id & (kHasPosition | kHasLoosePosition))) return kErrNoPosition;
  // A measured point has the direction in which it was touched.
  const bool directed = triple[0] != 0 || triple[1] != 0 || triple[2] != 0;
  if (!position && !(feature.id & kHasDirection) && !directed) return kErrNoDirection;
  const bool as_point = position && !(feature.id & kUntranslated);
  a_mach2part(triple, as_point, cv()->part_alignment, triple);
  for (double& component : triple) component /= user_length();
  return 0;
}

int PutVectorConvert(std::string_view extension, FeatureRec& feature, Triple& triple) {
  for (double& component : triple) component *= user_length();
  const bool as_point = extension == "XYZ" && !(feature.id & kUntranslated);
  a_part2mach(triple, as_point, cv()->part_alignment, triple);
  return PutVector(extension, feature, triple);
}

int copy_feature(Co& co, Target& target) {
  if (!given(co, 0) || given(co, 1) || given(co, 2)) return kErrTextForNumber;
  FeatureRec source;
  if (const int error = GetFeatData(co.ar[0].arg, 1, 0, source)) return mark_argument(co, 0, error);
  if (const int missing = refuse_unmeasured(Measurement::kValues, source.name))
    return mark_argument(co, 0, missing);
  source.name = target.feature.name;
  source.CommAddr = static_cast<int32_t>(co.CommOffset);
  source.FeatOffset = 0;
  target.feature = source;
  return 0;
}

int copy_triple(Co& co, Triple& triple) {
  FeatureRec source;
  bool position = false;
  const int error = GetVector(co.ar[0].arg, triple, source, position);
  return error ? mark_argument(co, 0, error) : 0;
}

int triple_of_numbers(Co& co, bool position, Triple& triple) {
  for (int i = 0; i < 3; ++i) {
    if (const int error = MakeDouble(co, i)) return mark_argument(co, i, error);
    triple[i] = co.ar[i].u.d;
    if (position) SystemAxis(kLength, triple[i]);
  }
  a_part2mach(triple, position, cv()->part_alignment, triple);
  return 0;
}

int set_triple(Co& co, Target& target, bool position) {
  Triple triple;
  const bool from_feature = !given(co, 1) && !given(co, 2);
  if (const int error =
          from_feature ? copy_triple(co, triple) : triple_of_numbers(co, position, triple))
    return error;
  FeatureRec& feature = target.feature;
  std::copy_n(triple, 3, position ? feature.xyz : feature.ijk);
  if (feature.id != kPlane) feature.id |= position ? kHasPosition : kHasDirection;
  return 0;
}

int set_number(Co& co, Target& target) {
  if (!given(co, 0) || given(co, 1) || given(co, 2)) return kErrTextForNumber;
  if (const int error = MakeDouble(co, 0)) return mark_argument(co, 0, error);
  return PutExtValue(co.ar[0].u.d, target.feature, target.extension);
}

// FEATURE/SET: NAME = a feature, NAME.XYZ and NAME.IJK = a triple, NAME.EXT = a number
int N_7001(Co& co, int) {
  Target target;
  if (const int error = start_target(co, target)) return error;
  const bool is_value = !target.extension.empty();
  if (is_value) forget_former_part(target.feature);
  bool position = false;
  int error = 0;
  if (target.extension.empty())
    error = copy_feature(co, target);
  else if (triple_kind(target.extension, position))
    error = set_number(co, target);
  else
    error = set_triple(co, target, position);
  if (error == 0)
    error = is_value ? store_value(target.feature) : UpdateFeatureFile(target.feature);
  if (error == 0) CurFeat = target.feature;
  return error;
}

// STRING/FORMAT
int N_7007(Co& co, int) {
  std::string text;
  if (const int error = GetStringArg(co, 0, text)) return mark_argument(co, 0, error);
  if (const int error = DoPrintf(0, text, co)) return error;
  return AddStringFeature(co.Label, co, kTextVariable, text);
}

// STRING/PARSE
int N_7009(Co& co, int) {
  std::string text[2];
  for (const int slot : {0, 1})
    if (const int error = GetStringArg(co, slot, text[slot])) return mark_argument(co, slot, error);
  const int result = DoScanf(text[0], text[1], co);
  if (co.Label.empty()) return result;
  Target target;
  if (const int error = start_target(co, target)) return error;
  FeatureRec& feature = target.feature;
  feature.id = kParseRecord;
  PutNumericAXIS_(kParseRecord, number::error, result, feature);
  PutNumericAXIS_(kParseRecord, number::count, DoScanfCount(), feature);
  feature.refplane = co.ar[0].arg.empty() ? text[0] : co.ar[0].arg.str();
  return store_current(feature);
}

// NAME = "text"
int N_7098(Co& co, int) {
  if (co.NumLines == 0) return 0;
  std::string text;
  if (const int error = GetQuotedString(co.txt, text)) return error;
  return AddStringFeature(co.Label, co, kTextVariable, text);
}

int assign_number(Co& co, std::string_view element, std::string_view extension, double value) {
  FeatureRec feature;
  if (extension.empty() && change_variable(element, value)) {
    feature.name = element;
    return AppendFeatToDelete(feature);
  }
  const int found = FindFeature(element, feature);
  if (found == kErrNoFeature) {
    BuildFeature(element, feature);
    InitMiscFeatureInfo(co, feature);
    if (extension.empty()) feature.id = kNumericVariable;
  } else if (found) {
    return found;
  }
  if (!extension.empty()) forget_former_part(feature);
  if (const int error = PutExtValue(value, feature, extension)) return error;
  feature.CommAddr = static_cast<int32_t>(co.CommOffset);
  return extension.empty() ? UpdateFeatureFile(feature) : store_value(feature);
}

// A value that is no number may be a text variable's.
int assign_text(Co& co, std::string_view text, int number_error) {
  std::string value;
  const ErrorSubject subject = error_subject();
  if (CheckForAtSign(StripTrailing(StripLeading(text)), value, kLongestExpression)) {
    error_subject() = subject;
    return number_error;
  }
  return AddStringFeature(co.Label, co, kTextVariable, value);
}

int assign(Co& co, const std::string& text) {
  std::string label;
  int error = CheckForAtSignArg(co, kLabelSlot, ArgRec{});
  if (error == 0) {
    label = co.Label.str();
    error = fix_feature_name(label);
  }
  if (error) {
    co.LabelStatus = static_cast<int16_t>(error);
    return error;
  }
  const auto [element, extension] = split_name(label);
  if (IsItRsvName(element) || IsItMath(element)) return kErrStandardFeature;

  double value = 0;
  if (!text.empty()) {
    std::string expression = text;
    if (const int unresolved = fix_feature_name(expression, kLongestExpression)) return unresolved;
    error = expr(expression, value);
    if (error == kErrQuotedText || error == kErrExpression || error == kErrNoFeature)
      return assign_text(co, text, error);
    if (error) return error;
  }
  return assign_number(co, element, extension, value);
}

// NAME = calculation
int N_7099(Co& co, int) {
  std::string text;
  if (co.NumLines > 0)
    if (const int unreadable = GetQuotedString(co.txt, text)) return unreadable;
  return assign(co, text);
}

int store_triple(Target& target, const Triple& triple) {
  if (const int error = PutVector(target.extension, target.feature, triple)) return error;
  return store_current(target.feature);
}

// VECTOR/DOT
int N_7201(Co& co, int) {
  Triple a, b;
  if (const int error = GetVector(co.ar[0].arg, a)) return mark_argument(co, 0, error);
  if (const int error = GetVector(co.ar[1].arg, b)) return mark_argument(co, 1, error);
  Target target;
  if (const int error = start_target(co, target)) return error;
  if (target.extension.empty() && !target.exists) target.feature.id = kNumericVariable;
  const double product = a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
  if (const int error = PutExtValue(product, target.feature, target.extension)) return error;
  return store_current(target.feature);
}

// VECTOR/CROSS
int N_7202(Co& co, int) {
  Triple a, b;
  if (const int error = GetVector(co.ar[0].arg, a)) return mark_argument(co, 0, error);
  if (const int error = GetVector(co.ar[1].arg, b)) return mark_argument(co, 1, error);
  Target target;
  if (const int error = start_target(co, target)) return error;
  return store_triple(
      target, {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]});
}

// VECTOR/SCALE
int N_7203(Co& co, int) {
  Triple triple;
  if (const int error = GetVectorConvert(co.ar[0].arg, triple)) return mark_argument(co, 0, error);
  for (double& component : triple) component *= co.ar[1].u.d;
  Target target;
  if (const int error = start_target(co, target)) return error;
  if (const int error = PutVectorConvert(target.extension, target.feature, triple)) return error;
  return store_current(target.feature);
}

// VECTOR/ALONG
int N_7204(Co& co, int) {
  Triple from, along;
  if (const int error = GetVectorConvert(co.ar[0].arg, from)) return mark_argument(co, 0, error);
  if (const int error = GetVectorConvert(co.ar[1].arg, along)) return mark_argument(co, 1, error);
  const double distance = co.ar[2].u.d * user_length();
  for (int i = 0; i < 3; ++i) from[i] += distance * along[i];
  Target target;
  if (const int error = start_target(co, target)) return error;
  if (const int error = PutVectorConvert(target.extension, target.feature, from)) return error;
  return store_current(target.feature);
}

// VECTOR/NORMAL
int N_7205(Co& co, int) {
  Triple triple;
  if (const int error = GetVector(co.ar[0].arg, triple)) return mark_argument(co, 0, error);
  const double length = std::hypot(triple[0], triple[1], triple[2]);
  if (length < 1e-12) return kErrDegenerate;
  for (double& component : triple) component /= length;
  Target target;
  if (const int error = start_target(co, target)) return error;
  return store_triple(target, triple);
}

}  // namespace

void register_feature_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kFeatureSet, N_7001},     {op::kStringFormat, N_7007},     {op::kStringParse, N_7009},
      {op::kTextAssignment, N_7098}, {op::kNumberAssignment, N_7099}, {op::kVectorDot, N_7201},
      {op::kVectorCross, N_7202},    {op::kVectorScale, N_7203},      {op::kVectorAlong, N_7204},
      {op::kVectorNormal, N_7205}};
  add_handlers(kRows);
}

int assign_expression(Co& co, const std::string& expression) { return assign(co, expression); }

}  // namespace qt7
