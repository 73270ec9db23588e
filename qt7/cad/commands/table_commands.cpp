// CADTABLE: line styles, fonts, layers, blocks and views, which features name.
#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/values/values.h"

namespace qt7::cad {
namespace {

// An entry that is defined again keeps its comment, and a layer whether it is shown.
int InitCadTable(Co& co, const CadTableKind& kind, CadTableRec& entry) {
  std::string name;
  if (const int error = read_label(co, name)) return error;
  if (name.size() > kLongestName) return kErrIndexExpression;
  entry.name = with_prefix(kind.prefix, name);
  entry.id = kind.id;
  entry.comm_opt_num = kind.code;
  entry.CommAddr = static_cast<int32_t>(co.CommOffset);
  CadTableRec before;
  const bool is_new = load(entry.name, before) != kOk;
  entry.comment = is_new ? std::exchange(state().CadTransComment, {}) : before.comment.str();
  if (kind.id == kCadLayerTable) {
    const int first = activity().DisplayOfFeatureOverride ? kCadHidden : kCadMeasured;
    entry.layer.display = is_new ? first : before.layer.display;
  }
  state().CadIsActive = true;
  return kOk;
}

int read_font(Co& co, CadTableRec& entry) {
  std::string font;
  if (const int error = read_text(co, 0, font)) return error;
  entry.font = font;
  return kOk;
}

int read_tables(Co& co, CadTableRec& entry) {
  if (entry.id == kCadLayerTable) entry.layer.colour = choice(co, 2);
  if (const int error = read_table_name(co, 0, kCadLineTable, entry.layer.line_table)) return error;
  return read_table_name(co, 1, kCadTextTable, entry.layer.text_table);
}

// Its layer must exist.
int read_block(Co& co, CadTableRec& entry) {
  CadCo2Stored(co, 1, kAsPoint).copy_to(entry.block.base);
  return set_status(co, 0, FindCadTableName(co.ar[0].arg, kCadLayerTable, entry.block.layer));
}

int read_entry(Co& co, CadTableRec& entry) {
  switch (entry.id) {
    case kCadLineTable:
      entry.line = {choice(co, 0),    choice(co, 1),   choice(co, 2), choice(co, 3), 0,
                    length_mm(co, 4), choice(co, 5, 1)};
      return kOk;
    case kCadTextTable:
      return read_font(co, entry);
    case kCadBlockTable:
      return read_block(co, entry);
    case kCadViewTable:
      return kOk;
    default:
      return read_tables(co, entry);
  }
}

int define_table(Co& co, int) {
  CadTableRec entry;
  const CadTableKind& kind = *std::ranges::find(PLOT_TABLE, co.comm_opt_num, &CadTableKind::code);
  if (const int error = InitCadTable(co, kind, entry)) return error;
  if (const int error = read_entry(co, entry)) return error;
  return UpdateCadTable(entry);
}

}  // namespace

void register_table_commands() {
  std::vector<HandlerRow> rows;
  for (const CadTableKind& kind : PLOT_TABLE) rows.push_back({kind.code, define_table});
  add_handlers(rows);
}

}  // namespace qt7::cad
