// Command records and the files they are in: layout, damage, full disks, what closing leaves.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <cstring>

#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/store/program/program_section.h"
#include "tests/store/stored_program.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using Commands = StoredProgram;

TEST_F(Commands, StandInTheFileAsOtherProgramsReadThem) {
  open("w+");
  Co co = command(38103, 7, {"A", "B", "C"});
  ASSERT_EQ(AppendCoRTL(co), 0);
  EXPECT_EQ(co.CommOffset, 0);
  ASSERT_EQ(AppendCoRTL(co), 0);
  EXPECT_EQ(co.CommOffset, 244);

  const std::string bytes = tree.read("/u/tmp/PROG.R");
  ASSERT_EQ(bytes.size(), 68 + 2 * 244u);
  const auto word = [&](int offset) {
    int32_t value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
  };
  EXPECT_EQ(word(0), 2);
  EXPECT_EQ(word(4), 5020);
  EXPECT_EQ(word(8), 0x10100);
  EXPECT_EQ(word(12), 1);
  EXPECT_STREQ(bytes.c_str() + 20, "PROG");
  EXPECT_EQ(word(36), 68);
  EXPECT_EQ(word(68), 240);
  EXPECT_EQ(word(72 + 92), 38103);
  EXPECT_STREQ(bytes.c_str() + 72 + 120 + 40 + 4, "B");
}

TEST_F(Commands, SurviveTenRoundsOfEditing) {
  open("w+");
  std::vector<int32_t> expected;
  for (int round = 1; round <= 10; ++round) {
    Co co = command(1000 + round, 0, std::vector<std::string>(round * 2, "X"));
    ASSERT_EQ(AppendCoRTL(co), 0);
    expected.push_back(co.comm_opt_num);
    Co first;
    ASSERT_EQ(ReadCoPosRTL(first, 0, true), 0);
    first.comm_opt_num = expected[0] = round;
    ASSERT_EQ(ModifyCoPosRTL(first), 0);
    ASSERT_EQ(AdjustLineNumbersRTL(), 0);
    reopen();
    ASSERT_EQ(codes(), expected);
    Co last;
    ASSERT_EQ(SetCoToLineNoRTL(round, last), 0);
    EXPECT_EQ(last.num_args_req, round * 2);
    EXPECT_EQ(last.ar[round * 2 - 1].arg, "X");
  }
}

TEST_F(Commands, DeletedOnesAreSkippedEverywhere) {
  open("w+");
  for (int code : {1, 2, 3, 4}) {
    Co co = command(code, code);
    ASSERT_EQ(AppendCoRTL(co), 0);
  }
  Co second;
  ASSERT_EQ(SetCoToLineNoRTL(2, second), 0);
  second.comm_opt_num = op::kDeleted;
  ASSERT_EQ(ModifyCoRTL(second), 0);
  EXPECT_THAT(codes(), ElementsAre(1, 3, 4));

  ASSERT_EQ(AdjustLineNumbersRTL(), 0);
  Co co;
  ASSERT_EQ(SetCoToLineNoRTL(2, co), 0);
  EXPECT_EQ(co.comm_opt_num, 3);
  ASSERT_EQ(ReadCoPosRTL(co, 0, false), 0);
  ASSERT_EQ(SkipCoRTL(co, 2), 0);
  EXPECT_EQ(co.comm_opt_num, 3);
  ASSERT_EQ(ReadCoPosRTL(co, 0, false), 0);
  ASSERT_EQ(FindNextCoRTL(co, 4), 0);
  ASSERT_TRUE(ReadCoRTL(co));
  EXPECT_EQ(co.comm_opt_num, 4);

  int64_t before = 0, after = 0;
  ASSERT_EQ(GetPosRTL(kCommandSection, false, before), 0);
  EXPECT_EQ(SetCoToLineNoRTL(99, co), -218);
  ASSERT_EQ(GetPosRTL(kCommandSection, false, after), 0);
  EXPECT_EQ(before, after);
}

TEST_F(Commands, ARewrittenOneNeverRunsIntoTheNext) {
  open("w+");
  Co first = command(1, 1, {"A"}), second = command(2, 2);
  ASSERT_EQ(AppendCoRTL(first), 0);
  ASSERT_EQ(AppendCoRTL(second), 0);
  first.num_args_req = 5;
  first.ar[4].arg = "LOST";
  ASSERT_EQ(ModifyCoPosRTL(first), 0);
  Co read;
  ASSERT_EQ(ReadCoPosRTL(read, 0, false), 0);
  EXPECT_EQ(read.num_args_req, 1);
  EXPECT_TRUE(read.ar[4].arg.empty());
  EXPECT_THAT(codes(), ElementsAre(1, 2));
}

TEST_F(Commands, DamageIsToldFromTheEnd) {
  struct Case {
    const char* what;
    int32_t length;
    std::size_t keep;
  };
  for (const Case& c : {Case{"too short", 119, 2000},
                        {"no whole slots", 121, 2000},
                        {"too many slots", 120 + 21 * 40, 2000},
                        {"negative", -1, 2000},
                        {"cut off", 160, 68 + 164 + 100},
                        {"only half a length", 160, 68 + 166}}) {
    SCOPED_TRACE(c.what);
    open("w+");
    for (int code : {1, 2}) {
      Co co = command(code, code, {"A"});
      ASSERT_EQ(AppendCoRTL(co), 0);
    }
    ASSERT_EQ(CloseAllRTL(), 0);
    std::string bytes = tree.read("/u/tmp/PROG.R");
    std::memcpy(bytes.data() + 68 + 164, &c.length, sizeof c.length);
    tree.write("/u/tmp/PROG.R", bytes.substr(0, c.keep));
    open("r+");
    EXPECT_THAT(codes(), ElementsAre(1));
    EXPECT_EQ(ReadErrorRTL(), -131);
    EXPECT_EQ(AdjustLineNumbersRTL(), -131);
    Co co;
    EXPECT_EQ(SetCoToLineNoRTL(2, co), -131);
  }
}

TEST_F(Commands, AFullDiskLosesOnlyTheNewOne) {
  open("w+");
  Co co = command(1, 1, std::vector<std::string>(20, "X"));
  ASSERT_EQ(AppendCoRTL(co), 0);

  signal(SIGXFSZ, SIG_IGN);
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  const rlimit small = {68 + 924 + 500, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  const int result = AppendCoRTL(co);
  setrlimit(RLIMIT_FSIZE, &old);

  EXPECT_EQ(result, -12);
  co.comm_opt_num = 2;
  ASSERT_EQ(AppendCoRTL(co), 0);
  reopen();
  EXPECT_THAT(codes(), ElementsAre(1, 2));
  EXPECT_EQ(ReadErrorRTL(), 0);
}

// Features remember the command that made them by 32 bits.
TEST_F(Commands, StayWithinReachOfTheirFeatures) {
  open("w+");
  const char bytes[4] = {};
  EXPECT_FALSE(write_section(current_program(), kCommandSection, INT32_MAX - 3LL, bytes, 4));
  EXPECT_TRUE(write_section(current_program(), kCommandSection, INT32_MAX - 4LL, bytes, 4));
}

TEST_F(Commands, AreCutOffAtAPosition) {
  open("w+");
  Co co;
  for (int code : {1, 2, 3}) {
    co = command(code, code);
    ASSERT_EQ(AppendCoRTL(co), 0);
    LabelRTL label;
    label.name = std::string(1, static_cast<char>('A' + code));
    label.CommandOffset = co.CommOffset;
    ASSERT_EQ(WriteLabelRTL(true, label), 0);
  }
  int64_t beyond = co.CommOffset + 10000;
  EXPECT_EQ(TruncCoRTL(beyond), -131);
  int64_t position = co.CommOffset;
  ASSERT_EQ(TruncCoRTL(position), 0);
  EXPECT_EQ(position, co.CommOffset);
  EXPECT_THAT(codes(), ElementsAre(1, 2));
  EXPECT_EQ(FindLabelRTL("C", position), 0);
  EXPECT_EQ(FindLabelRTL("D", position), -27);
}

TEST_F(Commands, ClosingRemovesRuntimeCopies) {
  struct Case {
    int32_t type;
    int flags, run_mode;
    bool stays;
  };
  for (const Case& c : {Case{0x10100, 0, kLearnMode, true},
                        {0x20100, 2, kLearnMode, false},
                        {0x20100, 2, kExecuteMode, true},
                        {0x30100, 0, kExecuteMode, false},
                        {0x30100, 8, kExecuteMode, true},
                        {0x50100, 0, kExecuteMode, false},
                        {0x40100, 0, kExecuteMode, true},
                        {0x40100, 2, kLearnMode, true}}) {
    SCOPED_TRACE(testing::Message() << std::hex << c.type << " flags " << c.flags);
    open("w+", "PROG", c.type);
    current_program().run_mode = c.run_mode;
    ASSERT_EQ(CloseAllRTL(c.flags), 0);
    for (const char* file : {"PROG.R", "PROG.T", "PROG.L", "PROG.E"})
      EXPECT_EQ(tree.exists(std::string("/u/tmp/") + file), c.stays) << file;
  }
}

TEST_F(Commands, ThePartsProgramIsNamedAndReopened) {
  std::string path;
  EXPECT_EQ(MakeSupportFilesRTL("THIRTEENCHARS", kProgramFile, 0, path), -230);
  std::filesystem::create_directories(tree("/u/qt7/part/P/program"));
  f_MakeDefPart("P");
  ASSERT_EQ(MakeSupportFilesRTL("MAIN", kProgramFile, 0, path), 0);
  EXPECT_EQ(path, "/u/qt7/part/P/program/MAIN");
  EXPECT_EQ(OpenAllRTL("r+"), -200) << "there is no such program yet";
  ASSERT_EQ(OpenAllRTL("w+"), 0);
  Co co = command(5, 1);
  ASSERT_EQ(AppendCoRTL(co), 0);
  ASSERT_EQ(CloseAllRTL(), 0);
  ASSERT_EQ(OpenAllRTL("r+"), 0);
  EXPECT_THAT(codes(), ElementsAre(5));
  EXPECT_EQ(GetNameRTL(kLabelSection), "/u/qt7/part/P/program/MAIN.L");
  int64_t position = 0;
  EXPECT_EQ(GetPosRTL(4, false, position), -242);
}

}  // namespace
}  // namespace qt7::test
