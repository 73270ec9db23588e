#include "qt7/screens/macro/input_pools.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7 {
namespace {

constexpr int kArrowText = 1216, kArrowSize = 29;
constexpr int kAmpleWidth = 800, kAmpleHeight = 5000;

}  // namespace

void select_whole_text(Widget field) {
  XmTextSetSelection(field, 0, XmTextGetLastPosition(field), CurrentTime);
  // Motif adds the same destroy callback with every selection, and these fields live for ever.
  XtCallbackList list = nullptr;
  XtVaGetValues(field, XmNdestroyCallback, &list, nullptr);
  std::vector<std::pair<XtCallbackProc, XtPointer>> seen, repeated;
  for (; list && list->callback; ++list) {
    const std::pair entry(list->callback, list->closure);
    (std::ranges::count(seen, entry) ? repeated : seen).push_back(entry);
  }
  for (const auto& [callback, closure] : repeated)
    XtRemoveCallback(field, XmNdestroyCallback, callback, closure);
}

void InputPools::make(Button& button, const std::string& name, bool arrow) {
  button.widget =
      XtVaCreateWidget(name.c_str(), arrow ? xmArrowButtonWidgetClass : xmPushButtonWidgetClass,
                       work_, XmNtraversalOn, False, XmNhighlightThickness, 0, nullptr);
  name_window(button.widget);
  on_press(button.widget, [this, &button] {
    if (const Action action = button.action; action && may_act_()) action();
  });
}

void InputPools::create(Widget work, std::function<bool()> may_act, Action last_return) {
  work_ = work;
  may_act_ = std::move(may_act);
  for (int i = 0; i < kInputPrompts; ++i) {
    prompts_[i] = XtVaCreateWidget(format_text("aPROMPT-%d", i).c_str(), xmLabelWidgetClass, work,
                                   XmNalignment, XmALIGNMENT_BEGINNING, XmNmarginWidth, scaled(8),
                                   XmNrecomputeSize, False, nullptr);
    SetLabelFGBG(prompts_[i], "ArgScreenPrompt", kAddLabel, kBlack, kGray);
  }
  for (int i = 0; i < kInputFields; ++i) {
    Widget field = fields_[i] =
        XtVaCreateWidget(format_text("aKEYIN-%d", i).c_str(), xmTextWidgetClass, work,
                         XmNhighlightThickness, 0, XmNmarginHeight, scaled(4), nullptr);
    text_losingFocus(field);
    text_AddFocus(field, nullptr);
    name_window(field);
    on_callback(field, XmNactivateCallback, [this, i, last_return](void*) {
      i + 1 < fields_taken_ ? void(XmProcessTraversal(fields_[i + 1], XmTRAVERSE_CURRENT))
                            : last_return();
    });
    // What is typed replaces what was proposed.
    on_callback(field, XmNfocusCallback, [field](void*) { select_whole_text(field); });
    make(arrows_[i], format_text("aKEYRECALL-%d", i), true);
    XtVaSetValues(arrows_[i].widget, XmNarrowDirection, XmARROW_LEFT, nullptr);
    SetLabelFGBG(arrows_[i].widget, "RecallPB", kAddLabel, kWhite, kBlue);
    set_tool_tip(arrows_[i].widget, GetTextPtr(kText20, kArrowText));
  }
  for (std::size_t group = 0; group < selects_.size(); ++group)
    for (std::size_t i = 0; i < kSelectOptions; ++i)
      make(selects_[group][i], format_text("aSELECT-%zu-%zu", group, i));
  for (std::size_t i = 0; i < kMultiItems; ++i) make(multis_[i], format_text("aMULTI-%zu", i));
}

void InputPools::begin() {
  prompts_taken_ = fields_taken_ = arrows_taken_ = 0;
  group_ = -1;
  used_.clear();
  // What is still shown can't move beyond the area's edges, which follow when all is placed.
  XtVaSetValues(work_, XmNwidth, scaled(kAmpleWidth), XmNheight, scaled(kAmpleHeight), nullptr);
}

void InputPools::prompt(std::string_view text, int y, int width) {
  Widget label = prompts_.at(prompts_taken_++);
  place(label, 0, y, width, kLine);
  show_fitted(label, text, kFont14);
  use(label);
}

Widget InputPools::field(int x, int y, std::string_view text, int longest, int width) {
  Widget field = fields_.at(fields_taken_++);
  text_set(field, text);
  XmTextSetMaxLength(field, longest);
  place(field, x, y, width, 0);
  use(field);
  return field;
}

Widget InputPools::take(Button& button, Action action) {
  button.action = std::move(action);
  use(button.widget);
  return button.widget;
}

void InputPools::arrow(int x, int y, Action action) {
  place(take(arrows_.at(arrows_taken_++), std::move(action)), x, y, kArrowSize, kArrowSize);
}

Widget InputPools::select_button(std::size_t option, Action action) {
  return take(selects_.at(group_).at(option), std::move(action));
}

Widget InputPools::multi_button(std::size_t item, Action action) {
  return take(multis_.at(item), std::move(action));
}

void InputPools::finish() {
  std::vector<Widget> unused;
  for (Widget child : p_GetChildren(work_))
    if (XtIsManaged(child) && std::ranges::count(used_, child) == 0) unused.push_back(child);
  XtUnmanageChildren(unused.data(), static_cast<Cardinal>(unused.size()));
  XtManageChildren(used_.data(), static_cast<Cardinal>(used_.size()));
}

}  // namespace qt7
