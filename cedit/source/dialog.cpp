#include "cedit/source/dialog.h"

#include "cedit/source/editor.h"
#include "cedit/source/texts.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7::cedit {
namespace {

constexpr int kGap = 10, kTitleHeight = 36, kRowHeight = 32, kRowStep = 36;
constexpr int kValueX = 215, kButtonWidth = 130, kButtonHeight = 48;
constexpr int kAccepted = 1;

// The texts that are needed to say that the language file is missing.
std::string caption_or(int number, const char* otherwise) {
  return lang_line(number).empty() ? otherwise : lang_line(number);
}

}  // namespace

Widget make_label(Widget parent, const char* name, std::string_view text, const char* color_class,
                  XmFontList font) {
  Widget label = XtVaCreateManagedWidget(name, xmLabelWidgetClass, parent, XmNrenderTable, font,
                                         XmNalignment, XmALIGNMENT_BEGINNING, nullptr);
  LabelSetStringLtoR(label, text);
  SetLabelFGBG(label, color_class, kForgetLabel, kBlack, kGray);
  return label;
}

Dialog::Dialog(const char* shell_name, const char* form_name, std::string_view title, int width)
    : shell_(make_popup_shell(shell_name, title)),
      form_(XtVaCreateWidget(form_name, xmFormWidgetClass, shell_, XmNresizePolicy, XmRESIZE_NONE,
                             nullptr)),
      width_(width) {
  SetLabelFGBG(form_, "MessageBG", kForgetLabel, kBlack, kGray);
  name_window(form_);
  if (!title.empty()) {
    Widget heading = make_label(form_, "title", title, "MessageTitle", large_font());
    XtVaSetValues(heading, XmNmarginWidth, scaled(kGap), nullptr);
    place(heading, 0, 0, width_, height_ = kTitleHeight);
  }
  height_ += kGap;
}

Dialog::~Dialog() {
  if (shown_) widget_pop_with_those_above(shell_);
  XtDestroyWidget(shell_);
}

void Dialog::add_part(Widget child, int height) {
  place(child, kGap, height_, width_ - 2 * kGap, height);
  height_ += height + kGap;
}

void Dialog::add_message(std::string_view text, const char* color_class) {
  const int room = scaled(width_ - 4 * kGap);
  Widget label = make_label(form_, "message", wrap_to_width(text, medium_font(), room), color_class,
                            medium_font());
  XtVaSetValues(label, XmNmarginWidth, scaled(kGap - 2), nullptr);
  add_part(label, unscaled(wrapped_height(text, medium_font(), room)) + 2 * kGap);
}

void Dialog::add_caption(int caption, bool usable) {
  const std::string text =
      wrap_to_width(lang_line(caption), medium_font(), scaled(kValueX - 2 * kGap));
  Widget label = make_label(form_, "caption", text, "MessageBG", medium_font());
  XtVaSetValues(label, XmNmarginHeight, 0, nullptr);
  XtSetSensitive(label, usable);
  place(label, kGap, height_ - 2, kValueX - kGap, kRowStep);
}

void Dialog::add_value(int caption, std::string_view value, bool usable) {
  add_caption(caption, usable);
  place(make_label(form_, "value", value, "MessageBG", number_font()), kValueX, height_,
        width_ - kValueX - kGap, kRowHeight);
  height_ += kRowStep;
}

Widget Dialog::add_field(int caption, const char* name, std::string_view text) {
  add_caption(caption);
  Widget field = XtVaCreateManagedWidget(name, xmTextWidgetClass, form_, XmNrenderTable,
                                         number_font(), XmNmarginHeight, scaled(4), nullptr);
  SetLabelFGBG(field, "KeyinField", kForgetLabel, kBlack, kWhite);
  text_set(field, text);
  name_window(field);
  place(field, kValueX, height_, width_ - kValueX - kGap, kRowHeight);
  on_press(field, [this, next = fields_.size() + 1] {
    if (next < fields_.size() && text_value(fields_[next]).empty())
      GrabTheFocus(fields_[next]);
    else
      end(true);
  });
  fields_.push_back(field);
  if (!focused_field_) focused_field_ = field;
  height_ += kRowStep;
  return field;
}

Widget Dialog::add_choice(int caption, const char* name, Toggle first, Toggle second,
                          bool second_is_set) {
  add_caption(caption);
  Widget box = XtVaCreateManagedWidget(name, xmRowColumnWidgetClass, form_, XmNradioBehavior, True,
                                       XmNorientation, XmHORIZONTAL, XmNmarginHeight, 0, nullptr);
  SetLabelFGBG(box, "MessageBG", kForgetLabel, kBlack, kGray);
  for (const Toggle& one : {first, second}) {
    Widget toggle = XtVaCreateManagedWidget(
        one.name, xmToggleButtonWidgetClass, box, XmNrenderTable, medium_font(), XmNindicatorSize,
        scaled(18), XmNset, (one.name == second.name) == second_is_set, nullptr);
    LabelSetString(toggle, lang_line(one.caption));
    SetLabelFGBG(toggle, "MessageBG", kForgetLabel, kBlack, kGray);
    XtVaSetValues(toggle, XmNselectColor, palette_color(kBlue), XmNindicatorType,
                  XmONE_OF_MANY_ROUND, XmNshadowThickness, 0, nullptr);
    name_window(toggle);
  }
  place(box, kValueX, height_, width_ - kValueX - kGap, kRowHeight);
  height_ += kRowStep;
  return box;
}

bool second_is_set(Widget choice) { return XmToggleButtonGetState(p_GetChildren(choice)[1]); }

void Dialog::show() {
  XtVaSetValues(form_, XmNwidth, scaled(width_), XmNheight, scaled(height_), nullptr);
  XtManageChild(form_);
  widget_push(shell_, window_cursor(kHandCursor), (kLayoutWidth - width_) / 2,
              (kLayoutHeight - height_) / 2);
  shown_ = true;
  XSync(XtDisplay(shell_), False);
  XmUpdateDisplay(shell_);
}

void Dialog::end(bool accepted) {
  if (level_ == 0) return;
  question_answered();
  end_wait(level_, "dialog", accepted ? kAccepted : 0);
}

bool Dialog::ask(const std::function<bool()>& accept, Offer offer) {
  height_ += kGap / 2;
  const auto add_button = [&](Widget button, int x, bool accepts) {
    place(button, x, height_, kButtonWidth, kButtonHeight);
    on_press(button, [this, accepts] { end(accepts); });
    return button;
  };
  Widget offered = add_button(make_button(form_, (XtName(form_) + std::string("OK")).c_str(), "OK",
                                          "OK.ICN", caption_or(line::kAccept, "OK")),
                              width_ - kGap - kButtonWidth, true);
  if (offer != kOnlyAccept) {
    Widget escape = add_button(
        make_button(form_, "escape", "Escape", "ESC.ICN", lang_line(line::kEscape)), kGap, false);
    if (offer == kOfferEscape) offered = escape;
  }
  // Made last, so that it lies beneath the buttons.
  place(make_label(form_, "bar", "", "Toolbar", medium_font()), 0, height_ - kGap / 2, width_,
        kButtonHeight + kGap);
  height_ += kButtonHeight + kGap / 2;
  show();
  offer_button(offered);
  for (;;) {
    if (focused_field_) GrabTheFocus(focused_field_);
    level_ = wait_level() + 1;
    const int answer = WaitLoop("dialog", false);
    level_ = 0;
    if (answer != kAccepted) return false;
    if (accept()) return true;
  }
}

void contourpad_err(std::string_view message) {
  Dialog dialog("errShell", "errDialog", lang_line(line::kErrorTitle));
  dialog.add_message(message, "ErrorMessage");
  dialog.ask([] { return true; }, Dialog::kOnlyAccept);
}

void file_err(std::string_view path, int system_error) {
  Dialog dialog("errShell", "fileErrorDialog", "");
  dialog.add_message(std::string(path) + " : " + error_text(system_error), "ErrorMessage");
  dialog.ask([] { return true; }, Dialog::kOnlyAccept);
}

}  // namespace qt7::cedit
