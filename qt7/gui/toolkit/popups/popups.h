// Short messages and questions: an error or information text with up to three buttons, a titled
// question with up to four, the general question popup and the pause popup.
//
// Without a callback the caller waits and gets the letter of the pressed button. With one it goes
// on at once and the callback gets the letter.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {

enum PopupAnswer { kAnswerAux = 'A', kAnswerAux2 = 'B', kAnswerEsc = 'E', kAnswerOk = 'O' };
using PopupCallback = std::function<void(int letter)>;

// Faces of the buttons; 0: the button is not shown.
enum ButtonFace {
  kNoButton = 0,
  kEscFace,
  kOkFace,
  kResetTipFace,
  kNextTipFace,
  kNoDccFace,
  kYesDccFace,
  kResetFace,
  kChangeFace,
  kInsideFace,
  kInsideCornerFace,
  kOutsideCornerFace,
  kDiscardFace,
  kDoneFace
};

// All four are made once, after the main window stands. MsgeIsReady: messages can be shown.
void msge_create();
void msg_create();
void Prte_create();
void Pause_create();
bool MsgeIsReady();
bool PauseIsReady();

// --- Message popup. help: topic of its help button.
int msge_esc_aux_ok(std::string_view help, std::string_view text, int esc, int aux, int ok,
                    PopupCallback = {});  // error colours
int msgb_esc_aux_ok(std::string_view help, std::string_view text, int esc, int aux, int ok,
                    PopupCallback = {});  // information colours
int msge_ok(std::string_view help, std::string_view text, PopupCallback = {});
int msge_esc_ok(std::string_view help, std::string_view text, PopupCallback = {});
int msgb_ok(std::string_view help, std::string_view text, PopupCallback = {});
int msgb_esc_ok(std::string_view help, std::string_view text, PopupCallback = {});
void msge_message(std::string_view text, std::string_view color_class, int foreground,
                  int background);
int msge_manage(int esc, int aux, int ok, PopupCallback, bool counter);
void msge_popdown();
void set_message_title(std::string_view title);
bool msge_is();  // one is shown now
void msge_help();
void msge_counter(JogKey);

// --- Message screen, with an icon and a title.
void msg_message(std::string_view icon_class, std::string_view icon_file, std::string_view title,
                 std::string_view text);
int msg_manage(int esc, int aux2, int aux, int ok, PopupCallback);
void msg_popdown();
void msg_help();
void msg_counter(JogKey);

// --- Common questions on these two.
int MsgeMsg(std::string_view help, std::string_view text);
// ok_may_move: the machine starts after it, so the Escape key isn't taken for OK.
void MsgeWarning(std::string_view help, std::string_view text, bool ok_may_move = false);
int MsgeFormErr(std::string_view help, std::string_view text);
int MsgeDoneErr(std::string_view help, std::string_view text);
bool MsgeConfirm(std::string_view help, std::string_view text);
int PromptChangeDirectionVector(std::string_view text);
int PromptBlackEscOk(std::string_view text);
int PromptLargeText(std::string_view text, bool esc);
int PromptIDOD(std::string_view title, std::string_view text);
int qualmsg_entry(std::string_view title, std::string_view text);
// A text that nobody waits for. more: Cancel leaves out its other pages.
void show_page(std::string_view title, std::string_view page, bool more, PopupCallback);
int statemsg_entry(std::string_view title, std::string_view text, PopupCallback, int flags);

// --- General question popup.
int Prte_esc_aux_ok(std::string_view help, std::string_view text, int esc, int aux, int ok,
                    PopupCallback = {});
int Prte_esc_ok(std::string_view help, std::string_view text, PopupCallback = {});
int Prte_ok(std::string_view help, std::string_view text, PopupCallback = {});
bool PrteAskOk(std::string_view help, std::string_view text);
void Prte_message(std::string_view text, std::string_view color_class, int foreground,
                  int background);
int Prte_manage(int esc, int aux, int ok, PopupCallback, bool counter);
void prte_popdown(const char* caller);
void Prte_help();
void prte_counter(JogKey);

// --- Pause popup. It stays up until Pause_popdown.
int msgb_Pause(std::string_view text, PopupCallback = {});
void Pause_message(std::string_view text);
int Pause_manage(PopupCallback, bool counter);
void Pause_popdown(const char* caller);
void Pause_help();
void Pause_counter(JogKey);
void SetPauseGID();

}  // namespace qt7
