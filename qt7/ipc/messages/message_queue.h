// A System V message queue. What travels is the type and a body of fixed size.
#pragma once
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace qt7 {

inline constexpr int kForever = -1;

class MessageQueue {
 public:
  MessageQueue() = default;
  explicit MessageQueue(int id) : id_(id) {}
  static MessageQueue create(int32_t key);  // takes one that exists as it is
  static MessageQueue open(int32_t key);    // never creates; key 0 and -1 have no queue

  // When something fails, errno says why.
  explicit operator bool() const { return id_ >= 0; }
  int id() const { return id_; }

  // Never waits. A full queue fails with EAGAIN.
  template <typename Body>
  [[nodiscard]] bool send(long type, const Body& body) const {
    const Message<Body> message{type, body};
    return send_bytes(&message, sizeof body);
  }
  // The oldest message of the type. timeout_ms 0 only looks; ENOMSG when none came in time. A
  // signal ends a wait that has no limit with EINTR. Bytes that weren't sent are 0.
  template <typename Body>
  [[nodiscard]] bool receive(long type, Body& body, int timeout_ms) const {
    Message<Body> message{};
    if (!receive_bytes(&message, sizeof body, type, timeout_ms)) return false;
    body = message.body;
    return true;
  }
  int drop(long type) const;          // discards the waiting messages of a type, and counts them
  bool has_waiting(long type) const;  // leaves them where they are
  bool more_than_half_full() const;
  bool remove();

 private:
  template <typename Body>
  struct Message {
    static_assert(std::is_trivially_copyable_v<Body>);
    long type;
    Body body;
  };
  bool send_bytes(const void* message, std::size_t size) const;
  bool receive_bytes(void* message, std::size_t size, long type, int timeout_ms) const;

  int id_ = -1;
};

}  // namespace qt7
