#include "qt7/ipc/segments/ring_buffer.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/segments/segments.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"

namespace qt7 {
namespace {

InstanceArea<RingBuffer> ring;

template <typename Work>
int locked(Work work) {
  return ring.locked(kErrRingLock, work);
}

// The indexes lie in memory that other processes write.
int in_ring(int index) { return index >= 0 && index < kRingSlots ? index : 0; }

}  // namespace

RingBuffer* ring_buffer() { return ring.get(); }

void use_ring_buffer(RingBuffer* buffer) { ring.use(buffer); }

int InitRingBuffer(int segment, int semaphores) {
  if (!ring.attach(segment)) return kErrRingLock;
  ring->semaphore = semaphores;
  ring->capacity = kRingSlots;
  return ResetAll() ? kErrRingLock : 0;
}

int GetAttached(int segment) { return ring.attach(segment) ? 0 : kErrRingLock; }

void RemoveRing() { ring.detach(); }

int RemoveRingBuffer() { return ring.remove(); }

int ResetAll() {
  const int result = locked([](RingBuffer& r) {
    r.write_index = r.unread = r.wrapped = 0;
    r.read_index = r.waiting = -1;
    for (RingSlot& slot : r.slots) slot.line = -1;
    return 0;
  });
  if (result) return result;
  PutJumpError(0);
  return 0;
}

int PutNext(const RingSlot& slot) {
  if (const int error = the_station().CheckCtllinkError()) return error;
  const int result = locked([&](RingBuffer& r) {
    if (IsFull()) return kErrRingFull;
    r.write_index = in_ring(r.write_index);
    r.slots[r.write_index] = slot;
    ++r.unread;
    if (++r.write_index == kRingSlots) {
      r.write_index = 0;
      r.wrapped = 1;
    }
    if (r.read_index < 0) r.read_index = 0;
    return 0;
  });
  if (result == 0) ring_doorbell(kLinkProcess);
  return result;
}

int IsFull() { return ring->unread >= CUTOFF ? kErrRingFull : 0; }

int GetNext(RingSlot& slot) {
  return locked([&](RingBuffer& r) {
    if (r.unread <= 0 || r.read_index < 0) return kErrNothingThere;
    r.read_index = in_ring(r.read_index);
    slot = r.slots[r.read_index];
    r.read_index = (r.read_index + 1) % kRingSlots;
    return --r.unread;
  });
}

int GetCurrentSlotIndex() {
  return locked([](RingBuffer& r) { return r.read_index < 0 ? kErrNothingThere : r.read_index; });
}

int GetEndSlotIndex() {
  return locked([](RingBuffer& r) { return r.write_index; });
}

int NumberToBeRead() {
  return locked([](RingBuffer& r) { return r.unread; });
}

int SetGetIndex(int slot) {
  return locked([slot](RingBuffer& r) {
    if (slot < 0 || slot >= kRingSlots) return kErrRewind;
    const int back = (r.read_index + kRingSlots - slot) % kRingSlots;
    if ((slot >= r.read_index && !r.wrapped) || back + r.unread >= kRingSlots) return kErrRewind;
    r.read_index = slot;
    r.unread += back;
    return 0;
  });
}

int DecrementGetIndex() {
  return locked([](RingBuffer& r) {
    if (r.read_index == r.write_index || r.read_index < 0) return kErrRewind;
    if (r.read_index == 0 && !r.wrapped) return kErrRewind;
    r.read_index = (r.read_index + kRingSlots - 1) % kRingSlots;
    ++r.unread;
    return 0;
  });
}

int GetWaiting() {
  return locked([](RingBuffer& r) { return r.waiting == 1 ? 1 : 0; });
}

int PutWaiting() {
  return locked([](RingBuffer& r) {
    r.waiting = 1;
    return 0;
  });
}

int GetAbsolute(RingSlot& slot, int number) {
  if (number < 0 || number >= kRingSlots) return kErrRewind;
  return locked([&](RingBuffer& r) {
    slot = r.slots[number];
    return 0;
  });
}

}  // namespace qt7
