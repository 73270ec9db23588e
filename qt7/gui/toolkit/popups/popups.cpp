#include "qt7/gui/toolkit/popups/popups.h"

#include <X11/Intrinsic.h>

#include <algorithm>
#include <array>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/format_text.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/wait_loop.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/macro_error.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/button_group.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "qt7/gui/toolkit/motif/labels.h"
#include "qt7/gui/toolkit/motif/widget_table.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/link/controller.h"
#include "qt7/store/line_writer.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

constexpr std::size_t kLongestHelpKey = 15, kLongestMessage = 151, kLongestLine = 45;
constexpr int kPopupWidth = 640, kMargins = 30;

struct Face {
  const char* color_class;
  const char* icon;
  int background;
};
constexpr Face kFaces[] = {{"", "", kGray},
                           {"Escape", "ESC.ICN", kRed},
                           {"OK", "OK.ICN", kGreen},
                           {"QualResetMsg", "RESET.ICN", kGreen},
                           {"QualNextMsg", "NEXT_TIP.ICN", kGreen},
                           {"StateNoDCCMsg", "EXEC_NO.ICN", kGreen},
                           {"StateYesDCCMsg", "EXEC_YES.ICN", kGreen},
                           {"GenResetMsg", "RESET.ICN", kGreen},
                           {"GenChangeMsg", "CHANGE.ICN", kGreen},
                           {"ISidodMsg", "IDODIS.ICN", kGreen},
                           {"ICidodMsg", "IDODIC.ICN", kGreen},
                           {"OCidodMsg", "IDODOC.ICN", kGreen}};

enum ButtonRole { kEsc, kAux, kAux2, kOk, kHelp, kRoles };
constexpr char kLetters[kRoles] = {kAnswerEsc, kAnswerAux, kAnswerAux2, kAnswerOk, 'H'};

struct PopupDesign {
  const char* wait_name;
  const char* form;
  const char* message;
  std::array<const char*, kRoles> buttons;  // null: the popup has no such button
  std::array<uint32_t, kRoles> bits;
  int x = 80;
  bool form_by_text = false;  // `form` is the name of a text that names it
  bool stays_up = false;      // after an answer, its owner takes it down
};

// One question at a time: shown on the screen stack, answered by a button or by the counters' keys.
class Popup {
 public:
  Popup(const PopupDesign& design, CounterHandler counter) : design_(design), counter_(counter) {}

  void create() {
    shell_ = make_popup_shell("", "");
    Widget form;
    if (!design_.form_by_text || mrm_FetchLiteralWidget(shell_, design_.form, form) != 1)
      form = fetch_needed(shell_, design_.form);
    form_ = Form(form);
    message_ = form_[design_.message];
    for (int role = 0; role < kRoles; ++role)
      if (design_.buttons[role])
        on_press(buttons_[role] = form_[design_.buttons[role]], [this, role] { press(role); });
    XtManageChild(form);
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
    int char_width, char_height;
    GetCharWidthHeight(font, char_width, char_height);
    const int columns = (kPopupWidth - kMargins) / std::max(char_width, 1);
    text_ = text;
    LabelSetStringLtoR(message_, wrap_lines(text, static_cast<std::size_t>(columns)));
    if (!color_class.empty())
      SetLabelFGBG(message_, color_class, kReplaceLabel, foreground, background);
  }

  // Faces of the buttons by role; 0: not shown.
  int open(std::array<int, kRoles> faces, PopupCallback callback, int counter_mode) {
    callback_ = std::move(callback);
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
      if (role != kEsc) target = buttons_[role];
    }
    group_ = {shown, shown};
    lprintf(trace::kLevel, "%s: _gid.managed = %x _gid.sensitive = %x counter = %d\n",
            design_.wait_name, group_.managed, group_.sensitive, counter_mode);
    // A press that comes before somebody waits for the answer would be lost with it.
    group_.sensitive = 0;
    widget_push(shell_, window_cursor(kHandCursor), design_.x, 270);
    if (target) widget_warppointer(target, 20, 20);
    set_counter(counter_, 0, counter_mode, design_.wait_name);
    group_.sensitive = group_.managed;
    journal_question(design_.wait_name, text_);
    if (callback_) return 0;
    wait_level_ = wait_level() + 1;
    const int letter = WaitLoop(design_.wait_name, false);
    if (letter < 0) take_down();  // nobody has answered: the run was ended
    return letter;
  }

  void take_down() {
    if (!is_up()) return;
    group_.sensitive = 0;
    widget_pop_with_those_above(shell_);
    pop_counter(counter_);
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
    if (!design_.stays_up) take_down();
    // The callback may ask the next question with this same popup.
    if (const PopupCallback callback = std::exchange(callback_, {}))
      callback(kLetters[role]);
    else
      end_wait(wait_level_, design_.wait_name, kLetters[role]);
  }

  // The print key means the auxiliary answer where there is one.
  int counter_event(int event) {
    if (event == kPrintButton)
      press(buttons_[kAux] && CmdsIsSensitive(group_, design_.bits[kAux]) ? kAux : kOk);
    else if (event == kDoneButton)
      press(kOk);
    return event == kNewPosition ? 0 : 1;
  }

  std::function<void()> before_down;  // once, when this question goes
  int font = kFont14;

 private:
  const PopupDesign& design_;
  CounterHandler counter_;
  Form form_;
  Widget shell_ = nullptr, message_ = nullptr;
  std::array<Widget, kRoles> buttons_ = {};
  ButtonGroup group_;
  PopupCallback callback_;
  int wait_level_ = 0;
  std::string help_, text_;
};

constexpr PopupDesign kMessageDesign = {
    .wait_name = "msge_manage",
    .form = "msge_form",
    .message = "msgeMSG",
    .buttons = {"msgeESC", "msgeAUX", nullptr, "msgeOK", "msgeHELP"},
    .bits = {1, 4, 0, 8, 0},
};
constexpr PopupDesign kScreenDesign = {
    .wait_name = "msg_manage",
    .form = "msg_FORM",
    .message = "msgMSG",
    .buttons = {"msgESC", "msgAUX", "msgBUX", "msgOK", "msgHELP"},
    .bits = {1, 8, 8, 16, 0},
    .x = 100,
    .form_by_text = true,
};
constexpr PopupDesign kQuestionDesign = {
    .wait_name = "Prte_manage",
    .form = "prterr_form",
    .message = "prterrMSG",
    .buttons = {"prterrESC", "prterrAUX", nullptr, "prterrOK", "prterrHELP"},
    .bits = {1, 4, 0, 8, 0},
};
constexpr PopupDesign kPauseDesign = {
    .wait_name = "Pause_manage",
    .form = "Pause_form",
    .message = "PauseMSG",
    .buttons = {"PauseESC", nullptr, nullptr, "PauseOK", "PauseHELP"},
    .bits = {1, 0, 0, 2, 0},
    .stays_up = true,
};

Popup message(kMessageDesign, [](int event, CounterLevel&) { return msge_counter(event); });
Popup screen(kScreenDesign, [](int event, CounterLevel&) { return msg_counter(event); });
Popup question(kQuestionDesign, [](int event, CounterLevel&) { return prte_counter(event); });
Popup pause_popup(kPauseDesign, [](int event, CounterLevel&) { return Pause_counter(event); });

int mode(bool counter) { return counter ? kMeasuringOff : kCountersOff; }

int ask(std::string_view help, std::string_view text, std::string_view color_class, int background,
        int esc, int aux, int ok, PopupCallback callback) {
  message.set_help(help, kLongestHelpKey);
  msge_message(text, color_class, kWhite, background);
  return msge_manage(esc, aux, ok, std::move(callback), true);
}

std::string with_heading(const char* heading, std::string_view text) {
  return std::string(">> ") + heading + " <<\n\n" + std::string(text);
}

// The command's line as a message shows it.
std::string short_line(const Co& co) {
  std::string line;
  BuildFullCmdNoPad(co, line);
  line.resize(std::min(line.find_first_of("\r\n"), line.size()));
  std::string packed;
  for (const char c : line)
    if (c != ' ' || (!packed.empty() && packed.back() != ' ')) packed += c;
  return packed.substr(0, kLongestLine);
}

int proceed_or_abort(int letter) {
  return letter == kAnswerEsc ? kErrAborted : letter == kAnswerOk ? 0 : letter;
}

}  // namespace

// --- Message popup

void msge_create() { message.create(); }
void msge_popdown() { message.take_down(); }
bool msge_is() { return message.is_up(); }
void msge_help() { message.open_help(); }
int msge_counter(int event) { return message.counter_event(event); }

bool MsgeIsReady() {
  return toolkit().toplevel && XtWindow(toolkit().toplevel) && message.exists();
}

void msge_message(std::string_view text, std::string_view color_class, int foreground,
                  int background) {
  message.set_message(text, color_class, foreground, background);
}

int msge_manage(int esc, int aux, int ok, PopupCallback callback, bool counter) {
  return message.open({esc, aux, 0, ok, 0}, std::move(callback), mode(counter));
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
int msg_counter(int event) { return screen.counter_event(event); }

void msg_message(std::string_view icon_class, std::string_view icon_file, std::string_view title,
                 std::string_view text) {
  Widget icon = screen.form()["msgICON"];
  manage(icon, !icon_class.empty());
  if (!icon_class.empty()) SetPixmapFGBG(icon, icon_class, icon_file, kIconButton, kWhite, kBlue);
  LabelSetString(screen.form()["msgLABEL"], title);
  screen.set_message(text, "", 0, 0);
  const bool one_line = text.find('\n') == std::string_view::npos;
  XtVaSetValues(screen.message(), "alignment", one_line ? 1 : 0, nullptr);
}

int msg_manage(int esc, int aux2, int aux, int ok, PopupCallback callback) {
  return screen.open({esc, aux, aux2, ok, 0}, std::move(callback), kMeasuringOff);
}

// --- Common questions

int MsgeMsg(std::string_view help, std::string_view text) {
  return msge_ok(help, with_heading("ERROR", text).substr(0, kLongestMessage));
}

void MsgePCD(std::string_view help, const Co& co, std::string_view title, int code) {
  msge_ok(help,
          ">> " + std::string(title) + " <<\n" + GetError(code) + "\n\n" + short_line(co) + "\n");
}

void MsgeWarningPCD(std::string_view help, const Co& co, int code) {
  MsgePCD(help, co, "WARNING", code);
}

void MsgeWarning(std::string_view help, std::string_view text) { msge_ok(help, text); }

int MsgeFormErr(std::string_view help, std::string_view text) {
  return msge_esc_aux_ok(help, text, kEscFace, kResetFace, kOkFace);
}

int MsgeDoneErr(std::string_view help, std::string_view text) {
  return msge_esc_aux_ok(help, with_heading("ERROR", text).substr(0, kLongestMessage), kEscFace, 0,
                         kResetFace);
}

bool MsgeConfirm(std::string_view help, std::string_view text) {
  return msgb_esc_ok(help, text) == kAnswerOk;
}

int PromptChangeDirectionVector(std::string_view text) {
  const int letter = msgb_esc_aux_ok("", text, kEscFace, kChangeFace, kOkFace);
  return letter == kAnswerAux ? 1 : proceed_or_abort(letter);
}

int PromptBlackEscOk(std::string_view text) { return proceed_or_abort(msgb_esc_ok("", text)); }

int PromptLargeText(std::string_view text, bool esc) {
  const auto use_font = [](int font) {
    message.font = font;
    XtVaSetValues(message.message(), "fontList", window_font(font), nullptr);
  };
  use_font(kFontBig);
  const int letter = msgb_esc_aux_ok("", text, esc ? kEscFace : 0, 0, kOkFace);
  use_font(kFont14);
  return proceed_or_abort(letter);
}

int MsgeError(int code) { return merr_display(code), code; }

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
      return letter - 'A';
  }
}

int qualmsg_entry(std::string_view title, std::string_view text) {
  screen.set_help("QSUMMARY", kLongestHelpKey);
  msg_message("QualIconMsg", "CADQUAL.ICN", title, text);
  return msg_manage(kEscFace, kResetTipFace, kNextTipFace, kOkFace, {});
}

int statemsg_entry(std::string_view title, std::string_view text, PopupCallback callback,
                   int flags) {
  screen.set_help("DCCSTATE", kLongestHelpKey);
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
int prte_counter(int event) { return question.counter_event(event); }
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
  return question.open({esc, aux, 0, ok, 0}, std::move(callback), mode(counter));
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
int Pause_counter(int event) { return pause_popup.counter_event(event); }
void Pause_popdown(const char*) { pause_popup.take_down(); }
void Pause_message(std::string_view text) { pause_popup.set_message(text, "", 0, 0); }
void SetPauseGID() { pause_popup.group() = {2, 2}; }

int Pause_manage(PopupCallback callback, bool counter) {
  return pause_popup.open({kEscFace, 0, 0, kOkFace, 0}, std::move(callback), mode(counter));
}

int msgb_Pause(std::string_view text, PopupCallback callback) {
  pause_popup.set_help("", kLongestHelpKey);
  Pause_message(text);
  return Pause_manage(std::move(callback), false);
}

}  // namespace qt7
