// Ends a message server that was left over, at once and without clearing up.
#include <cstdio>

#include "qt7/ipc/keys.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"

int main() {
  using namespace qt7;
  ServingLock lock;
  if (lock.take(kServerKeyFile, 0)) return 0;  // none runs
  ServerClient server;
  ServerMessage message;
  message.code = kEndAtOnce;
  if (server.open() == 0 && server.send(message) == 0 && lock.take(kServerKeyFile, 3000)) return 0;
  fprintf(stderr, "KILL_MSGSERVER: the message server doesn't answer\n");
  return 1;
}
