// What a stored program keeps beside its commands: texts, labels and view blocks.
#include <gmock/gmock.h>

#include "qt7/foundation/option_codes.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/program/view_blocks.h"
#include "tests/store/stored_program.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using Labels = StoredProgram;
using Texts = StoredProgram;

TEST_F(Labels, AJumpReachesTheNextElseTheFirst) {
  open("w+");
  const auto add = [](std::string_view name, int64_t command) {
    LabelRTL label;
    label.name = name;
    label.CommandOffset = command;
    ASSERT_EQ(WriteLabelRTL(true, label), 0);
  };
  for (const int64_t command : {0, 500, 900}) add("L", command);
  add("M", 700);
  add(kEndLabel, 1000);

  const auto jump = [](int64_t from, std::string_view name) {
    EXPECT_EQ(SetPosRTL(kCommandSection, from), 0);
    int64_t position = 0;
    const int result = BranchRTL(name);
    return result == 0 && GetPosRTL(kCommandSection, false, position) == 0 ? position : result;
  };
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(jump(600, "L"), 900);
    EXPECT_EQ(jump(950, "L"), 0);
    EXPECT_EQ(jump(500, "L"), 500);
    EXPECT_EQ(jump(950, "M"), 700);
    EXPECT_EQ(jump(0, "N"), -27);
    reopen();
  }

  std::vector<ListItem> list;
  ASSERT_EQ(ListLabelsRTL(10, list), 4);
  EXPECT_EQ(list[3].name, "M");
  EXPECT_EQ(ListLabelsRTL(3, list), -155);

  // The one that a jump reaches goes; behind the last one, the last of that name.
  ASSERT_EQ(SetPosRTL(kCommandSection, 100), 0);
  ASSERT_EQ(DeleteLabelRTL("L"), 0);
  EXPECT_EQ(jump(100, "L"), 900);
  ASSERT_EQ(SetPosRTL(kCommandSection, 5000), 0);
  ASSERT_EQ(DeleteLabelRTL("L"), 0);
  EXPECT_EQ(jump(100, "L"), 0);
  EXPECT_EQ(jump(100, "M"), 700);
  EXPECT_EQ(jump(100, kEndLabel), 1000);
}

TEST_F(Texts, BlocksComeBackWithoutBraces) {
  open("w+");
  Co first, second;
  const std::string long_line(500, 'x');
  ASSERT_EQ(SaveTextBufferRTL(first, "a {b}\r\n" + long_line), 0);
  ASSERT_EQ(SaveTextBufferRTL(second, "%HELLO\n\\%5\n%" + std::string(90, 'w')), 0);
  std::string text;
  ASSERT_EQ(ReadTextBufferRTL(first, text), 0);
  EXPECT_EQ(text, "a [b]\n" + long_line + " \n");
  EXPECT_EQ(ReadTextBufferRTL(first, text, 300), -333);

  ReadTextBufferRTLFlag = true;
  ASSERT_EQ(ReadTextBufferRTL(second, text), 0);
  EXPECT_EQ(text, std::string(37, ' ') + "HELLO\n%5\n" + std::string(90, 'w') + " \n");
  EXPECT_FALSE(ReadTextBufferRTLFlag);

  first.comm_opt_num = 20004;
  ASSERT_EQ(ExpandTextBufferRTL(first, "TEXT/WRITE; {}\n", text), 1);
  EXPECT_EQ(text, "TEXT/WRITE; {a [b]\n" + long_line + " \n}\n");

  int64_t position = 0;
  ASSERT_EQ(WriteTextRTL(true, "one\r\ntwo\n", position), 0);
  ASSERT_EQ(ReadTextRTL(position, true, text), 0);
  EXPECT_EQ(text, "one");
  ASSERT_EQ(ReadTextRTL(-1, false, text), 0);
  EXPECT_EQ(text, "two\n");
  EXPECT_EQ(ReadTextRTL(-1, false, text), -187);
  second.NumLines = 1000000;
  EXPECT_EQ(ReadTextBufferRTL(second, text), -187);
}

TEST_F(Texts, OfALibraryProgramGoToTheTemporaryFile) {
  open("w+");
  current_program().head.type = 0x20200;
  Co co;
  EXPECT_EQ(SaveTextBufferRTL(co, "x"), -35);
  ASSERT_EQ(TempTextRTL('O'), 0);
  ASSERT_EQ(SaveTextBufferRTL(co, "learned"), 0);
  EXPECT_EQ(co.txt, -7);
  std::string text;
  ASSERT_EQ(ReadTextBufferRTL(co, text), 0);
  EXPECT_EQ(text, "learned \n");
  ASSERT_EQ(TempTextRTL('D'), 0);
  EXPECT_FALSE(tree.exists("/u/tmp/QT7_LIBTEXT"));
  EXPECT_EQ(WriteCoRTL(co), -249);
  EXPECT_EQ(ModifyCoRTL(co), -249);
}

class Blocks : public StoredProgram {
 protected:
  Blocks() {
    fakes().AddBlock = [this](const BlockInfo& info, std::string_view text) {
      shown.push_back(info.title.str() + ": " + std::string(text));
      return 0;
    };
    fakes().DeleteAllBlocks = [this] { return shown.clear(), 0; };
    SaveBlockAddr(nullptr);
    ResetBlock();
  }
  ~Blocks() override { fakes() = {}; }

  int add(int32_t code, const std::string& line, int result = 0) {
    Co co = command(code, 0);
    co.Command = line.substr(0, line.find('/'));
    co.Option = "OPTION";
    if (code == op::kComment) {
      EXPECT_EQ(WriteTextRTL(true, line + "\n", co.txt), 0);
    }
    if (result == 0) {
      EXPECT_EQ(AppendCoRTL(co), 0);
    }
    return BuildBlocks(result, line + "\n", co);
  }

  std::vector<std::string> shown;
};

TEST_F(Blocks, GroupTheLinesOfAProgram) {
  open("w+");
  EXPECT_EQ(add(op::kComment, "! first"), 0);
  EXPECT_EQ(add(op::kComment, "! second"), 0);
  EXPECT_EQ(add(1000, "INDEPENDENTLY/X;"), 0);
  EXPECT_EQ(add(50000, "BLOCK/START;"), 0);
  EXPECT_EQ(add(1001, "MOVE/X;"), 0);
  EXPECT_EQ(add(50001, "BLOCK/END;"), 0);
  EXPECT_EQ(add(20005, "TEXT/WRITE; {", -2), 0);
  EXPECT_EQ(add(20005, "TEXT}"), 0);
  const std::vector<std::string> expected = {
      "INDEPEND/OPTION: ! first\n! second\nINDEPENDENTLY/X;\n",
      "BLOCK/OPTION: BLOCK/START;\nMOVE/X;\nBLOCK/END;\n", "TEXT}/OPTION: TEXT/WRITE; {\nTEXT}\n"};
  EXPECT_EQ(shown, expected);

  reopen();
  ASSERT_EQ(RestoreAllBlocksRTL(), 0);
  EXPECT_EQ(shown, expected);
  // Each command takes 124 bytes; blocks begin with the 1st, 4th and 7th.
  std::vector<int> starts;
  for (int n = 0; n < 7; ++n)
    if (IsItFirstCmdInBlock(n * 124)) starts.push_back(n + 1);
  EXPECT_THAT(starts, ElementsAre(1, 4, 7));

  ASSERT_EQ(CreateBlocksFromRandomRTL(), 0);
  const std::string blanks(13, ' ');
  EXPECT_THAT(shown, ElementsAre("INDEPEND/OPTION: ! first\n! second\n" + blanks +
                                     "INDEPENDENTLY/OPTION;\n",
                                 "BLOCK/OPTION: " + blanks + "BLOCK/OPTION;\n" + blanks +
                                     "MOVE/OPTION;\n" + blanks + "BLOCK/OPTION;\n",
                                 "TEXT}/OPTION: " + blanks + "TEXT}/OPTION;\n"));
}

TEST_F(Blocks, AreOfAnyLengthUnlessDamaged) {
  open("w+");
  EXPECT_EQ(add(50000, "BLOCK/START;"), 0);
  EXPECT_EQ(add(1001, std::string(600000, 'x')), 0);
  ASSERT_EQ(FlushBlock(), 0);
  const std::vector<std::string> built = shown;
  EXPECT_EQ(RestoreAllBlocksRTL(), 0);
  EXPECT_EQ(shown, built);
  ASSERT_EQ(CloseAllRTL(), 0);
  std::string bytes = tree.read("/u/tmp/PROG.E");
  tree.write("/u/tmp/PROG.E", bytes.substr(0, bytes.size() - 1));
  open("r+");
  EXPECT_EQ(RestoreAllBlocksRTL(), -199);
  ASSERT_EQ(CloseAllRTL(), 0);
  bytes[79] = 0x7f;
  tree.write("/u/tmp/PROG.E", bytes);
  open("r+");
  EXPECT_EQ(RestoreAllBlocksRTL(), -199);
}

}  // namespace
}  // namespace qt7::test
