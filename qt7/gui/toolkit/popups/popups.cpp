#include "qt7/gui/toolkit/popups/popups.h"

#include <X11/Intrinsic.h>

#include <algorithm>
#include <array>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestHelpKey = 15, kLongestMessage = 151;
constexpr int kTop = 270, kScreenMargin = 10;
constexpr int kWidth = 640, kTextWidth = 590;  // as in the layouts

struct Face {
  const char* color_class;
  const char* icon;
  int background;
  int caption;
};
constexpr Face kFaces[] = {{"", "", kGray, 0},
                           {"Escape", "ESC.ICN", kRed, 601},
                           {"OK", "OK.ICN", kGreen, 600},
                           {"QualResetMsg", "RESET.ICN", kGreen, 604},
                           {"QualNextMsg", "NEXT_TIP.ICN", kGreen, 605},
                           {"StateNoDCCMsg", "EXEC_NO.ICN", kGreen, 606},
                           {"StateYesDCCMsg", "EXEC_YES.ICN", kGreen, 607},
                           {"GenResetMsg", "RESET.ICN", kGreen, 604},
                           {"GenChangeMsg", "CHANGE.ICN", kGreen, 608},
                           {"ISidodMsg", "IDODIS.ICN", kGreen, 609},
                           {"ICidodMsg", "IDODIC.ICN", kGreen, 610},
                           {"OCidodMsg", "IDODOC.ICN", kGreen, 611},
                           {"Escape", "TRASH.ICN", kRed, 1538},
                           {"OK", "OK.ICN", kGreen, 1612}};

enum ButtonRole { kEsc, kAux, kAux2, kOk, kHelp, kRoles };
constexpr char kLetters[kRoles] = {kAnswerEsc, kAnswerAux, kAnswerAux2, kAnswerOk, 'H'};

struct PopupDesign {
  const char* wait_name;
  const char* form;
  std::span<const WidgetRow> parts;
  const char* message;
  std::array<const char*, kRoles> buttons;  // null: the popup has no such button
  std::array<uint32_t, kRoles> bits;
  int x = 80;
  int height = 250, around_text = 90;  // as in the layout
  bool form_by_text = false;           // `form` is the name of a text that names it
  bool stays_up = false;               // after an answer, its owner takes it down
};

// One question at a time: shown on the screen stack, answered by a button or by the jog box's keys.
class Popup {
 public:
  Popup(const PopupDesign& design, JogKeyHandler counter) : design_(design), counter_(counter) {}

  void create() {
    shell_ = make_popup_shell("", "");
    Widget form;
    if (!design_.form_by_text || mrm_FetchLiteralWidget(shell_, design_.form, form) != 1)
      form = fetch_needed(shell_, design_.form);
    form_ = Form(form, design_.parts);
    message_ = form_[design_.message];
    for (int role = 0; role < kRoles; ++role)
      if (design_.buttons[role])
        on_press(buttons_[role] = form_[design_.buttons[role]], [this, role] { press(role); });
    XtManageChild(form);
  }

  void set_title(std::string_view title) {
    XtVaSetValues(shell_, "title", std::string(title).c_str(), nullptr);
  }
  bool exists() const { return shell_ != nullptr; }
  bool is_up() const { return IsPopup(shell_); }
  const Form& form() const { return form_; }
  Widget message() const { return message_; }
  ButtonGroup& group() { return group_; }
  void set_help(std::string_view key, std::size_t longest) { help_ = key.substr(0, longest); }
  void open_help() const { help_entry(help_); }

  void set_message(std::string_view text, std::string_view color_class, int foreground,
                   int background) {
    text_ = text;
    show_fitted(message_, text, font);
    if (!color_class.empty())
      SetLabelFGBG(message_, color_class, kReplaceLabel, foreground, background);
  }

  // Faces of the buttons by role; 0: not shown.
  int open(std::array<int, kRoles> faces, PopupCallback callback, bool jog_keys) {
    end_open_wait(kErrAborted);  // the question before gives way to this one
    const int question = ++questions_;
    callback_ = std::move(callback);
    ok_moves_ = std::exchange(ok_may_move, false) || faces[kOk] == kYesDccFace;
    has_esc_ = faces[kEsc] != kNoButton;
    uint32_t shown = 0;
    Widget target = nullptr;
    for (const int role : {kEsc, kAux2, kAux, kOk}) {
      if (!buttons_[role]) continue;
      manage(buttons_[role], faces[role] != kNoButton);
      if (faces[role] == kNoButton) continue;
      shown |= design_.bits[role];
      const Face& face = kFaces[faces[role]];
      SetPixmapFGBG(buttons_[role], face.color_class, face.icon,
                    faces[role] <= kOkFace ? kIconStandard : kIconButton, 0, face.background);
      set_caption(buttons_[role], GetTextPtr(kText20, face.caption));
      if (role != kEsc) target = buttons_[role];
    }
    group_ = {shown, shown};
    lprintf(trace::kLevel, "%s: _gid.managed = %x _gid.sensitive = %x counter = %d\n",
            design_.wait_name, group_.managed, group_.sensitive, jog_keys);
    // A press that comes before somebody waits for the answer would be lost with it.
    group_.sensitive = 0;
    if (is_up()) the_toolkit_host().give_back_jog_keys(counter_);  // of the question before
    widget_push(shell_, window_cursor(kHandCursor), design_.x, make_room());
    if (ok_moves_)
      offer_no_button(form_.widget());
    else if (target)
      offer_button(target);
    question_came_up();
    the_toolkit_host().take_jog_keys(design_.wait_name, counter_, !jog_keys);
    group_.sensitive = group_.managed;
    the_toolkit_host().question_asked(design_.wait_name, text_);
    if (callback_) return 0;
    wait_level_ = wait_level() + 1;
    const int letter = WaitLoop(design_.wait_name, false);
    if (question != questions_) return letter;  // another one has taken the window
    wait_level_ = 0;
    if (letter < 0) take_down();  // nobody has answered: the run was ended
    return letter;
  }

  void take_down() {
    if (!is_up()) return;
    group_.sensitive = 0;
    widget_pop_with_those_above(shell_);
    the_toolkit_host().give_back_jog_keys(counter_);
    if (before_down) std::exchange(before_down, {})();
  }

  void press(int role) {
    if (group_.sensitive == 0) return;
    group_.sensitive = 0;
    const BusyScope busy(design_.wait_name);
    if (role == kHelp) {
      open_help();
      group_.sensitive = group_.managed;
      return;
    }
    question_answered();
    if (!design_.stays_up) take_down();
    // The callback may ask the next question with this same popup.
    if (const PopupCallback callback = std::exchange(callback_, {}))
      callback(kLetters[role]);
    else
      end_open_wait(kLetters[role]);
  }

  // The print key means the auxiliary answer where there is one. The Escape key, which stands in
  // for DONE, never starts the machine.
  void jog_key(JogKey key) {
    if (!IsWidgetTop(shell_) && close_windows_above()) return;
    const bool has_aux = buttons_[kAux] && CmdsIsSensitive(group_, design_.bits[kAux]);
    if (key == JogKey::kEscape && ok_moves_) return has_esc_ ? press(kEsc) : void();
    press(key == JogKey::kPrint && has_aux ? kAux : kOk);
  }

  std::function<void()> before_down;  // once, when this question goes
  bool ok_may_move = false;           // the machine, after the next question; see jog_key
  WindowFont font = kFont24;          // the largest that the text gets

 private:
  void end_open_wait(int result) {
    if (wait_level_ > 0) end_wait(std::exchange(wait_level_, 0), design_.wait_name, result);
  }

  // A long text makes the popup higher before its type gets small. Answers where its top is.
  int make_room() {
    const int needed = unscaled(wrapped_height(text_, window_font(kFont14), scaled(kTextWidth)));
    const int height =
        std::clamp(needed + design_.around_text, design_.height, kLayoutHeight - 2 * kScreenMargin);
    XtVaSetValues(form_.widget(), "height", scaled(height), nullptr);
    XtVaSetValues(shell_, "width", scaled(kWidth), "height", scaled(height), nullptr);
    return std::min(kTop, kLayoutHeight - kScreenMargin - height);
  }

  const PopupDesign& design_;
  JogKeyHandler counter_;
  Form form_;
  Widget shell_ = nullptr, message_ = nullptr;
  std::array<Widget, kRoles> buttons_ = {};
  ButtonGroup group_;
  PopupCallback callback_;
  int wait_level_ = 0;  // of the question that waits for its answer; 0: none does
  int questions_ = 0;
  bool ok_moves_ = false, has_esc_ = false;
  std::string help_, text_;
};

// Buttons without a picture get theirs with each question.
constexpr WidgetRow kMessageParts[] = {
    {"", "MessageBG", kFrame},
    {"msgeMSGframe", "InfoMessage", kNotice},
    {"msgeMSGframe.msgeMSG", "InfoMessage", kNotice},
    {"msgeCMDS", "Toolbar", kFrame},
    {"msgeCMDS.msgeESC"},
    {"msgeCMDS.msgeHELP", "Help", kAction, "HELP.ICN"},
    {"msgeCMDS.msgeAUX"},
    {"msgeCMDS.msgeOK"},
};
constexpr PopupDesign kMessageDesign = {
    .wait_name = "msge_manage",
    .form = "msge_form",
    .parts = kMessageParts,
    .message = "msgeMSG",
    .buttons = {"msgeESC", "msgeAUX", nullptr, "msgeOK", "msgeHELP"},
    .bits = {1, 4, 0, 8, 0},
};

constexpr WidgetRow kScreenParts[] = {
    {"", "MessageBG", kFrame},
    {"msgICON", "StateIconMsg", kAction, "HELP.ICN"},
    {"msgLABELframe", "MessageTitle", kAction},
    {"msgLABELframe.msgLABEL", "MessageTitle", kAction},
    {"msgMSGframe", "MessageList", kNotice},
    {"msgMSGframe.msgMSG", "MessageList", kNotice},
    {"msgCMDS", "Toolbar", kFrame},
    {"msgCMDS.msgESC"},
    {"msgCMDS.msgHELP", "Help", kAction, "HELP.ICN"},
    {"msgCMDS.msgBUX"},
    {"msgCMDS.msgAUX"},
    {"msgCMDS.msgOK"},
};
constexpr PopupDesign kScreenDesign = {
    .wait_name = "msg_manage",
    .form = "msg_FORM",
    .parts = kScreenParts,
    .message = "msgMSG",
    .buttons = {"msgESC", "msgAUX", "msgBUX", "msgOK", "msgHELP"},
    .bits = {1, 8, 8, 16, 0},
    .x = 100,
    .height = 300,
    .around_text = 145,
    .form_by_text = true,
};

constexpr WidgetRow kQuestionParts[] = {
    {"", "MessageBG", kFrame},
    {"prterrMSGframe", "ErrorMessage", kNo},
    {"prterrMSGframe.prterrMSG", "ErrorMessage", kNo},
    {"prterrCMDS", "Toolbar", kFrame},
    {"prterrCMDS.prterrESC"},
    {"prterrCMDS.prterrHELP", "Help", kAction, "HELP.ICN"},
    {"prterrCMDS.prterrAUX"},
    {"prterrCMDS.prterrOK"},
};
constexpr PopupDesign kQuestionDesign = {
    .wait_name = "Prte_manage",
    .form = "prterr_form",
    .parts = kQuestionParts,
    .message = "prterrMSG",
    .buttons = {"prterrESC", "prterrAUX", nullptr, "prterrOK", "prterrHELP"},
    .bits = {1, 4, 0, 8, 0},
};

constexpr WidgetRow kPauseParts[] = {
    {"", "MessageBG", kFrame},
    {"PauseMSGframe", "PauseMessage", kNotice},
    {"PauseMSGframe.PauseMSG", "PauseMessage", kNotice},
    {"PauseCMDS", "Toolbar", kFrame},
    {"PauseCMDS.PauseESC"},
    {"PauseCMDS.PauseHELP", "Help", kAction, "HELP.ICN"},
    {"PauseCMDS.PauseOK"},
};
constexpr PopupDesign kPauseDesign = {
    .wait_name = "Pause_manage",
    .form = "Pause_form",
    .parts = kPauseParts,
    .message = "PauseMSG",
    .buttons = {"PauseESC", nullptr, nullptr, "PauseOK", "PauseHELP"},
    .bits = {1, 0, 0, 2, 0},
    .stays_up = true,
};

Popup message(kMessageDesign, msge_counter);
Popup screen(kScreenDesign, msg_counter);
Popup question(kQuestionDesign, prte_counter);
Popup pause_popup(kPauseDesign, Pause_counter);

int ask(std::string_view help, std::string_view text, std::string_view color_class, int background,
        int esc, int aux, int ok, PopupCallback callback) {
  message.set_help(help, kLongestHelpKey);
  msge_message(text, color_class, kWhite, background);
  return msge_manage(esc, aux, ok, std::move(callback), true);
}

std::string with_heading(const char* heading, std::string_view text) {
  return std::string(">> ") + heading + " <<\n\n" + std::string(text);
}

int proceed_or_abort(int letter) {
  return letter == kAnswerEsc ? kErrAborted : letter == kAnswerOk ? 0 : letter;
}

}  // namespace

// --- Message popup

void msge_create() { message.create(); }
void set_message_title(std::string_view title) { message.set_title(title); }
void msge_popdown() { message.take_down(); }
bool msge_is() { return message.is_up(); }
void msge_help() { message.open_help(); }
void msge_counter(JogKey key) { message.jog_key(key); }

bool MsgeIsReady() {
  return toolkit().toplevel && XtWindow(toolkit().toplevel) && message.exists();
}

void msge_message(std::string_view text, std::string_view color_class, int foreground,
                  int background) {
  message.set_message(text, color_class, foreground, background);
}

int msge_manage(int esc, int aux, int ok, PopupCallback callback, bool counter) {
  return message.open({esc, aux, 0, ok, 0}, std::move(callback), counter);
}

int msge_esc_aux_ok(std::string_view help, std::string_view text, int esc, int aux, int ok,
                    PopupCallback callback) {
  lprintf(trace::kLevel, "msge_esc_aux_ok: >%s<\n", std::string(text).c_str());
  return ask(help, text, "ErrorMessage", kRed, esc, aux, ok, std::move(callback));
}

int msgb_esc_aux_ok(std::string_view help, std::string_view text, int esc, int aux, int ok,
                    PopupCallback callback) {
  return ask(help, text, "InfoMessage", kBlack, esc, aux, ok, std::move(callback));
}

int msge_ok(std::string_view help, std::string_view text, PopupCallback callback) {
  return msge_esc_aux_ok(help, text, 0, 0, kOkFace, std::move(callback));
}
int msge_esc_ok(std::string_view help, std::string_view text, PopupCallback callback) {
  return msge_esc_aux_ok(help, text, kEscFace, 0, kOkFace, std::move(callback));
}
int msgb_ok(std::string_view help, std::string_view text, PopupCallback callback) {
  return msgb_esc_aux_ok(help, text, 0, 0, kOkFace, std::move(callback));
}
int msgb_esc_ok(std::string_view help, std::string_view text, PopupCallback callback) {
  return msgb_esc_aux_ok(help, text, kEscFace, 0, kOkFace, std::move(callback));
}

// --- Message screen

void msg_create() { screen.create(); }
void msg_popdown() { screen.take_down(); }
void msg_help() { screen.open_help(); }
void msg_counter(JogKey key) { screen.jog_key(key); }

void msg_message(std::string_view icon_class, std::string_view icon_file, std::string_view title,
                 std::string_view text) {
  Widget icon = screen.form()["msgICON"];
  manage(icon, !icon_class.empty());
  if (!icon_class.empty()) SetPixmapFGBG(icon, icon_class, icon_file, kIconButton, kWhite, kBlue);
  show_fitted(screen.form()["msgLABEL"], title, kFont24);
  const bool one_line = text.find('\n') == std::string_view::npos;
  screen.font = one_line ? kFont24 : kFixed18;  // several lines are columns of numbers
  screen.set_message(text, "", 0, 0);
  XtVaSetValues(screen.message(), "alignment", one_line ? 1 : 0, nullptr);
}

int msg_manage(int esc, int aux2, int aux, int ok, PopupCallback callback) {
  return screen.open({esc, aux, aux2, ok, 0}, std::move(callback), true);
}

// --- Common questions

int MsgeMsg(std::string_view help, std::string_view text) {
  return msge_ok(help, with_heading("ERROR", text).substr(0, kLongestMessage));
}

void MsgeWarning(std::string_view help, std::string_view text, bool ok_may_move) {
  message.ok_may_move = ok_may_move;
  msge_ok(help, text);
}

int MsgeFormErr(std::string_view help, std::string_view text) {
  return msge_esc_aux_ok(help, text, kEscFace, kResetFace, kOkFace);
}

int MsgeDoneErr(std::string_view help, std::string_view text) {
  return msge_esc_aux_ok(help, with_heading("ERROR", text).substr(0, kLongestMessage), kEscFace, 0,
                         kResetFace);
}

bool MsgeConfirm(std::string_view help, std::string_view text) {
  message.ok_may_move = true;
  return msgb_esc_ok(help, text) == kAnswerOk;
}

int PromptChangeDirectionVector(std::string_view text) {
  const int letter = msgb_esc_aux_ok("", text, kEscFace, kChangeFace, kOkFace);
  return letter == kAnswerAux ? 1 : proceed_or_abort(letter);
}

int PromptBlackEscOk(std::string_view text) { return proceed_or_abort(msgb_esc_ok("", text)); }

int PromptLargeText(std::string_view text, bool esc) {
  const WindowFont usual = std::exchange(message.font, kFontBig);
  const int letter = msgb_esc_aux_ok("", text, esc ? kEscFace : 0, 0, kOkFace);
  message.font = usual;
  return proceed_or_abort(letter);
}

int PromptIDOD(std::string_view title, std::string_view text) {
  screen.set_help("", kLongestHelpKey);
  msg_message("StateIconMsg", "HELP.ICN", title, text);
  switch (const int letter =
              msg_manage(kEscFace, kInsideFace, kInsideCornerFace, kOutsideCornerFace, {})) {
    case kAnswerAux:
      return 1;
    case kAnswerAux2:
      return 0;
    case kAnswerEsc:
      return kErrAborted;
    case kAnswerOk:
      return 2;
    default:
      return letter < 0 ? letter : letter - 'A';
  }
}

int qualmsg_entry(std::string_view title, std::string_view text) {
  screen.set_help("QSUMMARY", kLongestHelpKey);
  msg_message("QualIconMsg", "CADQUAL.ICN", title, text);
  return msg_manage(kEscFace, kResetTipFace, kNextTipFace, kOkFace, {});
}

void show_page(std::string_view title, std::string_view page, bool more, PopupCallback callback) {
  screen.set_help("", kLongestHelpKey);
  msg_message("", "", title, page);
  msg_manage(more ? kEscFace : kNoButton, 0, 0, kOkFace, std::move(callback));
}

int statemsg_entry(std::string_view title, std::string_view text, PopupCallback callback,
                   int flags) {
  screen.set_help("DCCSTATE", kLongestHelpKey);
  screen.ok_may_move = true;  // or throw something away
  msg_message("StateIconMsg", "HELP.ICN", title, text);
  const int ok = flags & 4 ? kOkFace : flags & 2 ? kYesDccFace : kNoButton;
  return msg_manage(flags & 1 ? kEscFace : 0, 0, flags & 2 ? kNoDccFace : 0, ok,
                    std::move(callback));
}

// --- General question popup

void Prte_create() {
  lprintf(trace::kLevel, "Prte_create\n");
  question.create();
}

void Prte_help() { question.open_help(); }
void prte_counter(JogKey key) { question.jog_key(key); }
void prte_popdown(const char*) { question.take_down(); }

void Prte_message(std::string_view text, std::string_view, int, int) {
  question.set_message(text, "", 0, 0);
}

int Prte_manage(int esc, int aux, int ok, PopupCallback callback, bool counter) {
  // A question that comes while mouse buttons are refused must be answerable.
  if (!GetButtonEventState()) {
    SetButtonPressEvent(true);
    question.before_down = [] { SetButtonPressEvent(false); };
  }
  return question.open({esc, aux, 0, ok, 0}, std::move(callback), counter);
}

int Prte_esc_aux_ok(std::string_view help, std::string_view text, int esc, int aux, int ok,
                    PopupCallback callback) {
  mp(3, "Prte_esc_aux_ok: >%s<\n", std::string(text).c_str());
  question.set_help(help, kLongestHelpKey - 1);
  Prte_message(text, "", 0, 0);
  return Prte_manage(esc, aux, ok, std::move(callback), true);
}

int Prte_esc_ok(std::string_view help, std::string_view text, PopupCallback callback) {
  mp(3, "Prte_esc_ok: >%s<\n", std::string(text).c_str());
  return Prte_esc_aux_ok(help, text, kEscFace, 0, kOkFace, std::move(callback));
}

int Prte_ok(std::string_view help, std::string_view text, PopupCallback callback) {
  return Prte_esc_aux_ok(help, text, 0, 0, kOkFace, std::move(callback));
}

bool PrteAskOk(std::string_view help, std::string_view text) {
  question.ok_may_move = true;  // or replace a file
  return Prte_esc_ok(help, text) == kAnswerOk;
}

// --- Pause popup

void Pause_create() {
  lprintf(trace::kLevel, "Pause_create\n");
  pause_popup.create();
}

bool PauseIsReady() {
  return toolkit().toplevel && XtWindow(toolkit().toplevel) && pause_popup.exists();
}

void Pause_help() { pause_popup.open_help(); }
void Pause_counter(JogKey key) { pause_popup.jog_key(key); }
void Pause_popdown(const char*) { pause_popup.take_down(); }
void Pause_message(std::string_view text) { pause_popup.set_message(text, "", 0, 0); }
void SetPauseGID() { pause_popup.group() = {2, 2}; }

int Pause_manage(PopupCallback callback, bool counter) {
  return pause_popup.open({kEscFace, 0, 0, kOkFace, 0}, std::move(callback), counter);
}

int msgb_Pause(std::string_view text, PopupCallback callback) {
  pause_popup.ok_may_move = true;
  pause_popup.set_help("", kLongestHelpKey);
  Pause_message(text);
  return Pause_manage(std::move(callback), false);
}

}  // namespace qt7
