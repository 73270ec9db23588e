// Probes are fetched from the tool rack by the rack's own part program.
#include <fstream>
#include <iterator>

#include "qt7/foundation/settings/settings_file.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/store/program/program_set.h"
#include "tests/interpreter/requests.h"
#include "tests/support/build_tree.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

class ToolChange : public Requests {
 protected:
  static constexpr const char* kRacks = "/u/qt7/run_data/toolchange/";

  ToolChange() {
    constexpr const char* kSettings = "/u/qt7/sys_data/files/sysconfed.bin";
    constexpr int kRackItem = 26;
    std::string settings = tree.read(kSettings);
    SysConfEntry two_racks;
    two_racks.set(4);
    settings.replace(kRackItem * sizeof two_racks, sizeof two_racks, two_racks.bytes,
                     sizeof two_racks);
    tree.write(kSettings, settings);
    rack_file("TIL.ACR1", "tp2\r\nempty\r\nTP2\r\nTP200CART\r\n");
    rack_file("TC_ACR1",
              "TC_ACR1 = SUBROUTINE/START;\nFILE/WRITE; SCREEN, \"slot %d \", $2\nP = 7\n"
              "SUBROUTINE/END;\n");
  }
  void rack_file(const std::string& name, const std::string& text) {
    tree.write(kRacks + name, text);
  }
};

TEST_F(ToolChange, TheRacksProgramRunsWithTheSlot) {
  ASSERT_EQ(compile("LOOP/START; 2\nTOOL/CHANGE; TP2\nFILE/WRITE; SCREEN, \"%d;\", P\nLOOP/END;\n"
                    "TOOL/CHANGE; NOTHERE\n"),
            0);
  EXPECT_EQ(ToolData.slot_of_tool, 2);
  int asked = 0;
  fakes().CanDoDCC = [](char) { return 0; };
  fakes().consent = [&](const MoveQuestion& move, const Co&, int, int) {
    return asked = move.text, 0;
  };
  EXPECT_EQ(execute(), -206);
  EXPECT_EQ(gm->co.ar[0].ArgError, -206);
  EXPECT_EQ(screen, "slot 2 7;slot 2 7;");
  EXPECT_EQ(asked, 141);
  fakes().consent = [](const MoveQuestion&, const Co&, int, int) { return -197; };
  EXPECT_EQ(execute(), -197);
}

TEST_F(ToolChange, AHalfBuiltProgramIsBuiltAgain) {
  ASSERT_EQ(compile("TOOL/CHANGE; TP2\n"), 0);
  ASSERT_EQ(execute(), 0);
  std::string stored = tree.read(std::string(kRacks) + "TC_ACR1.R");
  stored.resize(kFirstCommand);
  stored.replace(offsetof(FileHeadRTL, time), sizeof(int32_t), sizeof(int32_t), '\0');
  rack_file("TC_ACR1.R", stored);
  screen.clear();
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "slot 2 ");
}

TEST_F(ToolChange, ANewInstallationAsksTheOperator) {
  std::ifstream shipped(test::build_path("vocabulary/u/qt7/run_data/toolchange/TC_ACR1"));
  rack_file("TC_ACR1", std::string(std::istreambuf_iterator<char>(shipped), {}));
  std::string question;
  fakes().UpdatePause = [&](std::string_view text) { return question = text, 0; };
  ASSERT_EQ(compile("TOOL/CHANGE; TP2\n"), 0);
  EXPECT_EQ(execute(), 0);
  EXPECT_THAT(question, testing::StartsWith("Change the probe by hand"));
}

TEST_F(ToolChange, AFaultInTheRacksProgramEndsOnlyThat) {
  rack_file("TC_ACR1", "TC_ACR1 = SUBROUTINE/START;\nP = MISSING\nSUBROUTINE/END;\n");
  ASSERT_EQ(compile("! first\nTOOL/CHANGE; TP2\nFILE/WRITE; SCREEN, \"on\"\n"), 0);
  EXPECT_EQ(execute(), -29);
  EXPECT_EQ(SubLevel, 0);
  EXPECT_EQ(gm->co.Lineno, 2);
  EXPECT_EQ(GuiInter(EXECSKIPDCC), 0);
  EXPECT_EQ(screen, "on");
}

TEST_F(ToolChange, AnErrorInItGoesToTheProgramsLabel) {
  rack_file("TC_ACR1", "TC_ACR1 = SUBROUTINE/START;\nP = MISSING\nSUBROUTINE/END;\n");
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  ASSERT_EQ(compile("! nothing\n", kLearnMode), 0);
  ASSERT_EQ(line(87, "CHANGE = SUBROUTINE/START;"), 0);
  ASSERT_EQ(line(83, "TOOL/CHANGE; TP2"), 0);
  ASSERT_EQ(line(87, "FILE/WRITE; SCREEN, \"old probe \""), 0);
  ASSERT_EQ(line(87, "SUBROUTINE/END;"), 0);
  for (const char* call : {"TOOL/CHANGE; TP2", "EXEC/SUBROUTINE; CHANGE"}) {
    SCOPED_TRACE(call);
    screen.clear();
    ASSERT_EQ(compile("ON_ERROR/GENERAL; GONE\n" + std::string(call) +
                      "\nFILE/WRITE; SCREEN, \"old probe \"\nENDOF/PROGRAM;\n"
                      "GONE = FILE/WRITE; SCREEN, \"gone %d\", SYSTEM.ERROR\n"),
              0);
    EXPECT_EQ(execute(), 0);
    EXPECT_EQ(screen, "gone -29");
  }
}

TEST_F(ToolChange, LearningGoesOnBehindIt) {
  ASSERT_EQ(compile("! first\n", kLearnMode), 0);
  EXPECT_EQ(line(95, "A = 1"), 0);
  EXPECT_EQ(line(95, "TOOL/CHANGE; TP2"), 0);
  EXPECT_EQ(line(95, "B = P"), 0);
  EXPECT_EQ(screen, "slot 2 ");
  EXPECT_EQ(cv()->LearnMode, kLearnMode);
  rack_file("TC_ACR1", "TC_ACR1 = SUBROUTINE/START;\nP = MISSING\nSUBROUTINE/END;\n");
  const std::string text = tree(std::string(kRacks) + "TC_ACR1");
  std::filesystem::last_write_time(text, std::filesystem::last_write_time(text + ".R"));
  EXPECT_EQ(line(95, "ON_ERROR/GENERAL; A"), 0);
  EXPECT_EQ(line(95, "TOOL/CHANGE; TP2"), -29) << "a learned program isn't jumped about in";
  EXPECT_EQ(GuiInter(FLUSHFILES), 0);
  std::string program;
  int64_t position = 0;
  RewindCoRTL(position);
  for (Co co; ReadCoRTL(co);) program += co.Label.str() + co.Command.str() + ' ';
  EXPECT_EQ(program, " A TOOL B ON_ERROR ");
}

TEST_F(ToolChange, TheOtherRackNeedsItsHolder) {
  ASSERT_EQ(compile("TOOL/SELECTRACK; SCR200\n"), 0);
  rack_file("TIL.SCR200", "NONE\nSTYLUS1\n");
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "slot 3 ");
  EXPECT_EQ(tree.read(std::string(kRacks) + "LastRackUsed"), "3");
  EXPECT_EQ(ToolData.subprogram, "TC_SCR200");
  EXPECT_EQ(FindToolMatch("STYLUS1"), 1);
  EXPECT_EQ(execute(), 0);  // it is in use
  EXPECT_EQ(screen, "slot 3 ");
  ASSERT_EQ(compile("TOOL/SELECTRACK; ACR3\n"), 0);
  EXPECT_EQ(execute(), -198) << "this machine has none";
  EXPECT_EQ(tree.read(std::string(kRacks) + "LastRackUsed"), "3");
}

}  // namespace
}  // namespace qt7::test
