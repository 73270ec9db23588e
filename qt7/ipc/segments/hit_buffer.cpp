#include "qt7/ipc/segments/hit_buffer.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/segments.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {

namespace {

InstanceArea<PointBuffer> buffer;

template <typename Work>
int locked(Work work) {
  return buffer.locked(kErrHitBufferLock, work);
}

// The indexes lie in memory that other processes write.
int in_buffer(int index) { return index >= 0 && index < kMaxHits ? index : 0; }

}  // namespace

PointBuffer* point_buffer() { return buffer.get(); }

void use_point_buffer(PointBuffer* shared) { buffer.use(shared); }

int InitPointBuffer(int segment, int semaphores) {
  if (!buffer.attach(segment)) return kErrHitBufferLock;
  buffer->semaphore = semaphores;
  buffer->capacity = kMaxHits;
  return ResetPB();
}

int GetAttachedPB(int segment) { return buffer.attach(segment) ? 0 : kErrHitBufferLock; }

void RemovePoint() { buffer.detach(); }

int RemovePointBuffer() { return buffer.remove(); }

int ResetPB() {
  return locked([](PointBuffer& pb) {
    pb.write_index = pb.unread = pb.wrapped = 0;
    pb.read_index = pb.spare1 = -1;
    cv()->motion_check = cv()->keep_switch_off == 1 ? 0 : 1;
    return 0;
  });
}

int PutPoint(const SetPoint& hit) {
  return locked([&](PointBuffer& pb) {
    if (pb.unread >= kMaxHits) {
      pb.read_index = (in_buffer(pb.read_index) + 1) % kMaxHits;
      pb.unread = kMaxHits - 1;
    }
    pb.write_index = in_buffer(pb.write_index);
    pb.hits[pb.write_index] = hit;
    ++pb.unread;
    if (++pb.write_index == kMaxHits) {
      pb.write_index = 0;
      pb.wrapped = 1;
    }
    if (pb.read_index < 0) pb.read_index = 0;
    return 0;
  });
}

int GetPoint(SetPoint& hit) {
  return locked([&](PointBuffer& pb) {
    if (pb.unread <= 0 || pb.read_index < 0) return kErrNothingThere;
    pb.read_index = in_buffer(pb.read_index);
    hit = pb.hits[pb.read_index];
    pb.read_index = (pb.read_index + 1) % kMaxHits;
    return --pb.unread;
  });
}

int GetCurrentSlotIndexPB() {
  return locked(
      [](PointBuffer& pb) { return pb.read_index < 0 ? kErrNothingThere : pb.read_index; });
}

int NumberToBeReadPB() { return buffer->unread; }

SetPoint* GetPointAddr() { return buffer->hits; }

int ReadPoint(int slot, SetPoint& hit) {
  if (slot < 0) return kErrTextForNumber;
  if (slot >= kMaxHits) return kErrTooManyHits;
  hit = buffer->hits[slot];
  return 0;
}

int ClearLastHit() {
  return locked([](PointBuffer& pb) {
    if (pb.unread <= 0) return 0;
    --pb.unread;
    if (pb.write_index > 0)
      --pb.write_index;
    else if (pb.wrapped)
      pb.write_index = kMaxHits - 1;
    return 0;
  });
}

}  // namespace qt7
