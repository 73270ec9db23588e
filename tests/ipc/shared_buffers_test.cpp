// The ring of command lines, the hit buffer and the memory cells, in shared segments as the
// processes of an instance use them.
#include <gtest/gtest.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/segments.h"
#include "qt7/ipc/segments/status_segment.h"
#include "tests/support/fakes.h"
#include "tests/support/key_files.h"

namespace qt7 {
namespace {

class SharedBuffers : public testing::Test {
 protected:
  SharedBuffers() {
    for (int i = 0; i < kInstanceSegments; ++i) {
      const SegmentRow& row = kSegmentRows[i];
      segments[i] = MakeShm(row.size, ipc_key(instance_key_file(row.segment_name, 0)));
      semaphores[i] = MakeSem(ipc_key(instance_key_file(row.semaphore_name, 0)), 1);
    }
    EXPECT_TRUE(attach_status_segment(segments[kStatusPart]));
    cv()->semaphore = semaphores[kStatusPart];
    EXPECT_EQ(InitRingBuffer(segments[kRingPart], semaphores[kRingPart]), 0);
    EXPECT_EQ(InitPointBuffer(segments[kHitPart], semaphores[kHitPart]), 0);
    EXPECT_EQ(InitXPROC(segments[kCellPart], semaphores[kCellPart]), 0);
  }
  ~SharedBuffers() override {
    RemoveRing();
    RemovePoint();
    RemoveXproc();
    detach_status_segment();
  }
  static RingSlot line(int number) {
    RingSlot slot;
    slot.line = number;
    return slot;
  }

  test::PrivateTree tree;
  test::KeyFiles keys{tree};
  int segments[kInstanceSegments], semaphores[kInstanceSegments];
};

TEST_F(SharedBuffers, RingRefusesLinesWhenHalfIsUnreadAndReadsAgainAfterARewind) {
  RingSlot slot;
  EXPECT_EQ(GetNext(slot), kErrNothingThere);
  EXPECT_EQ(GetCurrentSlotIndex(), kErrNothingThere);
  for (int i = 0; i < CUTOFF; ++i) ASSERT_EQ(PutNext(line(i)), 0);
  EXPECT_EQ(PutNext(line(99)), kErrRingFull);
  EXPECT_EQ(SetGetIndex(3), kErrRewind) << "ahead of the reader on a ring that never wrapped";
  EXPECT_EQ(GetNext(slot), CUTOFF - 1);
  EXPECT_EQ(slot.line, 0);
  EXPECT_EQ(SetGetIndex(0), 0);
  EXPECT_EQ(NumberToBeRead(), CUTOFF);

  for (int i = 0; i < CUTOFF; ++i) ASSERT_GE(GetNext(slot), 0);
  for (int i = CUTOFF; i < kRingSlots; ++i) ASSERT_EQ(PutNext(line(i)), 0);
  EXPECT_EQ(ring_buffer()->wrapped, 1);
  EXPECT_EQ(GetEndSlotIndex(), 0);
  EXPECT_EQ(GetCurrentSlotIndex(), CUTOFF);
  EXPECT_EQ(SetGetIndex(CUTOFF), 0) << "back to the slot it is at";
  EXPECT_EQ(SetGetIndex(CUTOFF + 1), kErrRewind) << "that would read all and more";
  EXPECT_EQ(DecrementGetIndex(), 0);
  EXPECT_EQ(GetNext(slot), CUTOFF);
  EXPECT_EQ(slot.line, CUTOFF - 1);
  PutJumpError(7);
  EXPECT_EQ(ResetAll(), 0);
  EXPECT_EQ(cv()->jump_error, 0);
  EXPECT_EQ(ring_buffer()->semaphore, semaphores[kRingPart]);
}

TEST_F(SharedBuffers, AnErrorOfTheControllerLinkStopsWriting) {
  fakes().CheckCtllinkError = [] { return -128; };
  EXPECT_EQ(PutNext(line(1)), -128);
  fakes() = {};
  EXPECT_EQ(NumberToBeRead(), 0);
}

TEST_F(SharedBuffers, HitBufferGivesUpTheOldestHit) {
  SetPoint hit;
  EXPECT_EQ(cv()->motion_check, 1) << "set by the reset";
  EXPECT_EQ(ClearLastHit(), 0);
  for (int i = 0; i < kMaxHits; ++i) {
    hit.xyz[0] = i;
    ASSERT_EQ(PutPoint(hit), 0);
  }
  EXPECT_EQ(ClearLastHit(), 0);
  EXPECT_EQ(point_buffer()->write_index, kMaxHits - 1);
  EXPECT_EQ(PutPoint(hit), 0);
  EXPECT_EQ(PutPoint(hit), 0);
  EXPECT_EQ(NumberToBeReadPB(), kMaxHits);
  EXPECT_EQ(GetPoint(hit), kMaxHits - 1);
  EXPECT_EQ(hit.xyz[0], 1) << "hit 0 was given up";
  EXPECT_EQ(ReadPoint(kMaxHits, hit), -103);
  EXPECT_EQ(ReadPoint(-1, hit), -26);
}

TEST_F(SharedBuffers, MemoryCells) {
  const struct {
    int bank, function, cell, operation, value, expected, result;
  } rows[] = {{kBitBank, kSetCell, 5, 3, 1, 0, 1},
              {kBitBank, kSetCell, 5, 3, 1, 0, 0},
              {kBitBank, kSetCell, 5, 0, 2, -223, 0},
              {kByteBank, kReadCell, 128, 0, 0, -224, 0},
              {kByteBank, kSetCell, 9, 0, 0xff, 0, 255},
              {kByteBank, kTestCell, 9, 6, 0x81, 0, 1},
              {kByteBank, kSetCell, 9, 1, 0x80, 0, 128},
              {kByteBank, kTestCell, 9, 6, 0x81, 0, 0},
              {kByteBank, kTestCell, 9, 7, 0x81, 0, 1},
              {kByteBank, kWaitForCell, 9, 2, 5, 0, 1},
              {kBitBank, kTestCell, 5, 2, 1, -222, 0},
              {2, kReadCell, 0, 0, 0, -220, 0},
              {kBitBank, 4, 0, 0, 0, -221, 0}};
  for (const auto& row : rows) {
    int result = 0;
    EXPECT_EQ(XprocAction(row.bank, row.function, row.cell, row.operation, row.value, 0, result),
              row.expected);
    EXPECT_EQ(result, row.result) << row.cell << ' ' << row.operation;
  }
  int result;
  EXPECT_EQ(ResetXPROC(), 0);
  EXPECT_EQ(XprocAction(kByteBank, kReadCell, 9, 0, 0, 0, result), 0);
  EXPECT_EQ(result, 0);
  RemoveSem(semaphores[kCellPart]);
  EXPECT_EQ(XprocAction(kByteBank, kReadCell, 9, 0, 0, 0, result), -226);
}

TEST(Segments, ASegmentThatIsTooSmallIsRefused) {
  const int segment = shmget(IPC_PRIVATE, 100, 0600);
  EXPECT_FALSE(attach_status_segment(segment));
  EXPECT_EQ(RemoveShm(segment), 0);
  EXPECT_EQ(MakeSem(1, 26), -2);
}

}  // namespace
}  // namespace qt7
