// Wakes the measuring program or the link process when the other has something for it. Each waits
// for several things (a message, the ring, a hit), and no call of the system waits for them all.
#pragma once
#include <chrono>
#include <cstdint>

#include "qt7/ipc/messages/controller_message.h"

namespace qt7 {

// How long the measuring program waits before it lets operator and server act again.
inline constexpr std::chrono::milliseconds kLookForRequests{20};

void ring_doorbell(ControllerParty party);  // also from a signal handler

// Made before the first look at what is waited for, so that no ring in between is missed.
class Doorbell {
 public:
  explicit Doorbell(ControllerParty party);
  void wait(std::chrono::milliseconds limit);  // it may end sooner for nothing

 private:
  ControllerParty party_;
  int32_t rings_heard_;
};

}  // namespace qt7
