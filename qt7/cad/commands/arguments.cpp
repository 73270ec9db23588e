#include "qt7/cad/commands/arguments.h"

#include "qt7/interpreter/values/argument_values.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::cad {

Vec3 CadCo2Stored(const Co& co, int slot, Quantity quantity) {
  return CadDisplayed2Store3({co.ar[slot].u.d, co.ar[slot + 1].u.d, co.ar[slot + 2].u.d}, quantity);
}

int read_text(Co& co, int slot, std::string& text) {
  return set_status(co, slot, GetStringArg(co, slot, text));
}

int read_feature(Co& co, int slot, int32_t need, CadFeatureRec& record) {
  return set_status(co, slot, FindCadFeature(co.ar[slot].arg, need, record));
}

int read_table_name(Co& co, int slot, int32_t id, FixedText<25>& field) {
  if (!given(co, slot)) return kOk;
  return set_status(co, slot, std::min(FindCadTableName(co.ar[slot].arg, id, field), kOk));
}

Appearance read_appearance(const Co& co, int slot) {
  Appearance appearance;
  if (given(co, slot)) appearance.display = choice(co, slot);
  appearance.layer = word(co, slot + 1);
  appearance.table = word(co, slot + 2);
  if (given(co, slot + 3)) appearance.colour = choice(co, slot + 3);
  return appearance;
}

int read_label(Co& co, std::string& name) {
  name = co.Label.str();
  int result = name.empty() ? kErrLabelMissing : fix_feature_name(name);
  name = GetElementName(name);
  const bool marked = name.starts_with('`') || name.starts_with('\'');
  if (result == kOk && name.size() - marked > kLongestName) result = kErrIndexExpression;
  co.LabelStatus = static_cast<int16_t>(result);
  return result;
}

int begin_feature(Co& co, int slot, NewFeature wanted, CadFeatureRec& record) {
  if (wanted.name.starts_with('`') || wanted.name.starts_with('\'')) {
    wanted.prefix = wanted.name[0] == '`' ? kMeasuredPrefix : kNominalPrefix;
    wanted.name.erase(0, 1);
  }
  wanted.appearance = read_appearance(co, slot);
  int refused = 0;
  const int result = InitCadFeature(wanted, record, refused);
  record.CommAddr = static_cast<int32_t>(co.CommOffset);
  return refused ? set_status(co, slot + refused, result) : result;
}

}  // namespace qt7::cad
