// Statements, expressions, variables and frames of macros.
#include "qt7/foundation/error_explanation.h"
#include "qt7/gui/macro/input_block.h"
#include "qt7/gui/macro/language/nearest_names.h"
#include "qt7/gui/macro/page_file.h"
#include "qt7/interpreter/devices/part_header.h"
#include "qt7/store/features/tolerance.h"
#include "tests/macro/running_macros.h"
#include "tests/support/source_text.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::string times(int count, const std::string& text) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST_F(RunningMacros, WhatAMacroLeavesInR) {
  write("INNER.MAC", "#SET %R , LOCAL\n#SET %G , CHANGED\n");
  const std::pair<std::string, const char*> cases[] = {
      {"#SWITCH B\n#CASE A , B\n#SET %R , HIT\n#CASE C\n#SET %R , BAD\n#DEFAULT\n"
       "#SET %R , %R + FELL\n#ENDSWITCH",
       "HITFELL"},
      {"#SWITCH 2.0\n#CASE 1\n#CASE 2\n#SET %R , TWO\n#BREAK\n#DEFAULT\n#SET %R , NO\n#ENDSWITCH",
       "TWO"},
      {"#IF FALSE\n#IF TRUE\n#ENDIF\n#SET %R , RAN\n#ENDIF", "RAN"},
      {"#SET %R , X\r\n  #again:\r\n#SET %R , %R + X\r\n#IF %R != XXX\r\n#GOTO AGAIN\r\n#ENDIF",
       "XXX"},
      {"#SET %R , \"a,b!\" + c d + (\"\\t\")  ! remark", "a,b!C\t"},
      {"#SET %R , \"\" + X", ""},
      {"#SET %F , CIR1\n#SET %R , %F.X + %%F + %NOSUCH", "CIR1.XCIR1%NOSUCH"},
      {"#SEPARATE %A , %B , X.Y.Z , \".\"\n#SET %R , %B + %A + %BASE(P.Q.S)", "ZX.YP.Q"},
      {"#DOUBLE ~A = 1.5\n#SET %N , 2\n#DOUBLE ~a = %N*~A  ! three\n#SET %R , ~A", "3"},
      {"#DOUBLE ~A = 1\n#RUN INNER\n#SET %R , ~A", "~A"},
      {"#GLOBAL %G , ONE\n#GLOBAL %G , TWO\n#SET %R , %G\n#RUN INNER\n#SET %R , %R + %G",
       "ONECHANGED"},
      {"#SET %R , %MAJOR_AXIS + %MINOR_AXIS + %THIRD_AXIS + %UNITS", "ZAXISXAXISYAXISMETRIC"},
      {"#SET %XMORE , YES\n#SET %XSTOP , \"\"\n#SET %R , %XMORE + %XSTOP + %MEAS_TIP",
       "TRUEFALSE%MEAS_TIP"},
      {"#SET %R , A\n#ENDMACRO X , A , T\n#SET %R , B", "A"},
      {"#SET %STOP_ENDMACRO , FALSE\n#ENDMACRO X , A , T\n#RUN CALCULATOR\n#SET %R , B", "B"},
      {"P1 = DEFINE/POINT; 7, 8, 9\nS = \"abc\"\n#EXPANDSTR %E , S\n"
       "#SET %R , %LABEL(P.X) + %E\n#IF %P1_Y != 8 | %P1_X < 7\n#ABORT\n#ENDIF",
       "P2.Xabc"},
      {"ARC = CAD/ARCV; , , , , 0, 0, 0, 9, 0, 0, 1, 22.5\n#GETANGLES %A , %B , ARC , 0\n"
       "#SET %R , %A + %B",
       "22.5"},
      {"! " + times(199, " ") + "#SET %R , TAIL\n#SET %R , %R + X", "%RX"},
  };
  for (const auto& [text, value] : cases) {
    begin();
    Tolerance.stdplane = 2;
    run(text);
    EXPECT_THAT(errors, IsEmpty()) << text;
    EXPECT_EQ(variables["R"], value) << text;
    EXPECT_FALSE(top_frame()) << text;
  }
}

TEST_F(RunningMacros, Conditions) {
  const std::pair<const char*, bool> cases[] = {{"1.0 = 1", true},
                                                {"12AB = 12", true},
                                                {"10 > 9", true},
                                                {"ABC > ABD", false},
                                                {"-.5 < 0", true},
                                                {"\"\"", true},
                                                {"0", true},
                                                {"FALSE", false},
                                                {"%P1_Z", false},
                                                {"A = A | A = B & A = C", false},
                                                {"A = A | (A = B & A = C)", true},
                                                {"(A = A) > (B = B)", true},
                                                {"(A = A) != FALSE", true},
                                                {"\"\xc4\" > Z", true}};
  run("P1 = DEFINE/POINT; 1, 2, 0");
  for (const auto& [condition, truth] : cases) {
    run(std::string("#IF ") + condition + "\n#SET %R , YES\n#ELSE\n#SET %R , NO\n#ENDIF");
    EXPECT_EQ(variables["R"], truth ? "YES" : "NO") << condition;
  }
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(RunningMacros, AnErrorEndsTheFrameAtItsLine) {
  const struct {
    std::string text;
    int error, line = 1;
  } cases[] = {
      {"#REPEATMACRO\n\n\n\n#GOTO NOWHERE\n\n\n\n!", kErrNoLabel, 5},
      {"#REPEATMACRO\n#ABORT", kErrAborted, 2},
      {"#IF FALSE\n!\n", kErrNoEndIf},
      {"#SWITCH A\n#CASE B\n!", kErrNoCase, 2},
      {"#BREAK\n!", kErrNoEndSwitch},
      {"#NOSUCH WORD", kErrSyntax},
      {"#SET %A", kErrSyntax},
      {"#IF " + times(40, "(") + "A" + times(40, ")"), kErrSyntax},
      {"#SET %A , %FD(NOSUCH)", kErrSyntax},
      {"#DOUBLE ~A = 1+", kErrSyntax},
      {"#SET A , 1", kErrNoVariable},
      {"#SET %UNITS , 1", kErrVariableReadOnly},
      {"#SET %FORM_VALUE , \"0,05\"", kErrTextForNumber},
      {"#SET %A , " + times(80, "X"), kErrTooLong},
      {"#SET %A , 1" + times(189, " ") + "!", kErrTooLong},
      {"#LINK %A" + times(20, ",%A"), kErrTooManyArguments},
      {"#RECALL %A , P , ALL" + times(25, "+ALL"), kErrTooManyArguments},
      {"#RECALL %A , P , NOSUCH", kErrNoSuchList},
      {"#SELECT %A , P" + times(19, ",X"), kErrSelectFull},
      {"#SELECT %A , P , " + times(20, "X"), kErrWithOwnText},
      {"#MULTI %A,P,ALL" + times(5, ",%A,P,ALL"), kErrMultiFull},
      {times(17, "#KEYIN %A , P\n"), kErrInputNotOffered, 17},
      {times(3, "#GETCOUNTER %A,P,%B,P,%C,P,%D,P\n"), kErrInputNotOffered, 3},
      {"#DISPLAY P , T\n#RECALLMANY P , ALL", kErrInputNotOffered, 2},
      {"#SYNC %UNITS", kErrStandardFeature},
      {"A = 1\n#INPUTERROR TRUE , P", kErrBaseScreen, 2},
      {"#ITEM NOSUCH / ;", kErrCommandNumber},
      {"#ITEM TEXT / REMARK ;", kErrNotForMenu},
      {"#GETCLICK %X , %Y , %Z , P", kErrNotOffered},
      {"NOSUCH/THING;", kErrNoCommand},
      {"UNITS/MM; 1, 2, 3, 4", kErrArgumentsNeeded},
      {"PROGRAM/PAUSE; \"" + times(90, "x") + "\"", kErrTooLong},
      {"@A = 1", kErrNoProgramCommand},
      {"TEXT/REMARK; {\nnever closed", kErrNoClosingBrace},
      {std::string("\x7f"
                   "ELF\0\1\2",
                   7),
       kErrSyntax},
  };
  for (const auto& c : cases) {
    begin();
    run(c.text);
    EXPECT_THAT(errors, ElementsAre(c.error)) << c.text;
    EXPECT_EQ(error_line, c.line) << c.text;
    EXPECT_FALSE(top_frame()) << c.text;
    EXPECT_EQ(learned(), "") << c.text;
  }
}

TEST_F(RunningMacros, AMacroThatCantBeOpenedLeavesNoFrame) {
  write("T.MAC", "");
  const std::pair<const char*, int> cases[] = {
      {"NOSUCH", kErrFileMissing}, {"../english/T", kErrFileMissing}, {"T.PAG", kErrFileExtension}};
  for (const auto& [name, error] : cases) {
    EXPECT_EQ(run_macro(name, true, true, true), error);
    EXPECT_THAT(explained_error(error), HasSubstr(name));
    EXPECT_FALSE(top_frame());
  }
  errors.clear();
  run("#RUN T");
  EXPECT_THAT(errors, ElementsAre(kErrTooManyScreens));
  int depth = 0;
  for (const MacroFrame* frame = top_frame(); frame; frame = frame->parent.get()) ++depth;
  EXPECT_EQ(depth, 100);
}

TEST_F(RunningMacros, AnInputBlockRunsAgain) {
  run("#INPUT \"Title\"\n#LINK %A\n#SYNC %B\n#SELECT %A , P , \"\" , X , Y\n#SELECT %B , P , X , "
      "Y\n"
      "#KEYIN %C , P\n#ENDINPUT\n#INPUTERROR %C = %NULL , \"Empty\"\n#SET %R , %A + %B + %C");
  EXPECT_EQ(MI.title, "Title");
  EXPECT_EQ(vartab_map("%A"), "X");
  choose_option(MI.entries[0], 2), go_on();
  choose_option(MI.entries[1], 1), go_on();
  press_ok();
  EXPECT_THAT(opened, ElementsAre("input", "link", "input", "input"));
  EXPECT_EQ(MI.error, "Empty");
  EXPECT_EQ(MI.entries.size(), 3u);
  EXPECT_EQ(vartab_rput("%C", " abc "), 0);
  resume_macro(0);  // twice, as by a double click
  press_ok();
  EXPECT_EQ(variables["R"], "YYABC");

  // A linked variable that a statement sets doesn't make the macro wait.
  run("#LINK %A\n#SET %A , 1\n#SET %R , DONE");
  EXPECT_EQ(variables["R"], "DONE");
}

TEST_F(RunningMacros, ItemsKeepTheirOwnWords) {
  run("#ITEM GEOM / CIRCLE ; \"Bore\" , \"Mine\"\n#ITEM GEOM / CIRCLE ;\n"
      "#ITEM MACRO / FILE ; M , \"Run\" , \"It\"");
  const std::string hint = db_Option(17, 38103)->hint;
  EXPECT_THAT(opened, ElementsAre("Bore: Mine", "CIRCLE: " + hint, "Run: It"));
  EXPECT_NE(hint, "Mine");
}

TEST_F(RunningMacros, PageFiles) {
  PageButton page;
  page.name = "P";
  std::vector<PageButton> buttons;
  write("P.PAG", "! " + times(200, "x") + "\n\none.mac; pic, -x; \"Hi, you\"; hint ! no\r\n" +
                     times(12, "TWO.PAG;PIC;A\n"));
  ASSERT_EQ(page_load_MENUB(page, 12, buttons), 0);
  ASSERT_EQ(buttons.size(), 12u);
  const PageButton& b = buttons[0];
  EXPECT_EQ(b.name + b.picture + char(b.kind) + b.letter + b.label + b.hint, "ONEPICMxHI, YOUHINT");
  EXPECT_EQ(buttons[11].name + char(buttons[11].kind), "TWOP");

  const std::pair<std::string, int> cases[] = {{"A;PIC;1", kErrMenuColour},
                                               {"A;PIC;A;" + times(200, "x"), kErrTooLong},
                                               {"FIFTEEN_LETTERS;PIC;A", kErrTooLong}};
  for (const auto& [line, error] : cases) {
    write("P.PAG", "A;PIC;A\n" + line);
    EXPECT_EQ(page_load_MENUB(page, 12, buttons), error);
    EXPECT_THAT(explained_error(error), HasSubstr("P.PAG[2]"));
    EXPECT_EQ(buttons.size(), 12u);
  }
}

TEST_F(RunningMacros, NearestNames) {
  const std::pair<const char*, const char*> cases[] = {{"REPROT/FEATURE;", "REPORT/FEATURE;"},
                                                       {"c1 = geon/cirkle; 1", "GEOM/CIRCLE;"},
                                                       {"C1 = GEON", ""}};
  for (const auto& [line, meant] : cases) {
    int command = -1;
    int32_t option = 0;
    proximate_cmds_opts(line, command, option);
    EXPECT_EQ(db_llf(command, option), meant);
  }
}

TEST_F(RunningMacros, PartHeaders) {
  std::vector<std::string> typed, pages;
  const auto fill = [&](const std::string& text, std::string& filled) {
    tree.write("/u/tmp/H", text);
    pages.clear();
    const auto ask = [&](std::span<HeaderLine> lines) {
      pages.emplace_back();
      for (HeaderLine& line : lines) {
        pages.back() += line.prompt + std::to_string(line.length) + "|";
        if (line.length && !typed.empty()) line.value = typed[0], typed.erase(typed.begin());
      }
      return 0;
    };
    return fill_header("/u/tmp/H", ask, filled);
  };
  std::string text;
  typed = {"A@B", "P1", "X"};
  EXPECT_EQ(fill("TOP\n\n BY: @@@@@@\nPART: @@@@@@ N" + times(30, "@") + "\nEND\n", text), 0);
  EXPECT_THAT(pages, ElementsAre("TOP0|BY: 6|PART: 6|N25|"));
  EXPECT_EQ(text, "TOP\n\n BY: A@B   \nPART: P1     NX" + times(29, " ") + "\nEND\n");
  EXPECT_EQ(fill(times(10, "@\n"), text), 0);
  EXPECT_THAT(pages, ElementsAre(times(8, "1|"), "1|1|"));
  EXPECT_EQ(fill("no field", text), 0);
  EXPECT_THAT(pages, IsEmpty());
  typed = {"LONG"};
  EXPECT_EQ(fill("@@@", text), kErrTooLong);
  EXPECT_EQ(fill(times(40001, "x"), text), kErrTextTooLong);
}

TEST_F(RunningMacros, AFeatureIsReportedWithItsUsualValuesOrThoseThatAreTyped) {
  write("RP_PRINT.MAC", source_text("data/defaults/macro/english/RP_PRINT.MAC"));
  const struct {
    const char *feature, *typed, *reported;
  } cases[] = {{"ANG", "", "ANG,A"},   {"DST", "", "DST,D"}, {"PAR", "", "PAR,D"},
               {"POS", "", "POS,XYZ"}, {"L", "", "L,XYZ"},   {"L", "XI", "L,XI"}};
  for (const auto& [feature, typed, reported] : cases) {
    begin();
    run("L = DEFINE/LINE; 0, 0, 0, 1, 0, 0\nM = DEFINE/LINE; 0, 0, 5, 1, 1, 0\n"
        "ANG = DISTANCE/ANGLE; L, M\nDST = DISTANCE/SPACE; L, M\n"
        "PAR = TOLERANCE/PARALLEL_SPACE; L, M, 100\n"
        "POS = TOLERANCE/POSITION; L, M, XY_PLANE\n#GLOBAL %WHICH , " +
        std::string(feature) + "\n#GLOBAL %AXES , \"" + typed + "\"\n#RUN RP_PRINT\n");
    press_ok();
    EXPECT_THAT(errors, IsEmpty()) << error_line;
    EXPECT_THAT(learned(), testing::HasSubstr("REPORT/FEATURE;" + std::string(reported) + "\n"));
  }
}

}  // namespace
}  // namespace qt7::test
