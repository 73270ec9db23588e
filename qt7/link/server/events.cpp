#include "qt7/link/server/events.h"

#include <chrono>
#include <functional>
#include <span>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/frame.h"
#include "qt7/link/running_program.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/comp_client.h"
#include "qt7/link/server/messages.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/scan_recorder.h"

namespace qt7 {
namespace {

constexpr uint32_t kTrace = 0x4000000;
constexpr int kJogBoxEvent = 0x10;
enum JogBox { kJogReset = 16, kJogPause, kJogContinue, kJogScanDone };

EventState state;
ServerMessage awaited_reply;  // other messages may follow it while the program is paused

constexpr int32_t kCondition = 1000;  // as Mreq: no message has this code
const std::function<bool()>* awaited_condition = nullptr;

bool valid(int32_t request) {
  if (state.AsksForPart && (request & (kExecuteProgram | kLearnPart))) return false;
  return (state.WhatIsValid & request) != 0;
}

// The stored form of a program is removed after each run, and made from its text for the next one.
bool has_text(const std::string& stored_program) {
  const std::string text = stored_program.substr(0, stored_program.rfind('.'));
  return file_size(text) > 0 || file_exists(sitting_note(text));
}

struct CodeText {
  int32_t code;
  const char* text;
};

const char* text_of(int32_t code, std::span<const CodeText> texts) {
  for (const CodeText& row : texts)
    if (row.code == code) return row.text;
  return nullptr;
}

void DecodePTR(int32_t request) {
  static constexpr CodeText kTexts[] = {
      {kExecuteProgram, "execute the part program"},
      {kPauseProgram, "pause on the next Dalvo command"},
      {kContinueProgram, "continue after pause"},
      {kTerminateProgram, "terminate the part program"},
      {kIsAtHome, "is the controller at home ???"},
      {kMoveHome, "move controller home"},
      {kGentleKill, "gentle kill of dalvo"},
      {kLearnPart, "learn a new part"},
  };
  if (const char* text = text_of(request, kTexts))
    lprintf(kTrace, "DecodePTR: PASSTHRU = %s\n", text);
  else
    lprintf(kTrace, "UNKNOWN PassThruRequest = %d\n", request);
}

void DecodeProcessPart(int32_t bits) {
  static constexpr CodeText kTexts[] = {
      {1, "=>preprocess the file\n"},
      {2, "=>exec the preproc'd file\n"},
      {4, "=>append mode\n"},
      {8, "=>step mode - bit not set for continuous\n"},
      {0x10, "=>not set for non-interactive\n"},
      {0x20, "=>broadcast when MEMORY/*SET; is used\n"},
      {0x40, "=>broadcast when  an error is encountered\n"},
      {0x80, "=>user can recover from OPTION error\n"},
      {0x100, "=>user can recover from ARGUMENT error\n"},
      {0x200, "=>user can recover from SERVO error\n"},
      {0x400, "=>user can edit file\n"},
      {0x800, "=>user has error recovery\n"},
      {0x1000, "=>inspect mode\n"},
  };
  lprintf(kTrace, "DecodeProcessPart: %x\n", bits);
  for (const CodeText& row : kTexts)
    if (bits & row.code) lprintf(kTrace, "%s", row.text);
}

void DecodeAST(const StatusData& status) {
  static constexpr CodeText kTexts[] = {
      {kIsIdle, "is idle"},
      {kIsExecuting, "is executing"},
      {kHasPaused, "has paused"},
      {kIsLearning, "is learning"},
      {kHasContinued, "has continued"},
      {30, "just SET BIT"},
      {31, "just SET BYTE"},
      {40, "says SERVO AT HOME"},
      {41, "says SERVO NOT AT HOME"},
      {42, "says HOME ERROR"},
      {50, "got unknown PASSTHRU"},
  };
  if (const char* text = text_of(status.state, kTexts))
    lprintf(kTrace, "DecodeAST: QT7 %s\n", text);
  else
    lprintf(kTrace, "Error(%d) = %s\n", status.error, status.text.str().c_str());
}

std::string text(int number) { return GetTextPtr(kText20, number); }

void take_reply(const ServerMessage& reply) {
  awaited_reply = reply;
  state.GotMreq = 1;
}

void CheckForExit(int value, bool polling) {
  const char* why = "StillWaitingForMsg";
  if (state.WeArePaused) {
    why = "StillPaused";
    WaitSet(why, kNoEvent, false);
  } else if (polling) {
    // What a wait further out is awaiting stays awaited.
    const EventState outer = state;
    ResetCheckForMsg("NoEvent");
    state.Mreq = outer.Mreq;
    state.GotMreq = outer.GotMreq;
    WaitSet("NoEvent", 0, true);
    return;
  } else if (state.GotMreq) {
    attachment().received = awaited_reply;
    ResetCheckForMsg("GotMsg");
    const int result = MapMsgErrors(awaited_reply.status);
    lprintf(kTrace, "%s: RetVal = %d\n", "GotMsg", result);
    WaitSet("GotMsg", result, true);
    return;
  } else {
    WaitSet(why, kNoEvent, false);
  }
  if (value != kNoEvent) lprintf(kTrace, "%s: %d\n", why, value);
}

void end_level(const char* reason, int result) {
  ResetCheckForMsg(reason);
  WaitSet(reason, result, true);
}

// A server that was killed will never send what the program waits for.
bool server_lives() {
  using Clock = std::chrono::steady_clock;
  static Clock::time_point next_look;
  if (Clock::now() < next_look) return true;
  if (!is_served(kServerKeyFile)) return false;
  next_look = Clock::now() + std::chrono::seconds(1);
  return true;
}

// Which of the program's own events count now; anything else makes room for server and jog box.
int filtered(int value) {
  const int mode = cv()->LearnMode;
  switch (value) {
    case kScanDone:
    case kStopAndAbort:
    case kErrAborted:
      return value;
    case kAskContinue:
      return valid(kContinueProgram) ? value : kNoEvent;
    case kAskPause:
      return valid(kPauseProgram) && (state.CanDoAPause || !(mode & 4)) ? value : kNoEvent;
    case kAbortFromPause:
      if (valid(kTerminateProgram) || mode != kLearnMode) return value;
      return the_scan_recorder().ScanAssocWithDONE() || state.Mreq == 73 ? value : kAskContinue;
    default:
      return QT7GetServermessage();
  }
}

void take_request() {
  const auto request = attachment().received.get<PassThroughData>();
  XdvPassthru = request.request;
  XdvRun = request.process_part;
}

void start_execute() {
  take_request();
  if (CheckFiles(false)) return the_frame().qt7_terminate();
  tell_controller(CCDOPURGE);
  SendStatus("XDOPART", kIsExecuting, kPlainStatus);
  cv()->LearnMode = kExecuteMode;
  ResetCheckForMsg("XDOPART");
  lprintf(kTrace, "%s calls qt7_execute()\n", "CheckForMsgEv");
  the_frame().qt7_execute();
  lprintf(kTrace, "%s returns from qt7_execute(): NO WAITSET\n", "CheckForMsgEv");
}

void start_learn() {
  take_request();
  const bool append = XdvRun & kAppendToPart;
  const int error = CheckFiles(!append);
  if (error && (append || error != kErrFileMissing)) return the_frame().qt7_terminate();
  cv()->LearnMode = append ? kAppendMode : kLearnMode;
  tell_controller(CCDOPURGE);
  SendStatus("XLEARNPART", kIsLearning, kPlainStatus);
  ResetCheckForMsg("XLEARNPART");
  const char* entry = append ? "append" : "learn";
  lprintf(kTrace, "%s calls qt7_%s()\n", "CheckForMsgEv", entry);
  append ? the_frame().qt7_append() : the_frame().qt7_learn();
  lprintf(kTrace, "%s returns from qt7_%s(): NO WAITSET\n", "CheckForMsgEv", entry);
}

void end_mode(const char* reason, void (Frame::*entry)()) {
  tell_controller(CCDOPURGE);
  ResetCheckForMsg(reason);
  (the_frame().*entry)();
}

// The machine is held. What the program still tells it on its way out would wait for ever.
void abort_from_pause() {
  if (state.WeArePaused) tell_controller(CCDOPURGE);
  end_level("AbortFromPause", kErrAborted);
}

// Marks one request as possible and turns the other's bit over.
void change_valid(int32_t now, int32_t before) {
  state.WhatIsValid |= now;
  state.WhatIsValid ^= before;
}

// A scan that ends as the machine is being held is done once the program goes on.
void answer_jog_box(int16_t answer) {
  if (cv()->jog_box_event != kJogScanDone) cv()->jog_box_event = answer;
}

void pause_program(int value) {
  if (value == kAskPause && the_running_program().aerror("W_PAUSE", kAskPause) == kJumped) {
    the_frame().ClearPauseScreen();
    return end_level("Pause with ON_ERR/KEY", kJumped);
  }
  lprintf(kTrace, "%s() Process PAUSE\n", "CheckForMsgEv");
  answer_jog_box(0x21);
  const bool refused = fpxvaltalk(CCDOPAUSE) != 0;
  std::string shown;
  int kind;
  if (refused && value != kJogPause) {
    kind = kControllerPause;
    shown = text(466) + "\n\n" + text(467) + "\n" + text(468);
  } else if (value == kAskPause) {
    kind = kOwnPause;
    shown = text(110) + "\n" + text(113);
  } else if (value == kPauseProgram) {
    kind = kServerPause;
    shown = text(111) + "\n" + text(113);
  } else {
    kind = kJogBoxPause;
    shown = text(112);
  }
  SendStatus("XPAUSE OR W_PAUSE", kHasPaused, kPlainStatus);
  the_frame().DisplayPauseScreen(shown);
  state.WeArePaused = kind;
  change_valid(kContinueProgram, kPauseProgram);
  WaitSet("Pause", kNoEvent, false);
}

void continue_program(int value, bool polling) {
  lprintf(kTrace, "%s() Process CONTINUE\n", "CheckForMsgEv");
  if (state.WeArePaused == kControllerPause && value != kJogContinue) return abort_from_pause();
  state.WeArePaused = kNotPaused;
  the_frame().ClearPauseScreen();
  SendStatus("XCONTINUE OR W_CONTINUE", kHasContinued, kPlainStatus);
  tell_controller(CCDOCONTINUE);
  answer_jog_box(0x22);
  change_valid(kPauseProgram, kContinueProgram);
  CheckForExit(value, polling);
}

void show_last_status(bool polling) {
  const int error = MapMsgErrors(attachment().received.status);
  if (!error) return CheckForExit(kShowLastStatus, polling);
  the_operator().PrteAskOk("", GetError(error));
  attachment().received.status = 0;
  CheckForExit(kNoEvent, polling);
}

}  // namespace

EventState& event_state() { return state; }

void reset_events() {
  state = {};
  XdvPassthru = XdvRun = 0;
}

int SendServerMessage(const char* name, int32_t code, int32_t reply_code) {
  Attachment& a = attachment();
  lprintf(kTrace, "%s(%s, mreq = %d, hands = %d\n", "SendServerMessage", name, code, reply_code);
  if (code == kProgramStatus) {
    DecodeAST(a.sent.get<StatusData>());
    if (XdvName & kStandsAlone) return 0;
  }
  if (const int error = SendAMessage(code, 0)) return error;
  a.received.status = 0;
  return reply_code ? WaitForAction(name, reply_code) : 0;
}

int SendStatus(const char* name, int32_t code, int kind) {
  Attachment& a = attachment();
  auto status = a.sent.get<StatusData>();
  status.state = code;
  // An idle program leaves the machine to the shell, which then asks the controller itself.
  if (code == kIsIdle)
    status.error = std::exchange(link_state.homing_in_doubt, false) ? kErrNotHomed : 0;
  if (kind == kErrorStatus) {
    status.error = code;
    status.text = GetError(code);
  } else if (kind == kLastErrorStatus) {
    int error = 0;
    status.text = LastError(error);
    status.state = status.error = error;
  }
  a.sent.set(status);
  return SendServerMessage(name, kProgramStatus, 0);
}

int WaitForAction(const char* name, int32_t code) {
  lprintf(kTrace, "%s(%s, mreq = %d): ENTER\n", "WaitForAction", name, code);
  SetCheckForMsg(name, code);
  const int result = WaitLoop(name, false);
  if (state.Mreq == code) ResetCheckForMsg(name);  // something else has ended the wait
  lprintf(kTrace, "%s(%s): EXIT = %d\n", "WaitForAction", name, result);
  return result;
}

int WaitUntil(const char* name, const std::function<bool()>& condition) {
  const auto* outer = std::exchange(awaited_condition, &condition);
  const int result = WaitForAction(name, kCondition);
  awaited_condition = outer;
  return result;
}

int CheckForAction(const char* name) {
  if (!state.ReadMessages) {
    lprintf(kTrace, "%s(%s): Call IGNORED (Processing INITSYS)\n", "CheckForAction", name);
    return 0;
  }
  // Commands ask thousands of times a second.
  using Clock = std::chrono::steady_clock;
  static Clock::time_point next_look;
  const Clock::time_point now = Clock::now();
  if (WaitGet() == kNoEvent && now < next_look) return 0;
  next_look = now + std::chrono::milliseconds(20);
  lprintf(kTrace, "%s(%s): ENTER\n", "CheckForAction", name);
  const int result = WaitLoop(name, true);
  lprintf(kTrace, "%s(%s): EXIT = %d\n", "CheckForAction", name, result);
  return result;
}

void CheckForMsgEv(int value, bool polling) {
  const bool traced = value != kNoEvent && !polling;
  if (traced)
    lprintf(kTrace, "%s(UseEv = %d; Polling = %d): WIV = %x; M = %d\n", "CheckForMsgEv", value,
            polling, state.WhatIsValid, state.Mreq);
  value = filtered(value);
  if (value != kNoEvent && !polling)
    lprintf(kTrace, "%s(MSG = %d; Polling = %d): WIV = %x; M = %d\n", "CheckForMsgEv", value,
            polling, state.WhatIsValid, state.Mreq);
  switch (value) {
    case kExecuteProgram:
      return start_execute();
    case kLearnPart:
      return start_learn();
    case kTerminateProgram:
      return end_mode("ABORT", &Frame::qt7_terminate);
    case kGentleKill:
      return end_mode("KILL", &Frame::qt7_kill);
    case kAskPause:
    case kPauseProgram:
    case kJogPause:
      return pause_program(value);
    case kContinueProgram:
    case kJogContinue:
    case kAskContinue:
      return continue_program(value, polling);
    case kStopAndAbort:
      tell_controller(CCDOPURGE);
      tell_controller(CCDCC_ENABLEHIT);
      return end_level("AbortFromPause", kErrAborted);
    case kAbortFromPause:
    case kErrAborted:
      return abort_from_pause();
    case kJogScanDone:
      if (state.WeArePaused) return CheckForExit(kNoEvent, polling);
      [[fallthrough]];
    case kScanDone:
      lprintf(kTrace, "%s() Process DONESCAN\n", "CheckForMsgEv");
      cv()->jog_box_event = 0x23;
      return end_level("DoneScan", kScanEnded);
    case kShowLastStatus:
      return show_last_status(polling);
  }
  if (value < 0 && value != kNoEvent) return end_level("FatalError", value);
  CheckForExit(value, polling);
}

int QT7GetServermessage() {
  if (!state.ReadMessages) return kNoEvent;
  if (state.Mreq == kCondition && awaited_condition && !state.GotMreq && (*awaited_condition)())
    take_reply({});
  const int code = CheckServermessage();
  if (code == kErrNoMessage) {
    static constexpr const char* JB_PCD[] = {"Reset", "PAUSE", "CONTINUE", "DONESCAN"};
    const bool awaits_server = state.Mreq != kPassThrough || cv()->LearnMode == kIdleMode;
    if (awaits_server && !server_lives()) {
      error_details().system_error = 0;
      return kErrSystem;
    }
    const int word = cv()->jog_box_event;
    if (!(word & kJogBoxEvent) || (word & 0xf) > 3) return kNoEvent;
    lprintf(kTrace, "%s() JogBox sent: %s\n", "QT7GetServermessage", JB_PCD[word & 0xf]);
    return kJogBoxEvent | (word & 0xf);
  }
  if (code == kErrSystem) return code;
  const ServerMessage& message = attachment().received;
  lprintf(kTrace, "%s: mreq = %d; ReqStat = %d\n", "QT7GetServermessage", message.code,
          message.status);
  if (message.code == kPassThrough) {
    const auto request = message.get<PassThroughData>();
    DecodePTR(request.request);
    DecodeProcessPart(request.process_part);
    // A sitting can be ended from outside too: it writes what was learned.
    const bool ends_mode = request.request == kTerminateProgram && cv()->LearnMode != kIdleMode;
    return valid(request.request) || ends_mode ? request.request : kNoEvent;
  }
  if (message.code != state.Mreq) return kNoEvent;
  take_reply(message);
  return state.Mreq;
}

void SetCheckForMsg(const char* name, int32_t code) {
  state.Mreq = code;
  state.GotMreq = 0;
  state.WeArePaused = kNotPaused;
  if (cv()->LearnMode == kIdleMode)
    state.WhatIsValid = kLearnPart | kGentleKill | kExecuteProgram;
  else if (XdvPassthru == kExecuteProgram)
    state.WhatIsValid = kGentleKill | kTerminateProgram | kPauseProgram;
  else
    state.WhatIsValid = kGentleKill | kPauseProgram;
  lprintf(kTrace, "%s(%s, Mreq = %d): WhatIsValid = %x \n", "SetCheckForMsg", name, code,
          state.WhatIsValid);
}

void ResetCheckForMsg(const char* name) {
  if (state.WeArePaused) {
    state.WeArePaused = kNotPaused;
    the_frame().ClearPauseScreen();
  }
  SetCheckForMsg(name, kPassThrough);
}

void MessageState(bool on) { state.ReadMessages = on; }

void SetCanDoAPause(bool allowed) { state.CanDoAPause = allowed; }
bool GetCanDoAPause() { return state.CanDoAPause != 0; }

int CheckFiles(bool learn) {
  const auto request = attachment().received.get<PassThroughData>();
  for (;;) {
    std::string path;
    forget_explanation();
    const int error = f_InitFiles(request.part, request.file_kind, path);
    if (error == 0 || (error == kErrFileMissing && learn)) return error;
    if (error == kErrFileMissing && has_text(path)) return 0;
    const ErrorSubject& subject = error_subject();
    const std::string folder = subject.code == kErrCreate ? subject.name + "\n" : "";
    const std::string question = text(107) + " " + request.part.str() + "\n" + text(103) + "\n" +
                                 folder + "\n" + text(390) + "\n" + text(391);
    state.AsksForPart = true;
    const bool look_again = the_operator().PrteAskOk("", question);
    state.AsksForPart = false;
    if (!look_again) return error;
  }
}

}  // namespace qt7
