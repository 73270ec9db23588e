#include "qt7/ipc/hit_buffer.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/status_segment.h"

namespace qt7 {

namespace {

PointBuffer own_buffer;
PointBuffer* buffer = &own_buffer;

}  // namespace

PointBuffer* point_buffer() { return buffer; }

void use_point_buffer(PointBuffer* shared) {
  own_buffer = PointBuffer{};
  buffer = shared ? shared : &own_buffer;
}

int ResetPB() {
  buffer->write_index = 0;
  buffer->read_index = -1;
  buffer->unread = 0;
  buffer->spare1 = -1;
  buffer->wrapped = 0;
  cv()->motion_check = cv()->keep_switch_off == 1 ? 0 : 1;
  return 0;
}

int PutPoint(const SetPoint& hit) {
  PointBuffer& pb = *buffer;
  if (pb.unread >= kMaxHits) {
    pb.read_index = (pb.read_index + 1) % kMaxHits;
    pb.unread = kMaxHits - 1;
  }
  pb.hits[pb.write_index] = hit;
  ++pb.unread;
  if (++pb.write_index == kMaxHits) {
    pb.write_index = 0;
    pb.wrapped = 1;
  }
  if (pb.read_index < 0) pb.read_index = 0;
  return 0;
}

int GetPoint(SetPoint& hit) {
  PointBuffer& pb = *buffer;
  if (pb.unread <= 0 || pb.read_index < 0) return kErrNoHit;
  hit = pb.hits[pb.read_index];
  pb.read_index = (pb.read_index + 1) % kMaxHits;
  return --pb.unread;
}

int GetCurrentSlotIndexPB() { return buffer->read_index < 0 ? kErrNoHit : buffer->read_index; }

int NumberToBeReadPB() { return buffer->unread; }

SetPoint* GetPointAddr() { return buffer->hits; }

int ReadPoint(int slot, SetPoint& hit) {
  if (slot < 0) return kErrTextForNumber;
  if (slot >= kMaxHits) return kErrTooManyHits;
  hit = buffer->hits[slot];
  return 0;
}

int ClearLastHit() {
  PointBuffer& pb = *buffer;
  if (pb.unread <= 0) return 0;
  --pb.unread;
  if (pb.write_index > 0)
    --pb.write_index;
  else if (pb.wrapped)
    pb.write_index = kMaxHits - 1;
  return 0;
}

}  // namespace qt7
