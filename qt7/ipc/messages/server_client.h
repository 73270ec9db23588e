// A process's connection to the message server.
#pragma once
#include "qt7/ipc/messages/message_queue.h"
#include "qt7/ipc/messages/server_message.h"

namespace qt7 {

class ServerClient {
 public:
  // Finds the server's queue, and drops what was left for an earlier process with this id. 0,
  // kErrServerKey without a key file, kErrSystem without a server.
  [[nodiscard]] int open();
  bool is_open() const { return static_cast<bool>(queue_); }

  // Fills in the sender. Never waits: a full queue is kErrSystem.
  [[nodiscard]] int send(ServerMessage& request);
  // For what the server waits for: a full queue is tried again for some seconds.
  [[nodiscard]] int send_surely(ServerMessage& request);
  // The next message to this process; kErrNoMessage when none came in time.
  [[nodiscard]] int receive(ServerMessage& message, int timeout_ms);
  // The next message, as long as the server lives.
  [[nodiscard]] int await(ServerMessage& message);
  // The same for a service that mostly has nothing to do: it sleeps, and SIGALRM wakes it to look
  // whether the server was killed.
  [[nodiscard]] int await_asleep(ServerMessage& message);
  void drop_messages();

  int error_number() const { return error_number_; }  // errno of the latest kErrSystem

 private:
  int failed();

  MessageQueue queue_;
  int32_t key_ = 0;
  int error_number_ = 0;
};

// Error code of a reply's status: 0 for done and for statuses without a meaning of their own.
int MapMsgErrors(int status);

}  // namespace qt7
