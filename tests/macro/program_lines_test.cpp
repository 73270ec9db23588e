// Commands of the part program in macros: what is run, and what is learned.
#include <fstream>

#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/command_records.h"
#include "tests/macro/running_macros.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(RunningMacros, WhatIsLearned) {
  const std::pair<const char*, const char*> cases[] = {
      {"#SET %N , 4.5\nA = %N*2\n@! made by %N", "A=4.5*2\n!madeby4.5\n"},
      {"#SET %N , 1\nP = DEFINE/POINT; %N, %%N, 0\n#SET %N , 2", "P=DEFINE/POINT;2,1,0\n"},
      {"%L = DEFINE/POINT; 1, 2, 3\nA = %L.Y", "NPT1=DEFINE/POINT;1,2,3\nA=NPT1.Y\n"},
      {"#SET %L , C\n%L[1] = DEFINE/POINT; 1, 2, 3\n#SET %I , 2\nC[%I] = DEFINE/POINT; C[1], 0, 0",
       "C[1]=DEFINE/POINT;1,2,3\nC[2]=DEFINE/POINT;C[1],0,0\n"},
      {"#SET %N , 1\nP%%N = DEFINE/POINT; 10 * %%N, %N, 0\nA%%N = %%N + 1\n#SET %N , 2\n"
       "P%%N = DEFINE/POINT; 10 * %%N, %N, 0",
       "P1=DEFINE/POINT;10*1,2,0\nA1=1+1\nP2=DEFINE/POINT;10*2,2,0\n"},
      {"#DOUBLE ~I = 1 / 25.4\n#DOUBLE ~X = 1000 * ~I\nP = DEFINE/POINT; ~X, ~I, 0",
       "P=DEFINE/POINT;39.3701,0.0394,0\n"},
      {"#DOUBLE ~X = 3/2\nP = DEFINE/POINT; ~X, -~X, 0", "P=DEFINE/POINT;1.5,-1.5,0\n"},
      {"#SET %X , 1.0000000000000000000000000001\nP = DEFINE/POINT; %X, 0, 0",
       "P=DEFINE/POINT;1.0000000000000000000000,0,0\n"},
      {"#SET %T , \"a, \\\"b\\\"!\"\nPROGRAM/PAUSE; %T", "PROGRAM/PAUSE;\"a,\\\"b\\\"!\"\n"},
      {"#SET %T , \"a\\\\\"\nPROGRAM/PAUSE; %T", "PROGRAM/PAUSE;\"a\\\"\n"},
      {"PROGRAM/PAUSE; \"a\\\"\nS = \"a\\\"", "PROGRAM/PAUSE;\"a\\\"\nS=\"a\\\"\n"},
      {"#SET %N , \"1 + 2\"\nP = DEFINE/POINT; %N, 0, 0", "P=DEFINE/POINT;1+2,0,0\n"},
      {"S = \"a, b\"", "S=\"a,b\"\n"},
      {"TEXT/REMARK; {\none\ntwo\n}", "TEXT/REMARK;{\none\ntwo\n}\n"},
      {"A = 1\n#ABORT", ""},
      {"S = STRING/FORMAT; \"%d\", 7", "S=STRING/FORMAT;\"%d\",7\n"},
      {"#SET %L , BACK\nON = UNITS/MM;\n%L = SYSTEM/2D;", "ON=UNITS/MM;\nBACK=SYSTEM/2D;\n"},
      {"ON = FILE/WRITE; SCREEN, \"%g\", 7", "ON=FILE/WRITE;SCREEN,\"%g\",7\n"},
      {"T = CAD/TEXT; , , , , 1, 2, 3, \"%.1f\", 5", "T=CAD/TEXT;,,,,1,2,3,\"%.1f\",5\n"},
  };
  fakes().UpdatePause = [](std::string_view) { return 0; };
  for (const auto& [text, program] : cases) {
    begin();
    run(text);
    EXPECT_EQ(learned(), program) << text << (errors.empty() ? 0 : errors[0]);
  }
}

TEST_F(RunningMacros, OneValueIsOneArgument) {
  int moves = 0;
  fakes().fpxvaltalk = [&](int request) { return moves += request != CCREADCOUNTER, 0; };
  const struct {
    const char *value, *line;
    int error = kErrTextForNumber;
  } cases[] = {{"12,5", "MOVE/RELATIVE; %V, 0, 0"},
               {"12,5", "MOVE/RELATIVE; %%V, 0, 0"},
               {"12 5", "MOVE/RELATIVE; %V, 0, 0"},
               {"UNITS/INCH;", "A = %V"},
               {"1!", "MOVE/RELATIVE; 2*%V, 0, 0"},
               {"A,B", "%V = DEFINE/POINT; 1, 2, 3"},
               {"ABCDEFGHIJKLMNOPQRSTUVWXY", "%V = DEFINE/POINT; 1, 2, 3", kErrTooLong},
               {"ABCDEFGHIJKLMNOPQRSTUVWXY", "RECALL/FEATURE; %%V", kErrTooLong}};
  for (const auto& c : cases) {
    begin();
    moves = 0;
    run(std::string("#SET %V , \"") + c.value + "\"\n" + c.line);
    EXPECT_THAT(errors, ElementsAre(c.error)) << c.line;
    EXPECT_EQ(learned(), "") << c.line;
    if (c.error == kErrTextForNumber) {
      EXPECT_EQ(moves, 0) << c.line;
    }
  }
}

TEST_F(RunningMacros, ScreensGetTheValuesOfTheirLines) {
  run("A = 4\n#SET %X , A\n?P = DEFINE/POINT; %X, 1+2, %NOSUCH");
  EXPECT_THAT(opened, ElementsAre(" DEFINE/POINT;4,3"));
  begin();
  run("#SET %R , 1\nMOVE/PROBE; 1, 2, 3\n#SET %R , 2");  // its screen isn't there
  EXPECT_THAT(errors, ElementsAre(kErrNotOffered));
  EXPECT_EQ(learned(), "");

  begin();
  run("#INPUT\n#ENDINPUT");
  excl.set(1);
  write("BUTTON.MAC", "%L = MACRO/CIRCLE;");
  EXPECT_EQ(run_macro("BUTTON", false, false, true), kErrFeatureOpen);
}

TEST_F(RunningMacros, ALoopOverPicksLearnsEachTurn) {
  run("S = 2\nS[1] = DEFINE/POINT; 1, 0, 0\nS[2] = DEFINE/POINT; 2, 0, 0");
  run("#FORGFCM %F , %C , %X , %Y , %Z , S\nA = %X\n#ENDFORGFCM\nN = 0\n"
      "#FORGFCM %F , %C , %U , %V , %W , N\nB = 1\n#ENDFORGFCM");
  EXPECT_THAT(errors, IsEmpty());
  EXPECT_THAT(learned(), testing::EndsWith("A=1\nA=2\nN=0\n"));
}

TEST_F(RunningMacros, MacrosThatCallEachOtherLearnAllTheirCommands) {
  write("INNER.MAC", "#SET %X , 7\nB = %X");
  write("LOOP.MAC", "#FORGFCM %F , %C , %X , %Y , %Z , S\nB = %X\n#ENDFORGFCM");  // writes early
  const std::pair<const char*, const char*> cases[] = {
      {"#RUN INNER", "B=7\n"},
      {"#RUN INNER\n#RUN INNER\nA = 1", "B=7\nB=7\nA=1\n"},
      {"#RUN INNER\n#ABORT", ""},
      {"#SET %X , 9\nA = %X\n#RUN LOOP\nC = %X", "A=9\nB=1\nB=2\nC=9\n"},
      {"A = 1\n#RUN LOOP", "A=1\nB=1\nB=2\n"},
      {"#FORGFCM %F , %C , %X , %Y , %Z , S\nA = %X\n#RUN LOOP\n#ENDFORGFCM",
       "A=1\nB=1\nB=2\nA=2\nB=1\nB=2\n"}};
  for (const auto& [text, program] : cases) {
    begin();
    run("S = 2\nS[1] = DEFINE/POINT; 1, 0, 0\nS[2] = DEFINE/POINT; 2, 0, 0");
    const std::string before = learned();
    run(text);
    EXPECT_EQ(learned(), before + program) << text;
  }
}

TEST_F(RunningMacros, AfterTheEscapeKeyAMoveIsAskedForInACalledMacroToo) {
  write("INNER.MAC", "MOVE/PROBE; 1, 2, 3");
  run("#INPUT\n#ENDINPUT\n#RUN INNER");
  me.answered_by_escape = true;
  press_ok();
  EXPECT_THAT(opened, ElementsAre("input", testing::EndsWith(" MOVE/PROBE;1,2,3")));
}

TEST_F(RunningMacros, TheMainLoopGetsNoTurnBetweenTwoCommands) {
  write("T.MAC", "P = DEFINE/POINT; 1, 2, 3\nQ = DEFINE/POINT; 4, 5, 6");
  EXPECT_EQ(run_macro("T", true, true, true), 0);
  EXPECT_TRUE(IsEmptyCall() && !top_frame());
  EXPECT_EQ(learned(), "P=DEFINE/POINT;1,2,3\nQ=DEFINE/POINT;4,5,6\n");
}

TEST_F(RunningMacros, AbortTakesBackOnlyWhatItsMacroHasWritten) {
  run("A = 1");
  for (const bool position_known : {true, false}) {
    run("UNITS/INCH;\n#INPUT\n#ENDINPUT\n#ABORT");
    EXPECT_EQ(flush_macrofile("test"), 0);
    subroutine_macrofile("test");
    if (!position_known) top_frame()->randomStart.reset();
    press_ok();
    EXPECT_EQ(learned(), position_known ? "A=1\n" : "A=1\nUNITS/INCH;\n");
    EXPECT_EQ(cv()->inch, !position_known);
    EXPECT_EQ(TotalLines(false), position_known ? 2 : 3);
  }
}

TEST_F(RunningMacros, AbortBehindASubroutineLeavesTheProgramAsTheMachineMeasures) {
  Misc.msystem = 1;
  Misc.manordcc = 0;
  for (const bool other_tip : {false, true}) {
    run("SYSTEM/2D;\nSETUP/MEASUREMENT; DCC, AUTO_ON\n#INPUT\n#ENDINPUT\n#ABORT");
    EXPECT_EQ(flush_macrofile("test"), 0);
    subroutine_macrofile("test");
    if (other_tip) cv()->tip.data.rname = "T2";
    press_ok();
    EXPECT_EQ(learned(), other_tip ? "SYSTEM/2D;\nSETUP/MEASUREMENT;DCC,AUTO_ON\n" : "");
    EXPECT_EQ(Misc.msystem, !other_tip);
    EXPECT_EQ(Misc.manordcc, other_tip);
  }
}

TEST_F(RunningMacros, AbortBehindASubroutineForgetsWhatOnlyItsMacroKnows) {
  run("OLD = DEFINE/POINT; 1, 0, 0\nORG = DEFINE/POINT; 5, 0, 0");
  run("ORG = DEFINE/POINT; 7, 0, 0\n#INPUT\n#ENDINPUT\n#ABORT");
  EXPECT_EQ(flush_macrofile("test"), 0);
  subroutine_macrofile("test");
  const double nominal = std::exchange(Tolerance.values[0][0], 20);
  press_ok();
  FeatureRec feature;
  EXPECT_EQ(FindFeature("OLD", feature), 0);
  EXPECT_EQ(FindFeature("ORG", feature), kErrNoFeature) << "the program has it elsewhere";
  EXPECT_EQ(Tolerance.values[0][0], nominal);
}

// A subroutine that it calls has both macros' lines written.
TEST_F(RunningMacros, ACalledMacroThatAbortsTakesNoLineOfItsCallerBack) {
  write("INNER.MAC", "B = 1\n#INPUT\n#ENDINPUT\n#ABORT");
  run("UNITS/INCH;\n#RUN INNER");
  EXPECT_EQ(flush_macrofile("test"), 0);
  subroutine_macrofile("test");
  press_ok();
  EXPECT_EQ(learned(), "UNITS/INCH;\nB=1\n");
  EXPECT_TRUE(cv()->inch);
}

TEST_F(RunningMacros, WhatAMacroHasSetIsPutBackWhenItFails) {
  Misc.msystem = 1;
  Misc.manordcc = 0;
  const std::string plane = Misc.refpl.name.str();
  for (const char* end : {"\n#INPUT\n#ENDINPUT", "\n#ABORT"}) {
    run("SYSTEM/2D;\nP = DEFINE/PLANE; 0, 0, 0, 1, 0, 0\nC = GEOM/CIRCLE; P, INNER, 3\n"
        "SETUP/MEASUREMENT; DCC, AUTO_ON" +
        std::string(end));
    const bool waits = top_frame();
    EXPECT_EQ(waits, end[2] == 'I');
    EXPECT_EQ(Misc.refpl.name.str(), waits ? "P" : plane);
    EXPECT_EQ(Misc.msystem, !waits);
    EXPECT_EQ(Misc.manordcc, waits);
  }
}

TEST_F(RunningMacros, TheLastLineRunsAgainForTheNextTip) {
  run("?%L = DEFINE/POINT; 1, 2, 3");
  EXPECT_EQ(macro_next_tip(), kMacroWaits);
  go_on();
  EXPECT_EQ(opened.size(), 2u);
}

TEST_F(RunningMacros, EveryOptionBuildsInEveryState) {
  for (int number = 0; const CatalogueCommand* command = db_Cmd(number); ++number)
    for (const CatalogueOption& option : command->options)
      for (const int state : {0, 1, 2, 10}) {
        pcd p;
        EXPECT_EQ(macro_new(p, number, option.option, 0, state), 0) << option.option;
        EXPECT_LT(p.size, MAXPCDLEN);
      }
}

// Each example is a block marked "macro"; a block marked "learned" behind it is what it learns.
TEST_F(RunningMacros, TheExamplesOfTheGuide) {
  std::ifstream guide(build_path("source/docs/macros.md"));
  int examples = 0;
  for (std::string mark; std::getline(guide, mark);) {
    if (mark != "```macro" && mark != "```learned") continue;
    std::string text;
    for (std::string line; std::getline(guide, line) && line != "```";) text += line + '\n';
    if (mark == "```learned") {
      std::erase(text, ' ');
      EXPECT_EQ(learned(), text);
      continue;
    }
    ++examples;
    begin();
    run(text);
    for (int question = 0; question < 5 && top_frame(); ++question) press_ok();
    EXPECT_THAT(errors, IsEmpty()) << text;
    EXPECT_FALSE(top_frame()) << text;
  }
  EXPECT_GE(examples, 5);
}

}  // namespace
}  // namespace qt7::test
