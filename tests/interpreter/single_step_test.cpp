// The execution stops before commands, and what the operator does with them there.
#include "qt7/interpreter/run/single_step.h"

#include "qt7/interpreter/run/on_error.h"
#include "qt7/interpreter/text/jump_list.h"
#include "qt7/store/program/labels.h"
#include "tests/interpreter/requests.h"
#include "tests/support/fakes.h"
#include "tests/support/full_disk.h"

namespace qt7::test {
namespace {

class Steps : public Requests {
 protected:
  Steps() {
    fakes().xstep_up = [this](const char*, const Co& co, std::string_view next) {
      stops += std::to_string(co.Lineno) + (next.empty() ? "." : " ");
      return choice;
    };
  }
  void step(int32_t stop_class) {
    SSM.on = 1;
    SSM.delay_s = 0;
    SSM.stops = stop_class;
    stops.clear();
    screen.clear();
  }
  std::string stops;
  int choice = 0;
};

constexpr const char* kProgram =
    "! comment\n"
    "FILE/WRITE; SCREEN, \"a\"\n"
    "FILE/WRITE; SCREEN, \"b\"\n"
    "FILE/WRITE; SCREEN, \"c\"\n";

TEST_F(Steps, StopsBeforeCommandsAndFollowsTheChoice) {
  ASSERT_EQ(compile(kProgram), 0);
  step(0);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(stops, "");
  step(kEveryCommand);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(stops, "2 3 4.");
  EXPECT_EQ(screen, "abc");
  step(kStopOnce);  // a comment passes the stop on
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(stops, "2 ");
  choice = kSkipCommand;
  step(kEveryCommand);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "");
  choice = kEndExecution;
  step(kEveryCommand);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(stops, "2 ");
  choice = 5;  // learn it anew
  step(kEveryCommand);
  EXPECT_EQ(execute(), -154);
  EXPECT_EQ(gm->co.Lineno, 2);
}

TEST_F(Steps, DeletesACommandWithWhatBelongsToIt) {
  const std::string measuring = "C1 = GEOM/CIRCLE;\nDONE/;\nA = 1\n";
  ASSERT_EQ(compile(measuring), 0);
  choice = 6;
  step(kStopOnce);
  EXPECT_EQ(execute(), 0);
  Co co;
  ASSERT_EQ(SetCoToLineNoRTL(1, co), 0);
  EXPECT_EQ(co.Label, "A");
  EXPECT_THAT(tree.read(kText), testing::StartsWith("A "));
}

TEST_F(Steps, DeletesOnlyTheCommandWhenItsEndIsMissing) {
  ASSERT_EQ(compile("C1 = GEOM/CIRCLE;\nGOTO/; END\nB = GEOM/PLANE;\nDONE/;\nEND = 1\n"), 0);
  choice = 6;
  step(kStopOnce);
  EXPECT_EQ(execute(), 0);
  Co co;
  ASSERT_EQ(SetCoToLineNoRTL(2, co), 0);
  EXPECT_EQ(co.Label, "B");
}

TEST_F(Steps, InsertsACommandInFront) {
  ASSERT_EQ(compile(kProgram), 0);
  ASSERT_EQ(line(1, "FILE/WRITE; SCREEN, \"new\""), 0);
  SSM.insertion = gm->co;
  choice = 7;
  step(kStopOnce);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "newabc");
  EXPECT_THAT(tree.read(kText), HasSubstr("\"new\"\n             FILE/WRITE; SCREEN, \"a\""));
}

TEST_F(Steps, LoopsAndLabelsFollowAnInsertion) {
  // The jump back enters the open loop in front of its body, where the program grows.
  ASSERT_EQ(compile("GOTO/; START\nBACK = FILE/WRITE; SCREEN, \"x\"\nGOTO/; ON\n"
                    "START = LOOP/START; 2\nFILE/WRITE; SCREEN, \"a\"\nGOTO/; BACK\n"
                    "ON = LOOP/END;\nFILE/WRITE; SCREEN, \".\"\n"),
            0);
  ASSERT_EQ(line(1, "NEW = FILE/WRITE; SCREEN, \"n\""), 0);
  SSM.insertion = gm->co;
  step(kEveryCommand);
  fakes().xstep_up = [inserted = false](const char*, const Co& co, std::string_view) mutable {
    return co.Lineno == 3 && !std::exchange(inserted, true) ? 7 : 0;
  };
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "axnaxn.");
  int64_t position = 0;
  Co co;
  ASSERT_EQ(FindLabelRTL("NEW", position), 0);
  ASSERT_EQ(ReadCoPosRTL(co, position, true), 0);
  EXPECT_EQ(co.Lineno, 3);
  ASSERT_EQ(SetCoToLineNoRTL(8, co), 0);
  EXPECT_EQ(co.Label, "ON");
}

TEST_F(Steps, AFailedInsertionChangesNothing) {
  const auto files = [this] {
    std::string all = tree.read(kText);
    for (const char* suffix : {".R", ".L", ".E"}) all += tree.read(kText + std::string(suffix));
    return all;
  };
  for (const std::string text :
       {"SUBROUTINE/END;", "S = SUBROUTINE/START;", "A321/ALIGN;", "V=1"}) {
    ASSERT_EQ(compile(std::string(kProgram) + "L = 1\n"), 0);
    ASSERT_EQ(line(1, text), 0) << text;
    SSM.insertion = gm->co;
    const std::string before = files();
    choice = 7;
    step(kStopOnce);
    {
      std::optional<FullDisk> disk;  // for the one that may stand there
      if (text == "V=1") disk.emplace(tree.read(kText + std::string(".R")).size() + 10);
      EXPECT_LT(execute(), 0) << text;
    }
    EXPECT_TRUE(files() == before) << text;
    EXPECT_EQ(gm->co.Lineno, 2);
    step(0);
    EXPECT_EQ(execute(), 0);
    EXPECT_EQ(screen, "abc");
  }
}

TEST_F(Steps, ListsTheLinesThatCanBeStartedAt) {
  ASSERT_EQ(
      compile("A = 1\nC1 = GEOM/CIRCLE;\nMANUAL/HITS; 2\nDONE/;\nTEXT/WRITE; SCREEN, {\none\ntwo "
              "}\nB = 2\n"),
      0);
  Co co;
  ASSERT_EQ(SetCoToLineNoRTL(3, co), 0);
  std::string path;
  EXPECT_EQ(BuildJ2L(path), 1);
  const std::string list = tree.read(path);
  std::string marks;
  for (std::size_t i = 0; i * sizeof(JumpLine) < list.size(); ++i)
    marks += list[i * sizeof(JumpLine) + 8] ? 'x' : '-';
  EXPECT_EQ(marks, "xx--x--x");
  InitJ2L();
  EXPECT_FALSE(tree.exists(path));
}

// A handler that returns what the test wants, under four kinds of ON_ERROR.
TEST_F(Requests, ErrorsGoToTheLabelOfTheirClass) {
  static int result;
  static constexpr HandlerRow kRow[] = {{6102, [](Co&, int) { return result; }}};
  add_handlers(kRow);
  ASSERT_EQ(
      compile("ON_ERROR/SERVO; S\nON_ERROR/GENERAL; G\nON_ERROR/OUT_OF_TOL; 2, T\n"
              "ON_ERROR/KEY; K\nPROGRAM/DELAY; 1\nGOTO/; E\n"
              "S = FILE/WRITE; SCREEN, \"S\"\nGOTO/; E\nG = FILE/WRITE; SCREEN, \"G\"\nGOTO/; E\n"
              "T = FILE/WRITE; SCREEN, \"T\"\nGOTO/; E\nK = FILE/WRITE; SCREEN, \"K\"\n"
              "E = FILE/WRITE; SCREEN, \".\"\n"),
      0);
  const struct {
    int error, servo_error, system_error;
    const char* screen;
  } cases[] = {
      {-128, 5, -128, "S."}, {-128, 321, -125, "G."}, {-88, 0, -88, "T."}, {-26, 0, -26, "G."}};
  for (const auto& c : cases) {
    int process = 0, display = 0;
    std::string text;
    if (c.servo_error) GetServoError(c.servo_error, false, process, display, text);
    screen.clear();
    result = c.error;
    EXPECT_EQ(execute(), 0) << c.error;
    EXPECT_EQ(screen, c.screen) << c.error;
    EXPECT_EQ(SystemErrNo, c.system_error);
  }
  // The operator's pause comes through the poll.
  result = 0;
  screen.clear();
  fakes().CheckForAction = [asked = 0](const char* caller) mutable {
    return ++asked == 5 ? aerror(caller, -1308) : 0;
  };
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "K.");
}

}  // namespace
}  // namespace qt7::test
