// Which commands the vocabulary allows in which kind of program.
#include "qt7/store/program/placement.h"

#include <gtest/gtest.h>

#include "qt7/foundation/language/command_db.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/program_set.h"
#include "tests/support/small_vocabulary.h"

namespace qt7 {
namespace {

TEST(Placement, FollowsTheKindOfProgram) {
  const test::PrivateTree tree;
  test::SmallVocabulary words;
  for (int bit = 0x01; bit <= 0x20; bit *= 2)
    words.option("TEST", 2, "BIT" + std::to_string(bit), 1000 + bit).placement =
        static_cast<uint8_t>(bit);
  words.write(tree);
  ASSERT_EQ(OpenDb(), 0);
  InitRTL();

  const struct {
    int kind;
    int results[6];  // by bit, from 0x01
  } programs[] = {
      {kPartProgram, {0, -75, 0, -75, 0, -75}},      {kSubroutine, {0, -75, -49, 0, 0, -75}},
      {kScanProgram, {-49, 0, 0, -75, 0, -75}},      {kToolChangeProgram, {0, -75, -49, 0, 0, -75}},
      {kAlignmentProgram, {0, -75, -49, 0, -49, 0}},
  };
  for (const auto& program : programs) {
    current_program().head.type = program.kind << 16 | kFourFiles;
    for (int i = 0; i < 6; ++i)
      EXPECT_EQ(CanWeExecCmdRTL(1000 + (1 << i)), program.results[i]) << program.kind << " " << i;
    EXPECT_EQ(CanWeExecCmdRTL(3301), 0);
    EXPECT_EQ(CanWeExecCmdRTL(20000), 0);
  }

  const struct {
    int32_t code;
    int kind, result;
  } ends[] = {{9002, kSubroutine, 0},     {80112, kToolChangeProgram, 0},
              {9002, kScanProgram, -214}, {13202, kScanProgram, 0},
              {13202, kSubroutine, -39},  {30004, kAlignmentProgram, 0},
              {30004, kSubroutine, -354}, {1, kSubroutine, -110}};
  for (const auto& end : ends) {
    current_program().head.type = end.kind << 16 | kFourFiles;
    cv()->LearnMode = kExecuteMode;
    EXPECT_EQ(CanWeEndSubRTL(end.code), end.result) << end.code;
    cv()->LearnMode = kLearnMode;  // the program of level 0 goes on
    EXPECT_LT(CanWeEndSubRTL(end.code), 0) << end.code;
  }
  cv()->LearnMode = kIdleMode;
  CloseDb();
}

}  // namespace
}  // namespace qt7
