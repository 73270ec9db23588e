// Starts a driver for every printer of the port table.
#pragma once
#include <vector>

#include "qt7/ipc/messages/server_client.h"

namespace qt7 {

// Returns when each driver has described its printer or has given up, so that the measuring program
// can be started at once. Gives their process ids: they are the caller's children, and end with the
// server. A role without a driver's name or without its program is passed over.
std::vector<int> StartPrinters(ServerClient& server);

}  // namespace qt7
