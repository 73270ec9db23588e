// Requests of the screens: lines are parsed, stored and run, programs compiled and continued.
#include "tests/interpreter/requests.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/ipc/messages/print_messages.h"
#include "qt7/link/running_program.h"
#include "qt7/link/server/attach.h"
#include "qt7/plot/printers/printer_table.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/program_set.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::Not;

TEST_F(Requests, UnknownCodesAreRefused) {
  ASSERT_EQ(compile("! nothing\n"), 0);
  for (const int code : {5, 32, 0x10009, 0x8007}) EXPECT_EQ(GuiInter(code), -110) << code;
  EXPECT_EQ(line(39, "FILE/WRITE; SCREEN, \"x\""), 0);  // 7, and the hits stay
  EXPECT_EQ(screen, "x");
}

TEST_F(Requests, FaultyLinesStayInTheText) {
  EXPECT_EQ(compile("A = 1\nNOSUCH/COMMAND; 5\nB = 2\n"), -7);
  EXPECT_EQ(gm->line, "NOSUCH/COMMAND; 5\n");
  EXPECT_THAT(tree.read(kText), HasSubstr("? NOSUCH/COMMAND; 5\n"));
  EXPECT_THAT(tree.read(kText), HasSubstr("= 2\n"));
  EXPECT_EQ(GuiInter(PREPROCBLK), -3);  // the kept line is still no command
}

TEST_F(Requests, AnOpenTextBlockSwallowsNothing) {
  EXPECT_EQ(compile("TEXT/WRITE; SCREEN, {\nA = 1\nFILE/WRITE; SCREEN, \"%d\", A\n"), -3);
  EXPECT_THAT(tree.read(kText), HasSubstr("? TEXT/WRITE; SCREEN, {\n"));
  EXPECT_THAT(tree.read(kText), HasSubstr("\"%d\", A\n"));
}

TEST_F(Requests, UnreadableTextDeletesNothing) {
  ASSERT_EQ(compile("A = 1\n"), 0);
  const std::string stored = tree.read(std::string(kText) + ".R");
  std::filesystem::remove(tree(kText));
  std::filesystem::create_directory(tree(kText));  // there, but no text
  EXPECT_LT(GuiInter(PREPROCBLK), 0);
  EXPECT_EQ(tree.read(std::string(kText) + ".R"), stored);
}

TEST_F(Requests, AppendingTakesTheEndOff) {
  ASSERT_EQ(compile("A = 1\nENDOF/PROGRAM;\n", kAppendMode), 0);
  EXPECT_THAT(tree.read(kText), Not(HasSubstr("ENDOF")));
  ASSERT_EQ(line(81, "B = 2"), 0);
  Co co;
  ASSERT_EQ(SetCoToLineNoRTL(2, co), 0);
  EXPECT_EQ(co.Label, "B");
}

TEST_F(Requests, NewFeaturesAreNamedUnlikeThoseOfAProgramThatHasNotRun) {
  ASSERT_EQ(compile("CIR1 = GEOM/CIRCLE;\nDONE/;\nCIR2 = GEOM/CIRCLE;\nDONE/;\n", kAppendMode), 0);
  std::string name;
  ASSERT_EQ(GetNewName(38103, name), 0);
  EXPECT_EQ(name, "CIR3");
  SubLevel = 1;
  ASSERT_EQ(GetNewName(38103, name), 0);
  EXPECT_EQ(name, "CIR3") << "in a subroutine too";
  SubLevel = 0;
}

TEST_F(Requests, AppendingKeepsAnEndThatHasCommandsBehindIt) {
  ASSERT_EQ(compile("FILE/WRITE; SCREEN, \"a\"\nENDOF/PROGRAM;\n! only by a jump\n"
                    "R = FILE/WRITE; SCREEN, \"r\"\nENDOF/PROGRAM;\n! last\nENDOF/PROGRAM;\n",
                    kAppendMode),
            0);
  EXPECT_THAT(tree.read(kText), testing::MatchesRegex("[^E]*FILE.*\n *ENDOF/PROGRAM;\n! only by a "
                                                      "jump\nR[^\n]*\n! last\n"));
  ASSERT_EQ(line(81, "B = 2"), 0);
  EXPECT_EQ(gm->co.Lineno, 6);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "a");
}

TEST_F(Requests, AFailedLearnedCommandLeavesTheProgram) {
  tree.write(kText, "! empty\n");
  start(kLearnMode);
  ASSERT_EQ(GuiInter(PREPROCBLK), 0);
  EXPECT_EQ(line(87, "LONG = NO_SUCH_THING_ANYWHERE"), -29);
  EXPECT_EQ(line(87, "FIRST = 1"), 0);
  EXPECT_EQ(line(87, "SECOND = 2"), 0);
  int64_t position = 0;
  RewindCoRTL(position);
  std::string labels;
  for (Co co; ReadCoRTL(co);) labels += co.Label.str() + ' ';
  EXPECT_EQ(labels, " FIRST SECOND ");
}

TEST_F(Requests, ExecutionGoesOnAtTheFailingCommand) {
  ASSERT_EQ(compile("LOOP/START; 2\n"
                    "A = MISSING\n"
                    "FILE/WRITE; SCREEN, \"%d \", LOOP.COUNT\n"
                    "LOOP/END;\n"
                    "FILE/WRITE; SCREEN, \"end\"\n"),
            0);
  EXPECT_EQ(execute(), -29);
  EXPECT_EQ(gm->co.Lineno, 2);
  EXPECT_THAT(gm->line, HasSubstr("= MISSING"));
  EXPECT_EQ(GuiInter(EXECSKIPDCC), -29);
  EXPECT_EQ(screen, "1 ");
  ASSERT_EQ(line(7, "MISSING = 5"), 0);
  SetCoToLineNoRTL(2, gm->co);
  EXPECT_EQ(GuiInter(EXECONEDCC), 0);
  EXPECT_EQ(screen, "1 2 end");
}

TEST_F(Requests, AJumpExecutedAloneIsFollowed) {
  ASSERT_EQ(
      compile("GOTO/; FAR\nFILE/WRITE; SCREEN, \"near\"\nFAR = FILE/WRITE; SCREEN, \"far\"\n"), 0);
  SetCoToLineNoRTL(1, gm->co);
  EXPECT_EQ(GuiInter(EXECONEDCC), 0);
  EXPECT_EQ(screen, "far");
}

// A handler's screen may ask for a line to be checked; what follows still has its controller.
TEST_F(Requests, ACommandRunFromATextLeavesNoneInTheProgram) {
  ASSERT_EQ(compile("BRANCH/RUN; 1, EQ, 1, \"FILE/WRITE; SCREEN, 'a b'\"\n"), 0);
  const std::string texts = tree.read(kText + std::string(".T"));
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "a b");
  EXPECT_EQ(tree.read(kText + std::string(".T")), texts);
}

TEST_F(Requests, NestedRequestsKeepTheOptionWord) {
  ASSERT_EQ(compile("! nothing\n"), 0);
  static int32_t inside, after;
  static constexpr HandlerRow kRow[] = {{6101, [](Co&, int) {
                                           inside = XdvName;
                                           RequestRecord inner;
                                           inner.line = "X = 1";
                                           EXPECT_EQ(GuiInter(7, inner), 0);
                                           after = XdvName;
                                           OrInXdvNameHold(0x2000);
                                           return GuiInterFlag == 15 ? 0 : -1;
                                         }}};
  add_handlers(kRow);
  EXPECT_EQ(line(15, "PROGRAM/PAUSE;"), 0);
  EXPECT_EQ(inside & 2, 0);
  EXPECT_EQ(after, inside);
  EXPECT_EQ(XdvName, 0x2800);
  EXPECT_EQ(GuiInterFlag, 0);
}

TEST_F(Requests, TheOperatorsPauseGoesToTheProgramsLabel) {
  ASSERT_EQ(compile("ON_ERROR/KEY; L\nFILE/WRITE; SCREEN, \"A\"\nFILE/WRITE; SCREEN, \"B\"\n"
                    "L = FILE/WRITE; SCREEN, \"L\"\n"),
            0);
  fakes().CheckForAction = [this, pressed = false](const char*) mutable {
    if (pressed || screen != "A") return 0;
    pressed = true;
    return the_running_program().aerror("W_PAUSE", kAskPause);
  };
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "AL");
}

TEST_F(Requests, AFeatureThatWasPausedInItsLastMomentsIsMissing) {
  static bool pressed;
  static constexpr HandlerRow kRows[] = {
      {op::kGeomCircle, [](Co&, int) { return 0; }},
      {op::kDone, [](Co&, int) {
         return std::exchange(pressed, true) ? 0
                                             : the_running_program().aerror("W_PAUSE", kAskPause);
       }}};
  add_handlers(kRows);
  pressed = false;
  done_pause_ms() = 0;
  ASSERT_EQ(compile("B[1] = DEFINE/POINT; 1, 2, 3\nB[2] = DEFINE/POINT; 4, 5, 6\n"
                    "ON_ERROR/KEY; LOOP.CONTINUE\nLOOP/START; 2\n"
                    "B[LOOP.COUNT] = GEOM/CIRCLE;\nDONE/;\nLOOP/END;\n"),
            0);
  EXPECT_EQ(execute(), 0);
  EXPECT_NE(unmeasured(Measurement::kFeature, "B[1]"), 0);
  EXPECT_EQ(unmeasured(Measurement::kFeature, "B[2]"), 0);
}

TEST_F(Requests, AHandlerThatFailsItselfEndsTheProgram) {
  ASSERT_EQ(compile("ON_ERROR/GENERAL; G\nA = MISSING\nG = MISSING\n"), 0);
  EXPECT_EQ(execute(), -29);
  EXPECT_EQ(gm->co.Lineno, 3);
  // What it has done before may have mended the cause.
  ASSERT_EQ(compile("N = 0\nON_ERROR/GENERAL; G\nA = MISSING\n"
                    "G = FILE/WRITE; SCREEN, \"%d \", N\nN = N + 1\nBRANCH/TEST; N, LT, 3, A\n"),
            0);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "0 1 2 ");
  // Where nothing can have, the same error would come back for ever.
  screen.clear();
  ASSERT_EQ(compile("ON_ERROR/GENERAL; G\nA = MISSING\nG = FILE/WRITE; SCREEN, \"G\"\nGOTO/; A\n"),
            0);
  EXPECT_EQ(execute(), -29);
  EXPECT_EQ(screen, "G");
  EXPECT_EQ(gm->co.Lineno, 2);
  ASSERT_EQ(compile("ON_ERROR/GENERAL; G\nG = FILE/WRITE; SCREEN, \"G\"\n"
                    "BRANCH/RUN; 1, EQ, 1, \"A = MISSING\"\n"),
            0);
  EXPECT_EQ(execute(), -29);

  screen.clear();
  ASSERT_EQ(compile("ON_ERROR/GENERAL; LOOP.CONTINUE\nLOOP/START; 3\nA = MISSING\nLOOP/END;\n"
                    "FILE/WRITE; SCREEN, \"end\"\n"),
            0);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "end");
}

// The machine would go on running into it, whatever the label does in between.
TEST_F(Requests, ALabelThatLeadsBackToTheSameObstacleEndsTheProgram) {
  static constexpr HandlerRow kRow[] = {{6101, [](Co&, int) { return kErrServo; }}};
  add_handlers(kRow);
  ASSERT_EQ(compile("ON_ERROR/SERVO; G\nPROGRAM/PAUSE;\nG = FILE/WRITE; SCREEN, \"G\"\n"
                    "PROGRAM/PAUSE;\n"),
            0);
  EXPECT_EQ(execute(), kErrServo);
  EXPECT_EQ(screen, "GG");
  EXPECT_EQ(gm->co.Lineno, 4);
}

TEST_F(Requests, AnErrorLabelWaitsForAPartnersFile) {
  fakes().CheckForAction = [this, turns = 0](const char*) mutable {
    if (++turns == 5) tree.write("/u/qt7/part/P/info/PARTNER", "1\n");
    return 0;
  };
  ASSERT_EQ(compile("ON_ERROR/GENERAL; TRY\nTRY = FILE/OPEN; IN, READ, \"PARTNER\"\n"
                    "FILE/WRITE; SCREEN, \"open\"\n"),
            0);
  EXPECT_EQ(execute(), 0);
  EXPECT_EQ(screen, "open");
}

TEST_F(Requests, WhatTheMachineWasToldIsDoneBeforeAnErrorIsHandled) {
  std::string order;
  fakes().fpxvaltalk = [&](int code) {
    if (code == 21) order += "moves ";
    return 0;
  };
  fakes().StartErrorRecovery = [&](int) { return order += "purge ", 0; };
  ASSERT_EQ(compile("ON_ERROR/GENERAL; G\nA = MISSING\nG = 1\n"), 0);
  order.clear();
  ASSERT_EQ(execute(), 0);
  EXPECT_THAT(order, testing::StartsWith("moves purge "));

  // The machine fails on the way: no label of the program's own errors hides that.
  fakes().fpxvaltalk = [&](int code) { return code == 21 ? -128 : 0; };
  EXPECT_EQ(execute(), -128);
}

TEST_F(Requests, WarningsAndQuietEndsStopWithoutErrorHandling) {
  static int result;
  static constexpr HandlerRow kRow[] = {{6101, [](Co&, int) { return result; }}};
  add_handlers(kRow);
  ASSERT_EQ(compile("ON_ERROR/GENERAL; L\nPROGRAM/PAUSE;\nGOTO/; E\nL = FILE/WRITE; SCREEN, \"L\"\n"
                    "E = FILE/WRITE; SCREEN, \"E\"\n"),
            0);
  const struct {
    int handler, program;
    const char* screen;
  } cases[] = {{0, 0, "E"}, {-1000, -1000, ""}, {-219, 0, ""}, {-26, 0, "LE"}, {-197, -197, ""}};
  for (const auto& c : cases) {
    screen.clear();
    result = c.handler;
    EXPECT_EQ(execute(), c.program) << c.handler;
    EXPECT_EQ(screen, c.screen) << c.handler;
  }
}

// What is learned between the start and the end becomes a program of its own, which can be called
// and appended to.
TEST_F(Requests, ASubroutineIsLearnedCalledAndAppendedTo) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  tree.write(kText, "! empty\n");
  start(kLearnMode);
  ASSERT_EQ(GuiInter(PREPROCBLK), 0);
  ASSERT_EQ(line(87, "A = 1"), 0);
  ASSERT_EQ(line(87, "TWICE = SUBROUTINE/START;"), 0);
  EXPECT_EQ(SubLevel, 1);
  ASSERT_EQ(line(87, "A = A * 2"), 0);
  ASSERT_EQ(line(87, "SUBROUTINE/END;"), 0);
  EXPECT_EQ(SubLevel, 0);
  ASSERT_EQ(line(87, "B = 5"), 0);
  EXPECT_THAT(tree.read("/u/qt7/usr_data/sub/TWICE"),
              AllOf(HasSubstr("SUBROUTINE/START;\n"), HasSubstr("= A * 2\n")));

  ASSERT_EQ(compile("A = 3\nEXEC/SUBROUTINE; TWICE\nFILE/WRITE; SCREEN, \"%d\", A\n"), 0);
  ASSERT_EQ(execute(), 0);
  EXPECT_EQ(screen, "6");

  std::string shown;
  fakes().InsertNomCo = [&](const Co& co, std::string_view, int) {
    shown += std::to_string(co.comm_opt_num) + ' ';
  };
  start(kLearnMode);
  ASSERT_EQ(line(1, "EXEC/SUBROUTINE; TWICE"), 0);
  ASSERT_EQ(OpenExistingSub(gm->co, false), 0);
  EXPECT_EQ(shown, "9001 7099 ");
  EXPECT_EQ(SubLevel, 1);
  ASSERT_EQ(line(81, "A = A + 1"), 0);
  ASSERT_EQ(line(87, "SUBROUTINE/END;"), 0);
  screen.clear();
  ASSERT_EQ(compile("A = 3\nEXEC/SUBROUTINE; TWICE\nFILE/WRITE; SCREEN, \"%d\", A\n"), 0);
  ASSERT_EQ(execute(), 0);
  EXPECT_EQ(screen, "7");
}

TEST_F(Requests, AProgramWhoseOutputIsLostFails) {
  std::filesystem::create_symlink("/dev/full", tree("/u/qt7/part/P/info/OUT.TXT"));
  ASSERT_EQ(compile("FILE/OPEN; F, APPEND, OUT.TXT\nFILE/CONFIGURE; 0,,,,,F\n"
                    "FILE/WRITE; F, \"kept back until the file is closed\"\nENDOF/PROGRAM;\n"),
            0);
  EXPECT_EQ(execute(), kErrWrite);
  EXPECT_EQ(gm->co.comm_opt_num, 3301);
}

TEST_F(Requests, TheLastPageIsFedHoweverARunEnds) {
  HavePrinter[0] = true;
  const auto fed_at_end = [] {
    const ServerMessage last = std::exchange(attachment().sent, {});
    const auto setup = last.get<spool::PrinterSetup>();
    return last.code == spool::kSetupPrinter && setup.program_ends && setup.page_feed;
  };
  for (const char* text : {"A = 1 / 0\nENDOF/PROGRAM;\n", "A = 1\n"}) {
    ASSERT_EQ(compile(text), 0);
    EXPECT_FALSE(fed_at_end());
    execute();
    EXPECT_FALSE(fed_at_end()) << "the operator may go on";
    EXPECT_EQ(GuiInter(PURGEFILES), 0);
    EXPECT_TRUE(fed_at_end()) << text;
  }
  HavePrinter[0] = false;
}

TEST_F(Requests, AFatalErrorSavesWhatIsBeingLearned) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  tree.write(kText, "! empty\n");
  start(kLearnMode);
  ASSERT_EQ(GuiInter(PREPROCBLK), 0);
  ASSERT_EQ(line(87, "A = 1"), 0);
  ASSERT_EQ(line(87, "SUB = SUBROUTINE/START;"), 0);
  ASSERT_EQ(line(87, "B = 2"), 0);
  EXPECT_EQ(RecoverFromFatalError(-128), 0);
  EXPECT_EQ(SubLevel, 1);
  EXPECT_EQ(RecoverFromFatalError(-139), 1);
  EXPECT_EQ(SubLevel, 0);
  EXPECT_THAT(tree.read("/u/qt7/usr_data/sub/SUB"), HasSubstr("SUBROUTINE/END;"));
  EXPECT_THAT(tree.read(kText), HasSubstr("ENDOF/PROGRAM;"));
}

}  // namespace
}  // namespace qt7::test
