#include "qyd/windows/widgets.h"

#include <Xm/XmAll.h>

#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qyd/windows/main_window.h"

namespace qt7::qyd {
namespace {

enum Text { kOkHint = 182, kCancelHint = 183 };

void InWindow(Widget, XtPointer hint, XEvent* event, Boolean*) {
  PaintWinfo(event->type == EnterNotify ? static_cast<int>(reinterpret_cast<intptr_t>(hint)) : 0);
}

}  // namespace

void colour(Widget widget, std::string_view color_class) {
  SetLabelFGBG(widget, color_class, kReplaceLabel, kBlack, kGray);
}

void move_to(Widget widget, Rectangle r) { place(widget, r.x, r.y, r.width, r.height); }

Widget make_form(Widget parent, const char* name, Rectangle r, std::string_view color_class) {
  Widget form =
      XtVaCreateWidget(name, xmFormWidgetClass, parent, XmNresizePolicy, XmRESIZE_NONE, nullptr);
  move_to(form, r);
  colour(form, color_class);
  name_window(form);
  return form;
}

Widget MakeLabel(Widget parent, Rectangle r, std::string_view text, std::string_view color_class,
                 WindowFont largest, Align align) {
  constexpr unsigned char kAlignments[] = {XmALIGNMENT_BEGINNING, XmALIGNMENT_CENTER,
                                           XmALIGNMENT_END};
  Widget label = XtVaCreateManagedWidget("label", xmLabelWidgetClass, parent, XmNalignment,
                                         kAlignments[static_cast<int>(align)], XmNmarginHeight, 0,
                                         XmNhighlightThickness, 0, nullptr);
  move_to(label, r);
  colour(label, color_class);
  show_fitted(label, text, largest);
  return label;
}

void MakeSeparator(Widget parent, int y, int width, std::string_view color_class) {
  Widget line = XtVaCreateManagedWidget("separator", xmSeparatorWidgetClass, parent, nullptr);
  move_to(line, {3, y, width - 6, 3});
  colour(line, color_class);
}

Widget MakeButtonUI(Widget parent, int x, int y, const char* color_class, int hint,
                    const char* icon) {
  Widget button = XtVaCreateManagedWidget(color_class, xmPushButtonWidgetClass, parent,
                                          XmNhighlightThickness, scaled(2), nullptr);
  move_to(button, {x, y, kButtonSize, kButtonSize});
  SetPixmapFGBG(button, color_class, icon, kIconButton, kWhite, kBlue);
  Pixmap picture = XmUNSPECIFIED_PIXMAP;
  XtVaGetValues(button, XmNlabelPixmap, &picture, nullptr);
  if (picture == XmUNSPECIFIED_PIXMAP)
    SetPixmapFGBG(button, "BigHelp", "HELP.ICN", kIconButton, kWhite, kBlue);
  XtAddEventHandler(button, EnterWindowMask | LeaveWindowMask, False, InWindow,
                    reinterpret_cast<XtPointer>(static_cast<intptr_t>(hint)));
  let_return_press(button);
  name_window(button);
  return button;
}

Widget make_ok_button(Widget parent, int x, int y) {
  return MakeButtonUI(parent, x, y, "BigOK", kOkHint);
}

Widget make_cancel_button(Widget parent, int x, int y) {
  return MakeButtonUI(parent, x, y, "BigEscape", kCancelHint, "CANCEL.QYD");
}

Widget CreateToggleButtonGadget(Widget parent, const std::string& name) {
  Widget toggle = XtVaCreateManagedWidget(name.c_str(), xmPushButtonWidgetClass, parent,
                                          XmNmarginHeight, 0, XmNhighlightThickness, 1, nullptr);
  let_return_press(toggle);
  name_window(toggle);
  return toggle;
}

void show_toggle(Widget toggle, bool on) { colour(toggle, on ? "QydButtonON" : "QydButtonOFF"); }

Widget make_field(Widget parent, const char* name, Rectangle r, int length,
                  std::function<void()> on_return) {
  Widget field =
      XtVaCreateManagedWidget(name, xmTextWidgetClass, parent, XmNrenderTable,
                              window_font(kFixed18), XmNmarginHeight, scaled(2), nullptr);
  if (length) XmTextSetMaxLength(field, length);
  move_to(field, r);
  colour(field, "KeyinFocusIn");
  name_window(field);
  on_callback(field, XmNactivateCallback, std::move(on_return));
  return field;
}

void on_callback(Widget widget, const char* list, std::function<void()> action) {
  using Action = std::function<void()>;
  auto* kept = new Action(std::move(action));
  XtAddCallback(
      widget, list, [](Widget, XtPointer data, XtPointer) { (*static_cast<Action*>(data))(); },
      kept);
  XtAddCallback(
      widget, XmNdestroyCallback,
      [](Widget, XtPointer data, XtPointer) { delete static_cast<Action*>(data); }, kept);
}

}  // namespace qt7::qyd
