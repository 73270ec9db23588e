#include "qt7/ipc/messages/server_client.h"

#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/processes/wake_signals.h"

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

int ServerClient::send_surely(ServerMessage& request) {
  constexpr int kTries = 1000, kPauseUs = 10'000;
  int result = send(request);
  for (int i = 1; result && error_number_ == EAGAIN && i < kTries; ++i) {
    usleep(kPauseUs);
    result = send(request);
  }
  return result;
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

int ServerClient::await_asleep(ServerMessage& message) {
  constexpr int kLookAfterSeconds = 2;
  catch_signal(SIGALRM);
  for (;;) {
    alarm(kLookAfterSeconds);
    const bool received = queue_.receive(getpid(), message, kForever);
    alarm(0);
    if (received) return 0;
    if (errno != EINTR) return failed();
    if (!is_served(kServerKeyFile)) {
      errno = EPIPE;
      return failed();
    }
  }
}

void ServerClient::drop_messages() { queue_.drop(getpid()); }

int MapMsgErrors(int status) {
  if (status >= 1 && status <= 8) return kErrAlreadyRunning - (status - 1);
  if (status == 9) return kErrServerBusy;
  return status == 10 ? kErrSenderRefused : 0;
}

}  // namespace qt7
