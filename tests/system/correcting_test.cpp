// Programs are stepped through, corrected and continued in the real window.
#include <csignal>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/link/rack/tool_rack.h"
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

std::string writes(const std::string& letter) { return "FILE/WRITE; SCREEN, \"" + letter + "\"\n"; }
std::string subroutine(const std::string& lines) {
  return "SUB = SUBROUTINE/START;\n" + lines + "SUBROUTINE/END;\n";
}
const std::string kABC = writes("a") + writes("b") + writes("c"), kEnd = "ENDOF/PROGRAM;\n";

class CorrectingAnywhere : public LearnSitting {
 protected:
  CorrectingAnywhere() {
    write_macro("LEARN.MAC", "! nothing\n");
    std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
    set_setting(setting::kAutoExecute, 0);
  }

  void request(PassThroughRequest what, int32_t how, const std::string& text) {
    EXPECT_EQ(sim::store_program("PLATE", text), 0);
    request(what, how);
  }
  // With the text as it stands.
  void request_part(const char* part, PassThroughRequest what, int32_t how) {
    ServerMessage message = pass_through(program, what);
    auto data = message.get<PassThroughData>();
    data.part = part;
    data.process_part = 3 | how;
    message.set(data);
    send(message);
    EXPECT_EQ(next_state(), what == kLearnPart ? kIsLearning : kIsExecuting);
  }
  void request(PassThroughRequest what, int32_t how) { request_part("PLATE", what, how); }
  void append(const std::string& text, int32_t how = 0) {
    request(kLearnPart, kAppendToPart | how, text);
    question("AppendScreen");
  }
  void learn_anew() { request(kLearnPart, 0, "OLD = 1\n"); }
  void confirm(const std::string& words) {
    EXPECT_THAT(question("msge_manage"), HasSubstr(words));
    press("msgeOK");
  }
  void restart() { press("xappendRESTART"), confirm("[0]"); }
  void give_up_failed_run() {
    EXPECT_LT(next_state(), 0);
    answer("ErrorRecScreen", "xerrABORT");
    EXPECT_EQ(next_state(), kHasContinued);
  }
  std::string ask_to_jump_to_here() {
    press("xappendJUMP2LINE"), await("jump2line_entry");
    hands.type("xjumpSEARCHTEXT", "HERE"), press("xjumpSEARCH"), press("xjumpOK");
    return question("msge_manage");
  }
  void stops_before(const std::string& command) {
    const std::string two_lines = question("xstep_up");
    EXPECT_THAT(two_lines.substr(0, two_lines.find('\n')), HasSubstr(command));
  }
  void learn_on() { press("xappendCONTINUE"), question("ContinueLearn"); }
  // A line is in the stored program once the next one is answered.
  void learn_and_kill(const std::string& line) {
    learn(line);
    key_in("NOSUCH/LINE;"), await("keyboard");
    end_by_kill();
  }
  void end_by_kill() {
    kill(program, SIGKILL);
    EXPECT_EQ(next(kStartMeasuring).status, kProgramEnded);
    has_keyboard = false;
  }
  void start_again() {
    program = ask(start_request(kAtADesk, kVarel)).other_pid;
    EXPECT_EQ(next_state(), kIsIdle);
  }
  void terminate() {
    send(pass_through(program, kTerminateProgram));
    EXPECT_EQ(next_state(), kIsIdle);
  }
  void use_script(const char* path, const std::string& commands) {
    tree.write(path, "#!/bin/sh\n" + commands + "\n");
    std::filesystem::permissions(tree(path), std::filesystem::perms::owner_all);
  }
  void use_editor(const std::string& commands) { use_script("/u/qt7/shell/dovi", commands); }
};

class Correcting : public CorrectingAnywhere {
 protected:
  Correcting() { start_window(kAtADesk); }
};

TEST_F(Correcting, ACommandIsInsertedAndOneDeletedInStepsScreenshot) {
  append(kABC + writes("d") + kEnd, kStepMode);
  picture("append");
  restart();
  stops_before("\"a\"");
  press("xstepCONTROL_Continue");
  stops_before("\"b\"");
  picture("step");
  hands.type("xstepINSERTKEYIN", "PROGRAM/PAUSE; \"Clamp\"");
  confirm("Clamp");
  EXPECT_THAT(question("PauseScreen"), testing::StartsWith("Clamp\n"));
  press("xpauseOK");
  stops_before("\"b\"");
  press("xstepCONTROL_Continue");
  stops_before("\"c\"");
  press("xstepMODIFY_Delete");
  confirm("\"c\"");
  stops_before("\"d\"");
  press("xstepCONTROL_Append");
  question("AppendScreen");
  EXPECT_EQ(written, "ab");
  learn_on();
  learn("V = 9");
  EXPECT_EQ(end_learning(), " " + writes("a") + "PROGRAM/PAUSE; \"Clamp\"\n" + writes("b") +
                                writes("d") + "V = 9\n" + kEnd);
}

TEST_F(Correcting, StepByStepStopsAtBlocksAndWhereTheOperatorAsksScreenshot) {
  request(
      kExecuteProgram, kStepMode,
      "MACRO/START;\n" + writes("a") + writes("b") + "MACRO/END;\n" + writes("c") + writes("d"));
  stops_before("MACRO/START");
  picture("step-execute");
  for (const char* hidden :
       {"xstepCONTROL_Append", "xstepMODIFY_Delete", "xstepINSERTKEYIN", "xstepCONTROLLABEL"})
    EXPECT_FALSE(hands.sees(hidden)) << hidden;
  for (int i = 0; i < 9; ++i) press("xstepCHANGE_DelayPlus");
  press("xstepCONTROL_Continue");
  answer("x_delay", "delayOK");
  stops_before("\"a\"");
  press("xstepSTOP0");  // every command
  press("xstepCONTROL_Continue");
  stops_before("\"b\"");
  press("xSTATUS");
  // Clicks are refused while the program is busy with the last one.
  EXPECT_TRUE(wait_for([&] { return !hands.press("xstepCONTROL_Continue"); }));
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("abcd");

  execute("STEP/STATE; ON\nMACRO/START;\n" + kABC + "MACRO/END;\n");
  answer("xstep_up", "xstepCONTROL_Continue");
  answer("x_delay", "delayESC");
  expect_to_stop_with(kErrAborted);
}

TEST_F(Correcting, AFailedRunLeadsToTheAppendScreenAndLearningGoesOnAtTheEnd) {
  append(writes("a") + "PROGRAM/DELAY; 0\nV = NOSUCH + 1\n" + writes("c") + kEnd);
  restart();
  EXPECT_EQ(next_state(), kErrNoFeature);
  answer("ErrorRecScreen", "xerrABORT");
  EXPECT_EQ(next_state(), kHasContinued);
  answer("AppendScreen", "xappendJUMP2LINE");
  answer("jump2line_entry", "xjumpESC");
  question("AppendScreen");
  learn_on();
  learn("W = 9");
  EXPECT_THAT(end_learning(), testing::EndsWith(writes("c") + "W = 9\n" + kEnd));
}

TEST_F(Correcting, WhatTheLinesAboveSetIsInForceWhenLearningGoesOnScreenshot) {
  append("UNITS/INCH;\nREPORT/NOMINAL; X, 1, 0.1, -0.1\n" + kEnd);
  learn_on();
  learn("P = DEFINE/POINT; 1, 0, 0"), learn("UNITS/MM;");
  learn("INCH = SQRT(0.01 - ABS(P.X - 25.4))");  // the root of a negative number is refused
  end_learning();

  // Only a run can tell where this alignment lies.
  append("P = DEFINE/POINT; 1, 2, 3\nALIGN/MOVE; P, P, P\n" + writes("a") + kEnd);
  has_keyboard = false;
  press("xappendCONTINUE");
  EXPECT_THAT(question("msge_manage"), HasSubstr("only when it has run"));
  picture("learn-unknown");
  press("msgeESC");
  await_sight("msgeESC", false);
  restart();
  question("AppendScreen");
  EXPECT_THAT(written, HasSubstr("a"));
  learn_on();
  end_learning();

  append("UNITS/INCH;\nALIGN/MOVE; 1, 2, 3\n" + kEnd);
  press("xappendCONTINUE");
  answer("msge_manage", "msgeOK");
  learn("Q = DEFINE/POINT; 1, 0, 0"), learn("UNITS/MM;");
  learn("INCH = SQRT(0.01 - ABS(Q.X - 25.4))");
}

// Not with the errors of the part that has just been measured.
TEST_F(Correcting, ToleranceFieldsOpenWithTheNominalsThatTheRunHasJudgedWith) {
  append(
      "HOLE = DEFINE/CIRCLE; 40, 20, 0, 0, 0, 1, 12.003, INNER\n"
      "REPORT/FORMAT; TOLERANCE, BY_AXIS, SCREEN\nREPORT/NOMINAL; D, 12, 0.1, -0.1\n"
      "REPORT/FEATURE; HOLE, XD, , SCREEN\nREPORT/NOMINAL; D, 8, 0.5, -0.5\n");
  restart();
  answer("PPVScreen", "xresOK");
  question("AppendScreen");
  learn_on();
  choose(kReporting, "RP_FEATURE", "aOK");
  await("inputscreen"), press("aOK");
  await("res_entry"), press("resNOMINAL");
  await("tol_entry"), press("tolOK");
  EXPECT_THAT(await("res_entry"),
              testing::ContainsRegex("X +40.000 +40.000 [^D]*D +12.003 +12.000 +0.100 +-0.100"));
  press("resOK");
  await_sight("resOK", false);
}

TEST_F(Correcting, ReportsBehindTheSummaryAreCountedInAFurtherOneScreenshot) {
  append("P = DEFINE/POINT; 1, 2, 3\nREPORT/FEATURE; P, X, , SCREEN\nFILE/SUMMARY; YES, SCREEN\n" +
         kEnd);
  learn_on();
  learn("Q = DEFINE/POINT; 1, 2, 3"), learn("REPORT/FEATURE; Q, X, , SCREEN");
  choose(kFlow, "FL_END", "aOK");
  await("inputscreen");
  picture("late-reports");
  press("aOK");
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(
      learned_text(),
      testing::EndsWith("REPORT/FEATURE; Q, X, , SCREEN\nFILE/SUMMARY; YES, SCREEN\n" + kEnd));

  append(learned_text());
  learn_on();
  end_program();
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(learned_text(), testing::EndsWith("SCREEN\nFILE/SUMMARY; YES, SCREEN\n" + kEnd));
}

TEST_F(Correcting, ALongProgramRunsFromTheLabelThatWasSearchedScreenshot) {
  std::string text;
  for (int i = 1; i <= 300; ++i) text += "L" + std::to_string(i) + " = " + writes(".");
  append(text);
  press("xappendJUMP2LINE");
  question("jump2line_entry");
  hands.type("xjumpSEARCHTEXT", "l280");
  picture("jump-list");
  hands.press_at("xjumpLIST", 10, 10);  // the top row is the one that was found
  press("xjumpOK");
  confirm(" 280?");
  question("AppendScreen");
  EXPECT_EQ(written, std::string(21, '.'));
}

TEST_F(Correcting, ATerminateRequestEndsTheRunWhicheverScreenWaits) {
  append(kABC);
  terminate();
  append(kABC, kStepMode);
  restart();
  stops_before("\"a\"");
  press("xstepMODIFY_Delete");
  question("msge_manage");
  terminate();
  EXPECT_THAT(learned_text(), HasSubstr(kABC));
  execute(kABC);
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(Correcting, ArgumentsAreChangedAtAStop) {
  append("TOP = PROGRAM/DELAY; 9\n" + writes("a"), kStepMode);
  restart();
  stops_before("DELAY; 9");
  press("xstepMODIFY_No");
  confirm("check the arguments");
  question("arg_popup");
  hands.type("fdkeybd-0", "0");
  stops_before("\"a\"");
  hands.type("xstepINSERTKEYIN", "SUBROUTINE/END;");
  confirm("SUBROUTINE/END;");  // refused, and the screen waits on
  await_sight("msgeOK", false);
  EXPECT_TRUE(wait_for([&] { return !hands.press("xstepCONTROL_Continue"); }));
  question("AppendScreen");
  learn_on();
  EXPECT_EQ(end_learning(), "TOP = PROGRAM/DELAY; 0\n" + writes("a") + kEnd);
}

TEST_F(Correcting, ASubroutineThatIsCalledWhileLearningRunsAtOnce) {
  write_macro("LEARN.MAC", subroutine("N = 1\n" + writes("s")));
  learn_anew(), await("learn_entry"), read_written_text();
  key_in("EXEC/SUBROUTINE; SUB");
  confirm("SUB");
  written.clear();
  question("AppendScreen");
  EXPECT_EQ(written, "s");
  learn_on();
  learn("FILE/WRITE; SCREEN, \"%g\", N");
  EXPECT_EQ(read_written_text(), "1");
  EXPECT_THAT(end_learning(),
              testing::EndsWith("\nEXEC/SUBROUTINE; SUB\nFILE/WRITE; SCREEN, \"%g\", N\n" + kEnd));
}

TEST_F(Correcting, LearningGoesOnBehindACallThatHasFailedOnce) {
  const char* file = "/u/tmp/values";
  tree.write(file, "1\n");
  write_macro("LEARN.MAC", subroutine("FILE/OPEN; IN, READ, \"/u/tmp/values\"\nFILE/CLOSE; IN\n"
                                      "ALIGN/MOVE; 1, 0, 0\n"));
  learn_anew(), await("learn_entry");
  std::filesystem::remove(tree(file));
  key_in("EXEC/SUBROUTINE; SUB");
  confirm("SUB");
  await("ErrorRecScreen");
  tree.write(file, "1\n");
  press("xerrRESTART"), confirm("[1]");
  await("AppendScreen");
  learn_on();
}

TEST_F(Correcting, WhatWasLearnedIsEditedOrRunAndLearningGoesOn) {
  use_editor("echo 'FILE/WRITE; SCREEN, \"e\"' >> \"$1\"");
  for (const auto& [how, edited] : {std::pair{"LLF", ""}, {"TEXT", "e"}}) {
    // The subroutine's start has the line before it written, which #RUN would drop.
    write_macro("LEARN.MAC", "N = 0\n" + subroutine("N = 1\n") + "#RUN " + how + "\n");
    std::filesystem::remove_all(tree("/u/qt7/usr_data/sub"));
    std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
    learn_anew();
    await("AppendScreen");
    written.clear();
    restart();
    question("AppendScreen");
    EXPECT_EQ(written, edited);
    learn_on();
    learn("W = 9");
    EXPECT_THAT(end_learning(),
                testing::EndsWith("\nN = 0\n" + (*edited ? writes("e") : "") + "W = 9\n" + kEnd));
  }
}

TEST_F(Correcting, ASubroutineThatFailedIsContinuedOrLeft) {
  write_macro("LEARN.MAC", "SIZE = 1\n" + subroutine("M = SIZE + 1\n"));
  learn_anew(), await("learn_entry");
  end_learning();
  const auto fail_in_it = [this] {
    restart();
    answer("ErrorRecScreen", "xerrABORT");
    EXPECT_THAT(question("AppendScreen"), HasSubstr("[1] SUB"));
  };
  append("EXEC/SUBROUTINE; SUB\n");
  fail_in_it();
  press("xappendABORTSUB");
  confirm("Leave the subroutine [1] SUB ?");
  EXPECT_THAT(question("AppendScreen"), HasSubstr("[0]"));
  await_sight("xappendABORTSUB", false);
  fail_in_it();
  learn_on();
  learn("K = 2");
  key_in("SUBROUTINE/END;");
  EXPECT_THAT(await("AppendScreen"), HasSubstr("[0]"));
  EXPECT_THAT(tree.read("/u/qt7/usr_data/sub/SUB"),
              testing::ContainsRegex("M += +SIZE . 1\nK += 2\n +SUBROUTINE/END;\n$"));
}

TEST_F(Correcting, ASubroutineThatBeginsAgainCountsInItsCallersCoordinates) {
  write_macro("LEARN.MAC", "SIZE = 1\nQ = DEFINE/POINT; 0, 0, 0\n" +
                               subroutine("ALIGN/MOVE; 10, 0, 0\nFILE/WRITE; SCREEN, \"%g \", Q.X\n"
                                          "QUALIFY/DIAMETER; TIP1, 6\nM = SIZE + 1\n"));
  learn_anew(), await("learn_entry"), read_written_text();
  end_learning();
  written.clear();
  request(kExecuteProgram, 0,
          "Q = DEFINE/POINT; 0, 0, 0\nALIGN/MOVE; 5, 0, 0\nEXEC/SUBROUTINE; SUB\n");
  EXPECT_EQ(next_state(), kErrNoFeature);
  await("ErrorRecScreen");
  press("xerrRESTART"), confirm("The tip stays");
  EXPECT_EQ(next_state(), kHasContinued);
  EXPECT_EQ(next_state(), kErrNoFeature);
  await_text("-15 -15 ");
}

TEST_F(Correcting, BehindALearnedSubroutineItsProgramCountsAsInFrontOfIt) {
  learn_anew(), await("learn_entry");
  learn("PROBE/DIAMETER; 4");
  learn("SUB = SUBROUTINE/START;");
  for (const char* line : {"UNITS/INCH;", "ALIGN/MOVE; 1, 0, 0", "PROBE/DIAMETER; 1"}) learn(line);
  learn("SUBROUTINE/END;");
  learn("P = DEFINE/POINT; 5, 0, 0");
  learn("ALIGN/OFF;");
  learn("FILE/WRITE; SCREEN, \"%g %g\", P.X, PROBE.D");
  EXPECT_EQ(read_written_text(), "5 4");
}

TEST_F(Correcting, PolarValuesOfTheNextPartBeginInTheSamePlane) {
  append(
      "P = DEFINE/POINT; 3, 4, 12\nFILE/WRITE; SCREEN, \"%.0f \", P.U\n"
      "REPORT/STD_PLANE; YZ_PLANE\n");
  for (const char* values : {"5 ", "5 5 "}) {
    restart();
    question("AppendScreen");
    EXPECT_EQ(written, values);
  }
}

TEST_F(Correcting, AJumpJudgesWithWhatCountsAtItsLine) {
  const std::string circle = "C = DEFINE/CIRCLE; 5, 3, 4, 0, 0, 1, 20.3, INNER\n",
                    tight = "REPORT/NOMINAL; D, 20, 0.02, 0\n",
                    loose = "REPORT/NOMINAL; D, 20, 0.5, 0\n",
                    by_value = "REPORT/NOMINAL; D, 20, A, 0\n",
                    report = "HERE = REPORT/FEATURE; C, D, , SCREEN\n", is_tight = "0.020 .* 0.280";
  const struct {
    std::string program, words;
    bool reports = true, fails = false;
    std::string edit = "";
  } cases[] = {
      {circle + tight + report + loose, is_tight},
      {circle + tight + report + loose, is_tight, true, false, "$a ! edited"},
      {circle + "Q=DISTANCE/PLANE;ORIGIN,ORIGIN,XY_PLANE\nREPORT/STD_PLANE;YZ_PLANE\n"
                "HERE = REPORT/FEATURE; C, U, , SCREEN\n",
       " 5.000 "},
      {circle + "A=0.02\n" + by_value + "V=NOSUCH\nUNITS/INCH;\nUNITS/MM;\n" + report, is_tight,
       false, true},
      {circle + "A=0.5\nLOOP/START; 2\n" + by_value + "V=SQRT(A-0.1)\n" + report +
           "A=0.02\nLOOP/END;\n",
       is_tight, true, true},
  };
  for (const auto& c : cases) {
    use_editor("sed -i '" + c.edit + "' \"$1\"");
    append("REPORT/FORMAT; TOLERANCE, BY_AXIS, SCREEN\n" + c.program);
    restart();
    if (c.reports) answer("PPVScreen", "xresOK");
    if (c.fails) give_up_failed_run();
    question("AppendScreen");
    if (!c.edit.empty()) press("xappendEDIT"), question("AppendScreen");
    EXPECT_THAT(ask_to_jump_to_here(), HasSubstr("Go on"));
    press("msgeOK");
    EXPECT_THAT(question("PPVScreen"), testing::ContainsRegex(c.words)) << c.program;
    press("xresOK");
    question("AppendScreen");
    terminate();
  }
}

// A name that two lines give is that of the last that has run.
TEST_F(Correcting, AWorkPlaneThatAnotherLineHasMadeIsAskedAbout) {
  const std::string choice = "Q = DISTANCE/PLANE; ORIGIN, ORIGIN, SIDE\n",
                    first = "SIDE = DEFINE/PLANE; 0, 0, 0, 0, 0, 1\n" + choice,
                    second = "SIDE = DEFINE/PLANE; 0, 0, -3, 0, 0, 1\n" + choice,
                    by_value = "H = 0\nSIDE = DEFINE/PLANE; 0, 0, H, 0, 0, 1\n",
                    stop = "V = NOSUCH\n", here = "HERE = PROGRAM/DELAY; 0\n",
                    other = "Q = DISTANCE/PLANE; ORIGIN, ORIGIN, XY_PLANE\n",
                    top = "TOP = GEOM/PLANE;\nMEASURE/; 5, 5, 0, 0, 0, -1\n",
                    rest = "MEASURE/; 95, 5, 0, 0, 0, -1\nMEASURE/; 5, 75, 0, 0, 0, -1\nDONE/;\n",
                    aligned = "REPORT/NOMINAL; D, 20, 0.5, 0\nFILE/WRITE; SCREEN, \"old\"\n" + top +
                              rest + "ALIGN/MOVE; 0, 0, 5\n";
  const struct {
    std::string program;
    bool fails;
    bool learns;  // else jumps to HERE
    bool asks;
    std::string edit = "";
  } cases[] = {
      {first + here + second, false, false, true},
      {first + here + first, false, false, true},
      {first + here + first, false, false, true, "$a ! edited"},
      {first + second + here, false, false, false},
      {first + stop + second + here, true, false, true},
      {first + second + stop + here, true, false, false},
      {"LOOP/START; 2\nV = SQRT(1.5 - LOOP.COUNT)\n" + first + here + "LOOP/END;\n", true, false,
       true},
      {first + here + second, false, false, true, "$a ! edited"},
      {first + here + second, false, false, true, "s/^SIDE\\(.*-3\\)/STEP\\1/"},
      {first + here, false, false, true, "s/0, 0, 1/0, 1, 0/"},
      {top + rest + here, false, false, false, "$a ! edited"},
      {top + rest + here, false, false, true, "s/5, 75, 0/5, 75, -2/"},
      {top + rest + top + stop + rest + here, true, false, true},
      {first + other + here + second, false, false, false},
      {first + stop + second, true, true, true},
      {first + second, false, true, true, "s/-3/-4/"},
      {first + second, false, true, false, "$a ! edited"},
      {by_value + choice + here, false, false, true, "s/= 0/= 4/"},
      {by_value + choice, false, true, true, "s/= 0/= 4/"},
      {aligned, false, true, false, "s/0.5/0.4/"},
      {aligned, false, true, false, "s/old/new/"},
      {aligned, false, true, true, "s/95, 5, 0/95, 5, 1/"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.program + c.edit);
    use_editor("sed -i '" + c.edit + "' \"$1\"");
    append(c.program);
    restart();
    if (c.fails) give_up_failed_run();
    question("AppendScreen");
    if (!c.edit.empty()) press("xappendEDIT"), question("AppendScreen");
    if (!c.learns) {
      EXPECT_EQ(ask_to_jump_to_here().find("planes") != std::string::npos, c.asks);
      press("msgeOK"), question("AppendScreen");
    } else {
      press("xappendCONTINUE");
      EXPECT_EQ(question(c.asks ? "msge_manage" : "ContinueLearn").find("run") != std::string::npos,
                c.asks);
    }
    terminate();
  }
}

TEST_F(Correcting, AProgramWithRoutinesAndALabelledEndIsContinuedAndRun) {
  const std::string head = "GOTO/; R\nBACK = " + writes("a"),
                    tail = "FIN = " + kEnd + "R = " + writes("r") + "GOTO/; BACK\n";
  use_editor("true");
  append(head + tail);
  learn_on();
  learn(writes("n").substr(0, writes("n").size() - 1)), read_written_text();
  EXPECT_TRUE(hands.sees("keyINSERT"));
  key_in("EXEC/PROGRAM;");
  await("AppendScreen");
  written.clear();
  restart();
  question("AppendScreen");
  EXPECT_EQ(written, "ran");
  learn_on();
  learn("W = 9");
  EXPECT_EQ(end_learning(), " " + head + writes("n") + "W = 9\n" + tail + kEnd);
}

// The run waits at the append screen in SUB, whose line has failed.
class InASubroutine : public Correcting {
 protected:
  static constexpr const char* kSub = "/u/qt7/usr_data/sub/SUB";
  void fail_in_it() {
    write_macro("LEARN.MAC", "SIZE = 1\n" + subroutine("M = SIZE + 1\n" + writes("s")));
    learn_anew(), await("learn_entry"), read_written_text();
    end_learning();
    append("EXEC/SUBROUTINE; SUB\n");
    restart();
    EXPECT_EQ(next_state(), kErrNoFeature);
    answer("ErrorRecScreen", "xerrABORT");
    EXPECT_EQ(next_state(), kHasContinued);
    EXPECT_THAT(question("AppendScreen"), HasSubstr("[1] SUB"));
  }
  void learn_write() { learn("FILE/WRITE; SCREEN, \"n\""), read_written_text(); }
  std::string what_a_call_writes() {
    terminate();
    written.clear();
    execute("SIZE = 1\nEXEC/SUBROUTINE; SUB\n");
    EXPECT_EQ(next_state(), kIsIdle);
    EXPECT_FALSE(asks_again());
    return written;
  }
};

TEST_F(InASubroutine, NewCommandsComeBeforeALabelledEnd) {
  use_editor("sed -i 's|.*SUBROUTINE/END|OUT = &|' \"$1\"");
  fail_in_it();
  press("xappendEDIT"), question("AppendScreen");
  learn_on(), learn_write();
  key_in("SUBROUTINE/END;");
  EXPECT_THAT(await("AppendScreen"), HasSubstr("[0]"));
  EXPECT_THAT(tree.read(kSub), testing::ContainsRegex("\"n\"\nOUT += +SUBROUTINE/END;\n$"));
  EXPECT_EQ(what_a_call_writes(), "sn");
}

TEST_F(InASubroutine, LeavingItAfterAnEditDoesNotRemoveIt) {
  use_editor("true");
  fail_in_it();
  learn_on(), learn_write();
  key_in("EXEC/TEXT; TEXT");
  await("AppendScreen");
  press("xappendABORTSUB"), confirm("SUB");
  EXPECT_THAT(question("AppendScreen"), HasSubstr("[0]"));
  EXPECT_EQ(what_a_call_writes(), "sn");
}

TEST_F(InASubroutine, CommandsAreInsertedBehindABlock) {
  fail_in_it();
  press("xappendEDITBLOCK"), question("block_entry()");
  press("bARROW0"), question("block_entry()");
  press("bINSERT"), question("AppendScreen");
  learn_on(), learn_write();
  EXPECT_EQ(what_a_call_writes(), "ns");
}

TEST_F(InASubroutine, WhatWasLearnedThereOutlivesAKilledProgram) {
  fail_in_it();
  learn_on();
  learn_write();
  learn_and_kill("V = 9");
  start_again();
  execute("SIZE = 1\nEXEC/SUBROUTINE; SUB\n");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("sn");
  EXPECT_THAT(tree.read(kSub), HasSubstr("\"n\"\n"));
}

TEST_F(Correcting, ASubroutineThatWasKilledHalfwayEndsThereAndTheNextCallerIsTold) {
  learn_anew(), await("learn_entry");
  learn("SUB = SUBROUTINE/START;"), learn("FILE/WRITE; SCREEN, \"n\""), read_written_text();
  learn_and_kill("V = 9");
  start_again();
  EXPECT_EQ(sim::store_program("OTHER", "A = 1\n"), 0);
  request_part("OTHER", kExecuteProgram, 0);
  EXPECT_THAT(question("msge_manage"), HasSubstr("ends there now"));
  press("msgeESC");
  EXPECT_EQ(next_state(), kIsIdle);
  written.clear();
  request(kExecuteProgram, 0, "EXEC/SUBROUTINE; SUB\nFILE/WRITE; SCREEN, \"%g\", V\n");
  confirm("ends there now");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("n9");
}

TEST_F(Correcting, AMacroDoesNotGoOnInTheSubroutineThatWasStopped) {
  write_macro("LEARN.MAC", subroutine("N = 1\nSTEP/STATE; ON\nM = 2\n") +
                               "STEP/STATE; OFF\nEXEC/SUBROUTINE; SUB\nAFTER = 2\n");
  learn_anew();
  confirm("SUB");
  await("xstep_up"), press("xstepCONTROL_Append");
  EXPECT_THAT(question("AppendScreen"), HasSubstr("[1] SUB"));
  terminate();
  EXPECT_THAT(tree.read("/u/qt7/usr_data/sub/SUB"), testing::Not(HasSubstr("AFTER")));
}

TEST_F(Correcting, AMacroGoesOnBehindTheSubroutineThatItRan) {
  write_macro("LEARN.MAC", subroutine("N = 1\n") + "EXEC/SUBROUTINE; SUB\nAFTER = 2\n");
  learn_anew();
  confirm("SUB");
  await("ContinueLearn");
  EXPECT_THAT(end_learning(), testing::EndsWith("\nEXEC/SUBROUTINE; SUB\nAFTER = 2\n" + kEnd));
}

// The call stays in the program when its macro is cancelled, and so do its tolerances.
TEST_F(Correcting, ASubroutinesNominalsHoldBehindACancelledMacro) {
  write_macro("LEARN.MAC", subroutine("REPORT/NOMINAL; D, 7, 1, -1\n") +
                               "REPORT/GLOBAL; SCREEN, , , , D, , TOLERANCE\n"
                               "C = DEFINE/CIRCLE; 40, 20, 0, 0, 0, 1, 7.5, INNER\n"
                               "REPORT/NOMINAL; D, 5, 3, -3\nEXEC/SUBROUTINE; SUB\n"
                               "REPORT/NOMINAL; D, 9, 2, -2\n#INPUT\n#ENDINPUT\n");
  learn_anew();
  confirm("SUB");
  await("inputscreen"), press("aESC");
  await("msg_manage"), press("msgOK");
  await_sight("aESC", false);
  choose(kReporting, "RP_FEATURE", "aOK");
  await("inputscreen"), press("aOK");
  EXPECT_THAT(await("res_entry"), testing::ContainsRegex("D +7.500 +7.000 +1.000 +-1.000"));
}

TEST_F(Correcting, AFailedJumpListOrReturnToLearningLeavesTheAppendScreen) {
  request(kLearnPart, kAppendToPart, "W = 1\nFINIS = ENDOF/PROGRAM;\n");
  question("AppendScreen");
  std::filesystem::create_directories(tree("/u/tmp/QT7_1J2L/in the way"));
  std::filesystem::create_directories(tree("/u/tmp/Dhead0/in the way"));
  for (const char* button : {"xappendJUMP2LINE", "xappendCONTINUE"}) {
    press(button);
    answer("msge_manage", "msgeOK");
    question("AppendScreen");
  }
  kill(program, SIGTERM);
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  EXPECT_THAT(learned_text(), HasSubstr("W = 1\n"));
}

TEST_F(CorrectingAnywhere, AMoveIsLearnedAnewAtTheMachine) {
  start_with_part(kPlate, "");
  append("UP = MOVE/PROBE; 1, 2, 3\n" + writes("a"), kStepMode);
  restart();
  stops_before("MOVE/PROBE");
  press("xstepARGS1");
  press("xstepMODIFY_All");
  confirm("anew");
  answer("move_manage", "autoOK");
  answer("PauseScreen", "xpauseOK");  // is the way free?
  stops_before("\"a\"");
  press("xstepCONTROL_Append");
  question("AppendScreen");
  learn_on();
  const std::string text = end_learning();
  EXPECT_THAT(text, testing::MatchesRegex("UP = MOVE/PROBE; [-0-9.]+, [-0-9.]+, [-0-9.]+\nFILE.*"));
  EXPECT_THAT(text, testing::Not(HasSubstr("1, 2, 3")));
}

// The distance counts from where the move began, not from where it was stopped.
TEST_F(CorrectingAnywhere, ALineIsInsertedInFrontOfAMoveThatWasStopped) {
  start_with_part(kPlate, "", {"--real-speed"});
  append("MOVE/PROBE; 5, 5, 20\nMOVE/RELATIVE; 0, 0, 150\n" + writes("a"), kStepMode);
  restart();
  const std::string up = own ? "Z19F0A0" : "MOVABS 5.0000,5.0000,170";
  for (const char* move : {"MOVE/PROBE", "MOVE/RELATIVE"})
    stops_before(move), press("xstepCONTROL_Continue");
  await_traffic(up.c_str());
  send(pass_through(program, kPauseProgram));
  EXPECT_EQ(next_state(), kHasPaused);
  answer("Pause_manage", "PauseESC");
  EXPECT_EQ(next_state(), kErrAborted);
  answer("ErrorRecScreen", "xerrJUMP2LINE");
  EXPECT_EQ(next_state(), kHasContinued);
  answer("jump2line_entry", "xjumpOK");
  confirm("line 2?");
  stops_before("MOVE/RELATIVE");
  hands.type("xstepINSERTKEYIN", "V = 7");
  confirm("Insert");
  stops_before("MOVE/RELATIVE");
  const std::size_t so_far = tree.read("/traffic").size();
  press("xstepCONTROL_Continue");
  stops_before("\"a\"");
  await_traffic(up.c_str(), so_far);
}

TEST_F(CorrectingAnywhere, AToolIsChangedOnceAndOnlyAfterTheWarning) {
  set_setting(setting::kToolRack, kRackAcr1);
  tree.write("/u/qt7/run_data/toolchange/ToolInvList", "NONE\nTHICK\nFINE\n");
  tree.write("/u/qt7/run_data/toolchange/TC_ACR1",
             "TC_ACR1 = SUBROUTINE/START;\nMOVE/PROBE; 123, 50, 120\nSUBROUTINE/END;\n");
  start_with_part(kPlate, "");
  learn_anew(), await("learn_entry");
  learn("A = 1");
  key_in("TOOL/CHANGE; FINE");
  EXPECT_THAT(question("msge_manage"), HasSubstr("Change the tool: FINE"));
  EXPECT_THAT(tree.read("/traffic"), testing::Not(HasSubstr("123.0000,50.0000")));
  press("msgeOK");
  await("AppendScreen");
  const std::string traffic = tree.read("/traffic");
  EXPECT_THAT(traffic, HasSubstr("123.0000,50.0000"));
  EXPECT_EQ(traffic.find("> MOVABS"), traffic.rfind("> MOVABS"));
  learn_on();
  learn("B = 2");
  EXPECT_THAT(end_learning(), testing::EndsWith("A = 1\nTOOL/CHANGE; FINE\nB = 2\n" + kEnd));
}

TEST_F(Correcting, TheEditorLosesNothing) {
  // The real script, with a terminal window whose editor rescues what wasn't saved.
  use_script("/u/tmp/terminal", "for file; do :; done\necho 'TYPED = 1' > \"$file.save\"");
  const std::string closed =
      "export TMPDIR=$QT7_ROOT/u/tmp\nXXTERM=$TMPDIR/terminal EDITOR=true\n" +
      tree.read("/u/qt7/shell/dovi");
  append(kABC);
  for (const auto& [editor, words] : {std::pair<std::string, const char*>{"exit 127", "no editor"},
                                      {"rm \"$1\"", "put back"},
                                      {": > \"$1\"", "put back"},
                                      {closed, "/llf.save"}}) {
    use_editor(editor);
    press("xappendEDIT");
    confirm(words);
    question("AppendScreen");
    EXPECT_EQ(learned_text(), " " + kABC) << editor;
  }
  use_editor("echo 'NOSUCH/THING;1' >> \"$1\"; echo 'NOR/THIS;' >> \"$1\"");
  press("xappendEDIT");
  EXPECT_THAT(question("ErrorRecScreen"), HasSubstr("NOSUCH/THING"));
  EXPECT_THAT(learned_text(), HasSubstr("? NOSUCH/THING;1\n? NOR/THIS;\n"));
  EXPECT_EQ(tree.read(std::string(kText) + ".000"), kABC);
}

TEST_F(Correcting, WhatWasAddedOutlivesAKilledProgram) {
  append(writes("a") + kEnd);
  learn_on();
  learn_and_kill("V = 9");
  EXPECT_THAT(learned_text(), testing::Not(HasSubstr("V = 9")));

  start_again();
  ServerMessage message = pass_through(program, kExecuteProgram);
  auto data = message.get<PassThroughData>();
  data.process_part = 3;
  message.set(data);
  send(message);
  EXPECT_EQ(next_state(), kIsExecuting);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(learned_text(), testing::EndsWith("V = 9\n" + kEnd));
}

// Neither the text's layout nor where the new lines stand keeps them from coming back.
TEST_F(Correcting, WhatWasAddedToAHandwrittenTextOutlivesAKilledProgram) {
  const std::string part = "/u/qt7/part/PLATE/program/";
  for (const auto& [text, whole] :
       {std::pair<std::string, std::string>{"! By hand\n\n  A=1\n B = A+1",
                                            "B = A+1\nV = 9\n" + kEnd},
        {"A=1\nFIN=ENDOF/PROGRAM;\n" + writes("r"), "\nV = 9\nFIN = " + kEnd + writes("r")}}) {
    append(text);
    learn_on();
    learn_and_kill("V = 9");
    start_again();
    request(kLearnPart, kAppendToPart);
    await("AppendScreen");
    terminate();
    EXPECT_THAT(learned_text(), HasSubstr(whole)) << text;
  }
}

// Both with a stored program that goes on, and in insert mode.
TEST_F(Correcting, ATextThatWasEditedAfterAKillStaysAndWhatWasAddedIsKeptBesideIt) {
  for (const char* text : {"A=1\n", "A=1\nFIN=ENDOF/PROGRAM;\n"}) {
    append(text);
    learn_on();
    learn_and_kill("V = 9");
    start_again();
    EXPECT_EQ(sim::store_program("PLATE", "A=1\nB=2\n"), 0);
    EXPECT_EQ(sim::store_program("OTHER", "A=1\n"), 0);
    request_part("OTHER", kExecuteProgram, 0);  // which has lost nothing
    EXPECT_EQ(next_state(), kIsIdle);
    request(kExecuteProgram, 0);
    confirm("fit the program's text");
    EXPECT_EQ(next_state(), kIsIdle);
    EXPECT_EQ(learned_text(), "A=1\nB=2\n");
    const std::string kept = std::string(kText) + ".001";
    EXPECT_THAT(tidied(tree.read(kept)), HasSubstr("V = 9\n"));
    std::filesystem::remove(tree(kept));
  }
}

TEST_F(Correcting, NobodyIsToldOfLostLinesWhenNoneAreLost) {
  const std::string kept = std::string(kText) + ".001";
  append("A=1\nENDOF/PROGRAM;\n! behind the end\n");  // continued, but nothing was learned
  end_by_kill(), start_again();
  request(kExecuteProgram, 0, "A=1\nB=2\n");
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_FALSE(tree.exists(kept));

  append("A=1\nB=2\n"), learn_on(), learn("C = 3");
  key_in("EXEC/PROGRAM;"), await("AppendScreen");
  press("xappendEDITBLOCK"), question("block_entry()");
  press("bARROW0"), question("block_entry()");
  press("bINSERT"), question("AppendScreen");
  learn_on();
  learn_and_kill("V = 9");
  start_again();
  EXPECT_EQ(sim::store_program("OTHER", "A=1\n"), 0);
  request_part("OTHER", kExecuteProgram, 0);
  EXPECT_EQ(next_state(), kIsIdle);
  request(kExecuteProgram, 0);
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(learned_text(), HasSubstr("V = 9\nB =2\nC = 3\n"));
  EXPECT_FALSE(tree.exists(kept));
}

TEST_F(Correcting, APartThatIsDeletedAfterAKillLeavesTheOthersUsable) {
  append("A=1\nFIN=ENDOF/PROGRAM;\n"), learn_on();
  learn_and_kill("V = 9");
  std::filesystem::remove_all(tree("/u/qt7/part/PLATE"));
  start_again();
  EXPECT_EQ(sim::store_program("OTHER", writes("other")), 0);
  request_part("OTHER", kExecuteProgram, 0);
  await_text("other");
}

TEST_F(Correcting, APowerCutTakesOnlyWhatWasAdded) {
  for (const auto& [text, stored] :
       {std::pair<std::string, std::string>{"A=1\n", "/u/qt7/part/PLATE/program/llf.R"},
        {"A=1\nFIN=ENDOF/PROGRAM;\n", "/u/tmp/Dhead0.R"}}) {
    append(text);
    learn_on();
    learn_and_kill("V = 9");
    const std::string bytes = tree.read(stored);
    tree.write(stored, bytes.substr(0, bytes.size() - 50));
    start_again();
    request(kExecuteProgram, 0);
    confirm("can't be read");
    EXPECT_EQ(next_state(), kIsIdle);
    EXPECT_THAT(learned_text(), testing::AllOf(HasSubstr("=1\n"), testing::Not(HasSubstr("V"))));
  }
}

TEST_F(Correcting, WhatWasSavedInTheEditorOutlivesTheEndOfTheRun) {
  // The real script, with a terminal window whose editor saves and stays open.
  use_script("/u/tmp/terminal",
             "for file; do :; done\necho 'SAVED = 1' >> \"$file\"\n"
             "touch \"$QT7_ROOT/saved\"\nexec sleep 100");
  const std::string script = tree.read("/u/qt7/shell/dovi");
  use_editor("XXTERM=$QT7_ROOT/u/tmp/terminal EDITOR=true\n" + script);
  append(kABC);
  press("xappendEDIT");
  ASSERT_TRUE(wait_for([&] { return tree.exists("/saved"); }));
  terminate();
  EXPECT_EQ(learned_text(), " " + kABC + "SAVED = 1\n" + kEnd);
}

}  // namespace
}  // namespace qt7::test
