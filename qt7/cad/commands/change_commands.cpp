// CADCH: features that exist get another look, or end at a measured point.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/measured/trim.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/store/features/feature_db.h"

namespace qt7::cad {
namespace {

constexpr int kLastNameSlot = 5;

// False when it follows its layer already.
bool follow_layer(int what, CadFeatureRec& record) {
  enum { kLineTable, kTextTable, kColour, kAll };
  const bool table = what == kAll || what == (record.id == kCadText ? kTextTable : kLineTable);
  const bool colour = what == kAll || what == kColour;
  const bool changes = (table && !record.table.empty()) || (colour && record.colour != 0);
  if (table) record.table = "";
  if (colour) record.colour = 0;
  return changes;
}

void change(const Co& co, std::string_view table, CadFeatureRec& record) {
  switch (co.comm_opt_num) {
    case op::kCadchDisplay:
      record.display = display_mode(choice(co, 0), prefix_of(record));
      break;
    case op::kCadchLayer:
      record.layer = table;
      break;
    case op::kCadchColor:
      record.colour = static_cast<int16_t>(choice(co, 0));
      break;
    case op::kCadchReset:
      follow_layer(choice(co, 0), record);
      break;
    default:
      record.table = table;
  }
}

// CADCH/DISPLAY, LAYER, LINE, TEXT, COLOR and RESET: all features, or none.
int N_1860(Co& co, int) {
  const int32_t code = co.comm_opt_num;
  FixedText<25> table;
  if (code == op::kCadchLayer || code == op::kCadchLine || code == op::kCadchText) {
    const int32_t id = code == op::kCadchLayer  ? kCadLayerTable
                       : code == op::kCadchLine ? kCadLineTable
                                                : kCadTextTable;
    if (const int error = read_table_name(co, 0, id, table)) return error;
  }
  std::vector<CadFeatureRec> records;
  for (int slot = 1; slot <= kLastNameSlot; ++slot) {
    if (!given(co, slot)) continue;
    CadFeatureRec& record = records.emplace_back();
    if (const int error = read_feature(co, slot, kAnyKind, record)) return error;
    if (code == (record.id == kCadText ? op::kCadchLine : op::kCadchText))
      return set_status(co, slot, kErrFeatureKind);
  }
  for (const CadFeatureRec& before : records) {
    CadFeatureRec record = before;
    change(co, table, record);
    if (std::memcmp(&record, &before, sizeof record) != 0)
      if (const int error = store(record)) return error;
    erase(before);
    CadDisplayFeature(record);
  }
  return kOk;
}

// CADCH/RESETALL
int N_1866(Co& co, int) {
  std::vector<FixedText<25>> layers;
  for (int slot = 1; slot <= kLastNameSlot && given(co, slot); ++slot)
    if (const int error = FindCadTableName(co.ar[slot].arg, kCadLayerTable, layers.emplace_back()))
      return set_status(co, slot, error);
  bool changed = false;
  const int result = visit_features([&](CadFeatureRec& record) {
    if (std::ranges::count(layers, record.layer) == 0 || !follow_layer(choice(co, 0), record))
      return kOk;
    changed = true;
    return store(record);
  });
  return result == kOk && changed ? CadRedraw(false) : result;
}

// CADCH/TRIM and TRIM2
int N_1850(Co& co, int) {
  std::vector<CadFeatureRec> records(co.comm_opt_num == op::kCadchTrim2 ? 2 : 1);
  int slot = 0;
  for (CadFeatureRec& record : records)
    if (const int error = read_feature(co, slot++, kAnyKind, record)) return error;
  FeatureRec measured;
  if (const int error = GetFeatData(co.ar[slot].arg, 0, 0, measured))
    return set_status(co, slot, error);
  return trim(records, measured);
}

}  // namespace

void register_change_commands() {
  static constexpr HandlerRow kRows[] = {
      {op::kCadchTrim, N_1850},  {op::kCadchTrim2, N_1850}, {op::kCadchDisplay, N_1860},
      {op::kCadchLayer, N_1860}, {op::kCadchLine, N_1860},  {op::kCadchText, N_1860},
      {op::kCadchColor, N_1860}, {op::kCadchReset, N_1860}, {op::kCadchResetall, N_1866}};
  add_handlers(kRows);
}

}  // namespace qt7::cad
