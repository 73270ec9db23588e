#include "qt7/gui/toolkit/popups/password.h"

#include <Xm/XmAll.h>

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/texts_lists.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/toolkit_host.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr const char* kName = "Password";
constexpr int kLeft = 92, kTop = 170, kWidth = 615, kHeight = 215, kMargin = 10, kButton = 60;
constexpr int kFormWidth = kWidth - 2 * kMargin, kFormHeight = kHeight - 2 * kMargin;
constexpr int kEntryWidth = 170, kButtonTop = kFormHeight - kMargin - kButton - 2;
constexpr int kShowPasswordText = 695;

struct {
  std::string title = "qt7";
  std::optional<int> language;
} caller;

void ignore_jog_key(JogKey) {}

// The entry shows stars, and what was typed stays here, where it can't be selected.
class PasswordPopup {
 public:
  explicit PasswordPopup(const std::string& prompt);
  ~PasswordPopup() { XtDestroyWidget(shell_); }
  PasswordPopup(const PasswordPopup&) = delete;

  std::optional<std::string> ask();

 private:
  Widget add_button(const char* name, const char* color_class, const char* icon, int x, int says);
  void take_change(XmTextVerifyCallbackStruct& change);
  void EYEScallback();
  void answer(bool ok);

  Widget shell_, form_, entry_, eyes_;
  std::string typed_;
  bool eyes_open_ = false, rewriting_ = false;
  int level_ = 0;  // of the wait, while it lasts
};

PasswordPopup::PasswordPopup(const std::string& prompt)
    : shell_(make_popup_shell("formdialog_popup", caller.title)) {
  Widget dialog =
      XtVaCreateWidget("formdialog", xmFormWidgetClass, shell_, XmNwidth, scaled(kWidth), XmNheight,
                       scaled(kHeight), XmNresizePolicy, XmRESIZE_NONE, nullptr);
  SetLabelFGBG(dialog, "PasswordBorder", kAddLabel, kBlack, kRed);
  Widget frame = XtVaCreateManagedWidget("frame", xmFrameWidgetClass, dialog, XmNshadowType,
                                         XmSHADOW_OUT, nullptr);
  place(frame, kMargin, kMargin, kFormWidth, kFormHeight);
  form_ = XtVaCreateManagedWidget("form", xmFormWidgetClass, frame, XmNresizePolicy, XmRESIZE_NONE,
                                  XmNwidth, scaled(kFormWidth) - 2, XmNheight,
                                  scaled(kFormHeight) - 2, nullptr);
  Widget label = XtVaCreateManagedWidget("label", xmLabelWidgetClass, form_, nullptr);
  place(label, kMargin, kMargin, kFormWidth - 2 * kMargin, 52);
  entry_ = XtVaCreateManagedWidget("text", xmTextWidgetClass, form_, XmNmaxLength,
                                   PasswordSlot::capacity(), nullptr);
  set_font(entry_, kFixed18);
  place(entry_, (kFormWidth - kEntryWidth) / 2, 68, kEntryWidth, 0);
  Widget line = XtVaCreateManagedWidget("sep", xmSeparatorWidgetClass, form_, nullptr);
  place(line, 0, kButtonTop - kMargin, kFormWidth - 2, 3);
  for (Widget part : {frame, form_, label, line})
    SetLabelFGBG(part, "PasswordPrompt", kAddLabel, kWhite, kBlack);
  SetLabelFGBG(entry_, "KeyinFocusIn", kAddLabel, kBlack, kYellow);
  show_fitted(label, prompt, kFont18);

  constexpr int kStep = kButton + kMargin, kRight = kFormWidth - kStep - 2;
  on_press(add_button("abort", "Escape", "CANCEL.QYD", kMargin, usual_button_text("ESC.ICN")),
           [this] { answer(false); });
  on_press(add_button("ok", "OK", "OK.QYD", kRight, usual_button_text("OK.ICN")),
           [this] { answer(true); });
  eyes_ = add_button("eyes", "Help", "CEYES.QYD", kRight - kStep, kShowPasswordText);
  on_press(eyes_, [this] { EYEScallback(); });
  XtAddCallback(
      entry_, XmNactivateCallback,
      [](Widget, XtPointer self, XtPointer) { static_cast<PasswordPopup*>(self)->answer(true); },
      this);
  XtAddCallback(
      entry_, XmNmodifyVerifyCallback,
      [](Widget, XtPointer self, XtPointer change) {
        static_cast<PasswordPopup*>(self)->take_change(
            *static_cast<XmTextVerifyCallbackStruct*>(change));
      },
      this);
  name_window(dialog);
  name_window(entry_);
  XtManageChild(dialog);
}

Widget PasswordPopup::add_button(const char* name, const char* color_class, const char* icon, int x,
                                 int says) {
  Widget button = XtVaCreateManagedWidget(name, xmPushButtonWidgetClass, form_, nullptr);
  place(button, x, kButtonTop, kButton, kButton);
  SetPixmapFGBG(button, color_class, icon, kIconButton, kWhite, kForestGreen);
  set_tool_tip(button, GetTextPtr(kText20, says));
  let_return_press(button);
  name_window(button);
  return button;
}

void PasswordPopup::take_change(XmTextVerifyCallbackStruct& change) {
  if (!rewriting_) take_secret_change(&change, typed_, PasswordSlot::capacity(), eyes_open_);
}

void PasswordPopup::EYEScallback() {
  eyes_open_ = !eyes_open_;
  SetPixmapFGBG(eyes_, "Help", eyes_open_ ? "OEYES.QYD" : "CEYES.QYD", kIconButton, kWhite,
                kForestGreen);
  rewriting_ = true;
  text_set(entry_, eyes_open_ ? typed_ : std::string(typed_.size(), '*'));
  rewriting_ = false;
  XmTextSetInsertionPosition(entry_, static_cast<XmTextPosition>(typed_.size()));
  GrabTheFocus(entry_);
}

void PasswordPopup::answer(bool ok) {
  if (!level_) return;
  question_answered();
  end_wait(std::exchange(level_, 0), kName, ok);
}

std::optional<std::string> PasswordPopup::ask() {
  widget_push(shell_, window_cursor(kArrowCursor), kLeft, kTop);
  GrabTheFocus(entry_);
  the_toolkit_host().take_jog_keys(kName, ignore_jog_key, true);
  level_ = wait_level() + 1;
  the_toolkit_host().question_asked(kName, "");
  const bool ok = WaitLoop(kName, false) == 1;
  level_ = 0;
  the_toolkit_host().give_back_jog_keys(ignore_jog_key);
  widget_pop_with_those_above(shell_);
  return ok ? std::optional(typed_) : std::nullopt;
}

}  // namespace

void PasswordInit(std::string_view title, int language) {
  caller = {std::string(title), language};
  password_init();
  access_rights();
}

bool Password(int function) {
  const std::optional<AccessLevel> level = access_rights().level_to_ask_for(function);
  if (!level) return true;
  const std::vector<std::string> prompts = ReadPWlang(caller.language.value_or(toolkit().language));
  const std::string warning = access_rights().damaged() ? prompts[kDamagedTablePrompt] + "\n" : "";
  const std::optional<std::string> typed = PasswordPopup(warning + prompts[*level]).ask();
  return typed && access_rights().accept(function, *typed);
}

}  // namespace qt7
