// The end of a queue at which a service process sits: requests come in under one type, answers go
// out under the receiver's process id.
//
// The server also empties the queue, so it must never wait for room in it. While more than half of
// the queue is taken, each client gets its next message only when it has read the one before; the
// rest waits here. Messages to dead processes are dropped.
#pragma once
#include <cerrno>
#include <deque>
#include <map>
#include <set>

#include "qt7/ipc/messages/message_queue.h"
#include "qt7/ipc/processes/processes.h"

namespace qt7 {

// Of the messages to a process: its id, unless requests have that type. Server and client would
// then take each other's messages.
constexpr long answer_type(int pid, long request_type) {
  constexpr long kAboveProcessIds = 0x40000000;
  return pid == request_type ? kAboveProcessIds + pid : pid;
}

template <typename Body>
class ServingQueue {
 public:
  ServingQueue() = default;
  ServingQueue(MessageQueue queue, long request_type) : queue_(queue), type_(request_type) {}
  MessageQueue& queue() { return queue_; }

  // False and errno: ENOMSG when nothing came in time, EINTR when a signal came.
  bool receive(Body& request, int timeout_ms) {
    for (int left = timeout_ms;;) {
      send_waiting();
      if (waiting_.empty()) return queue_.receive(type_, request, left);
      const int slice = left < 0 || left > kSliceMs ? kSliceMs : left;
      if (queue_.receive(type_, request, slice)) return true;
      if (errno != ENOMSG) return false;
      if (left >= 0 && (left -= slice) <= 0) return false;
    }
  }

  // False when the receiver is dead.
  bool send(int pid, const Body& message) {
    if (!process_exists(pid)) return forget(pid), false;
    const auto waiting = waiting_.find(pid);
    if (waiting == waiting_.end() && send_now(pid, message)) return true;
    std::deque<Body>& messages = waiting_[pid];
    if (messages.size() < kMostWaiting) messages.push_back(message);
    return true;
  }

  void forget(int pid) {  // drops what the process hasn't read
    queue_.drop(type_to(pid));
    waiting_.erase(pid);
    receivers_.erase(pid);
  }
  bool has_unread(int pid) const {
    return waiting_.contains(pid) || queue_.has_waiting(type_to(pid));
  }

 private:
  static constexpr int kSliceMs = 20;
  static constexpr std::size_t kMostWaiting = 10000;  // of a client that has stopped reading

  long type_to(int pid) const { return answer_type(pid, type_); }

  bool send_now(int pid, const Body& message) {
    if (queue_.more_than_half_full()) {
      forget_dead();
      if (queue_.more_than_half_full() && queue_.has_waiting(type_to(pid))) return false;
    }
    if (!queue_.send(type_to(pid), message)) return false;
    receivers_.insert(pid);
    return true;
  }

  void send_waiting() {
    for (auto entry = waiting_.begin(); entry != waiting_.end();) {
      const int pid = entry->first;
      std::deque<Body>& messages = entry->second;
      if (!process_exists(pid)) messages.clear();
      while (!messages.empty() && send_now(pid, messages.front())) messages.pop_front();
      entry = messages.empty() ? waiting_.erase(entry) : std::next(entry);
    }
  }

  void forget_dead() {
    for (auto entry = receivers_.begin(); entry != receivers_.end();) {
      const bool alive = ProcessMark(*entry).alive();
      if (!alive) queue_.drop(type_to(*entry));
      entry = alive ? std::next(entry) : receivers_.erase(entry);
    }
  }

  MessageQueue queue_;
  long type_ = 0;
  std::map<int, std::deque<Body>> waiting_;
  std::set<int> receivers_;
};

}  // namespace qt7
