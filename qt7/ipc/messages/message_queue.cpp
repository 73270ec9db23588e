#include "qt7/ipc/messages/message_queue.h"

#include <sched.h>
#include <sys/msg.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <thread>

#include "qt7/ipc/owner_only.h"

namespace qt7 {

MessageQueue MessageQueue::create(int32_t key) {
  const int id = key == 0 || key == -1 ? -1 : msgget(key, IPC_CREAT | kOwnerOnly);
  msqid_ds state;
  if (id < 0 || msgctl(id, IPC_STAT, &state) != 0 || !is_private(state.msg_perm)) return {};
  return MessageQueue(id);
}

MessageQueue MessageQueue::open(int32_t key) {
  if (key != 0 && key != -1) return MessageQueue(msgget(key, 0));
  errno = ENOENT;
  return {};
}

bool MessageQueue::send_bytes(const void* message, std::size_t size) const {
  int result;
  do result = msgsnd(id_, message, size, IPC_NOWAIT);
  while (result != 0 && errno == EINTR);
  return result == 0;
}

// Waits with a limit look again and again, because an alarm signal would disturb a program with
// windows: first at once, since most answers come within microseconds, then more and more rarely.
bool MessageQueue::receive_bytes(void* message, std::size_t size, long type, int timeout_ms) const {
  // A message that is too long is cut; refused, it would stay in front for ever.
  if (timeout_ms < 0) return msgrcv(id_, message, size, type, MSG_NOERROR) >= 0;
  using Clock = std::chrono::steady_clock;
  const auto start = Clock::now();
  const auto end = start + std::chrono::milliseconds(timeout_ms);
  auto pause = std::chrono::microseconds(50);
  for (;;) {
    if (msgrcv(id_, message, size, type, MSG_NOERROR | IPC_NOWAIT) >= 0) return true;
    if (errno != ENOMSG && errno != EINTR) return false;
    const auto now = Clock::now();
    if (now >= end) {
      errno = ENOMSG;
      return false;
    }
    if (now - start < std::chrono::microseconds(200)) {
      sched_yield();
    } else {
      std::this_thread::sleep_for(pause);
      pause = std::min(pause * 2, std::chrono::microseconds(5000));
    }
  }
}

int MessageQueue::drop(long type) const {
  struct {
    long type;
    char first;
  } message;
  int dropped = 0;
  while (msgrcv(id_, &message, sizeof message.first, type, MSG_NOERROR | IPC_NOWAIT) >= 0)
    ++dropped;
  return dropped;
}

bool MessageQueue::has_waiting(long type) const {
  // A message that doesn't fit into no room at all is refused and stays.
  long message[2];
  return msgrcv(id_, message, 0, type, IPC_NOWAIT) < 0 && errno == E2BIG;
}

bool MessageQueue::more_than_half_full() const {
  msqid_ds state;
  return msgctl(id_, IPC_STAT, &state) == 0 && state.__msg_cbytes > state.msg_qbytes / 2;
}

bool MessageQueue::remove() {
  const bool removed = msgctl(id_, IPC_RMID, nullptr) == 0;
  id_ = -1;
  return removed;
}

}  // namespace qt7
