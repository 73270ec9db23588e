#include "qt7/screens/macro/input_kinds.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/text/number_text.h"
#include "qt7/gui/macro/language/variables.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/screens/common/scroll_text.h"
#include "qt7/screens/macro/name_list_view.h"
#include "qt7/screens/macro/recall_screen.h"

namespace qt7 {
namespace {

constexpr int kRow = InputPools::kRow, kLine = InputPools::kLine;
constexpr int kWholeLine = 545, kFieldX = 357, kArrowX = 512, kLongestTyped = 24;
constexpr int kListHeight = 210, kListWidth = 295, kDataWidth = 220;
constexpr int kDisplayRows = 10, kDisplayColumns = 55;
constexpr int kFirstColumn = 40, kColumn = 165, kButtonWidth = 150;

using CounterFields = std::array<Widget, kCounterItems>;

struct Layout {
  Form form;
  InputPools* pools = nullptr;
  std::function<bool()> may_act;
  std::function<void()> changed;
  NameListView single, several;
  ScrollText display;

  int y = 0;
  std::vector<std::pair<Widget, std::string>> typed;  // fields and their variables
  std::vector<CounterFields> counters;
  std::size_t next_counter = 0;
  std::vector<Widget> multi_buttons;
  std::size_t multi_item = 0;
  std::string multi_value;
};
Layout IW;

void show_chosen(Widget button, bool on) {
  SetLabelFGBG(button, on ? "ArgScreenPBON" : "ArgScreenPBOFF", kReplaceLabel, kBlack,
               on ? kGreen : kGray);
}

// --- Fields

Widget add_field(int x, const std::string& variable) {
  Widget field = IW.pools->field(x, IW.y, vartab_map(variable), kLongestTyped);
  if (!variable.empty()) IW.typed.emplace_back(field, variable);
  return field;
}

Widget add_prompted_field(const InputItem& item) {
  IW.pools->prompt(item.prompt, IW.y);
  Widget field = add_field(kFieldX, item.variable);
  IW.y += kRow;
  return field;
}

void ManageInputKEYIN(InputEntry& entry) { add_prompted_field(entry.items[0]); }

void keyrecall_ListArg(Widget field, const InputItem& item) {
  GrabTheFocus(field);
  recall_entry(
      item.prompt, text_value(field),
      [&](NameList& list) { return ListKeyRecall(item.types, list); },
      [field](std::string_view answer, std::string_view name) {
        if (answer == "ok") text_set(field, name);
      });
}

void ManageInputKEYRECALL(InputEntry& entry) {
  const int y = IW.y;
  Widget field = add_prompted_field(entry.items[0]);
  IW.pools->arrow(kArrowX, y, [field, item = entry.items[0]] { keyrecall_ListArg(field, item); });
}

void ManageInputGETCOUNTER(InputEntry& entry) {
  constexpr int kUnderPrompt = 33;
  CounterFields& fields = IW.counters.emplace_back();
  for (std::size_t i = 0; i < kCounterItems; ++i) {
    const InputItem item = i < entry.items.size() ? entry.items[i] : InputItem{};
    const int column = static_cast<int>(i % 3);
    if (!entry.in_two_rows()) {
      if (!item.variable.empty()) fields[i] = add_prompted_field(item);
      continue;
    }
    if (column == 0) IW.pools->prompt(item.prompt, std::exchange(IW.y, IW.y + kUnderPrompt));
    fields[i] = add_field(kFirstColumn + column * kColumn, item.variable);
    if (column == 2) IW.y += kRow;
  }
}

// --- Lists

void add_part(const char* name, int x, int width) {
  place(IW.form[name], x, IW.y, width, kListHeight - 5);
  IW.pools->use(IW.form[name]);
}

void add_list(const char* name, int x) {
  add_part(name, x, kListWidth);
  add_part("aRECALLDATAframe", x + kListWidth + 10, kDataWidth);
}

void add_heading(const InputEntry& entry) {
  IW.pools->prompt(entry.items[0].prompt, IW.y, kWholeLine);
  IW.y += kLine;
}

void ManageInputRECALL(InputEntry& entry) {
  add_heading(entry);
  add_list(entry.kind == InputKind::kRecallMany ? "aMULTIPLESW" : "aRECALLSW", 20);
  IW.y += kListHeight;
}

// A list that can't be made is empty, and the screen says why.
void fill(NameListView& view, const InputItem& item) {
  NameList list;
  if (const int error = list_recall_types(item.types, list); error < 0) MI.error = GetError(error);
  view.fill(list, static_cast<unsigned char>(item.types[0]));
}

void InputRecallOk(const InputEntry& entry, const std::string& name) {
  const bool multi = entry.kind == InputKind::kMulti;
  if (multi) {
    IW.multi_value = name;
    LabelSetString(IW.multi_buttons[IW.multi_item], name);
  }
  choose_value(entry.items[multi ? IW.multi_item : 0].variable, name);
}

void SetRecallList(const InputEntry& entry, const InputItem& item, const std::string& current) {
  fill(IW.single, item);
  if (!IW.single.empty()) InputRecallOk(entry, IW.single.choose(IW.single.place_of(current)));
}

void ChooseInputRECALL(InputEntry& entry) {
  SetRecallList(entry, entry.items[0], vartab_map(entry.items[0].variable));
}

void ChooseInputRECALLMANY(InputEntry& entry) {
  fill(IW.several, entry.items[0]);
  entry.chosen = IW.several.chosen();
}

void ChooseInputMULTI(InputEntry& entry) {
  if (IW.multi_item >= entry.items.size()) IW.multi_item = 0;
  for (std::size_t i = 0; i < IW.multi_buttons.size(); ++i)
    show_chosen(IW.multi_buttons[i], i == IW.multi_item);
  const InputItem& item = entry.items[IW.multi_item];
  if (const std::string value = vartab_map(item.variable); !value.empty()) IW.multi_value = value;
  SetRecallList(entry, item, IW.multi_value);
}

void InputMulti(std::size_t item) {
  IW.multi_item = item;
  if (InputEntry* entry = exclusive_entry()) ChooseInputMULTI(*entry);
  IW.changed();
}

void ManageInputMULTI(InputEntry& entry) {
  constexpr int kItemWidth = 205;
  add_list("aRECALLSW", 220);
  int y = IW.y;
  for (std::size_t i = 0; i < entry.items.size(); ++i, y += kLine + kRow) {
    IW.pools->prompt(entry.items[i].prompt, y, kItemWidth + 10);
    Widget button = IW.pools->multi_button(i, [i] { InputMulti(i); });
    place(button, 5, y + kLine, kItemWidth, kLine);
    LabelSetString(button, vartab_map(entry.items[i].variable));
    IW.multi_buttons.push_back(button);
  }
  IW.y = std::max(y, IW.y + kListHeight);
}

void xinputcmds_recall(void*) {
  const InputEntry* entry = exclusive_entry();
  if (!entry || !IW.may_act()) return;
  for (const std::string& name : IW.single.chosen()) {
    IW.single.tell_about(name);
    InputRecallOk(*entry, name);
  }
  IW.changed();
}

void xinputcmds_recallmulti(void* reason) {
  InputEntry* entry = exclusive_entry();
  if (!entry || !IW.may_act()) return;
  entry->chosen = IW.several.chosen();
  if (reason) IW.several.tell_about(xms_value(static_cast<XmListCallbackStruct*>(reason)->item));
}

// --- Options and texts

// False for an icon that is missing.
bool dress_option(Widget button, const MacroValue& option, int& width, int& height) {
  constexpr int kAroundIcon = 20;
  width = kButtonWidth;
  height = kLine;
  const auto* icon = std::get_if<FileName>(&option);
  if (!icon) {
    XtVaSetValues(button, XmNlabelType, XmSTRING, nullptr);
    LabelSetString(button, text_of(option));
    return true;
  }
  const Pixmap picture = CachCodePixmap(icon->text, 'B', kIconButton, width, height);
  if (!picture) return MI.error = GetError(kErrIcon) + ": " + icon->text, false;
  XtVaSetValues(button, XmNlabelType, XmPIXMAP, XmNlabelPixmap, picture, nullptr);
  width = unscaled(width) + kAroundIcon;
  height = unscaled(height) + kAroundIcon;
  return true;
}

void InputSelect(std::size_t place, std::size_t option, const std::vector<Widget>& buttons) {
  if (place >= MI.entries.size() || option >= MI.entries[place].options.size()) return;
  for (std::size_t i = 0; i < buttons.size(); ++i) show_chosen(buttons[i], i == option);
  choose_option(MI.entries[place], option);
  IW.changed();
}

void ManageInputSELECT(InputEntry& entry) {
  constexpr int kLastColumn = 370, kEndOfRow = 500;
  const bool below = entry.options.size() > 1;
  IW.pools->prompt(entry.items[0].prompt, IW.y, below ? kWholeLine : InputPools::kPromptWidth);
  if (below) IW.y += kLine;
  IW.pools->next_select_group();
  const std::size_t entry_place = &entry - MI.entries.data();
  const auto buttons = std::make_shared<std::vector<Widget>>(entry.options.size());
  int x = below ? kFirstColumn : InputPools::kPromptWidth + kFirstColumn, row = kRow;
  for (std::size_t i = 0; i < entry.options.size(); ++i) {
    if (text_of(entry.options[i]).empty()) {
      x = std::max(x, kLastColumn);
      continue;
    }
    Widget button = (*buttons)[i] =
        IW.pools->select_button(i, [=] { InputSelect(entry_place, i, *buttons); });
    int width = 0, height = 0;
    if (!dress_option(button, entry.options[i], width, height)) {
      IW.pools->give_back_last();
      break;
    }
    place(button, x, IW.y, width, height);
    show_chosen(button, i == entry.current);
    const bool is_icon = std::holds_alternative<FileName>(entry.options[i]);
    x += is_icon ? width + 30 : kColumn;
    row = std::max(row, height + 10);
    if (x <= kEndOfRow) continue;
    x = kFirstColumn;
    IW.y += std::exchange(row, kRow);
  }
  if (x > kFirstColumn) IW.y += row;
}

void ManageInputDISPLAY(InputEntry& entry) {
  add_heading(entry);
  add_part("aDISPLAYform", 5, kWholeLine);
  IW.y += kListHeight;
}

void ChooseInputDISPLAY(InputEntry& entry) {
  const auto* file = std::get_if<FileName>(&entry.shown);
  if (!file) return IW.display.show_text(text_of(entry.shown));
  if (const int error = IW.display.show_file(file->text))
    IW.display.show_text(GetError(error) + ":\n" + file->text);
}

struct KindRow {
  InputKind kind;
  void (*lay_out)(InputEntry&);
  void (*choose)(InputEntry&) = nullptr;
};
constexpr KindRow inputProc[] = {
    {InputKind::kGetCounter, ManageInputGETCOUNTER},
    {InputKind::kDisplay, ManageInputDISPLAY, ChooseInputDISPLAY},
    {InputKind::kKeyRecall, ManageInputKEYRECALL},
    {InputKind::kRecall, ManageInputRECALL, ChooseInputRECALL},
    {InputKind::kMulti, ManageInputMULTI, ChooseInputMULTI},
    {InputKind::kSelect, ManageInputSELECT},
    {InputKind::kKeyin, ManageInputKEYIN},
    {InputKind::kRecallMany, ManageInputRECALL, ChooseInputRECALLMANY},
};

const KindRow& row_of(const InputEntry& entry) {
  return *std::ranges::find(inputProc, entry.kind, &KindRow::kind);
}

}  // namespace

void input_kinds_create(const Form& form, InputPools& pools, std::function<bool()> may_act,
                        std::function<void()> changed) {
  IW = {};
  IW.form = form;
  IW.pools = &pools;
  IW.may_act = std::move(may_act);
  IW.changed = std::move(changed);
  IW.single = NameListView(form["aRECALL"], form["aRECALLDATA"], true);
  IW.several = NameListView(form["aMULTIPLE"], form["aRECALLDATA"], true);
  on_callback(form["aRECALL"], XmNbrowseSelectionCallback, xinputcmds_recall);
  on_callback(form["aMULTIPLE"], XmNmultipleSelectionCallback, xinputcmds_recallmulti);
  IW.display.create(form["aDISPLAY"], form["aDISPLAYBAR"], kDisplayRows, kDisplayColumns);
}

int MI_manage(bool again) {
  if (!again) {
    IW.next_counter = IW.multi_item = 0;
    IW.multi_value.clear();
    XmListDeselectAllItems(IW.several.list());
  }
  MI_unmanage();
  IW.y = 0;
  IW.typed.clear();
  IW.counters.clear();
  IW.multi_buttons.clear();
  IW.pools->begin();
  for (InputEntry& entry : MI.entries) row_of(entry).lay_out(entry);
  IW.pools->finish();
  return IW.y;
}

void MI_unmanage() { IW.display.close(); }

void MI_choose() {
  for (InputEntry& entry : MI.entries)
    if (const auto choose = row_of(entry).choose) choose(entry);
}

int MI_get() {
  for (const auto& [field, variable] : IW.typed)
    if (const int error = stored(vartab_rput(variable, text_value(field)))) return error;
  return kOk;
}

bool IsGETCOUNTER() { return !IW.counters.empty(); }

void MarkGETCOUNTER(const double hit[6]) {
  constexpr int kWidth = 11;
  if (!IsGETCOUNTER()) return;
  const CounterFields& fields = IW.counters[IW.next_counter++ % IW.counters.size()];
  for (std::size_t i = 0; i < fields.size(); ++i)
    if (fields[i]) text_set(fields[i], fixed_text(hit[i], kWidth, cv()->decimals));
  if (const auto first = std::ranges::find_if(fields, [](Widget w) { return w != nullptr; });
      first != fields.end())
    GrabTheFocus(*first);
}

}  // namespace qt7
