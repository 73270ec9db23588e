// A part program is executed in the window at a desk, as the operator shell asks for it, and the
// operator answers with mouse and keyboard.
#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "tests/support/pictures.h"
#include "tests/system/operator_at_window.h"

namespace qt7::test {
namespace {

constexpr const char* kEndless = "A = FILE/WRITE; SCREEN, \".\"\nGOTO/; A\n";

class ExecutedProgram : public OperatorAtWindow {
 protected:
  ExecutedProgram() { start_window(2); }
};

// Its screens are made only after the controller has answered.
TEST_F(OperatorAtWindow, ARequestDuringAFatalErrorAtTheStartIsRefused) {
  start_server();
  const int failing = ask(start_request(0, kVarel)).other_pid;
  question("msge_manage");
  EXPECT_EQ(sim::store_program("PLATE", "A = 1\n"), 0);
  send(pass_through(failing, kExecuteProgram));
  send(pass_through(failing, kLearnPart));
  read_it();
  EXPECT_FALSE(ended(failing));
  EXPECT_TRUE(hands.press("msgeOK"));
  EXPECT_TRUE(wait_for([&] { return ended(failing); }));
}

TEST_F(ExecutedProgram, IsIdleAfterItsEndAndAfterAnErrorThatTheOperatorGivesUp) {
  execute("V1=2+3\nENDOF/PROGRAM;\n");
  EXPECT_EQ(next_state(), kIsIdle);

  execute("V1=2+3\nNOSUCH/THING;1\nV2=4\nENDOF/PROGRAM;\n");
  expect_to_stop_with(kErrNoCommand);
  EXPECT_NE(tree.read(kText).find("\n? NOSUCH/THING;1\n"), std::string::npos);
}

TEST_F(ExecutedProgram, EndsWhenTheShellTerminatesIt) {
  execute(kEndless);
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);

  // Two waits deep, with the help on top of both.
  execute("NOSUCH/THING;1\n");
  EXPECT_EQ(next_state(), kErrNoCommand);
  answer("ErrorRecScreen", "xerrRESTART");
  answer("msge_manage", "msgeHELP");
  ASSERT_TRUE(wait_for([&] { return hands.sees("helpOK"); }));
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_TRUE(wait_for([&] { return !hands.sees("helpOK") && !hands.sees("msgeOK"); }));

  // A program that handles all errors itself can't go on either.
  execute("ON_ERROR/ALL; A\nA = PROGRAM/PAUSE; \"Again\"\nGOTO/; A\n");
  question("PauseScreen");
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  execute("V1=1\n");
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(ExecutedProgram, PausesGoesOnAndIsGivenUpFromAPause) {
  execute(kEndless);
  await_text(".");
  for (const char* button : {"PauseOK", "PauseESC"}) {
    // A press that comes while the window is still busy with the last popup is refused.
    ASSERT_TRUE(wait_for([&, turns = 0]() mutable {
      if (hands.sees("PauseOK")) return true;
      if (turns++ % 400 == 0) hands.press("xUSERABORT");
      return false;
    }));
    EXPECT_EQ(next_state(), kHasPaused);
    answer("Pause_manage", button);
    EXPECT_TRUE(wait_for([&] { return !hands.sees("PauseOK"); }));
    if (button == std::string("PauseOK")) {
      EXPECT_EQ(next_state(), kHasContinued);
    }
  }
  expect_to_stop_with(kErrAborted);
}

TEST_F(ExecutedProgram, GoesOnAtTheChosenLine) {
  execute("N = TEXT/PROMPT;{\nHow many?\n}\nFILE/WRITE; SCREEN, \"%g \", N\nV1=NOSUCH+1\n");
  question("PromptScreenReply");
  hands.type("xpromptREPLY", "many");
  question("PromptScreenReply");
  hands.type("xpromptREPLY", "12");
  EXPECT_EQ(next_state(), kErrNoFeature);
  answer("ErrorRecScreen", "xerrJUMP2LINE");
  EXPECT_EQ(next_state(), kHasContinued);
  answer("jump2line_entry", "xjumpOK");  // the failed line is chosen, behind the question's lines
  EXPECT_THAT(question("msge_manage"), testing::HasSubstr(" 5?"));
  hands.press("msgeOK");
  expect_to_stop_with(kErrNoFeature);
  EXPECT_EQ(written, "12 ");
}

// The second part's bores don't have the first one's values.
TEST_F(ExecutedProgram, AJumpInALoopLeavesWhatItPassesOverUnmeasured) {
  execute(
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; TIP1, 4\n"
      "TOP = GEOM/CIRCLE; , INNER, 4, 0, 50, -5, 30\nDONE/;\nLOOP/START; 2\nSIZE = 20\n"
      "BRANCH/RUN; LOOP.COUNT, EQ, 2, \"SIZE = 3\"\n"
      "A = GEOM/CIRCLE; , INNER, 4, 30, 50, -5, SIZE\nDONE/;\n"
      "B = GEOM/CIRCLE; , INNER, 4, 60, 50, -5, 20\nDONE/;\n"
      "HERE = FILE/WRITE; SCREEN, \"%g \", TOP.D\nFILE/WRITE; SCREEN, \"%g \", B.D\nLOOP/END;\n");
  EXPECT_EQ(next_state(), kErrProbeTooLarge);
  answer("ErrorRecScreen", "xerrJUMP2LINE");
  EXPECT_EQ(next_state(), kHasContinued);
  question("jump2line_entry");
  hands.type("xjumpSEARCHTEXT", "HERE");
  hands.press("xjumpOK");
  answer("msge_manage", "msgeOK");
  expect_to_stop_with(kErrNotMeasured);
  EXPECT_EQ(written, "30 20 30 ");
}

TEST_F(ExecutedProgram, AJumpTakesTheUnitsOfTheLinesAbove) {
  const auto jump_to = [this](const char* label) {
    answer("ErrorRecScreen", "xerrJUMP2LINE");
    EXPECT_EQ(next_state(), kHasContinued);
    question("jump2line_entry");
    hands.type("xjumpSEARCHTEXT", label);
    hands.press("xjumpOK");
    const std::string words = question("msge_manage");
    hands.press("msgeOK");
    return words;
  };
  const std::string writes = "FILE/WRITE; SCREEN, \"%.3f \", PROBE.D\n";
  execute("HERE = " + writes + "UNITS/INCH;\nTHERE = " + writes +
          "ALIGN/MOVE; 1, 0, 0\nNOSUCH/THING;1\n");
  EXPECT_EQ(next_state(), kErrNoCommand);  // before any line has run
  jump_to("THERE");
  EXPECT_NE(next_state(), kIsIdle);
  EXPECT_THAT(jump_to("HERE"), testing::HasSubstr("Alignment and tip stay"));
  expect_to_stop_with(kErrSyntax);
  EXPECT_EQ(written, "0.157 4.000 0.157 ");
}

// An edit compiles the program anew, but what has run stays in force.
TEST_F(ExecutedProgram, AJumpAfterAnEditKeepsTheUnitsOfTheRun) {
  const char* editor = "/u/qt7/shell/dovi";
  tree.write(editor, "#!/bin/sh\nsed -i -e s/NOSUCH/6/ -e 's/^? WRONG.*/V2=1/' \"$1\"\n");
  std::filesystem::permissions(tree(editor), std::filesystem::perms::owner_all);
  const auto edit_and_go_on = [this](int error) {
    EXPECT_EQ(next_state(), error);
    answer("ErrorRecScreen", "xerrEDIT");
    EXPECT_EQ(next_state(), kHasContinued);
    EXPECT_EQ(next_state(), kErrProgramChanged);
    answer("ErrorRecScreen", "xerrJUMP2LINE");
    EXPECT_EQ(next_state(), kHasContinued);
    answer("jump2line_entry", "xjumpOK");
    answer("msge_manage", "msgeOK");
    EXPECT_EQ(next_state(), kIsIdle);
  };
  const std::string writes = "FILE/WRITE; SCREEN, \"%.3f \", PROBE.D\n";
  execute("UNITS/INCH;\nGOTO/; GO\nUNITS/MM;\nGO = PROGRAM/DELAY; 0\nV1=NOSUCH\n" + writes);
  edit_and_go_on(kErrNoFeature);
  execute("UNITS/INCH;\nWRONG/LINE;\n" + writes);  // nothing has run before it is edited
  edit_and_go_on(kErrNoCommand);
  await_text("0.157 0.157 ");
}

TEST_F(ExecutedProgram, AStopAtMissingArgumentsTakesTheirScreenAlong) {
  execute("ALIGN/SAVE; KEPT\n");
  question("arg_popup");
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseESC");
  EXPECT_EQ(next_state(), kErrAborted);
  answer("ErrorRecScreen", "xerrRESTART");
  answer("msge_manage", "msgeOK");
  EXPECT_EQ(next_state(), kHasContinued);
  answer("arg_popup", "argESC");
  expect_to_stop_with(kErrArgumentsNeeded);
}

TEST_F(ExecutedProgram, ShowsAFileUntilOkOrEscapeWithScreenshot) {
  tree.write("/u/qt7/part/PLATE/info/NOTES", "\\!2FFClean the \\!3REDpart\\!5BLACK first.\n");
  execute("FILE/COPY; \"NOTES\", \"SCREEN\"\nFILE/COPY; \"NOTES\", \"SCREEN\"\n");
  EXPECT_EQ(question("Numeric Output"), "Clean the part first.\n");
  picture("file_viewer");
  hands.press("viewBigPrinter");
  answer("msge_manage", "msgeOK");  // there is no printer, and the viewer stays
  EXPECT_TRUE(wait_for([&] { return !hands.sees("msgeOK"); }));
  hands.press("viewBigOK");
  answer("Numeric Output", "viewBigEscape");
  EXPECT_EQ(next_state(), kErrAborted);
}

TEST_F(ExecutedProgram, TellsAfterwardsThatThereWasNoPrinterScreenshot) {
  send(request(kPrinterNames));  // the shell has none to name
  execute("FILE/WRITE; PRINTER, \"a report\\n\"\nENDOF/PROGRAM;\n");
  EXPECT_THAT(question("msge_manage"), testing::HasSubstr("has no printer"));
  EXPECT_EQ(next_state(), kIsIdle) << "nobody needs to answer";
  picture("no_printer");
}

TEST_F(ExecutedProgram, RunsTheEditedTextFromItsStart) {
  const char* editor = "/u/qt7/shell/dovi";
  tree.write(editor, "#!/bin/sh\nsed -i s/NOSUCH/6/ \"$1\"\n");
  std::filesystem::permissions(tree(editor), std::filesystem::perms::owner_all);
  execute("V1=NOSUCH+1\nFILE/WRITE; SCREEN, \"%g\", V1\n");
  EXPECT_EQ(next_state(), kErrNoFeature);
  answer("ErrorRecScreen", "xerrEDIT");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kErrProgramChanged);
  answer("ErrorRecScreen", "xerrRESTART");
  EXPECT_THAT(question("msge_manage"), testing::Not(testing::HasSubstr("machine moves")));
  EXPECT_TRUE(hands.press("msgeOK"));
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("7");
}

TEST_F(ExecutedProgram, ItsWindowsCantBeClosedFromOutsideScreenshot) {
  execute("PROGRAM/PAUSE; \"Turn the part\"\n");
  answer("PauseScreen", "xLOGO");
  question("msge_manage");
  picture("about");
  EXPECT_TRUE(hands.ask_to_close("msgeOK"));
  EXPECT_TRUE(hands.ask_to_close("xpauseOK"));
  EXPECT_TRUE(hands.press("msgeOK"));
  EXPECT_TRUE(wait_for([&] { return !hands.sees("msgeOK"); }));
  EXPECT_TRUE(hands.press("xpauseOK"));
  EXPECT_EQ(next_state(), kIsIdle);
}

}  // namespace
}  // namespace qt7::test
