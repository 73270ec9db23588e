// Hits in files: saved and recalled, streamed when a feature takes more than the buffer holds, and
// turned into point features.
#include "qt7/foundation/files/record_file.h"
#include "tests/store/store_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class SetPoints : public test::StoreTest {
 protected:
  static void take_hits(int count, double first = 1) {
    for (int i = 0; i < count; ++i) {
      SetPoint hit;
      hit.xyz[0] = first + i;
      EXPECT_EQ(PutPoint(hit), 0);
      ++PointsRequested;
    }
  }
  static void forget_hits() {
    ResetPB();
    PointsRequested = 0;
  }
  std::uintmax_t hits_in(const char* name) const {
    return (std::filesystem::file_size(tree(kBuffers + std::string(name))) - 12) / 64;
  }
};

TEST_F(SetPoints, SavedAndRecalled) {
  EXPECT_EQ(WriteSetPoint("H", 0), kErrNoHits);
  take_hits(10);
  ASSERT_EQ(WriteSetPoint("H", 0), 0);
  EXPECT_EQ(hits_in("H"), 10u);
  const struct {
    int first, count, result, held;
  } cases[] = {{9, 0, 0, 2},   {1, 10, 0, 10},  {9, 3, -102, 0},
               {0, 1, -26, 0}, {11, 0, -26, 0}, {2147483647, 2147483647, -102, 0}};
  for (const auto& c : cases) {
    forget_hits();
    EXPECT_EQ(ReadSetPoint("H", c.first, c.count, false), c.result) << c.first;
    EXPECT_EQ(PointsRequested, c.held);
    EXPECT_EQ(NumberToBeReadPB(), c.held);
    if (c.held) {
      EXPECT_EQ(GetPointAddr()[0].xyz[0], c.first);
    }
  }

  // The file of an older version reads alike.
  std::string bytes = tree.read(kBuffers + std::string("H"));
  bytes[0] = 3;
  tree.write(kBuffers + std::string("OLD"), bytes);
  forget_hits();
  cv()->tip.data.rbyteoffset = -1;
  EXPECT_EQ(ReadSetPoint("OLD", 1, 1, false), 0);
  EXPECT_EQ(GetPointAddr()[0].tip_address, -1);
  EXPECT_EQ(ReadSetPoint("NONE", 1, 1, false), kErrFileMissing);

  forget_hits();
  take_hits(355);
  int recoveries = 0;
  fakes().StartErrorRecovery = [&](int) { return ++recoveries, 0; };
  EXPECT_EQ(ReadSetPoint("H", 1, 10, false), kErrTooManyHits);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(ReadSetPoint("H", 1, 10, false), kErrTooManyHits - 1000);
  EXPECT_EQ(recoveries, 2);
}

TEST_F(SetPoints, MoreHitsThanTheBufferHolds) {
  ASSERT_EQ(OpenSetPoint("LONG", 0, kSetPointFile), 0);
  int taken = 0;
  for (int i = 0; i < 40; ++i) {
    take_hits(20, i * 20);
    taken += 20;
    ASSERT_EQ(FlushNSetPoint(taken, 15), 15);
  }
  EXPECT_EQ(taken, 200);
  EXPECT_EQ(PointsRequested, 200);
  ASSERT_EQ(WriteNSetPoint(0), 0);
  EXPECT_EQ(PointsInFile, 800);
  ASSERT_EQ(CloseSetPoint(), 0);
  EXPECT_EQ(hits_in("LONG"), 800u);
  PointsRequested = 361;
  EXPECT_EQ(FlushNSetPoint(taken, 15), kErrTooManyHits);

  forget_hits();
  EXPECT_EQ(ReadSetPoint("LONG", 700, 1, false), 0);
  EXPECT_EQ(GetPointAddr()[0].xyz[0], 699);
}

TEST_F(SetPoints, HitsOfAScanGoIntoItsProgram) {
  ASSERT_EQ(OpenSetPoint("S", 0, kScanFile), 0);
  EXPECT_EQ(SetPType(), kScanOutput);
  int recorded = 0;
  fakes().AppendScanPoint = [&](const SetPoint&, int32_t code, bool) {
    EXPECT_EQ(code, 36002);
    return ++recorded < 3 ? 2 : 1;
  };
  take_hits(3);
  EXPECT_EQ(WriteNSetPoint(0), -316);
  EXPECT_EQ(recorded, 3);
  EXPECT_EQ(SetPType(), kScanOutput);
}

TEST_F(SetPoints, PointFeatures) {
  take_hits(5);
  ASSERT_EQ(WriteSetPoint("H", 0), 0);
  Co array;
  array.Label = "P";
  ASSERT_EQ(ArrayFromSetPoint("H", 1, 0, array, 0, false, false), 0);
  ASSERT_EQ(ArrayFromSetPoint("H", 1, 0, array, 0, true, false), 0);
  EXPECT_EQ(find("P").scn[0], 10);
  EXPECT_EQ(find("P[5]").xyz[0], 5);
  EXPECT_EQ(find("P[6]").xyz[0], 1);
  EXPECT_EQ(find("P[6]").id, kLine);
  EXPECT_EQ(ArrayFromSetPoint("H", 3, 9, array, 0, false, false), -102);
  array.Label = "ABCDEFGHIJKLMNOPQRSTUVWX";
  EXPECT_EQ(ArrayFromSetPoint("H", 1, 0, array, 0, false, false), kErrTooLong);
}

TEST_F(SetPoints, BufferFileOfManyFeatures) {
  EXPECT_EQ(DoMultBuffer(), 0);
  ASSERT_EQ(StartMultBuffer("ALL"), 0);
  EXPECT_EQ(OpenSetPoint("ALL", 0, kSetPointFile), -101);
  for (int i = 0; i < 2; ++i) {
    forget_hits();
    take_hits(4);
    ASSERT_EQ(DoMultBuffer(), 0);
  }
  ASSERT_EQ(CloseMultBuffer(), 0);
  EXPECT_EQ(hits_in("ALL"), 8u);

  ASSERT_EQ(StartMultBuffer(""), 0);  // a file for each feature
  CurFeat.name = "C1";
  ASSERT_EQ(DoMultBuffer(), 0);
  EXPECT_EQ(hits_in("C1"), 4u);
  forget_hits();
  EXPECT_EQ(DoMultBuffer(), 0);

  fakes().DoFileConfirm = [](int, std::string_view, std::string_view) { return kErrRefused; };
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(StartMultBuffer("ALL"), kErrRefused);
  EXPECT_FALSE(mult_buffer_active());
  EXPECT_EQ(OpenSetPoint("ALL", 102, kSetPointFile), kErrRefused);
  EXPECT_EQ(hits_in("ALL"), 8u);
}

}  // namespace
}  // namespace qt7
