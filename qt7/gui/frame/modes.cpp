#include "qt7/gui/frame/modes.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/gui/frame/companions.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/frame/screens.h"
#include "qt7/gui/frame/sitting.h"
#include "qt7/gui/frame/startup.h"
#include "qt7/gui/learn/macros.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/frame.h"
#include "qt7/link/server/events.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

bool pause_shown = false;

// Nobody may be at the window, so the message doesn't wait.
void tell_unwritten(int error) {
  constexpr int kNotWritten = 1500, kHowToRecover = 1501;
  msge_ok("",
          GetTextPtr(kText20, kNotWritten) + "\n" + GetNameRTL(-1) + "\n" + GetError(error) + "\n" +
              GetTextPtr(kText20, kHowToRecover),
          [](int) {});
}

void tell_lost_prints() {
  constexpr int kNoPrinter = 1560, kWhatToDo = 1561;
  msge_ok("", GetTextPtr(kText20, kNoPrinter) + "\n" + GetTextPtr(kText20, kWhatToDo), [](int) {});
}

// Whether the operator goes on with what is left of an interrupted sitting.
bool accepts(const std::string& loss) {
  constexpr int kRunIt = 1555;
  const bool goes_on = cv()->LearnMode == kExecuteMode
                           ? MsgeConfirm("", loss + "\n" + GetTextPtr(kText20, kRunIt))
                           : msge_ok("", loss) == kAnswerOk;
  if (goes_on) loss_is_known();
  return goes_on;
}

void end_session(int unwritten) {
  if (learning() && top_frame()) (void)QT_clear(kErrAborted);
  QT_endsession(0);
  qt7_down(unwritten != kOk);
  const bool lost_prints = take_lost_prints();
  if (unwritten)
    tell_unwritten(unwritten);
  else if (lost_prints)
    tell_lost_prints();
}

int be_idle() {
  cv()->LearnMode = kIdleMode;
  SetCheckForMsg("qt7_idle", kPassThrough);
  return SendStatus("qt7_idle", kIsIdle, kPlainStatus);
}

void enter(const char* name, const char* block_mode, void (Screens::*entry)()) {
  QT_session(0);
  std::string loss;
  if (const int error = recover_lost_text(loss)) {
    end_session(error);
    return (void)be_idle();
  }
  tell_controller(CCSENDACTIVE);
  the_companions().block_edit_manage(block_mode);
  if (cv()->LearnMode != kExecuteMode) the_macros().menuab_switch(false);
  AddCall(name, [entry, loss] {
    const bool goes_on = loss.empty() || accepts(loss);
    if (cv()->LearnMode == kIdleMode) return;  // it was ended already
    if (goes_on && cv()->LearnMode == kAppendMode) continue_text();
    if (goes_on) return (the_screens().*entry)();
    AddCall("qt7_idle", [] {
      if (cv()->LearnMode != kIdleMode) (void)qt7_idle(false);
    });
  });
}

}  // namespace

int qt7_idle(bool first_time) {
  tell_controller(CCSENDIDLE);
  if (const int error = PutJumpError(0)) mp(5, "qt7_idle: PutJumpError %d\n", error);
  if (!first_time) end_session(leave_sitting());
  return be_idle();
}

void qt7_execute() { enter("x_entry", "xeq", &Screens::x_entry); }
void qt7_learn() { enter("learn_entry", "learn", &Screens::learn_entry); }
void qt7_append() { enter("append_entry", "learn", &Screens::append_entry); }

// Whatever waits for the operator or the machine is left in order first, one wait at a time.
void qt7_terminate() {
  constexpr int kMainLoop = 1;
  if (wait_level() <= kMainLoop || cv()->LearnMode == kIdleMode) return (void)qt7_idle(false);
  WaitSet("qt7_terminate", kErrAborted, true);
  AddCall("qt7_terminate", [] { the_frame().qt7_terminate(); });
}

void qt7_kill() {
  mp(3, "qt7_kill\n");
  main_exit(-1);
}

void TogglePauseScreen() {
  mp(3, "TogglePauseScreen: _pause = %d\n", pause_shown);
  pause_shown = !pause_shown;
  WaitSet("TogglePauseScreen", pause_shown ? kAskPause : kAskContinue, false);
}

void DisplayPauseScreen(std::string_view text) {
  pause_shown = true;
  msgb_Pause(text, [](int letter) { DisplayPauseScreenCmds(static_cast<char>(letter)); });
}

void DisplayPauseScreenCmds(char letter) {
  pause_shown = false;
  WaitSet("DisplayPauseScreenCmds", letter == kAnswerOk ? kAskContinue : kAbortFromPause, false);
}

void ClearPauseScreen() {
  pause_shown = false;
  Pause_popdown("ClearPauseScreen");
}

bool IsPauseOn() { return pause_shown; }

}  // namespace qt7
