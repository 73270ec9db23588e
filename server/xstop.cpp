// Stops the whole system: the message server ends its programs and removes what they share.
#include <cstdio>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/messages/server_client.h"

int main() {
  qt7::ServerClient server;
  if (server.open()) {
    fprintf(stderr, "xstop: the message server doesn't run\n");
    return 1;
  }
  qt7::ServerMessage message;
  message.code = qt7::kStopSystem;
  if (server.send(message) == 0 && server.await(message) == 0) return 0;
  fprintf(stderr, "xstop: the message server doesn't answer\n");
  return 1;
}
