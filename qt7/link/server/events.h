// What can interrupt the measuring program: the operator's requests that the server passes on, the
// jog box, and the program's own pause and abort keys. A state machine decides which are valid now,
// and tells the server what the program does.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/foundation/error_codes.h"

namespace qt7 {

enum PauseKind { kNotPaused, kOwnPause, kServerPause, kJogBoxPause, kControllerPause };

struct EventState {
  int32_t WhatIsValid = 0xc10000;  // requests that are accepted now
  int32_t Mreq = 16;               // the awaited message; 16: only requests
  int32_t GotMreq = 0;
  int32_t WeArePaused = kNotPaused;
  int32_t ReadMessages = 0;  // 0 during the start
  int32_t CanDoAPause = 1;
  bool AsksForPart = false;  // a start waits for the operator, and no other one is accepted
};
EventState& event_state();
void reset_events();

// Sends a request; with a reply code, waits for that reply and gives its status as an error code.
int SendServerMessage(const char* name, int32_t code, int32_t reply_code);
enum StatusKind { kPlainStatus, kErrorStatus, kLastErrorStatus };
int SendStatus(const char* name, int32_t code, int kind);  // code: ProgramState or an error
int WaitForAction(const char* name, int32_t code);

// Lets operator and server act. 0 when nothing happened; cheap enough for every command.
int CheckForAction(const char* name);

void CheckForMsgEv(int value, bool polling);  // the state machine, one turn of the waiting loop
int QT7GetServermessage();                    // the next event of server or jog box
void SetCheckForMsg(const char* name, int32_t code);
void ResetCheckForMsg(const char* name);
void MessageState(bool on);
void SetCanDoAPause(bool allowed);
bool GetCanDoAPause();
int CheckFiles(bool learn);

}  // namespace qt7
