// The ring of command lines on their way to the machine controller: the measuring program writes
// them, the controller link process takes them out in order.
#pragma once
#include <cstddef>
#include <cstdint>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct RingSlot {
  int32_t line = 0;  // program line of the command; -1 in slots never written
  FixedText<100> text;
  int32_t target[4] = {};  // of a move: X, Y, Z, W times 10000
  int32_t tip_address = 0;
  int32_t command = 0;  // number of the command (vtalk.command); 0 for the link process's own lines
  double tip_offset[3] = {};
  double ijk[3] = {};  // probing direction
  int16_t diameter_selector = 0;
  int16_t aims_at_surface = 0;  // of a touch; else at where the ball's centre is when it touches
  int32_t tag = 0;              // which answer to expect
};
static_assert(sizeof(RingSlot) == 184 && offsetof(RingSlot, target) == 104 &&
              offsetof(RingSlot, tip_offset) == 128 &&
              offsetof(RingSlot, diameter_selector) == 176 && offsetof(RingSlot, tag) == 180);

inline constexpr int32_t kNoTarget = 0x7FFFFFFF;  // own protocol: targets are counts, or this

inline constexpr int kRingSlots = 150;
inline constexpr int CUTOFF = 75;  // the ring is full when so many lines are unread

struct RingBuffer {
  int32_t semaphore = 0;
  int32_t capacity = kRingSlots;
  int32_t wrapped = 0;  // the write index has passed the last slot
  int32_t write_index = 0;
  int32_t read_index = -1;
  int32_t waiting = -1;
  int32_t unread = 0;
  int32_t command_in_work = 0;  // that the machine performs or has stopped in; 0: all are done
  RingSlot slots[kRingSlots];
};
static_assert(sizeof(RingBuffer) == 27632);

RingBuffer* ring_buffer();
void use_ring_buffer(RingBuffer* buffer);  // null: back to the private one

int InitRingBuffer(int segment, int semaphores);  // attaches and empties it
int GetAttached(int segment);                     // attaches it as it is
void RemoveRing();                                // detaches
int RemoveRingBuffer();                           // for the creator: removes the segment

int ResetAll();  // also forgets the jump error
// Gives a pending error of the controller link instead, when there is one.
[[nodiscard]] int PutNext(const RingSlot& slot);
int IsFull();                 // 0 or kErrRingFull, without the lock
int GetNext(RingSlot& slot);  // how many are still unread, or kErrNothingThere
int GetCurrentSlotIndex();    // slot that GetNext takes, or kErrNothingThere
int GetEndSlotIndex();        // slot that PutNext fills
int NumberToBeRead();
int SetGetIndex(int slot);  // back to an earlier slot, whose lines are read again
int DecrementGetIndex();    // back by one
int GetWaiting();
int PutWaiting();
int GetAbsolute(RingSlot& slot, int number);

}  // namespace qt7
