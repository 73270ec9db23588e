#include "qt7/measure/learning/modify_command.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/keywords.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/label_name.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7 {
namespace {

int check_name(std::string& name) {
  if (name.size() > CurFeat.name.capacity()) return kErrTooLong;
  if (const int error = fix_feature_name(name)) return error;
  const std::string element = GetElementName(name);
  if (IsItRsvName(element) || IsItMath(element) || standard_feature_index(element) >= 0)
    return kErrStandardFeature;
  return IsLabelValid(name);
}

}  // namespace

bool has_other_feature(std::string_view name, std::string_view present) {
  FeatureRec other;
  std::string taken(name);
  // What is no name at all is refused later.
  return !name.empty() && fix_feature_name(taken) == kOk && taken != present &&
         FindFeatureId(taken, other) == kOk;
}

bool may_take_name(std::string_view name, std::string_view present) {
  constexpr int kReplaceText = 1610;
  return !has_other_feature(name, present) ||
         the_operator().MsgeConfirm("",
                                    std::string(name) + "\n" + GetTextPtr(kText20, kReplaceText));
}

int ModifyCommand(std::string_view name, std::string_view reference) {
  constexpr int kDirected = 4;
  std::string new_name(name.empty() ? CurFeat.name.view() : name);
  if (!name.empty())
    if (const int error = check_name(new_name)) return error_about(error, name);
  FeatureRec plane = Misc.refpl;
  if (!reference.empty()) {
    if (const int error = GetFeatData(reference, 0, kDirected, plane)) return error;
    plane.name = reference;
  }
  CurFeat.name = new_name;
  Misc.refpl = plane;
  return kOk;
}

int WorkPlane(std::string_view name) {
  FeatureRec plane;
  if (const int error = GetFeatData(name, 0, kPlane, plane)) return error;
  if (!is_plane(plane.id)) return kErrFeatureKind;
  Misc.refpl = plane;
  return kOk;
}

}  // namespace qt7
