#include "qt7/screens/arguments/field_widgets.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/text/text.h"
#include "qt7/gui/frame/command_catalogue.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/screens/common/toggles.h"
#include "qt7/screens/macro/input_pools.h"
#include "qt7/screens/macro/recall_screen.h"

namespace qt7 {
namespace {

constexpr int kArrowText = 1216;
constexpr int kLongestKeyin = 24, kLongestQuoted = 79;
constexpr int kMargin = 5, kRow = 27, kLine = 25, kErrorLine = 40, kChoiceRow = 24;
constexpr int kPromptWidth = 313, kInputX = 324, kInputWidth = 193, kArrowX = 524;
constexpr int kBoxWidth = kArrowX + kLine - kInputX, kWideWidth = 540, kTextHeight = 106;

bool is_typed(const Field& field) {
  return field.kind == kKeyinField || field.kind == kQuotedField;
}

}  // namespace

// --- Making them

void FieldWidgets::take_return(Widget input, Widget pressed_in) {
  const auto answer = [this, input] {
    for (std::size_t place = 0; place < fields_.size(); ++place)
      if (input_of(fields_[place]) == input) return on_return_(place);
  };
  XmIsText(pressed_in) ? on_press(pressed_in, answer) : on_return_key(pressed_in, answer);
}

Widget FieldWidgets::make_text(const std::string& name, int longest) {
  Widget text = XtVaCreateWidget(name.c_str(), xmTextWidgetClass, work_, XmNmaxLength, longest,
                                 XmNhighlightThickness, 0, XmNmarginHeight, scaled(2),
                                 XmNmarginWidth, scaled(3), nullptr);
  text_losingFocus(text);
  text_AddFocus(text, nullptr);
  name_window(text);
  on_callback(text, XmNfocusCallback, [text](void*) { select_whole_text(text); });
  take_return(text, text);
  return text;
}

FieldWidgets::ChoiceBox FieldWidgets::make_box(const std::string& name, bool one_of_many,
                                               int toggles) {
  // A word that is set can be taken off again, since many arguments may stay empty.
  ChoiceBox made{
      XtVaCreateWidget(name.c_str(), xmRowColumnWidgetClass, work_, XmNpacking, XmPACK_NONE,
                       XmNradioBehavior, one_of_many, XmNradioAlwaysOne, False, XmNisHomogeneous,
                       False, XmNresizeWidth, False, XmNresizeHeight, False, XmNmarginWidth, 0,
                       XmNmarginHeight, 0, XmNadjustLast, False, nullptr),
      {}};
  SetLabelFGBG(made.box, "ArgScreen", kAddLabel, kBlack, kGray);
  for (int i = 0; i < toggles; ++i) {
    Widget toggle = made.toggles.emplace_back(
        add_toggle(made.box, format_text("%s-%d", name.c_str(), i), "ArgScreen", " ", [](bool) {}));
    XtUnmanageChild(toggle);
    XtVaSetValues(toggle, XmNindicatorSize, scaled(14), XmNspacing, scaled(3), XmNhighlightOnEnter,
                  True, XmNhighlightThickness, 1, XmNmarginWidth, 0, XmNrecomputeSize, False,
                  XmNalignment, XmALIGNMENT_BEGINNING, nullptr);
    if (one_of_many) set_font(toggle, kFont12);
    take_return(made.box, toggle);
  }
  return made;
}

void FieldWidgets::fd_create(const Form& form, std::function<bool()> may_act,
                             std::function<void(std::size_t)> on_return) {
  work_ = form["argWORK"];
  text_window_ = form["argTEXTSW"];
  text_ = form["argTEXT"];
  may_act_ = std::move(may_act);
  on_return_ = std::move(on_return);
  text_vColor(text_, "SBKeyinField", kCyan, kGray);
  text_AddFocus(text_, nullptr);
  for (int i = 0; i < kMostFields; ++i) {
    prompts_[i] =
        XtVaCreateWidget(format_text("fdprompt-%d", i).c_str(), xmPushButtonWidgetClass, work_,
                         XmNalignment, XmALIGNMENT_BEGINNING, XmNrecomputeSize, False,
                         XmNhighlightThickness, 0, XmNshadowThickness, 0, XmNmarginWidth, scaled(8),
                         XmNmarginHeight, 0, XmNtraversalOn, False, nullptr);
    on_press(prompts_[i], [this, i] { arg_prompt_toggle(i); });
    arrows_[i] = XtVaCreateWidget(format_text("fdrecall-%d", i).c_str(), xmArrowButtonWidgetClass,
                                  work_, XmNarrowDirection, XmARROW_LEFT, XmNhighlightThickness, 0,
                                  XmNtraversalOn, False, nullptr);
    SetLabelFGBG(arrows_[i], "RecallPB", kAddLabel, kWhite, kBlue);
    set_tool_tip(arrows_[i], GetTextPtr(kText20, kArrowText));
    on_press(arrows_[i], [this, i] { fd_ListArg(i); });
    name_window(prompts_[i]);
    name_window(arrows_[i]);
  }
  for (int i = 0; i < kFieldsOfKind[kKeyinField]; ++i)
    keyins_.push_back(make_text(format_text("fdkeybd-%d", i), kLongestKeyin));
  for (int i = 0; i < kFieldsOfKind[kQuotedField]; ++i)
    quoted_.push_back(make_text(format_text("fdquote-%d", i), kLongestQuoted));
  for (int i = 0; i < kFieldsOfKind[kSwitchField]; ++i)
    switches_.push_back(make_box(format_text("fdswitch-%d", i), true, kMostWords));
  for (int i = 0; i < kFieldsOfKind[kLettersField]; ++i)
    letters_.push_back(make_box(format_text("fdoption-%d", i), false, kMostLetters));
}

// --- Values

const FieldWidgets::ChoiceBox& FieldWidgets::box_of(const Field& field) const {
  return (field.kind == kSwitchField ? switches_ : letters_)[field.of_kind];
}

Widget FieldWidgets::input_of(const Field& field) const {
  if (is_typed(field)) return (field.kind == kKeyinField ? keyins_ : quoted_)[field.of_kind];
  return field.kind == kTextField ? text_ : box_of(field).box;
}

Widget FieldWidgets::focus_widget(std::size_t place) const {
  const Field& field = fields_[place];
  if (is_typed(field) || field.kind == kTextField) return input_of(field);
  const std::vector<Widget>& toggles = box_of(field).toggles;
  for (std::size_t i = 0; i < field.choices.size(); ++i)
    if (XmToggleButtonGetState(toggles[i])) return toggles[i];
  return toggles[0];
}

std::string FieldWidgets::read(const Field& field) const {
  if (is_typed(field) || field.kind == kTextField) return text_value(input_of(field));
  std::string chosen;
  for (std::size_t i = 0; i < field.choices.size(); ++i)
    if (XmToggleButtonGetState(box_of(field).toggles[i])) chosen += field.choices[i];
  return chosen;
}

void FieldWidgets::fd_setswitchoption(const Field& field, const std::string& value) {
  const std::vector<Widget>& toggles = box_of(field).toggles;
  for (std::size_t i = 0; i < toggles.size(); ++i) {
    const bool used = i < field.choices.size();
    const bool set =
        used && (field.kind == kSwitchField ? value == field.choices[i]
                                            : value.find(field.choices[i]) != value.npos);
    if (used) LabelSetString(toggles[i], field.choices[i]);
    XmToggleButtonSetState(toggles[i], set, False);
  }
}

void FieldWidgets::set_value(const pcd& record, std::size_t place) {
  const Field& field = fields_[place];
  Line& line = lines_[place];
  line.value = field_value(record, field);
  if (is_typed(field) || field.kind == kTextField)
    text_set(input_of(field), line.value);
  else
    fd_setswitchoption(field, upper(line.value));
  line.as_shown = read(field);
}

int FieldWidgets::ManageValidFd(const pcd& record) {
  const int error = fd_InitFields(record, fields_);
  lines_.assign(fields_.size(), {});
  for (std::size_t place = 0; place < fields_.size(); ++place) set_value(record, place);
  return error;
}

void FieldWidgets::show_changed_values(const pcd& record) {
  for (std::size_t place = 0; place < fields_.size(); ++place)
    if (field_value(record, fields_[place]) != lines_[place].value) set_value(record, place);
}

int FieldWidgets::pcd_fdget(pcd& record) {
  std::ranges::fill(record.ArgError, 0);
  for (std::size_t place = 0; place < fields_.size(); ++place) {
    const Field& field = fields_[place];
    Line& line = lines_[place];
    const std::string entered = read(field);
    if (entered == line.as_shown) continue;
    if (const int error = fd_getvalue(record, field, entered))
      return record.ArgError[field.argument] = static_cast<int16_t>(error);
    line.as_shown = entered;
    line.value = field_value(record, field);
  }
  return kOk;
}

// --- Layout

// Answers the height of the field with its prompt.
int FieldWidgets::place_input(const Field& field, int y, int prompt_height) {
  const int below_prompt = prompt_height + 4;
  switch (field.kind) {
    case kKeyinField:
      place(input_of(field), kInputX, y, kInputWidth, kLine);
      return prompt_height + kRow - kLine;
    case kQuotedField:
      place(input_of(field), kMargin, y + below_prompt, kWideWidth, kLine);
      return below_prompt + kRow;
    case kTextField:
      place(text_window_, kMargin, y + below_prompt, kWideWidth, kTextHeight);
      return below_prompt + kTextHeight + 2;
    default:
      const auto [columns, rows] = choice_grid(field);
      const ChoiceBox& box = box_of(field);
      const int width = kBoxWidth / columns, count = static_cast<int>(field.choices.size());
      place(box.box, kInputX, y, kBoxWidth, std::max(rows, 1) * kChoiceRow + 1);
      for (int i = 0; i < std::ssize(box.toggles); ++i) {
        if (i < count)
          place(box.toggles[i], i % columns * width, i / columns * kChoiceRow, width, kChoiceRow);
        manage(box.toggles[i], i < count);
      }
      return std::max(rows * kChoiceRow + 3, prompt_height + kRow - kLine);
  }
}

int FieldWidgets::fd_Manage(const pcd& record, bool with_errors) {
  // The work area would refuse a shown widget any place beyond its present size.
  const std::span<Widget> children = p_GetChildren(work_);
  XtUnmanageChildren(children.data(), static_cast<Cardinal>(children.size()));
  std::vector<Widget> used;
  int y = kMargin;
  for (std::size_t i = 0; i < fields_.size(); ++i) {
    const Field& field = fields_[i];
    lines_[i].error = with_errors ? field_error(record, field) : kOk;
    const int prompt_height = lines_[i].error ? kErrorLine : kLine;
    const bool wide = field.kind == kQuotedField || field.kind == kTextField;
    place(prompts_[i], 0, y, wide ? kWideWidth : kPromptWidth, prompt_height);
    used.insert(used.end(),
                {prompts_[i], field.kind == kTextField ? text_window_ : input_of(field)});
    if (field.has_list()) {
      place(arrows_[i], kArrowX, y, kLine, kLine);
      used.push_back(arrows_[i]);
    }
    y += place_input(field, y, prompt_height);
  }
  show_errors(with_errors);
  if (fields_.empty()) {
    place(prompts_[0], kMargin, kMargin, kWideWidth, kLine);
    SetLabelFGBG(prompts_[0], "ArgScreenPrompt", kReplaceLabel, kBlack, kGray);
    show_fitted(prompts_[0], db_llf(record.major, record.minor) + "  ??", kFont14);
    used.push_back(prompts_[0]);
    y += kRow;
  }
  XtManageChildren(used.data(), static_cast<Cardinal>(used.size()));
  return y;
}

// --- Prompts and lists

void FieldWidgets::fd_dispprompt(std::size_t place) {
  const Line& line = lines_[place];
  SetLabelFGBG(prompts_[place], line.shows_error ? "Errors" : "ArgScreenPrompt", kReplaceLabel,
               kBlack, kGray);
  const std::string& prompt = fields_[place].prompt;
  show_fitted(prompts_[place], line.shows_error ? GetError(line.error) : prompt, kFont14);
}

void FieldWidgets::show_errors(bool on) {
  for (std::size_t place = 0; place < lines_.size(); ++place) {
    lines_[place].shows_error = on && lines_[place].error;
    fd_dispprompt(place);
  }
}

void FieldWidgets::arg_prompt_toggle(std::size_t place) {
  if (place >= lines_.size() || !lines_[place].error) return;
  lines_[place].shows_error = !lines_[place].shows_error;
  fd_dispprompt(place);
}

void FieldWidgets::fd_ListArg(std::size_t place) {
  if (!may_act_() || place >= fields_.size()) return;
  const Field field = fields_[place];
  Widget input = input_of(field);
  GrabTheFocus(input);
  // Records stand in the file that the first argument names; a label may stand before that.
  const Field& first = fields_[fields_[0].letter == 'L' && place > 1 ? 1 : 0];
  recall_entry(
      field.prompt, text_value(input),
      [&](NameList& list) { return list_for_field(field, read(first), list); },
      [input](std::string_view answer, std::string_view name) {
        if (answer == "ok") text_set(input, name);
        GrabTheFocus(input);
      });
}

}  // namespace qt7
