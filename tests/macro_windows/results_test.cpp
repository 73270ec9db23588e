// The results screen with its tolerances, and the report commands that it learns.
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/program_values.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/link/controller.h"
#include "qt7/plot/report/print_requests.h"
#include "qt7/screens/results/rules/output_preview.h"
#include "qt7/screens/results/rules/tolerance_entry.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/measuring_context.h"
#include "tests/macro_windows/learn_window.h"
#include "tests/support/full_disk.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

const std::string kBore = "B = DEFINE/CIRCLE; 10.03, 20, 0, 0, 0, 1, 8.005, INNER\n";
const std::string kOnlyNominalsDiffer = "REPORT/GLOBAL; SCREEN,,,, XD,, TOLERANCE\n";

class Results : public LearnWindow {
 protected:
  static ReportChoices& choices() { return report_choices(); }

  // Its features are in the program already, so that `added` is what the screen has learned.
  void open(const std::string& before, const std::string& macro = "MACRO/REPORT; B") {
    run(before);
    known_ = learned().size();
    run(macro);
    ASSERT_TRUE(m_is('R'));
  }
  std::string added() const { return learned().substr(known_); }
  static std::string preview() { return text_value(part("resVIEW")); }

  static void choose_in_menu(const std::string& button, std::initializer_list<int> items) {
    press(button);
    for (const int item : items) press("menuITEM" + std::to_string(item));
    press("menuOK");
  }
  static std::string menu_of(const std::string& button) {
    press(button);
    std::string words;
    for (Widget item : p_GetChildren(part("menu_FORM")))
      if (XtIsManaged(item) && p_Name(item).starts_with("menuITEM"))
        words += label_text(item) + ' ';
    press("menuESC");
    return words;
  }
  static void toggle(const std::string& name) { XmToggleButtonSetState(part(name), True, True); }
  static void type(const char* column, int axis, const std::string& text) {
    text_set(part(column + ('-' + std::to_string(axis))), text);
  }
  static void tolerate(int axis, const char* nominal, const char* upper, const char* lower) {
    type("tolNORM", axis, nominal), type("keyinUPPER", axis, upper),
        type("keyinLOWER", axis, lower);
  }
  static void jog_box(int event) {
    CounterLevel level = top_counter();
    level.handler(event, level);
    go_on();
  }

  void TearDown() override {
    EXPECT_THAT(popups, IsEmpty());
    LearnWindow::TearDown();
    EXPECT_EQ(Wt_num() + counter_level() + excl + m_is('\0'), 0);
  }

 private:
  std::size_t known_ = 0;
};

TEST_F(Results, TheLinesPrintWhatThePreviewShowedScreenshot) {
  open(kBore + "FILE/OPEN; OUT, WRITE, \"out\"\nREPORT/GLOBAL; OUT,,,, XYD");
  press("resOUTPUT0"), press("resOUTPUT2"), press("resFILENAME2");
  choose_in_menu("resFORMAT2", {kFullReport});
  choose_in_menu("resTOL2", {kTruePositionMaterial});
  choose_in_menu("resSTDPLAN", {0});
  EXPECT_EQ(label_text(part("resAXES2")), "XYDT");

  press("resNOMINAL");
  tolerate(axis::X, "10", "0.05", "0.02");
  tolerate(axis::Z, "7", "1", "1");  // nobody prints it
  tolerate(axis::D, "8", "f7", "");
  tolerate(axis::T, "0,05", "", "");
  press("tolOK");
  EXPECT_THAT(label_text(part("tolERROR")), HasSubstr("0,05"));
  picture("tolerances");
  type("tolNORM", axis::T, "0.05");
  press("tolOK");
  press("resTEXT");
  text_set(part("textTEXT"), "The bore {B}");
  picture("report-text");
  jog_box(kDoneButton);
  picture("results");

  const std::string shown = preview();
  jog_box(kDoneButton);
  EXPECT_EQ(added(),
            "REPORT/NOMINAL;X,10,0.05,-0.02\nREPORT/NOMINAL;Y,20,0,0\n"
            "REPORT/NOMINAL;D,8,0.028,0.013\nREPORT/NOMINAL;T,0.05,0,0\n"
            "TEXT/WRITE;OUT,{\nThebore(B)}\nREPORT/FORMAT;TOLERANCE,TP_MMC,OUT\n"
            "REPORT/FEATURE;B,XYDT,,OUT\n");
  run("FILE/CLOSE; OUT");
  const std::string values = shown.substr(shown.find("\nB "));
  EXPECT_THAT(values, AllOf(HasSubstr("8.005"), HasSubstr("0.060")));
  EXPECT_THAT(tree().read("/u/qt7/part/P/info/out"),
              AllOf(HasSubstr("The bore (B) \n"), HasSubstr(values)));
}

TEST_F(Results, ReportsOfOneMacroAreComparedWithWhatTheProgramHoldsThen) {
  open(kBore + kOnlyNominalsDiffer + "REPORT/NOMINAL; D, 20, 0, 0\nREPORT/NOMINAL; X, 10.03, 0, 0",
       "MACRO/REPORT; B\nMACRO/REPORT; B\nMACRO/REPORT; B\n"
       "REPORT/NOMINAL; D, 2 * 15\nMACRO/REPORT; B");
  choose_in_menu("resSTDPLAN", {1});
  choose_in_menu("resFORMAT0", {kOnlyOutside});
  for (const char* nominal : {"10", "20", "20", "20"}) {
    press("resNOMINAL"), tolerate(axis::D, nominal, "", ""), press("tolOK"), press("resOK");
  }
  const std::string report = "REPORT/FEATURE;B,XD,,SCREEN\n", twenty = "REPORT/NOMINAL;D,20,0,0\n";
  EXPECT_EQ(added(),
            "REPORT/STD_PLANE;YZ_PLANE\nREPORT/NOMINAL;D,10,0,0\n"
            "REPORT/FORMAT;OUT_OF_TOL,BY_AXIS,SCREEN\n" +
                report + twenty + report + report + "REPORT/NOMINAL;D,2*15\n" + twenty + report);
}

TEST_F(Results, APositionIsJudgedByNominalsThatAreNotPrinted) {
  const struct {
    int plane, mode;
    const char *axes, *learned;
    std::string feature = kBore;
  } cases[] = {{0, kTruePosition, "D", "XYDT"},
               {2, kTruePosition, "X", "XYT"},  // a hole's own plane counts
               {0, kTruePosition, "U", "UVT"},
               {1, kEllipse, "D", "YZD", "B = DEFINE/SPHERE; 10.03, 20, 0, 8.005\n"},
               {0, kByAxis, "XD", "XD"}};
  for (const auto& c : cases) {
    begin();
    choices().resMODE = kAllCoordinates;
    open(c.feature, std::string("MACRO/REPORT; B, ") + c.axes);
    choose_in_menu("resSTDPLAN", {c.plane}), choose_in_menu("resTOL0", {c.mode});
    press("resNOMINAL");
    for (const int axis : {axis::X, axis::Y, axis::Z, axis::U, axis::V, axis::D, axis::T})
      tolerate(axis, "7", "0.1", "0.1");
    press("tolOK"), press("resOK");
    std::string letters;
    for (const char letter : kReportAxes)
      if (added().find(std::string("NOMINAL;") + letter) != std::string::npos) letters += letter;
    EXPECT_EQ(letters, c.learned) << c.axes;
  }
}

// Also on a part that lies turned on the machine.
TEST_F(Results, AHoleInASideFaceIsJudgedAndLearnedInThePlaneOfThatFace) {
  for (const std::string turn : {"", "ALIGN/ROTATE; 90, Z_AXIS\n"}) {
    begin();
    open(turn + "B = DEFINE/CIRCLE; 30, 7, 39.5, 0, -1, 0, 8, INNER\nREPORT/GLOBAL; SCREEN,,,, D",
         "MACRO/REPORT; B");
    choose_in_menu("resTOL0", {kTruePosition});
    press("resNOMINAL");
    tolerate(axis::X, "30", "", ""), tolerate(axis::Y, "5", "", ""),
        tolerate(axis::Z, "40", "", "");
    type("tolNORM", axis::T, "0.2");
    press("tolOK");
    choose_in_menu("resSTDPLAN", {1}), choose_in_menu("resSTDPLAN", {0});  // as it was
    EXPECT_THAT(preview(), HasSubstr("0.200      1.000"));
    press("resOK");
    EXPECT_THAT(added(), AllOf(HasSubstr("NOMINAL;Z,40"), Not(HasSubstr("NOMINAL;Y")),
                               Not(HasSubstr("STD_PLANE"))));
  }
}

TEST_F(Results, RadiusAndAngleOfAHoleAreProposedInItsOwnPlane) {
  choices().resMODE = kPolar;
  open("B = DEFINE/CIRCLE; 30, 7, 40, 0, -1, 0, 8, INNER\nREPORT/GLOBAL; SCREEN,,,, UV",
       "MACRO/REPORT; B");
  choose_in_menu("resMODE", {kCartesian});
  EXPECT_EQ(label_text(part("resSTDPLAN")), "XY_PLANE");
  choose_in_menu("resMODE", {kPolar}), choose_in_menu("resAXES0", {axis::U, axis::V});
  choose_in_menu("resTOL0", {kTruePosition});
  press("resNOMINAL");
  EXPECT_THAT(text_value(part("tolNORM-" + std::to_string(axis::U))), HasSubstr(" 50.000"));
  press("tolOK");
  EXPECT_THAT(preview(), HasSubstr("0.000      0.000"));
  press("resOK");
  EXPECT_THAT(added(), HasSubstr("REPORT/STD_PLANE;ZX_PLANE\n"));
}

// The shipped macros propose X, Y and Z.
TEST_F(Results, InPolarModeEachFeatureIsProposedWithRadiusAndAngle) {
  choices().resMODE = kPolar;
  open(kBore, "MACRO/REPORT; B, XYZD");
  EXPECT_EQ(label_text(part("resAXES0")), "UVD");
}

TEST_F(Results, InEveryUnitTheReportIsThePreview) {
  const std::string cone = "B = DEFINE/CONE; 1.00004, -2, 3, 0, 0, 1, 29.5959\n";
  const struct {
    std::string lines;
    const char* settings;  // axes, statistics, format, mode
  } cases[] = {
      {"UNITS/INCH;\n" + kBore, "XYD,, TOLERANCE, BY_AXIS"},
      {"UNITS/INCH;\n" + kBore, "D,, TOLERANCE, TP_MMC"},
      {"UNITS/ANGLE; DMS\n" + kBore, "VMN,, TOLERANCE, BY_AXIS"},
      {"UNITS/ANGLE; RADIANS\n" + kBore, "V,, TOLERANCE, TP_RFS"},
      {"UNITS/ANGLE; DMS\n" + cone, "XKA,, TOLERANCE, BY_AXIS"},
      {kBore, "D,, TOLERANCE, ELLIPSE"},
      {kBore, "D,, ONE_LINE, TP_RFS"},
      {kBore, "X, D, TOLERANCE, TP_MMC"},
      {"C = DEFINE/POINT; 3.26, 4.26, 0\nB = TOLERANCE/POSITION; C, ORIGIN, XY_PLANE\n", "T"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines + c.settings);
    begin();
    choices().resMODE = kAllCoordinates;
    open(c.lines + "FILE/OPEN; OUT, WRITE, \"out\"\nREPORT/GLOBAL; OUT, STATISTICS,,, " +
         c.settings);
    press("resOUTPUT0"), press("resOUTPUT2"), press("resFILENAME2");
    press("resAXES2"), press("menuESC"), press("resNOMINAL");
    for (int axis = 0; axis < axis::kCount; ++axis)
      type("keyinUPPER", axis, "0.01305"), type("keyinLOWER", axis, "0.0059");
    press("tolOK");
    const std::string shown = preview();
    press("resOK");
    EXPECT_THAT(added(), HasSubstr(",0.01305,"));
    run("FILE/CLOSE; OUT");
    ASSERT_THAT(shown, HasSubstr("\nB "));
    EXPECT_THAT(tree().read("/u/qt7/part/P/info/out"), HasSubstr(shown.substr(shown.find("\nB "))));
    std::filesystem::remove(tree()("/u/qt7/part/P/info/out"));
  }
}

TEST_F(Results, ConfirmedNominalsAndLimitsComeBackInThePresentUnit) {
  const auto fields = [](int axis) {
    std::string row;
    for (const char* column : {"tolNORM-", "keyinUPPER-", "keyinLOWER-"})
      row += text_value(part(column + std::to_string(axis))) + " ";
    return row;
  };
  open(kBore + "C = DEFINE/CIRCLE; 40, 20, 0, 0, 0, 1, 12.003, INNER\n" + kOnlyNominalsDiffer);
  press("resNOMINAL"), tolerate(axis::D, "8", "0.0508", "0"), press("tolOK");
  press("resNOMINAL");
  EXPECT_EQ(fields(axis::D), "8 0.0508 0 ");
  press("nomWIDTHMINUS");
  EXPECT_EQ(fields(axis::D), "8 0.0508 0 ");
  press("tolOK"), press("resOK");

  run("MACRO/REPORT; C");
  press("resNOMINAL");
  EXPECT_EQ(fields(axis::D), " 12.003 0.0508 0 ");
  tolerate(axis::D, "12", "0.1", "0.1"), press("tolOK"), press("resOK");
  run("UNITS/INCH;\nMACRO/REPORT; B");
  press("resNOMINAL");
  EXPECT_EQ(fields(axis::D), "0.314961 0.002 0 ");
  toggle("nomTYPE1"), toggle("nomTYPE0");
  EXPECT_EQ(fields(axis::D), "  0.315 0.002 0 ");
  press("tolESC"), press("resESC"), press("msgOK");
  run("UNITS/MM;\nALIGN/MOVE; 5, 0, 0\nMACRO/REPORT; B");
  press("resNOMINAL");
  EXPECT_EQ(fields(axis::X).substr(0, 7), "  5.030");
  press("tolESC"), press("resOK");
}

TEST_F(Results, AnEarlierReportOfTheMacroCountsInItsOwnUnit) {
  open(kBore + kOnlyNominalsDiffer, "MACRO/REPORT; B, D\nUNITS/INCH;\nMACRO/REPORT; B, D");
  press("resNOMINAL"), tolerate(axis::D, "24.7405", "", ""), press("tolOK"), press("resOK");
  EXPECT_THAT(preview(), HasSubstr("0.9740"));
  press("resOK");
  EXPECT_EQ(added(),
            "REPORT/NOMINAL;D,24.7405,0,0\nREPORT/FEATURE;B,D,,SCREEN\nUNITS/INCH;\n"
            "REPORT/FEATURE;B,D,,SCREEN\n");
}

TEST_F(Results, AFullDiskAtOkIsToldAndLearnsNothing) {
  open(kBore + kOnlyNominalsDiffer);
  press("resNOMINAL"), tolerate(axis::D, "8", "0.1", "0.1"), press("tolOK");
  {
    const FullDisk full(0);
    press("resOK");
  }
  EXPECT_THAT(std::exchange(popups, {}), Not(IsEmpty()));
  EXPECT_EQ(added(), "");
  run("MACRO/REPORT; B");
  press("resNOMINAL"), tolerate(axis::D, "8", "0.1", "0.1"), press("tolOK"), press("resOK");
  EXPECT_THAT(added(), EndsWith("REPORT/NOMINAL;D,8,0.1,-0.1\nREPORT/FEATURE;B,XD,,SCREEN\n"));
}

TEST_F(Results, WhatIsConfirmedIsWrittenWhereARunMayHoldSomethingElse) {
  const std::string nominal = "REPORT/NOMINAL;D,8,0.1,-0.1\n",
                    report = "REPORT/FEATURE;B,D,,SCREEN\n",
                    format = "REPORT/FORMAT;TOLERANCE,BY_AXIS,SCREEN\n";
  const auto confirmed_after = [&](const std::string& lines, const char* value = "8") {
    open(lines, "MACRO/REPORT; B, D");
    press("resNOMINAL"), tolerate(axis::D, value, "0.1", "0.1"), press("tolOK"), press("resOK");
    return added();
  };
  EXPECT_EQ(confirmed_after(kBore + kOnlyNominalsDiffer), nominal + report);
  EXPECT_EQ(confirmed_after("A = 1"), report);
  // The second turn begins with what the first one ended with.
  EXPECT_EQ(confirmed_after("LOOP/START; 2"), nominal + format + report);
  EXPECT_EQ(confirmed_after("A = 2"), report);
  EXPECT_EQ(confirmed_after("LOOP/START; 2\nREPORT/NOMINAL; D, 4 * A"), format + report);

  run("REPORT/NOMINAL; D, 9\n#INPUT \"Go on?\"\n#KEYIN %N , \"N\"\n#ENDINPUT");
  abort_macrofile(kErrAborted);
  EXPECT_EQ(confirmed_after("A = 3", "9"), "REPORT/NOMINAL;D,9,0.1,-0.1\n" + report);

  // It may end in another plane, too, in which a hole has other radii and angles.
  choices().resMODE = kPolar;
  for (const char* axes : {"D", "U"}) {
    open("LOOP/START; 2", std::string("MACRO/REPORT; B, ") + axes), press("resOK");
    EXPECT_EQ(added().starts_with("REPORT/STD_PLANE;XY_PLANE\n"), *axes == 'U') << added();
  }
}

TEST_F(Results, AFeatureThatAnotherLineNamesKeepsItsName) {
  run("%N = DEFINE/POINT; 1, 2, 3\nMACRO/REPORT; %N, X\nMACRO/REPORT; %N, Y");
  EXPECT_TRUE(shown("resLABEL"));
  press("resOK");
  EXPECT_FALSE(shown("resLABEL"));
}

TEST_F(Results, CancelPutsBackWhatTheWrittenProgramHolds) {
  open(kBore + kOnlyNominalsDiffer, "MACRO/REPORT; B\nC = DEFINE/POINT; 1, 2, 3\nMACRO/REPORT; C");
  press("resNOMINAL"), tolerate(axis::D, "8", "", ""), press("tolOK"), press("resOK");
  ASSERT_EQ(flush_macrofile("test"), 0);
  press("resOUTPUT0");
  press("resESC"), press("msgESC");
  EXPECT_TRUE(m_is('R') && !files().FD[kTextArea].OutPutFlag);
  press("resESC"), press("msgOK");
  EXPECT_TRUE(!top_frame() && files().FD[kTextArea].OutPutFlag);
  EXPECT_EQ(Tolerance.values[0][axis::D], 8);
}

TEST_F(Results, ANewNameReachesTheCommandAndTheWorkPlane) {
  // As after the argument screen: no macro runs, and the label is no variable.
  ASSERT_EQ(push_macrofile({}, false, true), 0);
  ASSERT_EQ(pcd_new(*D1, cmd::kDefine, op::kDefinePlane, 0, 0), 0);
  for (int i = 0; const char* text : {"PLN1", "0", "0", "5", "0", "0", "1"})
    set_slot_text(*D1, i++, text);
  ASSERT_EQ(do_pcd(*D1, {ValuesFrom::kRecord, InBuffer::kInsert}, Interpret::kRun, 0, 0), 0);
  ASSERT_EQ(FindFeature("PLN1", Misc.refpl), 0);
  ASSERT_EQ(res_entry(*D1), 1);
  for (const char* refused : {"1A", "XY_PLANE"})
    text_set(part("resLABEL"), refused), press("resOK");
  EXPECT_EQ(std::exchange(popups, {}).size(), 2u);
  text_set(part("resLABEL"), " t op");
  press("resOK");
  EXPECT_EQ(Misc.refpl.name, "TOP");

  run("%N = DEFINE/PLANE; 0, 0, 0, 1, 0, 0\nMACRO/REPORT; %N, D\nP = DEFINE/POINT; %N.D, 0, 0");
  text_set(part("resLABEL"), "SIDE");
  press("resOK");
  EXPECT_EQ(Misc.refpl.name, "TOP");
  EXPECT_THAT(learned(), EndsWith("TOP=DEFINE/PLANE;0,0,5,0,0,1\nSIDE=DEFINE/PLANE;0,0,0,1,0,0\n"
                                  "REPORT/FEATURE;SIDE,D,,SCREEN\nP=DEFINE/POINT;SIDE.D,0,0\n"));
  run("MACRO/REPORT; TOP");
  EXPECT_FALSE(shown("resLABEL")) << "its line is written already";
}

TEST_F(Results, AxesAndModesFollowTheKindOfFeature) {
  open(kBore +
           "F = DEFINE/PLANE; 0, 0, 0, 0, 0, 1\nP = DEFINE/POINT; 1, 2, 3\n"
           "L = DISTANCE/SPACE; P, B\nREPORT/GLOBAL; ,,,, XYUD",
       "MACRO/REPORT; B\nMACRO/REPORT; F\nMACRO/REPORT; P\nMACRO/REPORT; L");
  EXPECT_EQ(menu_of("resAXES0"), "X Y Z I J K R D F ");
  EXPECT_EQ(menu_of("resTOL0"), "BY_AXIS TP_RFS TP_MMC ELLIPSE ");
  choose_in_menu("resTOL0", {kTruePosition}), choose_in_menu("resTOL0", {kTruePositionMaterial});
  EXPECT_EQ(menu_of("resAXES1"), "X Y Z I J K R D F ");
  choose_in_menu("resMODE", {kPolar});
  EXPECT_EQ(label_text(part("resAXES0")) + ' ' + label_text(part("resAXES1")), "DT D");
  choose_in_menu("resAXES0", {axis::V, axis::U});
  EXPECT_EQ(label_text(part("resAXES0")), "UVDT");
  choose_in_menu("resTOL1", {kTruePosition}), choose_in_menu("resTOL1", {kEllipse});
  EXPECT_EQ(label_text(part("resAXES1")), "D");
  choose_in_menu("resFORMAT1", {kByUserFormat});
  press("recallOK");
  EXPECT_EQ(label_text(part("resFORMAT1")), "ONE_LINE");
  EXPECT_THAT(preview(), HasSubstr("B "));
  choose_in_menu("resAXES1", {axis::D});
  EXPECT_EQ(preview(), "") << "without axes nothing is learned";
  choose_in_menu("resAXES1", {axis::D});
  press("resOUTPUT1"), press("resOK");

  EXPECT_EQ(menu_of("resTOL0"), "BY_AXIS ");
  EXPECT_EQ(label_text(part("resTOL0")) + ' ' + label_text(part("resAXES0")), "BY_AXIS UVD");
  press("resOK");
  EXPECT_EQ(menu_of("resTOL0"), "BY_AXIS TP_MMC ELLIPSE ");
  EXPECT_EQ(label_text(part("resMEAS2")), " R:     -");
  press("resOK");
  EXPECT_FALSE(shown("resMODE") || shown("resFORMERRframe"));
  choose_in_menu("resFILES", {kTextArea, kPrinter});
  EXPECT_FALSE(shown("resWORK") || shown("resAXES0"));
  choose_in_menu("resFILES", {kTextArea, kPrinter});
}

TEST_F(Results, AxesThatAMacroNamesAreForScreenAndPaper) {
  use_print_service([](const char*, int32_t, std::string_view, int) { return 0; });
  open(kBore + "REPORT/GLOBAL; SCREEN, PRINTER,,, XYZD", "MACRO/REPORT; B, D");
  press("resOK");
  EXPECT_EQ(added(), "REPORT/FEATURE;B,D,,SCREEN\nREPORT/FEATURE;B,D,,PRINTER\n");
}

TEST_F(Results, AFeatureWithoutTheAxesThatWereReportedLastGetsItsUsualOnes) {
  open(kBore + "P = DEFINE/POINT; 1, 2, 3\nL = DISTANCE/SPACE; P, B\nG = DISTANCE/ANGLE; B, B\n" +
           "REPORT/GLOBAL; SCREEN,,,, D",
       "MACRO/REPORT; P\nMACRO/REPORT; L\nMACRO/REPORT; G");
  press("resOK"), press("resOK"), press("resOK");
  EXPECT_EQ(added(),
            "REPORT/FEATURE;P,XYZ,,SCREEN\nREPORT/FEATURE;L,D,,SCREEN\n"
            "REPORT/FEATURE;G,A,,SCREEN\n");
}

TEST_F(Results, TolerancesOfAFeatureThatIsNotReportedAreNotLostUnasked) {
  open(kBore + kOnlyNominalsDiffer, "MACRO/REPORT; B\nMACRO/REPORT; B");
  press("resOUTPUT0"), press("resOK");
  EXPECT_EQ(label_text(part("resOUTPUT0")), "No");
  press("resNOMINAL");
  tolerate(axis::X, "10", "0.05", "0.05"), tolerate(axis::D, "8", "0.01", "0.01");
  press("tolOK"), press("resOK");
  EXPECT_THAT(popups, ElementsAre(HasSubstr("B isn't reported")));
  popups.clear();
  EXPECT_EQ(added(),
            "REPORT/NOMINAL;X,10,0.05,-0.05\nREPORT/NOMINAL;D,8,0.01,-0.01\n"
            "REPORT/FEATURE;B,XD,,SCREEN\n");
}

TEST_F(Results, PaperLeavesOutWhatTheScreenDoesUntilItHasAxesOfItsOwn) {
  use_print_service([](const char*, int32_t, std::string_view, int) { return 0; });
  open(kBore + "REPORT/GLOBAL; SCREEN, PRINTER,,, XYZD", "MACRO/REPORT; B");
  const auto axes = [this] {
    return label_text(part("resAXES0")) + ' ' + label_text(part("resAXES1"));
  };
  choose_in_menu("resAXES0", {axis::Z});
  EXPECT_EQ(axes(), "XYD XYD");
  choose_in_menu("resAXES1", {axis::Z});
  EXPECT_EQ(axes(), "XYD XYZD");
  choose_in_menu("resAXES0", {axis::Y});
  EXPECT_EQ(axes(), "XD XYZD");
  press("resOK");
  EXPECT_EQ(added(), "REPORT/FEATURE;B,XD,,SCREEN\nREPORT/FEATURE;B,XYZD,,PRINTER\n");
}

TEST_F(Results, TheStatisticsFollowOneReport) {
  use_print_service([](const char*, int32_t, std::string_view, int) { return 0; });
  const auto report = [this](const char* axes, std::initializer_list<const char*> buttons) {
    begin();
    Device& statistics = files().FD[kStatisticsFile];
    statistics.OpenFlag = statistics.OutPutFlag = true;
    statistics.mode = kCreatedDevice;
    open(kBore + "REPORT/GLOBAL; ,,,, " + axes + ", D");
    EXPECT_TRUE(shown("resFILESTAT") && !shown("resFORMAT3"));
    for (const char* button : buttons) press(button);
    press("resOK");
    return added();
  };
  EXPECT_EQ(report("X", {}), "REPORT/FEATURE;B,X,D,SCREEN\nREPORT/FEATURE;B,X,,PRINTER\n");
  EXPECT_EQ(report("X", {"resOUTPUT0", "resOUTPUT3"}), "REPORT/FEATURE;B,X,0,PRINTER\n");
  EXPECT_EQ(report("X", {"resOUTPUT0", "resOUTPUT1"}), "REPORT/FEATURE;B,0,D,SCREEN\n");
  EXPECT_EQ(report("", {}), "REPORT/FEATURE;B,,D,SCREEN\n");
  EXPECT_EQ(report("", {"resOUTPUT3"}), "");
}

TEST_F(Results, ThePrintKeyRepeatsAndAllAxesScrollScreenshot) {
  open(kBore + kOnlyNominalsDiffer);
  choose_in_menu("resMODE", {kAllCoordinates});
  press("resAXES0"), picture("results-axes"), press("menuESC");
  press("resFORMAT0"), picture("results-format"), press("menuESC");
  press("resNOMINAL");
  toggle("tolTYPE1");
  type("tolCODE", axis::D, "h7");
  toggle("nomTRUNC1"), press("nomWIDTHMINUS"), toggle("tolTYPE0"), toggle("tolTYPE1");
  EXPECT_EQ(label_text(part("codeUPPER-12")), "0.015");
  picture("tolerances-all");
  press("tolESC");
  jog_box(kPrintButton);
  EXPECT_TRUE(m_is('R'));
  EXPECT_EQ(added(), "REPORT/FEATURE;B,XD,,SCREEN\n");
}

TEST_F(Results, EachAxisHasARowOfItsOwn) {
  open(kBore + "P0 = DEFINE/POINT; 1, 2, 3\n" + kOnlyNominalsDiffer, "MACRO/REPORT; P0");
  for (const std::size_t rows : {4, 9}) {  // the last one is the true position's
    press("resNOMINAL");
    std::set<int> places;
    for (int row = 0; row < axis::kCount; ++row)
      if (const std::string field = "tolNORM-" + std::to_string(row); shown(field))
        places.insert(top_of(field));
    EXPECT_EQ(places.size(), rows);
    press("tolESC"), press("resESC");
    run("MACRO/REPORT; B");
  }
  press("resESC");
}

// --- The fields' rules

class Tolerances : public Results {
 protected:
  void SetUp() override {
    Results::SetUp();
    open(kBore);
    entry.begin();
  }
  ToleranceEntry entry{choices()};
  AxisFields &x = entry.fields[axis::X], &d = entry.fields[axis::D];
};

TEST_F(Tolerances, NominalsAreCutOrRounded) {
  const struct {
    double measured;
    bool rounds;
    int decimals;
    const char* text;
  } cases[] = {{25.4, false, 3, " 25.400"},    {25.4999, false, 3, " 25.499"},
               {-0.0004, false, 3, "  0.000"}, {12.9, false, 0, " 12."},
               {12.5, true, 0, " 13."},        {-12.5, true, 0, "-13."},
               {1.2346, true, 3, "  1.235"},   {5000.1234567, true, 6, "5000.123457"}};
  for (const auto& c : cases) {
    choices().measured[axis::X] = c.measured;
    entry.nomTRUNC = c.rounds, entry.nomRESOLUTION = c.decimals;
    entry.nomtype_set();
    EXPECT_EQ(x.nominal, c.text);
  }
  x.nominal = " 10.0";
  ASSERT_FALSE(entry.tolvalues_get());
  entry.nomTYPE = kNominalAsBefore;
  entry.begin();
  EXPECT_EQ(x.nominal, " 10.0");
  choices().Tolppv.values[0][axis::X] = 11;
  entry.begin();
  EXPECT_EQ(x.nominal, " 11.000000");
}

TEST_F(Tolerances, InchesKeepTextsAndSmallTolerances) {
  cv()->inch = 1;
  x.nominal = "0.003", d.nominal = "0.31514";
  entry.tolTYPE = kTolerancesByDecimals;
  ASSERT_FALSE(entry.tolvalues_get());
  auto& values = choices().Tolppv.values;
  EXPECT_NEAR(values[1][axis::D] * kMmPerInch, 0.001, 0.00002);
  SystemAxis(kLength, values[0][axis::X]), UserAxis(kLength, values[0][axis::X]);
  EXPECT_FALSE(entry.offers_decimals()) << "the table is for millimetres";
  entry.nomTYPE = kNominalAsBefore;
  entry.begin();
  EXPECT_EQ(x.nominal, "0.003");
  EXPECT_EQ(entry.tolTYPE, kTypedTolerances);
}

TEST_F(Tolerances, AnglesAndDirectionsTakeTheTablesNumberInInchesToo) {
  cv()->inch = 1;
  for (const auto& [axis, upper] : {std::pair{axis::X, "  0.007874"},
                                    {axis::A, "  0.200000"},
                                    {axis::V, "  0.200000"},
                                    {axis::I, "  0.200000"}}) {
    AxisFields& row = entry.fields[axis];
    row.code = "5", row.nominal = "30.0";
    entry.field_left(axis, &AxisFields::code), entry.field_left(axis, &AxisFields::nominal);
    EXPECT_EQ(row.code_upper, upper);
    EXPECT_EQ(row.derived_upper, upper);
  }
}

TEST_F(Tolerances, OnlyTheFeaturesOwnCommandGivesNominals) {
  entry.nomTYPE = NOM_TYPE_AUTO;
  entry.nomRESOLUTION = 2, entry.nomTRUNC = false;
  for (const auto& [label, nominals] : {std::pair{"C", " 10.03  8.00"}, {"B", "  7.00 20.00"}}) {
    gm->line = label + std::string(" = GEOM/CIRCLE; , INNER, 4, 7, 8, 0, 20");
    ASSERT_EQ(GuiInter(kParseLine | kExecute | kCallHandler), 0);
    entry.begin();
    EXPECT_EQ(x.nominal + d.nominal, nominals);
    gm->line = "DONE/;";
    (void)GuiInter(kParseLine | kExecute | kCallHandler);
  }
}

TEST_F(Tolerances, TextsBecomeValuesOrAreRefused) {
  const struct {
    int type;
    const char *nominal, *upper_or_code, *lower;
    double upper_value, lower_value;
    int lower_sign = 0;
  } cases[] = {{kTypedTolerances, "8", "0.05", " 0.02", 0.05, -0.02},
               {kTypedTolerances, "8", "0.05", "0.02", 0.05, 0.02, 1},
               {kTypedTolerances, "8", "0.028", "+0.013", 0.028, 0.013},
               {kTypedTolerances, "8", "", "", 0, 0},
               {kTypedTolerances, "8", "F 7", "9", 0.028, 0.013},
               {kTypedTolerances, "8", "", "F7", 0.028, 0.013},
               {kTypedTolerances, "18.001", "F7", "", 0.034, 0.016},  // 0.7087 inches are 18 mm
               {kTypedTolerances, "8", "0.0000004", "", 0, 0},        // programs have six decimals
               {kTolerancesByCode, "8", "f7", "", 0.028, 0.013},
               {kTolerancesByCode, "8", "Q9", "", 0.01, -0.01},
               {kTolerancesByCode, "8", "0", "", 0.01, -0.01},
               {kTolerancesByCode, "8", "12", "", 0.01, -0.01},
               {kTolerancesByCode, "8", "7", "", 0.2, -0.2},
               {kTolerancesByCode, "8", "", "", 0, 0},
               {kTolerancesByDecimals, "25.40", "", "", 0.05, -0.05},
               {kTolerancesByDecimals, "25", "", "", 0, 0},
               {kTolerancesByDecimals, "1.1234567", "", "", 0.001, -0.001}};
  const auto& values = choices().Tolppv.values;
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.nominal) + ' ' + c.upper_or_code + ' ' + c.lower);
    choices().held.tolerance.lower_sign = c.lower_sign;
    entry.tolTYPE = c.type;
    d.nominal = c.nominal, d.upper = d.code = c.upper_or_code, d.lower = c.lower;
    entry.field_left(axis::D, &AxisFields::lower);
    ASSERT_FALSE(entry.tolvalues_get());
    EXPECT_THAT((std::array{values[1][axis::D], values[2][axis::D]}),
                ElementsAre(c.upper_value, c.lower_value));
  }

  entry.tolTYPE = kTypedTolerances;
  x.nominal = "77";
  for (const char* text : {"0,05", "Q9", "1 2", "nan", "1e30"}) {
    d.upper = text;
    const auto refused = entry.tolvalues_get();
    EXPECT_TRUE(refused && refused->axis == axis::D && refused->field == &AxisFields::upper)
        << text;
  }
  d.upper = "", x.upper = "H7";
  EXPECT_TRUE(entry.tolvalues_get()) << "only a diameter has fits";
  EXPECT_NE(values[0][axis::X], 77);
}

}  // namespace
}  // namespace qt7::test
