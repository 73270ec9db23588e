// A part program runs in the window: which steps are made, which screens come up, and where the run
// goes on after an error.
#include "qt7/screens/run/run_loop.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/level_text.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/single_step.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/line_parser.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/link/controller_request.h"
#include "qt7/link/rack/tool_rack.h"
#include "qt7/screens/results/rules/report_state.h"
#include "qt7/screens/run/block_list.h"
#include "qt7/screens/run/command_history.h"
#include "qt7/screens/run/entries.h"
#include "qt7/screens/run/lines_in_force.h"
#include "qt7/screens/run/program_lines.h"
#include "qt7/screens/run/recovery.h"
#include "qt7/screens/run/run_window.h"
#include "qt7/screens/run/settings_at_jump.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/measuring_context.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/labels.h"
#include "tests/interpreter/requests.h"
#include "tests/screens/fake_screens.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

class Run : public Requests {
 protected:
  Run() {
    reset_run_record();
    forget_history();
    XdvRun = kMayExecute | kMayRecover;
    FakeScreens& window = fake_screens();
    window = {};
    window.AddCall = [this](const char* name, std::function<void()> call) {
      queued = name;
      next = std::move(call);
    };
    window.qt7_idle = [this] {
      steps += "idle ";
      if (xq.terminated) cv()->LearnMode = kIdleMode;
    };
    window.take_down = [this](const char*) { steps += "down "; };
    window.show = [this](const char*) { steps += "show "; };
    window.ErrorRecScreen = [this](const Co& co, const std::string& line, int error, int valid) {
      errors += std::to_string(error) + "/" + std::to_string(valid) + " ";
      failed_line = line;
      failed_place = line_place(co);
      explanation = explained_error(error);
      if (answers.empty()) return -197;
      const int answer = answers.front();
      answers.erase(answers.begin());
      return answer;
    };
  }
  ~Run() override {
    DeleteAllBlocks();
    fake_screens() = {};
    XdvRun = 0;
  }

  void execute_text(const std::string& text) {
    tree.write(kText, text);
    cv()->LearnMode = kExecuteMode;
    x_entry();
    ASSERT_EQ(queued, "x_loop");
    next();
  }

  std::string queued, steps, errors, failed_line, failed_place, explanation;
  std::vector<int> answers;
  std::function<void()> next;
};

constexpr const char* kWriteABC =
    "FILE/WRITE; SCREEN, \"a\"\n"
    "FILE/WRITE; SCREEN, \"b\"\n"
    "FILE/WRITE; SCREEN, \"c\"\n";

TEST_F(Run, RunsToItsEndWithoutAnyQuestion) {
  const std::string text = "V1=2+3\n" + std::string(kWriteABC) + "ENDOF/PROGRAM;\n";
  execute_text(text);
  EXPECT_EQ(screen, "abc");
  EXPECT_EQ(errors, "");
  EXPECT_EQ(steps, "show down idle ");
  EXPECT_FALSE(IsBlockEmpty());
}

TEST_F(Run, WhoStopsInsideAToolChangeIsToldThatTheRackStandsOpen) {
  struct Case {
    const char* text;
    uint8_t inputs;
    bool told;
  };
  for (const auto& [text, inputs, told] : {Case{"V1=NOSUCH\n", 0, false},
                                           {"V1=NOSUCH\n", 0xa0, true},
                                           {"V1=NOSUCH\n", 0x90, true},
                                           {"V1=NOSUCH\n", 0x50, false},
                                           {"V1=1\n", 0xa0, false}}) {  // this one leaves it so
    bool warned = false;
    fakes().MsgeWarning = [&](auto...) { warned = true; };
    fake_screens().take_down = [&](const char*) {
      XdvName = 0;
      ToolData.rack = kRackSlide;
      cv()->controller_inputs[3] = inputs;
    };
    execute_text(text);
    EXPECT_EQ(warned, told) << text << int{inputs};
    XdvName = 0x800;
  }
  ToolData = {};
}

TEST_F(Run, ANominalThatWasConfirmedForAnotherProgramIsForgotten) {
  const double measured[axis::kCount] = {};
  AxisFlags axes = {};
  axes[axis::D] = true;
  AxisTable tolerance = {};
  note_confirmed("CIR1", axes, tolerance, measured);
  EXPECT_EQ(confirmed_before("CIR1", measured, tolerance), axes);
  append_entry();
  EXPECT_EQ(confirmed_before("CIR1", measured, tolerance), AxisFlags{});
}

TEST_F(Run, AnInsertionHasTheWorkPlaneInFrontOfItAndLeavesTheLastOne) {
  const std::string head = "A=1\n";
  std::string tail = "B=DISTANCE/PLANE; ORIGIN, ORIGIN, ZX_PLANE\n";
  ASSERT_EQ(compile(head + tail, kLearnMode), 0);
  lines_were_learned();
  insertion_begins(tail);
  ASSERT_EQ(begin_insert(head, tail), 0);
  Misc.refpl = StandList[1];
  EXPECT_EQ(take_planes_above(kBehindEnd), 0);
  EXPECT_EQ(Misc.refpl.name, "XY_PLANE");
  ASSERT_EQ(bBuildAscii("test"), 0);
  insertion_ends();
  EXPECT_EQ(Misc.refpl.name, "ZX_PLANE");
}

TEST_F(Run, LearningGoesOnInTheWorkPlaneOfLinesThatHaveNotRun) {
  ASSERT_EQ(compile("B=DISTANCE/PLANE; ORIGIN, ORIGIN, ZX_PLANE\n", kLearnMode), 0);
  forget_lines_in_force();
  EXPECT_EQ(lines_above(), LinesAbove::kRepeatable);
  EXPECT_EQ(repeat_lines_above(), 0);
  EXPECT_EQ(Misc.refpl.name, "ZX_PLANE");
  EXPECT_EQ(Tolerance.stdplane, 2);
  EXPECT_EQ(stdplXYZ[0], 0);  // nothing is reported there yet
  EXPECT_EQ(lines_above(), LinesAbove::kInForce);
  ASSERT_EQ(compile("B=DISTANCE/PLANE; ORIGIN, ORIGIN, FACE\n", kLearnMode), 0);
  EXPECT_EQ(lines_above(), LinesAbove::kOnlyByARun);
}

TEST_F(Run, ReportsBehindAJumpCountInThePlaneThatWasNamedOrMeasuredInLast) {
  const std::string named = "REPORT/STD_PLANE; YZ_PLANE\n",
                    measured = "B=DISTANCE/PLANE; ORIGIN, ORIGIN, ZX_PLANE\n";
  for (const auto& [text, expected] : {std::pair{measured + named, 1}, {named + measured, 2}}) {
    ASSERT_EQ(compile(text, kLearnMode), 0);
    Tolerance.stdplane = 0;
    EXPECT_EQ(take_planes_above(kBehindEnd), 0);
    EXPECT_EQ(Tolerance.stdplane, expected) << text;
  }
}

TEST_F(Run, AJumpBackFindsAWorkPlaneReversedAsItWas) {
  fakes().UpdateText = [](auto) { Misc.refpl.ijk[2] = -1; };
  execute_text(kWriteABC);
  ProgramLines program;
  ASSERT_EQ(read_program_lines(program), 0);
  Misc.refpl = StandList[1];
  EXPECT_EQ(take_settings_at(JumpLineToOffset(program, 2), kBehindEnd), 0);
  EXPECT_EQ(Misc.refpl.name, "XY_PLANE");
  EXPECT_EQ(Misc.refpl.ijk[2], -1);
}

TEST_F(Run, AJumpFindsTheDistancesOfItsLine) {
  execute_text(
      "SETUP/MOTION; , , , 2.5, 2.5\nA=1\nSETUP/MOTION; , , , 1, 1\nA=2\n"
      "SETUP/MOTION; , , , 2, 2\nA=3\nUNITS/INCH;\nA=4\n");
  ProgramLines program;
  ASSERT_EQ(read_program_lines(program), 0);
  const auto line = [&](int number) { return JumpLineToOffset(program, number); };
  const struct {
    int from, to;
    double distance;
  } jumps[] = {{4, 6, 2}, {4, 2, 2.5}, {4, 4, 1}, {4, 8, 2}};
  for (const auto& jump : jumps) {
    vtalk.prehit = vtalk.retract = 1;
    EXPECT_EQ(take_settings_at(line(jump.to), line(jump.from)), 0);
    EXPECT_EQ(vtalk.prehit, jump.distance);
    EXPECT_EQ(vtalk.retract, jump.distance);
  }
}

// Perhaps by a subroutine that it has called twice.
TEST_F(Run, AJumpBackIsAskedAboutWhenItsWorkPlaneHasBeenMadeAnew) {
  FeatureRec top;
  top.name = "TOP";
  top.id = kPlane;
  top.ijk[2] = 1;
  top.comm_opt_num = op::kGeomPlane;
  for (const bool anew : {false, true}) {
    bool is_first = true;
    fakes().UpdateText = [&](auto) {
      if (!std::exchange(is_first, false)) return;
      EXPECT_EQ(UpdateFeatureFile(top), 0);
      Misc.refpl = top;
      if (anew) --Misc.refpl.time;
    };
    execute_text(kWriteABC);
    ProgramLines program;
    ASSERT_EQ(read_program_lines(program), 0);
    EXPECT_EQ(doubts_at_jump(JumpLineToOffset(program, 3), kBehindEnd).judging, anew);
  }
}

// The program stops at each V, and goes on at a line, or from its start at 0. "x" writes the
// tolerance that counts, with "i" in inches, "y" in YZ_PLANE, "3" in 3-D, "d" with one decimal and
// "a" for automatic reports; "?" is a question that says that others may count.
TEST_F(Run, AJumpIsJudgedByTheNominalsOfItsLine) {
  const std::string wide = "REPORT/NOMINAL; D, 20, 0.5, 0\n",
                    tight = "REPORT/NOMINAL; D, 20, 0.02, 0\n",
                    by_value = "REPORT/NOMINAL; D, 20, A, 0\n", x = "FILE/WRITE; SCREEN, \"x\"\n",
                    stop = "V=NO_SUCH_VALUE+1\n", pass = "GOTO/; L\n" + wide + "L=" + tight;
  const struct {
    std::string program;
    std::vector<int> goals;
    std::string judged, edited = "";
  } cases[] = {
      {wide + x + stop + tight + x + stop, {4, 2, 5}, "0.5 0.02 0.5 0.02 "},
      {wide + x + stop + pass + x + stop, {4, 2, 7}, "0.5 0.02 0.5 0.02 "},
      {wide + x + stop + tight + x, {5}, "0.5 0.02 "},
      {wide + x + stop + pass + x, {7}, "0.5 ?0.02 "},
      // In its next turn a loop has another tolerance.
      {"A=0.5\nLOOP/START; 2\n" + by_value + x + "V=SQRT(A-0.1)\n" + x + "A=0.02\nLOOP/END;\n",
       {6},
       "0.5 0.5 0.02 0.02 "},
      {"A=0.5\nLOOP/START; 2\nV=SQRT(A-0.1)\n" + by_value + x + "A=0.02\nLOOP/END;\n",
       {5},
       "0.5 ?0.02 "},
      {"LOOP/START; 1\n" + x + stop + tight + "LOOP/END;\n", {2}, "0 0 "},
      // What runs again may come to another value.
      {"A=1\nA=A/2\n" + by_value + x + stop + x + stop, {6, 2, 6}, "0.5 0.5 0.25 0.25 "},
      {"A=0.02\n" + wide + x + stop + by_value + x + stop, {6, 2, 6}, "0.5 ?0.02 0.5 ?0.02 "},
      {wide + "LOOP/START; 2\nV=SQRT(1.5-LOOP.COUNT)\n" + x + tight +
           "V=SQRT(1.5-LOOP.COUNT)\nLOOP/END;\n",
       {6, 4},
       "0.5 0.02 "},
      {x + stop + pass + x + stop, {3, 0, 6}, "0 0.02 0 ?0.02 "},
      {wide + stop + "BRANCH/RUN; 1, EQ, 1, \"" + tight.substr(0, tight.size() - 1) + "\"\n" + x,
       {4},
       "?0.5 "},
      {wide + stop + "Q=DISTANCE/PLANE; ORIGIN, ORIGIN, -YZ_PLANE\n" + x, {4}, "0.5y "},
      {wide + stop + "Q=DISTANCE/PLANE; ORIGIN, ORIGIN, FACE\n" + x, {4}, "?0.5 "},
      {wide + x + "REPORT/FORMAT; TOLERANCE, TP_RFS, SCREEN\n" + stop, {2}, "0.5 0.5 "},
      {"REPORT/FORMAT; TOLERANCE, TP_RFS, SCREEN\n" + wide + x + stop, {0, 3}, "0.5 0.5 0.5 "},
      {stop + "GOTO/; L\nUNITS/INCH;\nL=" + x, {4}, "?0i "},
      {wide + x + stop + "REPORT/NOMINAL; D, 20, 0,02, 0\n" + x, {5}, "0.5 ?0.5 "},
      {wide + x + stop + x, {3}, "0.5 0.02 ", tight + x + "V=1\n" + x},
      {wide + x + stop + x, {4}, "0.5 ?0 ", "A=0.02\n" + by_value + "V=1\n" + x},
      // The loop's end was what was wrong in its second turn.
      {"LOOP/START; 2\n" + x + "V=SQRT(1.5-LOOP.COUNT)\nUNITS/INCH;\nLOOP/END;\n",
       {2},
       "0 0i ?0 ",
       "LOOP/START; 2\n" + x + "V=1\nUNITS/INCH;\nUNITS/MM;\nLOOP/END;\n"},
      {x + stop + "SYSTEM/3D;\n" + x + stop, {4, 1, 4}, "0 03 0 03 "},
      {x + stop + x, {4}, "0 03 ", "SYSTEM/3D;\n" + x + "V=1\n" + x},
      {x + stop + "FILE/CONFIGURE; , , , , 1, SCREEN\n" + x + stop, {4, 1, 4}, "0 0d 0 0d "},
      {x + stop + "REPORT/AUTO; SCREEN, , , , YES\n" + x + stop, {4, 1, 4}, "0 0a 0 0a "},
  };
  fakes().UpdateText = [this](auto) {
    screen += format_text("%g%s%s%s%s%s ", Tolerance.values[1][axis::D], cv()->inch ? "i" : "",
                          Tolerance.stdplane == 1 && Misc.refpl.name == "YZ_PLANE" ? "y" : "",
                          Misc.msystem ? "3" : "", files().FD[kTextArea].DecPrec[0] == 1 ? "d" : "",
                          files().FDAutoReport[kTextArea] ? "a" : "");
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.program);
    screen.clear();
    auto goal = c.goals.begin();
    fake_screens().jump2line_entry = [&](int64_t& position, int) {
      ProgramLines program;
      EXPECT_EQ(read_program_lines(program), 0);
      goal += *goal == 0;
      const int64_t line = JumpLineToOffset(program, *goal++);
      if (doubts_at_jump(line, position).judging) screen += "?";
      position = line;
      return 0;
    };
    fake_screens().EditScreen = [&](auto...) { return tree.write(kText, c.edited), 0; };
    answers.clear();
    for (const int line : c.goals) answers.push_back(line ? kJumpToLine : kRestart);
    if (!c.edited.empty()) answers.insert(answers.begin(), kEditProgram);
    execute_text(c.program);
    EXPECT_EQ(screen, c.judged);
  }
}

TEST_F(Run, WhatCountedInFrontOfAnEditIsStillKnown) {
  fakes().UpdateText = [this](auto) { screen += format_text("%g ", Tolerance.values[1][axis::D]); };
  fake_screens().EditScreen = [&](auto...) {
    std::string text = tree.read(kText);
    text.replace(text.find("NOSUCH"), 6, "1");
    return tree.write(kText, text), 0;
  };
  fake_screens().jump2line_entry = [](int64_t& position, int) {
    EXPECT_FALSE(doubts_at_jump(position, position).judging);
    return 0;
  };
  answers = {kEditProgram, kJumpToLine};
  execute_text("A=0.5\nREPORT/NOMINAL; D, 20, A, 0\nV=NOSUCH\nFILE/WRITE; SCREEN, \"x\"\n");
  EXPECT_EQ(screen, "0.5 ");
}

TEST_F(Run, AJumpOverWhatSetsTheAlignmentSaysSo) {
  for (const auto& [line, sets] : {std::pair{"ALIGN/ON;", true},
                                   {"MERGE/STATE; ON", true},
                                   {"MERGE/SET_ALIGNMENT;", true},
                                   {"MERGE/SYNC; 1, 2", false}}) {
    ASSERT_EQ(compile("A=1\n" + std::string(line) + "\nB=2\n", kExecuteMode), 0);
    ProgramLines program;
    ASSERT_EQ(read_program_lines(program), 0);
    EXPECT_EQ(doubts_at_jump(JumpLineToOffset(program, 3), 0).alignment_or_tip, sets) << line;
  }
}

// Else another side of the part would be measured under the old names.
TEST_F(Run, AJumpOverATurnSaysSo) {
  const auto turns = [this](const std::string& text, int from, int to) {
    EXPECT_EQ(compile(text, kExecuteMode), 0);
    ProgramLines program;
    EXPECT_EQ(read_program_lines(program), 0);
    return doubts_at_jump(JumpLineToOffset(program, to), JumpLineToOffset(program, from)).turns;
  };
  for (const std::string turn :
       {"MOVE/TABLE; SHORTEST, 90\n", "MOVE/WRIST; 0, 90\n", "MOVE/ALL; 1, 2, 3, 0, 90\n"}) {
    const std::string text = "A=1\n" + turn + "B=2\nC=3\n";
    EXPECT_TRUE(turns(text, 4, 1)) << turn;
    EXPECT_TRUE(turns(text, 1, 3)) << turn;
    EXPECT_FALSE(turns(text, 4, 2)) << "it is turned again first";
    EXPECT_FALSE(turns(text, 4, 3)) << turn;
  }
}

TEST_F(Run, IsOnlyCompiledWhenTheRequestSaysSo) {
  XdvRun = 1;
  execute_text(kWriteABC);
  EXPECT_EQ(screen, "");
  EXPECT_EQ(steps, "show down idle ");
}

TEST_F(Run, ShowsTheLineThatCantBeUnderstood) {
  execute_text("V1=2+3\nNOSUCH/THING;1\nV2=4\nENDOF/PROGRAM;\n");
  EXPECT_EQ(errors, "-7/232 ");
  EXPECT_THAT(failed_line, HasSubstr("NOSUCH/THING;1"));
  EXPECT_THAT(tree.read(kText), HasSubstr("\n? NOSUCH/THING;1\n"));
}

TEST_F(Run, OffersNothingButToStopWhenTheRequestAllowsNoRecovery) {
  execute_text("V1=1\nV2=NO_SUCH_VALUE+1\n");
  XdvRun = kMayExecute;  // the settings may allow more when a run starts
  EXPECT_EQ(x_do("test", kExecuteProgramStep), -29);
  EXPECT_EQ(xq.valid[0], kAbortBit);
}

TEST_F(Run, GoesOnAsTheOperatorChooses) {
  fake_screens().jump2line_entry = [this](int64_t& position, int line) {
    steps += "line" + std::to_string(line) + " ";
    Co co;
    EXPECT_EQ(SetCoToLineNoRTL(3, co), 0);
    position = co.CommOffset;
    return 0;
  };
  answers = {kRestart, kJumpToLine};
  execute_text("FILE/WRITE; SCREEN, \"a\"\nV2=NO_SUCH_VALUE+1\nFILE/WRITE; SCREEN, \"c\"\n");
  EXPECT_EQ(screen, "aac");
  EXPECT_EQ(steps, "show line2 down idle ");
}

TEST_F(Run, AnEscapedJumpChangesNeitherTheErrorNorTheChoices) {
  fake_screens().jump2line_entry = [](int64_t&, int) { return -197; };
  answers = {kJumpToLine};
  execute_text("V2=NO_SUCH_VALUE+1\n");
  EXPECT_EQ(errors, "-29/232 -29/232 ");
}

TEST_F(Run, TheFailedLineIsStillProposedAfterAnEdit) {
  const struct {
    const char *above, *instead, *errors, *place, *line;
  } cases[] = {{"", "NOSUCH", "-29/232 -29/232 ", "Line 3: ", "=NOSUCH"},  // a look
               {"! two\n! more\n", "NOSUCH", "-29/232 -343/232 ", "Line 5: ", "=NOSUCH"},
               {"", "7", "-29/232 -343/232 ", "Line 3: ", "=7"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.place);
    fake_screens().EditScreen = [&](auto...) {
      std::string text = tree.read(kText);
      text.replace(text.find("NOSUCH"), 6, c.instead);
      return tree.write(kText, c.above + text), 0;
    };
    errors.clear();
    answers = {kEditProgram};
    execute_text("V0=0\nV1=1\nV2=NOSUCH\nV3=3\nENDOF/PROGRAM;\n");
    EXPECT_EQ(errors, c.errors);
    EXPECT_EQ(failed_place, c.place);
    EXPECT_THAT(failed_line, testing::EndsWith(c.line));
  }
}

// A comma typed for a point makes two numbers of one. A line that no run reaches did no harm so
// far.
constexpr const char* kSurplusButPassedBy =
    "GOTO/; END\nPROGRAM/DELAY; 0,5\nEND = FILE/WRITE; SCREEN, \"e\"\nENDOF/PROGRAM;\n";

TEST_F(Run, SurplusArgumentsAreNamedAfterAnEdit) {
  fake_screens().EditScreen = [&](auto...) { return tree.write(kText, kSurplusButPassedBy), 0; };
  answers = {kEditProgram, kRestart};
  execute_text("V2=NO_SUCH_VALUE\n");
  EXPECT_EQ(errors, "-29/232 -24/232 ");
  EXPECT_EQ(failed_place, "Line 2: ");
  EXPECT_EQ(explanation, "Too many arguments. At most 1");
  EXPECT_EQ(screen, "e");
}

// The operator shell keeps the text from before its editor.
TEST_F(Run, SurplusArgumentsAreNamedAtTheStartInALineThatTheLastEditBrought) {
  std::string former = kSurplusButPassedBy;
  tree.write(std::string(kText) + ".000", former);
  execute_text(kSurplusButPassedBy);
  EXPECT_EQ(errors + screen, "e");
  former.replace(former.find("0,5"), 3, "0.5");
  tree.write(std::string(kText) + ".000", former);
  answers = {kRestart};
  execute_text(kSurplusButPassedBy);
  EXPECT_EQ(errors + failed_place + screen, "-24/232 Line 2: ee");
}

// A program that is stored like that runs on as it did, and its text names them.
TEST_F(Run, SlipsThatChangeAResultAreNamedAsSurplusArgumentsAre) {
  const struct {
    const char *right, *slip, *error, *place, *explanation;
  } cases[] = {
      {"P = DEFINE/POINT; 200, 140, 45", "P = DEFINE/POINT; 200, 140 45, 1", "-74/232 ",
       "Line 2: ", "Argument 2 (Y): This calculation is not written correctly: 140 45"},
      {"LOOP/START; 1\nV2=2\nLOOP/END;", "LOOP/START; 1\nV2=2", "-135/232 ",
       "Line 2: ", "LOOP/END is missing at the program's end"},
      {"REPORT/FEATURE; , XYD", "REPORT/FEATURE; , XYE", "-130/232 ", "Line 2: ",
       "Argument 2 (Axes to print): This value or axis doesn't exist here, or can't be changed: E"},
      {"REPORT/FORMAT; , , SCREEN", "REPORT/FORMAT; , , SCREEM", "-160/232 ", "Line 2: ",
       "Argument 3 (Device): There is no such device, plot or library, or it isn't open: SCREEM"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.slip);
    XdvPassthru = kExecuteProgram;
    const auto program = [](const std::string& lines) { return "V1=1\n" + lines + "\nV3=3\n"; };
    tree.write(std::string(kText) + ".000", program(c.right));
    errors = failed_place = "";
    execute_text(program(c.slip));
    EXPECT_EQ(errors + failed_place + explanation, std::string(c.error) + c.place + c.explanation);
    tree.write(std::string(kText) + ".000", "V0=0\n" + program(c.slip));
    errors = screen = "";
    execute_text(program(c.slip));
    EXPECT_EQ(errors, "");
    EXPECT_THAT(screen, HasSubstr(std::string("\n") + c.explanation + "\n"));
    screen = "";
    execute_text(program(c.right));
    EXPECT_EQ(screen, "");
  }
  XdvPassthru = 0;
}

TEST_F(Run, AfterAnEditTheProgramWaitsToBeStarted) {
  fake_screens().EditScreen = [this](std::string_view path, std::string_view, const char*) {
    EXPECT_EQ(path, kText);
    tree.write(kText, kWriteABC);
    return 0;
  };
  answers = {kEditProgram, kRestart};
  execute_text("V2=NO_SUCH_VALUE+1\n");
  EXPECT_THAT(errors, testing::EndsWith(" -343/232 "));
  EXPECT_EQ(screen, "abc");
}

TEST_F(Run, NothingIsEditedOrLostWhenTheTextCantBeWritten) {
  bool edited = false;
  fake_screens().EditScreen = [&](std::string_view, std::string_view, const char*) {
    edited = true;
    return 0;
  };
  const std::string text = "V2=NO_SUCH_VALUE+1\n";
  fakes().StartErrorRecovery = [](int) { return 0; };
  fake_screens().ErrorRecScreen = [&](const Co&, const std::string&, int error, int) {
    errors += std::to_string(error) + " ";
    if (errors.size() > 6) return -197;
    std::filesystem::remove(tree(kText));
    std::filesystem::create_directories(tree(kText) / "in the way");
    return int{kEditProgram};
  };
  execute_text(text);
  EXPECT_FALSE(edited);
  EXPECT_THAT(errors, testing::Not(HasSubstr("-343")));
  Co co;
  EXPECT_EQ(SetCoToLineNoRTL(1, co), 0);  // the stored program is still there
  std::filesystem::remove_all(tree(kText));
}

TEST_F(Run, TheTextOfAHalfBuiltProgramIsEditedAsItIs) {
  execute_text("V1=1\n");
  tree.write(kText, kWriteABC);
  ASSERT_EQ(mark_half_built(true), 0);
  std::string opened;
  fake_screens().EditScreen = [&](std::string_view path, std::string_view, const char*) {
    return opened = tree.read(std::string(path)), 0;
  };
  bool scan_check = false;
  EXPECT_EQ(x_process_action("test", kEditProgram, scan_check), kErrProgramChanged);
  EXPECT_EQ(opened, kWriteABC);
}

TEST_F(Run, OnlyItsFirstChangeOfTheTextKeepsTheFormerOne) {
  const std::string former = std::string(kText) + ".000";
  tree.write(former, "GOOD=1\n");
  const char* typed = "width=2\nNOSUCH/THING; \"a b\"\n";
  execute_text(typed);
  EXPECT_THAT(tree.read(kText), HasSubstr("? NOSUCH"));
  EXPECT_EQ(tree.read(former), "GOOD=1\n");
  const struct {
    const char *next, *kept;
  } changes[] = {{"WIDTH = 2\nNOSUCH/THING;\"a b\"\nENDOF/PROGRAM;\n", "GOOD=1\n"},
                 {"WIDTH = 2\nNOSUCH/THING;\"ab\"\n", typed},
                 {"WIDTH = 3\n", typed}};
  for (const auto& [next, kept] : changes) {
    ASSERT_EQ(keep_watched_text(kText, next), 0);
    tree.write(kText, next);
    EXPECT_EQ(tree.read(former), kept) << next;
  }
}

TEST_F(Run, EndsAtOnceWhenTheServerTerminatesIt) {
  int looks = 0;
  fakes().ServeDisplay = [] { return terminate_run(), true; };
  fakes().CheckForAction = [&](const char* name) { return ++looks < 3 ? 0 : WaitLoop(name, true); };
  execute_text(kWriteABC);
  EXPECT_EQ(screen, "ab");
  EXPECT_EQ(errors, "");
  EXPECT_EQ(steps, "show down idle ");
  next();  // a start that comes too late
  EXPECT_EQ(screen, "ab");
}

TEST_F(Run, RetriesFromTheLastMeasuringCommand) {
  execute_text(kWriteABC);
  Co second;
  ASSERT_EQ(SetCoToLineNoRTL(2, second), 0);
  LastCo() = second;
  screen.clear();
  bool scan_check = false;
  EXPECT_EQ(x_process_action("test", kRetryFeature, scan_check), 0);
  EXPECT_EQ(screen, "bc");
}

TEST_F(Run, OnlyAFeatureThatIsOpenInTheSameProgramCanBeRetried) {
  static constexpr HandlerRow kRows[] = {{op::kGeomCircle, [](Co&, int) { return 0; }}};
  add_handlers(kRows);
  done_pause_ms() = 0;
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  ASSERT_EQ(compile("! main\n", kLearnMode), 0);
  for (const char* learned : {"W=1", "SUB=SUBROUTINE/START;", "V=W+1", "SUBROUTINE/END;"})
    ASSERT_EQ(line(87, learned), 0) << learned;
  const std::string circle = "C=GEOM/CIRCLE; XY_PLANE\n";
  const auto fails = [&](const std::string& text) {
    errors.clear();
    execute_text(text);
    return errors;
  };
  EXPECT_EQ(fails(circle + "V=W+1\n"), "-29/248 ");
  EXPECT_EQ(fails(circle + "EXEC/SUBROUTINE; SUB\n"), "-29/232 ");
}

TEST_F(Run, AsksForMissingArgumentsAndRunsOrSkipsTheCommand) {
  execute_text(kWriteABC);  // the first run resets the stepping
  for (const auto& [reply, printed] :
       {std::pair{int{kSkipIt}, "ac"}, {int{kExecuteIt}, "abc"}, {-197, "abc"}}) {
    screen.clear();
    errors.clear();
    SSM.on = 1;
    SSM.stops = kEveryCommand;
    int stops = 0;
    fakes().xstep_up = [&stops](const char*, const Co& co, std::string_view) {
      if (co.Lineno != 2 || ++stops > 1) return 0;
      SSM.stops = 0;
      return 5;  // its arguments are asked for
    };
    fake_screens().arg_entry = [reply = reply](pcd&, int mode, const char* tag) {
      EXPECT_EQ(mode, 4);
      EXPECT_STREQ(tag, "manage");  // nothing is wrong with them
      fakes().ServeIdleTurn = [reply](bool polling) {
        if (!polling) WaitSet("test", reply, true);
      };
      return 0;
    };
    execute_text(kWriteABC);
    EXPECT_EQ(screen, printed) << reply;
    EXPECT_EQ(errors, "") << reply;
    EXPECT_EQ(stops, reply < 0 ? 2 : 1) << reply;  // who cancels is asked again what to do
  }
}

int64_t place_of(const char* label) {
  int64_t position = 0;
  EXPECT_EQ(FindLabelRTL(label, position), 0);
  return position;
}

TEST_F(Run, OpenLoopsFollowAnEditAndEndAtAJumpOutOfThem) {
  const auto program = [](const std::string& first, const std::string& faulty) {
    return first + "LOOP/START; 2\nLOOP/START; 2\nIN = FILE/WRITE; SCREEN, \"i\"\n" + faulty +
           "LOOP/END;\nOUT = FILE/WRITE; SCREEN, \"o\"\nLOOP/END;\n";
  };
  const struct {
    const char *new_lines, *label, *printed;
  } cases[] = {{"FILE/WRITE; SCREEN, \"x\"\nX = 1\n", "IN", "iiioiio"},
               {"", "OUT", "ioiio"},
               {"LOOP/START; 3\nFILE/WRITE; SCREEN, \"x\"\nLOOP/END;\n", "IN", "iio"}};
  for (const auto& c : cases) {
    fake_screens().EditScreen = [&](auto...) {
      return tree.write(kText, program(c.new_lines, "")), 0;
    };
    fake_screens().jump2line_entry = [&](int64_t& to, int) { return to = place_of(c.label), 0; };
    screen.clear();
    answers = {kEditProgram, kJumpToLine};
    execute_text(program("", "V = NOSUCH\n"));
    EXPECT_EQ(screen, c.printed);
  }
}

TEST_F(Run, TheRetryPositionFollowsAnInsertion) {
  ASSERT_EQ(compile("A = 1\nB = 2\nFEATURE = 3\n", kAppendMode), 0);
  Co co, insertion;
  ASSERT_EQ(ReadCoPosRTL(LastCo(), place_of("FEATURE"), true), 0);
  ASSERT_EQ(ReadCoPosRTL(co, place_of("B"), false), 0);
  ASSERT_EQ(BuildStruct("PROGRAM/DELAY; 0", insertion), 0);
  ASSERT_EQ(InsertNewCommand(co, insertion), 0);
  EXPECT_EQ(LastCo().CommOffset, place_of("FEATURE"));
}

TEST_F(Run, ASubroutineBeginsInItsCallersReversedPlane) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  ASSERT_EQ(compile("! main\n", kLearnMode), 0);
  for (const char* learned : {"W=1", "SUB=SUBROUTINE/START;", "V=W+1", "SUBROUTINE/END;"})
    ASSERT_EQ(line(87, learned), 0) << learned;
  std::string plane;
  fakes().UpdateText = [](auto) { Misc.refpl.ijk[2] = -1; };
  fake_screens().ErrorRecScreen = [&](auto...) {
    StandList[0].ijk[2] = -1;  // the subroutine has turned the alignment
    plane = FollowedPlane().name;
    StandList[0].ijk[2] = 1;
    return -197;
  };
  execute_text("FILE/WRITE; SCREEN, \"a\"\nEXEC/SUBROUTINE; SUB\n");
  EXPECT_EQ(plane, "-XY_PLANE");
}

TEST_F(Run, ASubroutineThatBeginsAgainHasTheDistancesOfItsCall) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  ASSERT_EQ(compile("! main\n", kLearnMode), 0);
  for (const char* learned :
       {"W=1", "SUB=SUBROUTINE/START;", "FILE/WRITE; SCREEN, \"%g \", MOTION.PREHIT",
        "SETUP/MOTION; , , , 1, 1", "V=W+1", "SUBROUTINE/END;"})
    ASSERT_EQ(line(87, learned), 0) << learned;
  fake_screens().jump2line_entry = [](int64_t& position, int) {
    ProgramLines program;
    EXPECT_EQ(read_program_lines(program), 0);
    return position = JumpLineToOffset(program, 2), 0;
  };
  answers = {kRestart, kJumpToLine};
  screen.clear();
  execute_text("SETUP/MOTION; , , , 2.5, 2.5\nEXEC/SUBROUTINE; SUB\n");
  EXPECT_EQ(screen, "2.5 2.5 2.5 ");
}

TEST_F(Run, AFailedScanIsRecoveredInItsOwnWayFirst) {
  int option = 4, given = 0;
  fake_screens().GetScanErrOption = [&] { return std::exchange(option, 0); };
  fake_screens().set_scan_recovery = [&](int value) { given = value; };
  bool scan_check = true;
  EXPECT_EQ(x_process_action("test", -331, scan_check), -197);
  EXPECT_EQ(given, 4);
  EXPECT_FALSE(scan_check);
  execute_text(kWriteABC);
  ASSERT_EQ(SetCoToLineNoRTL(3, gm->co), 0);
  option = 2, scan_check = true, screen.clear();
  EXPECT_EQ(x_process_action("test", -331, scan_check), 0);
  EXPECT_EQ(screen, "c");
}

TEST_F(Run, AfterAGivenUpScanTheRunStandsAtItsCall) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/sub"));
  ASSERT_EQ(compile("! main\n", kLearnMode), 0);
  for (const char* learned : {"W=1", "SUB=SUBROUTINE/START;", "V=W+1", "SUBROUTINE/END;"})
    ASSERT_EQ(line(87, learned), 0) << learned;
  int option = kAbortProfile;
  fake_screens().GetScanErrOption = [&] { return std::exchange(option, 0); };
  fake_screens().set_scan_recovery = [](int) { EXPECT_EQ(CloseSub(kDropLevelText), 0); };
  execute_text(kWriteABC + std::string("EXEC/SUBROUTINE; SUB\nV=1\n"));
  EXPECT_EQ(failed_place, "Line 4: ");
  EXPECT_THAT(failed_line, testing::EndsWith("EXEC/SUBROUTINE; SUB"));
}

TEST_F(Run, AProfileReturnsToLearning) {
  execute_text(kWriteABC);
  int result = 1;
  fake_screens().ExecAcqNext = [&](int action) { result = action; };
  screen.clear();
  executeprofile_entry('B');
  EXPECT_EQ(xq.kind, kRunProfile);
  next();
  EXPECT_EQ(screen, "abc");
  EXPECT_EQ(result, 0);
  EXPECT_EQ(cv()->LearnMode, kLearnMode);
  noxeqprofile_entry('A');
  EXPECT_EQ(xq.kind, kRunAppendedProfile);
  EXPECT_FALSE(xq.request.with_controller);
}

TEST_F(Run, EntriesOfTheLearnScreensAskForTheirSteps) {
  std::vector<RunRequest> requests;
  fake_screens().a_entry = [&](RunRequest& request) { requests.push_back(request); };
  gm->co.CommOffset = 920;
  eos_entry(), next();
  executesub_entry(), next();
  executellf_entry(), next();
  SetNeedPreprocess(1);
  executeeditor_entry("BLOCK"), next();
  EXPECT_EQ(block_flags(), kEditBlocks);
  executeeditor_entry("TEXT"), next();
  EXPECT_EQ(block_flags(), 0);
  std::string seen;
  for (const RunRequest& r : requests)
    seen += std::to_string(r.process) + "," + std::to_string(r.action) + "," +
            std::to_string(r.from) + " ";
  EXPECT_EQ(seen, "0,0,920 8,0,920 0,0,0 4,64,0 4,64,0 ");
}

TEST_F(Run, RecoveryButtonsFollowTheMaskAndTheProgram) {
  execute_text(kWriteABC);
  fake_screens().jump2line_entry = [](int64_t&, int) { return 0; };
  fake_screens().EditScreen = [](std::string_view, std::string_view, const char*) { return 0; };
  EXPECT_EQ(usable_recovery_buttons(kAbortBit), kRecoveryHelp | kRecoveryAbort);
  constexpr int kByLines =
      kRecoveryHelp | kRecoveryRestart | kRecoveryJumpToLine | kRecoveryEditText | kRecoveryAbort;
  constexpr int kByBlocks = kRecoveryJumpToBlock | kRecoveryEditBlock;
  EXPECT_EQ(usable_recovery_buttons(kAllButRetry), kByLines | kByBlocks);
  set_block_flags(0);
  EXPECT_EQ(usable_recovery_buttons(kAllButRetry), kByLines);
  EXPECT_EQ(usable_recovery_buttons(kAllButRetry | kRetryFeature), kByLines | kRecoveryRetry);
  set_block_flags(kBlocksRun);
  current_program().head.type = 0x2020a;  // in a library
  EXPECT_EQ(usable_recovery_buttons(kAllButRetry),
            (kByLines & ~kRecoveryEditText) | kRecoveryJumpToBlock);
  DeleteAllBlocks();
  EXPECT_EQ(usable_recovery_buttons(kJumpToLine), kRecoveryHelp | kRecoveryJumpToLine);
}

TEST_F(Run, RecoveryTextsNameTheProgramAndTheLine) {
  current_program().program_name = "llf";
  EXPECT_THAT(restart_label(), testing::EndsWith(" [0] " + current_part()));
  current_program().program_name =
      "A_RATHER_LONG_NAME_OF_A_PROGRAM_THAT_PASSES_SIXTY_LETTERS_EASILY";
  EXPECT_THAT(restart_label(), testing::EndsWith(" [0] " + current_program().program_name));
  Co co;
  co.Lineno = 7;
  const RecoveryView view = begin_recovery(co, "A\t= " + std::string(60, 'x') + "\n", -7);
  EXPECT_EQ(view.line, "A=" + std::string(48, 'x'));
  EXPECT_EQ(view.error, GetError(-7));
  EXPECT_EQ(gm->co.Lineno, 7);
  EXPECT_EQ(begin_recovery(co, "V = 1\r\n", 0).error, "");
  EXPECT_EQ(begin_recovery(co, "V = 1\r\n", 0).line, "V=1");
  ++SubLevel;
  current_program().program_name = "SUB";
  EXPECT_EQ(line_place(co), "Line 7 (SUB): ");
  --SubLevel;
}

TEST_F(Run, TheFailedLineIsNumberedAsInTheEditor) {
  const std::string with_block = "TEXT/REMARK;{\nTwo\nlines\n}\n";
  for (const char* wrong : {"V1=NOSUCH+1\n", "NOSUCH/THING;\n"}) {
    execute_text(with_block + wrong + "V2=2\n");
    EXPECT_EQ(failed_place, "Line 5: ") << wrong;
  }
}

TEST_F(Run, LinesOfTheProgramLeadToItsCommands) {
  fakes().UpdatePrompt = [](const Co&, std::string& answer) { return answer = "5", 0; };
  execute_text(
      "V1=1\nABC = FILE/WRITE; SCREEN, \"a text that is longer than one row of the list\"\nN = "
      "TEXT/PROMPT;{\nHow many?\n}\nABD = FILE/WRITE; "
      "SCREEN, \"b\"\nV4=4\nENDOF/PROGRAM;\n");
  ASSERT_EQ(errors, "");
  ProgramLines program;
  ASSERT_EQ(read_program_lines(program), 0);
  std::string listed;
  for (int i = 1; i <= static_cast<int>(program.lines.size()); ++i)
    listed += shown_line(program, i) + '\n';
  EXPECT_EQ(
      listed,
      "   1  V1         =1\n"
      "   2  ABC        = FILE/WRITE; SCREEN, \"a text that is longer than one row of the list\"\n"
      "   3  N          = TEXT/PROMPT; {\n"
      "      How many?\n"
      "       }\n"
      "   6  ABD        = FILE/WRITE; SCREEN, \"b\"\n"
      "   7  V4         =4\n"
      "   8               ENDOF/PROGRAM;\n");
  const auto search = [&](const char* pattern, int from) {
    int64_t position = 0;
    const int result = GetLabelExpr(pattern, JumpLineToOffset(program, from), position);
    return result ? result : JumpOffsetToLine(program, position);
  };
  EXPECT_EQ(search("AB.X", 1), 2);
  EXPECT_EQ(search("AB", 2), 6);
  EXPECT_EQ(search("AB", 6), 2);  // from the start again
  EXPECT_EQ(search("A[B", 1), -1);
  EXPECT_EQ(search("XYZ", 1), -27);
  EXPECT_EQ(JumpOffsetToLine(program, 7), 1);
}

TEST_F(Run, HistoryKeepsTheLastTenCommands) {
  std::string text;
  for (int i = 1; i <= 12; ++i) text += "V" + std::to_string(i) + "=" + std::to_string(i) + "\n";
  execute_text(text);
  EXPECT_EQ(history_command(0)->Lineno, 3);
  EXPECT_EQ(history_command(9)->Lineno, 12);
  cv()->LearnMode = kExecuteMode;
  EXPECT_EQ(history_line(9).substr(0, 7), " 12 V12");
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(history_line(9).substr(0, 7), "    V12");
  // A slip that a label has taken stays in sight.
  execute_text("ON_ERROR/GENERAL; ON\nV1=NOSUCH\nON = ON_ERROR/RESET;\n" + text);
  cv()->LearnMode = kExecuteMode;
  EXPECT_EQ(history_command(0)->Lineno, 2);
  EXPECT_THAT(history_error(0),
              testing::StartsWith("There is no feature or variable of this name:\n"));
  EXPECT_EQ(history_command(9)->Lineno, 15);
  execute_text("TEXT/REMARK;{\nTwo\nlines\n}\nV1=1\n");
  EXPECT_EQ(history_command(9)->Lineno, 5) << "as the editor counts";
  forget_history();
  Co co;
  HistUpdateUI(co);  // without a line number
  co.Lineno = 1;
  current_program().head.type = kToolChangeProgram << 16;
  HistUpdateUI(co);
  EXPECT_EQ(history_command(9), nullptr);
}

TEST_F(Run, ABlockIsAsLongAsItsFeature) {
  std::string crowded = "C = GEOM/CIRCLE;\n";
  while (crowded.size() < 600000) crowded += "MEASURE/; 1, 2, 3, 0, 0, 1\n";
  crowded += "DONE/;\n";
  ASSERT_EQ(compile("A=1\n! why\nB=2\n" + crowded + "D=4\n"), 0);
  ASSERT_EQ(RestoreAllBlocksRTL(), 0);
  ASSERT_EQ(program_blocks().b_nel(), 4);
  EXPECT_EQ(program_blocks().b_get_block(3)->text, crowded);
  ASSERT_EQ(BuildAscii(), 0);
  BlockList list;
  ASSERT_EQ(blocks_with_all_lines(list), 0);
  EXPECT_EQ(list.as_text(), tree.read(kText));
  EXPECT_EQ(list.b_get_block(2)->text, "! why\nB          =2\n");

  ASSERT_EQ(mark_half_built(true), 0);
  EXPECT_EQ(blocks_with_all_lines(list), kErrRead);
}

TEST(ProgramLines, ALineIsFoundAgainAfterAnEditAroundIt) {
  const struct {
    const char* after;
    int line, stands_at;
    bool is_kept;
  } cases[] = {
      {"new\nA\nmove\nB\nmove\nC\nother\n", 2, 3, true},
      {"new\nA\nmove\nB\nmove\nC\nother\n", 4, 5, true},
      {"new\nA\nmove\nB\nmove 2\nC\nother\n", 4, 5, true},
      {"new\nA\nB\nmove\nC\nother\n", 3, 3, true},
      {"new\nA\nmove\nmove\nC\nother\n", 3, 4, false},
      {"other\n", 5, 1, true},
  };
  const std::string_view before = "A\nmove\nB\nmove\nC\nD\n";
  for (const auto& c : cases) {
    const int line = line_after_edit(before, c.after, c.line);
    EXPECT_EQ(line, c.stands_at) << c.after << c.line;
    EXPECT_EQ(is_kept_by_edit(before, c.after, c.line, line), c.is_kept) << c.after << c.line;
  }
}

}  // namespace
}  // namespace qt7::test
