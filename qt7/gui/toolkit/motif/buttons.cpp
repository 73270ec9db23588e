#include "qt7/gui/toolkit/motif/buttons.h"

#include <Xm/XmAll.h>

#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr struct {
  std::string_view icon;
  int text;
} kUsualTexts[] = {{"OK.ICN", 600}, {"ESC.ICN", 601}, {"HELP.ICN", 602}, {"LOGO.ICN", 603}};

// The rest of the word would be lost, and its next blank would press the button.
bool has_typed_field(Widget form) {
  Widget focused = XmGetFocusWidget(form);
  return focused && (XmIsText(focused) || XmIsTextField(focused)) && WindowIsViewable(focused) &&
         somebody_types();
}

}  // namespace

void set_caption(Widget button, std::string_view text) {
  XtVaSetValues(button, XmNlabelType, XmPIXMAP_AND_STRING, XmNlabelString, xms_OneStringLtoR(text),
                nullptr);
}

bool has_caption(Widget widget) {
  unsigned char type = XmSTRING;
  XtVaGetValues(widget, XmNlabelType, &type, nullptr);
  return type == XmPIXMAP_AND_STRING;
}

void set_tool_tip(Widget widget, std::string_view text) {
  XtVaSetValues(widget, XmNtoolTipString, xms_OneStringLtoR(text), nullptr);
}

void say_what_it_does(Widget button, std::string_view text) {
  has_caption(button) ? set_caption(button, text) : set_tool_tip(button, text);
}

int usual_button_text(std::string_view icon) {
  for (const auto& row : kUsualTexts)
    if (row.icon == icon) return row.text;
  return 0;
}

void let_return_press(Widget button) {
  static const XtTranslations keys = XtParseTranslationTable(
      "<Key>Return: ArmAndActivate()\n<Key>KP_Enter: ArmAndActivate()\n"
      ":<Key>osfActivate: ArmAndActivate()");
  if (XmIsPushButton(button)) XtOverrideTranslations(button, keys);
}

void offer_button(Widget button) {
  if (has_typed_field(button)) return;
  widget_warppointer(button, 20, 20);
  GrabTheFocus(button);
}

void offer_no_button(Widget form) {
  constexpr const char* kNothing = "nothing";
  Widget nothing = XtNameToWidget(form, kNothing);
  if (!nothing) {
    nothing = XtVaCreateManagedWidget(kNothing, xmPushButtonWidgetClass, form, XmNwidth, 1,
                                      XmNheight, 1, XmNrecomputeSize, False, XmNhighlightThickness,
                                      0, XmNshadowThickness, 0, nullptr);
  }
  GrabTheFocus(nothing);
}

Widget make_button(Widget parent, const char* name, std::string_view color_class,
                   std::string_view icon, std::string_view caption) {
  // As caption_button in common.uil.
  Widget button = XtVaCreateWidget(name, xmPushButtonWidgetClass, parent, XmNmarginHeight, 0,
                                   XmNmarginWidth, scaled(4), XmNmarginRight, scaled(8),
                                   XmNpixmapTextPadding, scaled(4), XmNhighlightThickness,
                                   scaled(2), XmNrenderTable, window_font(kCaptionFont), nullptr);
  set_caption(button, caption);
  SetPixmapFGBG(button, color_class, icon, kIconButton, kWhite, kBlue);
  let_return_press(button);
  name_window(button);
  XtManageChild(button);
  return button;
}

}  // namespace qt7
