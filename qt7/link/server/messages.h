// For those who talk with another program through the server, and to whom one message with one code
// isn't enough.
#pragma once
#include <cstdint>
#include <functional>

#include "qt7/ipc/messages/server_message.h"

namespace qt7 {

// Each listener sees every message that arrives, whatever is waited for at that time.
void listen_to_server(void (*listener)(const ServerMessage&));

// As WaitForAction, but it is the condition that ends the wait. 0, or what else has ended it.
int WaitUntil(const char* name, const std::function<bool()>& condition);

}  // namespace qt7
