// The texts of CAD features and table entries. Name, time and command are the interpreter's.
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/values/values.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/text.h"
#include "qt7/store/features/text_rows.h"

namespace qt7::cad {
namespace {

// Values of a line table that are one of some words.
struct Choice {
  int index;
  int32_t CadLineTable::*field;
  int first_word, words;
};
constexpr Choice kChoices[] = {
    {text_value::line_type, &CadLineTable::type, kLineTypeWords, 3},
    {text_value::line_symbol, &CadLineTable::symbol, kSymbolWords, 4},
    {text_value::line_scale, &CadLineTable::scales, kNoYesWords, 2},
    {text_value::line_direction, &CadLineTable::shows_direction, kNoYesWords, 2}};

const Choice* choice_of(int index) {
  const Choice* choice = std::ranges::find(kChoices, index, &Choice::index);
  return choice == std::end(kChoices) ? nullptr : choice;
}

// The kind of table that has the value; 0 when it is no table's.
int32_t table_with(int index) {
  if (choice_of(index)) return kCadLineTable;
  if (index == text_value::font) return kCadTextTable;
  return index >= text_value::layer_line && index <= text_value::layer_colour ? kCadLayerTable : 0;
}

// The extensions that name a table stand in the order of PLOT_TABLE.
bool names_table(int index) { return index >= text_value::line_table && index <= text_value::view; }
auto& name_field(int index, auto& record) {
  if (index < text_value::layer) return record.table;
  return index == text_value::layer   ? record.layer
         : index == text_value::block ? record.block
                                      : record.view;
}

std::string_view table_name(int index, const CadFeatureRec& record, Tables& tables) {
  const std::string_view own = name_field(index, record);
  const CadLayerTable* layer =
      own.empty() && index < text_value::layer ? tables.layer_of(record) : nullptr;
  if (!layer) return own;
  return index == text_value::line_table ? layer->line_table : layer->text_table;
}

// A name may come with its letter, as LALINE gives it.
int put_table_name(std::string_view text, int32_t id, FixedText<25>& field) {
  if (text.starts_with(table_prefix(id)) && upper(text.substr(1)) == text.substr(1))
    text.remove_prefix(1);
  if (text.empty()) return field = "", kOk;
  return std::min(FindCadTableName(upper(text), id, field), kOk);
}

std::string colour_word(int colour) {
  return colour >= 0 && colour < plot_color_count() ? GetSwitch(kColourWords + colour) : "";
}

std::optional<int> reference_block(const CadFeatureRec& record, int subscript) {
  if (!kind_of(record.id).has(Kind::kHasShape)) return std::nullopt;
  for (int i = 0; i < CadShape::kBlocks; ++i)
    if (record.shape.sw[i] == CadShape::kReference && --subscript <= 0) return i;
  return std::nullopt;
}

// Calls act with the field that keeps a text as it is given.
int with_plain_field(int index, auto& record, int subscript, auto act) {
  const std::optional<int> reference = reference_block(record, subscript);
  if (index == text_value::measured)
    act(record.measured);
  else if (index == text_value::reference && reference)
    act(record.shape.block[*reference].name);
  else if (index == text_value::polyline_file && record.id == kCadPolyline)
    act(record.polyline.file);
  else if (index == text_value::polyline_path && record.id == kCadPolyline)
    act(record.polyline.path);
  else if (index == text_value::text && record.id == kCadText)
    act(record.text.text);
  else
    return kErrExtension;
  return kOk;
}

}  // namespace

int StrCadGetFeatAxisValue(int index, const CadFeatureRec& record, int subscript,
                           std::string& text) {
  if (const int32_t kind = table_with(index)) {
    CadTableRec entry;
    if (const int error = table_of(record, kind, entry)) return error;
    return StrCadGetTableAxisValue(index, entry, text);
  }
  Tables tables;
  if (names_table(index)) return text = without_prefix(table_name(index, record, tables)), kOk;
  if (index == text_value::colour) return text = colour_word(tables.colour_of(record)), kOk;
  return with_plain_field(index, record, subscript, [&](const auto& field) { text = field.str(); });
}

int StrCadPutFeatAxisValue(int index, CadFeatureRec& record, int subscript, std::string_view text) {
  if (const int32_t kind = table_with(index)) {
    CadTableRec entry;
    if (const int error = table_of(record, kind, entry)) return error;
    if (const int error = StrCadPutTableAxisValue(index, entry, text)) return error;
    return UpdateCadTable(entry);
  }
  if (names_table(index))
    return put_table_name(text, PLOT_TABLE[index - text_value::line_table].id,
                          name_field(index, record));
  if (index == text_value::colour)
    return record.colour = static_cast<int16_t>(PlotColorSwitchOffset(upper(text))), kOk;
  return with_plain_field(index, record, subscript, [&](auto& field) { field = text; });
}

int StrCadGetTableAxisValue(int index, const CadTableRec& entry, std::string& text) {
  if (table_with(index) != entry.id) return kErrExtension;
  if (const Choice* choice = choice_of(index)) {
    const int32_t place = entry.line.*choice->field;
    text = place >= 0 && place < choice->words ? GetSwitch(choice->first_word + place) : "";
  } else if (index == text_value::font) {
    text = entry.font.str();
  } else if (index == text_value::layer_colour) {
    text = colour_word(entry.layer.colour);
  } else {
    text =
        (index == text_value::layer_line ? entry.layer.line_table : entry.layer.text_table).str();
  }
  return kOk;
}

int StrCadPutTableAxisValue(int index, CadTableRec& entry, std::string_view text) {
  if (table_with(index) != entry.id) return kErrExtension;
  if (const Choice* choice = choice_of(index)) {
    for (int place = 0; place < choice->words; ++place)
      if (GetSwitch(choice->first_word + place) == upper(text))
        return entry.line.*choice->field = place, kOk;
    return kErrExtension;
  }
  if (index == text_value::layer_line)
    return put_table_name(text, kCadLineTable, entry.layer.line_table);
  if (index == text_value::layer_text)
    return put_table_name(text, kCadTextTable, entry.layer.text_table);
  if (index == text_value::font)
    entry.font = text;
  else
    entry.layer.colour = PlotColorSwitchOffset(upper(text));
  return kOk;
}

}  // namespace qt7::cad
