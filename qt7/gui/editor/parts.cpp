#include "qt7/gui/editor/parts.h"

#include <Xm/Form.h>
#include <Xm/Label.h>
#include <Xm/PushB.h>
#include <Xm/Text.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"

namespace qt7::editor {
namespace {

Widget put(Widget widget, Area area, std::string_view color_class) {
  place(widget, area.x, area.y, area.width, area.height);
  SetLabelFGBG(widget, color_class, kReplaceLabel, kBlack, kGray);
  name_window(widget);
  return widget;
}

Widget make_field(Widget parent, const std::string& name, Area area, const std::string& text,
                  int longest) {
  Widget field = XtVaCreateManagedWidget(name.c_str(), xmTextWidgetClass, parent, XmNmarginHeight,
                                         scaled(2), XmNhighlightThickness, 0, XmNmaxLength, longest,
                                         XmNcursorPositionVisible, False, nullptr);
  const auto follow_focus = [field](const char* list, const char* color_class, bool has_it) {
    on_callback(field, list, [=](void*) {
      SetLabelFGBG(field, color_class, kReplaceLabel, kBlack, kWhite);
      XtVaSetValues(field, XmNcursorPositionVisible, has_it, nullptr);
    });
  };
  follow_focus(XmNfocusCallback, "KeyinFocusIn", true);
  follow_focus(XmNlosingFocusCallback, "KeyinField", false);
  show_in_field(field, text);
  return put(field, area, "KeyinField");
}

}  // namespace

Widget add_form(Widget parent, const char* name, Area area, std::string_view color_class) {
  return put(
      XtVaCreateWidget(name, xmFormWidgetClass, parent, XmNresizePolicy, XmRESIZE_NONE, nullptr),
      area, color_class);
}

Widget add_label(Widget parent, Area area, std::string_view text, WindowFont font, bool centred,
                 const char* color_class) {
  Widget label = XtVaCreateManagedWidget("label", xmLabelWidgetClass, parent, XmNalignment,
                                         centred ? XmALIGNMENT_CENTER : XmALIGNMENT_BEGINNING,
                                         XmNmarginHeight, 0, nullptr);
  show_fitted(put(label, area, color_class), text, font);
  return label;
}

Widget add_text_button(Widget parent, const std::string& name, Area area, std::string_view text,
                       Action action) {
  Widget button = XtVaCreateManagedWidget(name.c_str(), xmPushButtonWidgetClass, parent,
                                          XmNmarginHeight, 0, XmNhighlightThickness, 1, nullptr);
  show_fitted(put(button, area, "ArgScreenPBOFF"), text, kFont12);
  let_return_press(button);
  on_press(button, std::move(action));
  return button;
}

Widget add_picture_button(Widget parent, const char* name, Area area, std::string_view color_class,
                          std::string_view icon, std::string_view tip, Action action) {
  Widget button = XtVaCreateManagedWidget(name, xmPushButtonWidgetClass, parent, XmNmarginWidth, 0,
                                          XmNmarginHeight, 0, XmNhighlightThickness, 1,
                                          XmNrecomputeSize, False, nullptr);
  place(button, area.x, area.y, area.width, area.height);
  SetPixmapFGBG(button, color_class, icon, kIconButton, kWhite, kBlue);
  if (!tip.empty()) set_tool_tip(button, tip);
  let_return_press(button);
  name_window(button);
  on_press(button, std::move(action));
  return button;
}

void show_in_field(Widget field, const std::string& text) {
  const std::string shown = text;  // the field's callback writes into the original
  XmTextSetMaxLength(field, std::max<int>(XmTextGetMaxLength(field), std::ssize(shown)));
  text_set(field, shown);
}

Widget add_field(Widget parent, const std::string& name, Area area, std::string& text,
                 int longest) {
  Widget field = make_field(parent, name, area, text, longest);
  on_callback(field, XmNvalueChangedCallback, [field, &text](void*) { text = text_value(field); });
  return field;
}

// Not in the middle of the change of focus: a question would take it away again. Nor as a deferred
// call: while one waits, the release of the click that took the focus is dropped.
void on_leaving(Widget field, Action action) {
  const auto kept = std::make_shared<Action>(std::move(action));
  on_callback(field, XmNlosingFocusCallback, [field, kept](void*) {
    const auto call = [](XtPointer data, XtIntervalId*) { (*static_cast<Action*>(data))(); };
    XtAppAddTimeOut(XtWidgetToApplicationContext(field), 0, call, kept.get());
  });
}

Widget add_hidden_field(Widget parent, const std::string& name, Area area, std::string& text,
                        int longest) {
  Widget field = make_field(parent, name, area, std::string(text.size(), '*'), longest);
  struct State {
    bool shows = false, awaits_first = false;
  };
  const auto state = std::make_shared<State>();
  const auto show = [field, state](std::size_t stars) {
    state->shows = true;
    text_set(field, std::string(stars, '*'));
    state->shows = false;
  };
  on_callback(field, XmNfocusCallback, [=](void*) { show(0), state->awaits_first = true; });
  on_callback(field, XmNlosingFocusCallback, [=, &text](void*) { show(text.size()); });
  on_callback(field, XmNmodifyVerifyCallback, [=, &text](void* change) {
    if (state->shows) return;
    if (std::exchange(state->awaits_first, false)) text.clear();
    take_secret_change(change, text, longest);
  });
  return field;
}

void add_choices(Widget parent, const std::string& name, Area first, int columns,
                 std::span<const std::string> texts, int current, std::function<void(int)> chosen) {
  constexpr int kGap = 3;
  const auto buttons = std::make_shared<std::vector<Widget>>();
  const bool blank = !texts.empty() && texts[0].empty();
  const auto light = [buttons, blank](int lit) {
    for (int n = 0; n < std::ssize(*buttons); ++n) {
      Widget button = (*buttons)[n];
      if (!button) continue;
      if (blank) show_fitted(button, n == lit ? "X" : "", kFont14);
      SetLabelFGBG(button, n == lit ? "ArgScreenPBON" : "ArgScreenPBOFF", kReplaceLabel, kBlack,
                   kGray);
    }
  };
  for (int n = 0, place = 0; n < std::ssize(texts); ++n) {
    if (!blank && texts[n].empty()) {
      buttons->push_back(nullptr);
      continue;
    }
    const Area area = {first.x + place % columns * first.width,
                       first.y + place / columns * first.height, first.width - kGap,
                       first.height - kGap};
    ++place;
    buttons->push_back(add_text_button(parent, name + '-' + std::to_string(n), area, texts[n],
                                       [=] { light(n), chosen(n); }));
  }
  light(current);
}

}  // namespace qt7::editor
