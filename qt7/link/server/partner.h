// Requests to a program outside the system, which the message server passes on.
#pragma once
#include <cstdint>

#include "qt7/ipc/messages/server_message.h"

namespace qt7 {

using AnswerFilter = bool (*)(const ServerMessage& answer);

// Both send the message's data area. kErrNoReceiver when the program doesn't run, and without a
// server.
[[nodiscard]] int tell_partner(const char* name, int32_t code, const ServerMessage& request);
// Also awaits the answer, which takes the place of the request: as long as the program lives, or
// at most limit_ms. Its death and the limit give kErrNoReceiver too.
[[nodiscard]] int ask_partner(const char* name, int32_t code, int32_t answer_code,
                              ServerMessage& message, int limit_ms = 0,
                              AnswerFilter counts = nullptr);
// Has the server start the program, and waits until it has reported itself.
[[nodiscard]] int start_partner(const char* name, int32_t code, int limit_ms);

}  // namespace qt7
