// CADMAN: the model as a whole, and the ways between it and measured features.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/measured/alignment.h"
#include "qt7/cad/measured/copies.h"
#include "qt7/cad/measured/to_feature.h"
#include "qt7/cad/text/model_text.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/store/features/feature_compaction.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/variables/reserved_vars.h"

namespace qt7::cad {
namespace {

// Without what marks a feature of the model: under such a name it would replace that one.
int read_feature_name(Co& co, std::string& name) {
  name = word(co, 0);
  name.erase(0, name.find_first_not_of("+-'`"));
  int error = name.empty() ? kErrLabelMissing : fix_feature_name(name);
  const std::string element = GetElementName(name);
  if (error == kOk &&
      (IsItRsvName(element) || IsItMath(element) || standard_feature_index(element) >= 0))
    error = kErrStandardFeature;
  return set_status(co, 0, error);
}

// CADMAN/CADTOFEAT
int N_1906(Co& co, int) {
  const int cad_slot = given(co, 1) ? 1 : 0;
  std::string name;
  if (const int error = read_feature_name(co, name)) return error;
  FeatureRec feature;
  if (const int error = CadToFeat(feature, name, word(co, cad_slot), kAnyKind))
    return set_status(co, cad_slot, error);
  if (is_feature(feature.id)) {
    stored_to_machine(feature.xyz, kAsPoint).copy_to(feature.xyz);
    stored_to_machine(feature.ijk, kAsDirection).copy_to(feature.ijk);
    if (feature.id == kPlane) feature.scn[0] = feature.scn[1] = dot(feature.xyz, feature.ijk);
  }
  const Changed without_copy(state().CadIsActive, false);
  return UpdateFeatureFile(feature);
}

// CADMAN/FEATTOCAD
int N_1907(Co& co, int) {
  constexpr int kAppearanceSlot = 2;
  const int feature_slot = given(co, 1) ? 1 : 0;
  FeatureRec feature;
  if (const int error = GetFeatData(word(co, feature_slot), 0, 0, feature))
    return set_status(co, feature_slot, error);
  const int32_t id = cad_kind_of(feature);
  if (id == 0) return set_status(co, feature_slot, kErrFeatureKind);
  const NewFeature wanted = {std::string(word(co, 0)), prefix_of_copies(), id, 0, {}, true};
  CadFeatureRec record;
  if (const int error = begin_feature(co, kAppearanceSlot, wanted, record)) return error;
  record.measured = feature.name;
  return finish_copy(feature, {}, record);
}

// CADMAN/ALIGN
int N_1908(Co& co, int) {
  FeatureRec features[3];
  for (const int slot : {0, 1, 2})
    if (const int error = CadToFeat(features[slot], word(co, slot), word(co, slot),
                                    slot < 2 ? kWithDirection : kWithPoint))
      return set_status(co, slot, error);
  const auto direction = [&](int i) {
    return (choice(co, 4 + i) ? -1 : 1) * Vec3(features[i].ijk);
  };
  return CadAlignDraw(direction(0), direction(1), features[2].xyz, word(co, 3));
}

bool exists(char prefix, std::string_view name) {
  FeatureRec found;
  return FindNode(with_prefix(prefix, name), found) == kOk;
}

void delete_feature(std::string_view name, int which) {
  enum { kOnlyNominal, kOnlyMeasured };
  if (which != kOnlyMeasured) DelNode(with_prefix(kNominalPrefix, name));
  if (which != kOnlyNominal) DelNode(with_prefix(kMeasuredPrefix, name));
  DelNode(with_prefix(kCommentPrefix, name));
  if (!exists(kNominalPrefix, name) && !exists(kMeasuredPrefix, name))
    DelNode(with_prefix(kLabelPrefix, name));
}

void delete_tables(std::string_view name) {
  for (const CadTableKind& kind : PLOT_TABLE) DelNode(with_prefix(kind.prefix, name));
  DelNode(with_prefix(kCommentPrefix, name));
}

// The name, or for "*" every name of those kinds.
int for_names(std::string_view name, const KindTest& kinds,
              const std::function<void(std::string_view)>& act) {
  if (name != "*") return act(name), kOk;
  const std::vector<std::string> names = names_in_time_order(kinds);
  for (std::size_t i = 0; i < names.size(); ++i) {
    if (const int stop = poll(i)) return stop;
    act(without_prefix(names[i]));
  }
  return kOk;
}

// CADMAN/DELETE
int N_1914(Co& co, int) {
  if (given(co, 0)) {
    if (!given(co, 1)) return set_status(co, 1, kErrAutoArgumentEmpty);
    const auto remove = [&](std::string_view name) { delete_feature(name, choice(co, 1)); };
    if (const int stop = for_names(word(co, 0), is_model_feature, remove)) return stop;
  }
  const auto is_table = [](int32_t id) { return (id & kCadTable) != 0; };
  if (given(co, 2))
    if (const int stop = for_names(word(co, 2), is_table, delete_tables)) return stop;
  return word(co, 0) == "*" && word(co, 2) == "*" ? compact_working_features() : kOk;
}

}  // namespace

void register_model_commands() {
  static constexpr HandlerRow kRows[] = {
      {op::kCadRead, N_1900},     {op::kCadmanCadtofeat, N_1906}, {op::kCadmanFeattocad, N_1907},
      {op::kCadmanAlign, N_1908}, {op::kCadmanWrite, N_1913},     {op::kCadmanDelete, N_1914}};
  add_handlers(kRows);
}

}  // namespace qt7::cad
