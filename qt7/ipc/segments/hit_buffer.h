// The ring of the last 360 probe hits, filled by the controller link and read by the measuring
// program.
#pragma once
#include "qt7/ipc/segments/machine_records.h"

namespace qt7 {

struct PointBuffer {
  int32_t semaphore = 0;
  int32_t capacity = kMaxHits;
  int32_t wrapped = 0;      // the write index has passed the last slot
  int32_t write_index = 0;  // slot of the next hit
  int32_t read_index = -1;  // slot of the oldest unread hit
  int32_t spare1 = -1;
  int32_t unread = 0;
  int32_t spare2 = 0;
  SetPoint hits[kMaxHits];
};
static_assert(sizeof(PointBuffer) == 23072);

// The buffer in use: that of the instance once a program has attached, before that a private one.
PointBuffer* point_buffer();
void use_point_buffer(PointBuffer* buffer);  // null: back to the private one

int InitPointBuffer(int segment, int semaphores);  // attaches and empties it
int GetAttachedPB(int segment);                    // attaches it as it is
void RemovePoint();                                // detaches
int RemovePointBuffer();                           // for the creator: removes the segment

int ResetPB();
// Gives up the oldest unread hit when all slots are unread.
[[nodiscard]] int PutPoint(const SetPoint& hit);
int GetPoint(SetPoint& hit);  // how many are still unread, or kErrNothingThere
int GetCurrentSlotIndexPB();
int NumberToBeReadPB();
SetPoint* GetPointAddr();  // hit 0, to read the hits as an array
int ReadPoint(int slot, SetPoint& hit);
int ClearLastHit();

}  // namespace qt7
