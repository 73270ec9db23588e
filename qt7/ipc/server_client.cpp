#include "qt7/ipc/server_client.h"

#include <unistd.h>

#include <cerrno>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes.h"

namespace qt7 {

int ServerClient::failed() {
  error_number_ = errno;
  return kErrSystem;
}

int ServerClient::open() {
  key_ = ipc_key(kServerKeyFile);
  if (key_ == -1) return kErrServerKey;
  queue_ = MessageQueue::open(key_);
  if (!queue_) return failed();
  drop_messages();
  return 0;
}

int ServerClient::send(ServerMessage& request) {
  request.pid = getpid();
  return queue_.send(key_, request) ? 0 : failed();
}

int ServerClient::receive(ServerMessage& message, int timeout_ms) {
  while (!queue_.receive(getpid(), message, timeout_ms))
    if (errno != EINTR) return errno == ENOMSG ? kErrNoMessage : failed();
  return 0;
}

int ServerClient::await(ServerMessage& message) {
  for (;;) {
    const int result = receive(message, 1000);
    if (result != kErrNoMessage) return result;
    if (!is_served(kServerKeyFile)) {  // it was killed, and its queue is still there
      errno = EPIPE;
      return failed();
    }
  }
}

void ServerClient::drop_messages() { queue_.drop(getpid()); }

int MapMsgErrors(int status) {
  if (status >= 1 && status <= 8) return -298 - status;
  if (status == 9) return -344;
  return status == 10 ? -345 : 0;
}

}  // namespace qt7
