#include "qt7/cad/model/records.h"

#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/ipc/station.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"

namespace qt7::cad {
namespace {

constexpr std::size_t kItemsBetweenPolls = 20;
constexpr int kFirstFontWord = 561, kLastFontWord = 584;

template <typename Record>
int load_record(std::string_view name, int32_t flag, Record& record) {
  FeatureRec found;
  if (const int error = FindNode(name, found)) return error;
  if (in_memory_only(found.id) || !(found.id & flag)) return kErrFeatureKind;
  if (const int error = read_working_feature(found.FeatOffset, found)) return error;
  record = std::bit_cast<Record>(found);
  return kOk;
}

template <typename Record>
int store_record(Record& record) {
  auto stored = std::bit_cast<FeatureRec>(record);
  const int result = store_feature(stored);
  record = std::bit_cast<Record>(stored);
  return result;
}

int load_feature(std::string_view name, CadFeatureRec& record) {
  // The name tree understands both marks.
  if (!name.empty() && std::string_view("'`pm").find(name[0]) != name.npos)
    return load(name, record);
  const char prefix = WhichCadPrefix();
  if (prefix != kAnyPrefix) return load(with_prefix(prefix, name), record);
  const int result = load(with_prefix(kNominalPrefix, name), record);
  return result == kErrNoFeature ? load(with_prefix(kMeasuredPrefix, name), record) : result;
}

bool meets(const CadFeatureRec& record, int32_t need) {
  if (need != kWithDirection && need != kWithPoint) return need == kAnyKind || need == record.id;
  if (need == kWithDirection && record.id == kCadPoint)
    return record.comm_opt_num == op::kCadPointv;
  return kind_of(record.id).has(Kind::kPlaced);
}

void reverse_directions(CadShape& shape) {
  for (int i = 0; i < CadShape::kBlocks; ++i)
    if (shape.sw[i] == CadShape::kDirection)
      (-Vec3(shape.block[i].xyz)).copy_to(shape.block[i].xyz);
}

// A text table's name may be that of a plot font.
bool CheckTextTableFonts(std::string_view name) {
  for (int word = kFirstFontWord; word <= kLastFontWord; ++word)
    if (GetSwitch(word) == name || GetSwitchENG(word) == name) return true;
  return false;
}

int store_waiting_comment(std::string_view name) {
  if (state().CadTransComment.empty()) return kOk;
  CadFeatureRec comment;
  comment.name = with_prefix(kCommentPrefix, name);
  comment.id = kCadComment;
  comment.comment = std::exchange(state().CadTransComment, {});
  return store(comment);
}

int take_table(std::string_view given, std::string_view usual, int32_t id, bool is_new,
               FixedText<25>& field) {
  if (!given.empty()) return std::min(FindCadTableName(given, id, field), kOk);
  const int32_t usual_id = id == kCadLayerTable ? kCadLayerTable : kCadLineTable;
  if (is_new && !usual.empty()) field = with_prefix(table_prefix(usual_id), usual);
  return kOk;
}

}  // namespace

char table_prefix(int32_t id) {
  return std::ranges::find(PLOT_TABLE, id, &CadTableKind::id)->prefix;
}

int load(std::string_view name, CadFeatureRec& record) {
  return load_record(name, kCadFeature, record);
}
int load(std::string_view name, CadTableRec& record) {
  return load_record(name, kCadTable, record);
}
int store(CadFeatureRec& record) { return store_record(record); }
int store(CadTableRec& record) { return store_record(record); }

int FindCadFeature(std::string_view name, int32_t need, CadFeatureRec& record) {
  const bool reversed = name.starts_with('-');
  if (reversed || name.starts_with('+')) name.remove_prefix(1);
  if (const int error = load_feature(name, record)) return error_about(error, name);
  if (!meets(record, need)) return error_about(kErrFeatureKind, name);
  if (reversed && kind_of(record.id).has(Kind::kHasShape)) reverse_directions(record.shape);
  return kOk;
}

int FindCadTableName(std::string_view name, int32_t id, FixedText<25>& stored_name) {
  if (name.size() > kLongestName) return kErrIndexExpression;
  const std::string full = with_prefix(table_prefix(id), name);
  FeatureRec found;
  const int result = FindNode(full, found);
  const bool may_follow = id == kCadLineTable || id == kCadTextTable || id == kCadLayerTable;
  if (result != kOk && !may_follow) return error_about(result, name);
  stored_name = full;
  return result == kOk ? kOk : kNotDefinedYet;
}

std::vector<std::string> names_in_time_order(const KindTest& wanted) {
  std::vector<NamedFeature> found;
  for_each_feature([&](const NamedFeature& feature) {
    if (wanted(feature.id)) found.push_back(feature);
  });
  std::ranges::sort(found, [](const NamedFeature& a, const NamedFeature& b) {
    return a.time != b.time ? a.time > b.time : a.name < b.name;
  });
  std::vector<std::string> names;
  names.reserve(found.size());
  for (const NamedFeature& feature : found) names.emplace_back(feature.name);
  return names;
}

bool is_model_feature(int32_t id) {
  return (id & kCadFeature) && id != kCadComment && id != kCadNameLabel;
}

int poll(std::size_t item) {
  return item % kItemsBetweenPolls == 0 ? the_station().CheckForAction("CAD model") : kOk;
}

const CadTableRec* Tables::find(std::string_view name, int32_t id) {
  if (name.empty()) return nullptr;
  auto place = known_.find(name);
  if (place == known_.end()) {
    place = known_.emplace(name, std::nullopt).first;
    if (CadTableRec record; load(name, record) == kOk) place->second = record;
  }
  return place->second && place->second->id == id ? &*place->second : nullptr;
}

const CadLayerTable* Tables::layer_of(const CadFeatureRec& record) {
  const CadTableRec* found = find(record.layer, kCadLayerTable);
  return found ? &found->layer : nullptr;
}

const CadLineTable* Tables::line_table_of(const CadFeatureRec& record) {
  const CadTableRec* found = find(record.table, kCadLineTable);
  if (const CadLayerTable* layer = found ? nullptr : layer_of(record))
    found = find(layer->line_table, kCadLineTable);
  return found ? &found->line : nullptr;
}

int Tables::colour_of(const CadFeatureRec& record) {
  const CadLayerTable* layer = record.colour == 0 ? layer_of(record) : nullptr;
  return layer ? layer->colour : record.colour;
}

std::string Tables::font_named(std::string_view table) {
  if (const CadTableRec* found = find(table, kCadTextTable)) return found->font.str();
  const std::string_view name = without_prefix(table);
  return !name.empty() && CheckTextTableFonts(name) ? std::string(name) : "";
}

std::string Tables::font_of(const CadFeatureRec& record) {
  const std::string own = font_named(record.table);
  const CadLayerTable* layer = own.empty() ? layer_of(record) : nullptr;
  return layer ? font_named(layer->text_table) : own;
}

bool Tables::IsCadFeatureDisplayed(const CadFeatureRec& record) {
  if (!record.block.empty() || record.display == kCadHidden) return false;
  if (record.id == kCadNameLabel) return true;
  int display = record.display;
  if (display >= kCadByLayer) {
    const CadLayerTable* layer = layer_of(record);
    display = layer ? layer->display : int{kCadHidden};
  }
  return display == kCadBoth || (display == kCadNominals && prefix_of(record) == kNominalPrefix) ||
         (display == kCadMeasured && prefix_of(record) == kMeasuredPrefix);
}

CadDisplay display_mode(int display, char prefix) {
  if (display == Appearance::kHidden) return kCadHidden;
  if (display != Appearance::kShown) return kCadByLayer;
  return prefix == kMeasuredPrefix ? kCadMeasured : kCadNominals;
}

int InitCadFeature(const NewFeature& wanted, CadFeatureRec& record, int& refused) {
  enum { kLayerArgument = 1, kTableArgument };
  if (wanted.name.size() > kLongestName) return error_about(kErrIndexExpression, wanted.name);
  const std::string name = with_prefix(wanted.prefix, wanted.name);
  const bool is_new = wanted.anew || load(name, record) != kOk || record.id != wanted.id;
  if (is_new) record = {};
  record.name = name;
  record.id = wanted.id;
  record.comm_opt_num = wanted.code;
  record.shape = {};

  const Appearance& given = wanted.appearance;
  const Appearance& usual = defaults_of(wanted.prefix).appearance;
  if (const int error = take_table(given.layer, usual.layer, kCadLayerTable, is_new, record.layer))
    return refused = kLayerArgument, error;
  if (const int error =
          take_table(given.table, usual.table, kind_of(wanted.id).table, is_new, record.table))
    return refused = kTableArgument, error;
  record.colour = static_cast<int16_t>(given.colour.value_or(usual.colour.value_or(record.colour)));
  record.display = display_mode(given.display.value_or(*usual.display), wanted.prefix);
  state().CadIsActive = true;
  return is_new ? store_waiting_comment(wanted.name) : kOk;
}

}  // namespace qt7::cad
