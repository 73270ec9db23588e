// The texts of CAD features and table entries. Name, time and command are the interpreter's.
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/values/values.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/text/text.h"

namespace qt7::cad {
namespace {

// clang-format off
enum Index {
  kFeat = 5, kTLine, kTText, kTDim, kTFcb, kTLayer, kTBlock, kTView, kColor, kRef, kPolyN, kPolyP,
  kText, kLiType = 20, kLiSym, kLiScale, kTeXlfd, kLaLine, kLaText, kLaColor, kLiDv = 28
};
// clang-format on

// Values of a line table that are one of some words.
struct Choice {
  int index;
  int32_t CadLineTable::*field;
  int first_word, words;
};
constexpr Choice kChoices[] = {{kLiType, &CadLineTable::type, kLineTypeWords, 3},
                               {kLiSym, &CadLineTable::symbol, kSymbolWords, 4},
                               {kLiScale, &CadLineTable::scales, kNoYesWords, 2},
                               {kLiDv, &CadLineTable::shows_direction, kNoYesWords, 2}};

const Choice* choice_of(int index) {
  const Choice* choice = std::ranges::find(kChoices, index, &Choice::index);
  return choice == std::end(kChoices) ? nullptr : choice;
}

// The kind of table that has the value; 0 when it is no table's.
int32_t table_with(int index) {
  if (choice_of(index)) return kCadLineTable;
  if (index == kTeXlfd) return kCadTextTable;
  return index >= kLaLine && index <= kLaColor ? kCadLayerTable : 0;
}

// The extensions that name a table stand in the order of PLOT_TABLE.
bool names_table(int index) { return index >= kTLine && index <= kTView; }
auto& name_field(int index, auto& record) {
  if (index < kTLayer) return record.table;
  return index == kTLayer ? record.layer : index == kTBlock ? record.block : record.view;
}

std::string_view table_name(int index, const CadFeatureRec& record, Tables& tables) {
  const std::string_view own = name_field(index, record);
  const CadLayerTable* layer = own.empty() && index < kTLayer ? tables.layer_of(record) : nullptr;
  if (!layer) return own;
  return index == kTLine ? layer->line_table : layer->text_table;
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
  if (index == kFeat)
    act(record.measured);
  else if (index == kRef && reference)
    act(record.shape.block[*reference].name);
  else if (index == kPolyN && record.id == kCadPolyline)
    act(record.polyline.file);
  else if (index == kPolyP && record.id == kCadPolyline)
    act(record.polyline.path);
  else if (index == kText && record.id == kCadText)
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
  if (index == kColor) return text = colour_word(tables.colour_of(record)), kOk;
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
    return put_table_name(text, PLOT_TABLE[index - kTLine].id, name_field(index, record));
  if (index == kColor)
    return record.colour = static_cast<int16_t>(PlotColorSwitchOffset(upper(text))), kOk;
  return with_plain_field(index, record, subscript, [&](auto& field) { field = text; });
}

int StrCadGetTableAxisValue(int index, const CadTableRec& entry, std::string& text) {
  if (table_with(index) != entry.id) return kErrExtension;
  if (const Choice* choice = choice_of(index)) {
    const int32_t place = entry.line.*choice->field;
    text = place >= 0 && place < choice->words ? GetSwitch(choice->first_word + place) : "";
  } else if (index == kTeXlfd) {
    text = entry.font.str();
  } else if (index == kLaColor) {
    text = colour_word(entry.layer.colour);
  } else {
    text = (index == kLaLine ? entry.layer.line_table : entry.layer.text_table).str();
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
  if (index == kLaLine) return put_table_name(text, kCadLineTable, entry.layer.line_table);
  if (index == kLaText) return put_table_name(text, kCadTextTable, entry.layer.text_table);
  if (index == kTeXlfd)
    entry.font = text;
  else
    entry.layer.colour = PlotColorSwitchOffset(upper(text));
  return kOk;
}

}  // namespace qt7::cad
