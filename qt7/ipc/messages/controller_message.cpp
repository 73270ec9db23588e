#include "qt7/ipc/messages/controller_message.h"

#include <sys/msg.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <thread>

#include "qt7/ipc/messages/message_queue.h"
#include "qt7/ipc/processes/doorbell.h"

namespace qt7 {
namespace {

struct Body {
  int32_t unused = 0;
  int32_t code = 0;
  int32_t sender = 0;
  FixedText<196> text;
};
static_assert(sizeof(Body) == 208);

}  // namespace

int PutMsg(const CtlMsg& message) {
  const MessageQueue queue(message.queue);
  const Body body{0, message.code, message.sender, message.text};
  const auto send = [&] {
    if (!queue.send(message.type, body)) return false;
    ring_doorbell(message.type == kLinkProcess ? kLinkProcess : kMeasuringProgram);
    return true;
  };
  if (send()) return 0;
  msqid_ds state{};
  const int result = msgctl(message.queue, IPC_STAT, &state);
  printf("PutMsg pid=%d (status=%d): #msgs= %d; #bytes= %d\n", getpid(), result,
         static_cast<int>(state.msg_qnum), static_cast<int>(state.__msg_cbytes));
  fflush(stdout);
  std::this_thread::sleep_for(std::chrono::seconds(1));
  return send() ? 0 : -1;
}

int GetMsg(CtlMsg& message, int receiver, int flags) {
  Body body;
  const int timeout = flags & IPC_NOWAIT ? 0 : kForever;
  if (!MessageQueue(message.queue).receive(receiver, body, timeout)) return -1;
  message.type = receiver;
  message.code = body.code;
  message.sender = body.sender;
  message.text = body.text;  // all of it: it may be a record
  return sizeof body;
}

}  // namespace qt7
