// Scans are learned at the machine, over old ones too, and what was learned runs.
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr const char* kNominal = "/u/qt7/part/PLATE/contour/S.NOM";
const std::string kCall = "SCAN/PROFILE; S, ZX_PLANE\n";
constexpr const char* kOld =
    "S.NOM = SCAN/START;\n! as it was typed\nSCAN/SETUP; METRIC, PROFILE\n"
    "SETUP/MEASUREMENT; DCC, AUTO_ON\n"
    "MEAS/;   10, 20, 2, 0, 0, -1\nSCAN/END;\n";

class LearnedScans : public LearnSitting {
 protected:
  // The learn macro goes on with the given lines.
  void begin(const std::string& lines, const std::string& script = "") {
    write_macro("LEARN.MAC",
                "QUALIFY/DIAMETER; TIP1, 4\nA = DEFINE/POINT; 0, 5, 0\n"
                "B = DEFINE/POINT; 10, 5, 0\n" +
                    lines);
    write_macro("SCAN_1.MAC", "L = SCAN/LINE; 3, 1, 0, A, B, B, YES\n");
    start_with_part(std::string(kPlate) + "probe 4\n", script);
    request_learning();
  }
  void answer_box(const char* box, const char* button, const char* row = nullptr) {
    await(box);
    if (row) press(row);
    picture(std::string("scan-") + box);
    press((std::string(box) + '/' + button).c_str());
  }
  void scan_line() {
    press("SCAN_1");
    answer_box("ScanExecStart", "OK");
  }
  void after_miss(const char* choice = nullptr) { answer_box("SCAN", "OK", choice); }
  void finish() {
    press("SCAN_OK");
    await_sight("SCAN_OK", false);
  }
  // X of the points in a scan file.
  std::string points_in(const std::string& path) {
    const std::string text = tree.read(path);
    const std::regex point("MEAS/; *([-0-9.]+)");
    std::string found;
    for (std::sregex_iterator at(text.begin(), text.end(), point), end; at != end; ++at)
      found += std::to_string(std::lround(std::stod((*at)[1]))) + ' ';
    return found;
  }
};

TEST_F(LearnedScans, ScreenshotALineIsResumedAndTheLearnedScanRuns) {
  begin("MOVE/PROBE; 0, 5, 20\n" + kCall, "touch 3: miss\n");
  await_hits(0);
  EXPECT_FALSE(hands.sees("SCAN_OK") || hands.sees("SCAN_5"));
  scan_line();
  after_miss();
  answer_box("ScanExecStart", "OK");
  await_hits(5);
  touch_all({"14 5 5  0 0 -1", "17 5 5  0 0 -1"}, 5);
  picture("scan-acquisition");
  press("SCAN_CLEAR");
  await_hits(6);
  finish();
  EXPECT_THAT(end_learning(), HasSubstr("\nSCAN/PROFILE; S, ZX_PLANE, OPEN\nENDOF"));
  EXPECT_EQ(points_in(kNominal), "0 3 6 9 10 14 ") << tree.read(kNominal);

  execute("MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nSETUP/MEASUREMENT; DCC, AUTO_ON\n" +
          tree.read(kText));
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(points_in("/u/qt7/part/PLATE/contour/S.001"), "0 3 6 9 10 14 ");
}

TEST_F(LearnedScans, ARunLeavesTheLastFeatureBeforeItScans) {
  begin(
      "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 50, 40, 20\n"
      "HOLE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\nDONE/;\n");
  await("learn_entry");
  jog("50 40 30"), jog("0 5 30");
  key_in("SCAN/PROFILE; S, ZX_PLANE");
  await_hits(0);
  touch_all({"0 5 5  0 0 -1"});
  finish();
  EXPECT_THAT(end_learning(), HasSubstr("\nDONE/;\nMOVE/PROBE; 50, 34.54, 30\n"
                                        "MOVE/PROBE; 0, 5, 30\nSCAN/PROFILE;"));
}

TEST_F(LearnedScans, ARunLeavesThePocketThatItHasScannedBeforeTheNextScan) {
  begin("MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nMOVE/PROBE; 50, 40, 20\n" + kCall);
  await_hits(0);
  touch_all({"50 40 -5  -1 0 0", "50 40 -5  1 0 0"});
  finish();
  jog("50 40 30"), jog("0 5 30");
  key_in("SCAN/PROFILE; T, ZX_PLANE");
  await_hits(0);
  touch_all({"0 5 5  0 0 -1"});
  finish();
  jog("0 5 30"), jog("50 40 30"), jog("50 40 -5");
  key_in("SCAN/PROFILE; S, ZX_PLANE");
  answer_box("PROFILE", "OK");
  answer_box("ProExecStart", "EXEC_YES");
  EXPECT_TRUE(wait_for([&] { return !points_in("/u/qt7/part/PLATE/contour/S.001").empty(); }));
  await_sight("keyIN");
  jog("50 40 40");
  learn("MOVE/PROBE; 0, 40, 40");
  EXPECT_THAT(end_learning(),
              testing::AllOf(HasSubstr("S, ZX_PLANE, OPEN\nMOVE/PROBE; 50, 40, 30\n"
                                       "MOVE/PROBE; 0, 5, 30\nSCAN/PROFILE; T"),
                             HasSubstr("S, ZX_PLANE\nMOVE/PROBE; 50, 40, 40\nMOVE/PROBE; 0, 40")));
}

TEST_F(LearnedScans, AFailedLineIsGivenUpBegunAgainOrEnded) {
  begin("MOVE/PROBE; 0, 5, 20\n" + kCall,
        "touch 2: miss\ntouch 4: miss\ntouch 6: miss\ntouch 9: miss\n");
  await_hits(0);
  touch_all({"0 5 5  0 0 -1"});
  scan_line();
  after_miss("Begin again: all of the PROFILE");
  await_hits(0);
  scan_line();
  after_miss("Give up this scan line");
  await_hits(0);
  scan_line();
  after_miss("Measure this scan line again");
  answer_box("ScanExecStart", "OK");
  after_miss("End this scan line here");
  await_hits(2);
  finish();
  EXPECT_THAT(end_learning(), testing::ContainsRegex("20\nSCAN/PROFILE;[^\n]*\nENDOF"));
  EXPECT_EQ(points_in(kNominal), "0 3 ");
  EXPECT_THAT(tree.read(kNominal), testing::EndsWith("DONE/;\n SCAN/END;\n"));
}

TEST_F(LearnedScans, TheEscapeKeyNeitherStartsNorRepeatsAScan) {
  begin("MOVE/PROBE; 0, 5, 20\n" + kCall, "touch 2: miss\n");
  await_hits(0);
  press("SCAN_1");
  await("ScanExecStart");
  strike("ScanExecStart/OK", "Escape");
  await("arg_popup", "(-197)");
  press("argOK");
  answer_box("ScanExecStart", "OK");
  await("SCAN");
  strike("SCAN/OK", "Escape");
  at_machine("");  // the key has been served by then
  press("End this scan line here");
  press("SCAN/OK");
  await_hits(1);
  finish();
  end_learning();
  EXPECT_EQ(points_in(kNominal), "0 ");
}

TEST_F(LearnedScans, TypedPointsMovesAndFeaturesAreLearnedOnce) {
  write_macro("SCAN_3.MAC",
              "MOVE/PROBE; 20, 5, 9\nMEASURE/; 20, 5, 2, 0, 0, -1\nMEASURE/; 23, 5, 2, 0, 0, -1\n"
              "RECALL/FEATURE; B\n");
  begin(kCall);
  await_hits(0);
  fill("measTEXT", "The front edge");
  press("SCAN_3");
  await_hits(3);
  finish();
  end_learning();
  EXPECT_EQ(points_in(kNominal), "20 23 ");
  EXPECT_THAT(
      tree.read(kNominal),
      testing::ContainsRegex("START;\n TEXT/WRITE;.*The front edge.*SETUP; METRIC, PROFILE.*"
                             "DIAMETER; 4.*MOVE.*FEATURE; B\n SCAN/POINT; [A-Z_]*, 10, 5"));
}

TEST_F(LearnedScans, ScreenshotTheShippedMacrosLeadToAScanByHand) {
  begin("#RUN SC_SURFACE\n");
  std::filesystem::remove(tree("/u/qt7/usr_data/macro/english/SCAN_1.MAC"));
  await("arg_popup");
  fill("fdkeybd-1", "S");
  press("argOK");
  await_hits(0);
  press("SCAN_1");
  await("inputscreen");
  press("aOK");
  await("arg_popup", "SCAN/MANUAL");
  fill("fdkeybd-2", "5");
  press("argOK");
  answer_box("ScanExecStart", "OK");
  await("scan_manage");
  picture("scan-by-hand");
  for (const char* x : {"10", "13", "16", "19", "22"})
    for (int twice = 0; twice < 2; ++twice) at_machine(std::string("jog ") + x + " 5 2\n");
  at_machine("done\n");
  await("measure");
  finish();
  EXPECT_THAT(end_learning(), HasSubstr("SCAN/SURFACE; S\n"));
  EXPECT_THAT(points_in(kNominal), HasSubstr("10 16 22 ")) << tree.read(kNominal);

  execute(tree.read(kText));
  await("MeasureScreen", "Next place:  X 1");
  picture("scan-by-hand-again");
}

TEST_F(LearnedScans, TheShippedButtonsAddAGridAMoveAPointAndAFeature) {
  begin(
      "C = DEFINE/POINT; 10, 9, 0\nD = DEFINE/POINT; 0, 9, 0\nMOVE/PROBE; 0, 5, 20\nSCAN/SURFACE; "
      "S\n",
      "touch 5: miss\n");
  std::filesystem::remove(tree("/u/qt7/usr_data/macro/english/SCAN_1.MAC"));
  await_hits(0);
  press("SCAN_1");
  await("inputscreen");
  press("aSELECT-0-2");
  await("inputscreen");  // again, and now it says that the corners come first
  EXPECT_TRUE(hands.sees("aDISPLAYform"));
  picture("scan-grid");
  press("aOK");
  await("arg_popup", "SCAN/GRID");
  for (int field = 1; const char* value : {"5", "4", "A", "B", "C", "D"})
    fill("fdkeybd-" + std::to_string(field++), value);
  press("argOK");
  answer_box("ScanExecStart", "OK");
  after_miss();
  answer_box("ScanExecStart", "OK");
  await_hits(6);

  press("SCAN_3");
  await("move_manage");
  at_machine("jog 20 5 9\n"), at_machine("");
  press("autoOK");
  await_hits(6);
  press("SCAN_2");
  await("inputscreen");
  for (int field = 0; const char* value : {"20", "5", "2", "0", "0", "-1"})
    fill("aKEYIN-" + std::to_string(field++), value);
  press("aOK");
  await_hits(7);
  press("SCAN_4");
  await("inputscreen");
  press("aMULTIPLE");
  press("aOK");
  await_hits(8);
  finish();
  end_learning();
  const std::string nominal = tree.read(kNominal);
  EXPECT_EQ(points_in(kNominal), "0 5 10 10 5 0 20 ") << nominal;
  EXPECT_THAT(nominal, testing::ContainsRegex("DONE/;\n MOVE/PROBE; *20, 5, 9.*RECALL/FEATURE"));

  execute("MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\n" + tree.read(kText));
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(points_in("/u/qt7/part/PLATE/contour/S.001"), "0 5 10 10 5 0 20 ");
}

TEST_F(LearnedScans, ScreenshotAnOldScanOutlastsEveryEndButOk) {
  tree.write(kNominal, kOld);
  begin(kCall);
  answer_box("PROFILE", "OK", "OVERWRITE");
  await_hits(0);
  touch_all({"14 5 5  0 0 -1"});
  press("SCAN_RESET");
  await("msg_manage"), press("msgOK");
  answer_box("PROFILE", "OK", "OVERWRITE");
  await_hits(0);
  press("SCAN_ESC");
  await("msg_manage"), press("msgOK");
  await_sight("SCAN_ESC", false);
  EXPECT_EQ(tree.read(kNominal), kOld);

  key_in("SCAN/PROFILE; S, ZX_PLANE");
  answer_box("PROFILE", "OK", "APPEND");
  answer_box("ProExecStart", "EXEC_NO");
  await_hits(1);
  touch_all({"14 5 5  0 0 -1"}, 1);
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_EQ(tree.read(kNominal), kOld);
  EXPECT_THAT(learned_text(), Not(HasSubstr("SCAN/")));
}

TEST_F(LearnedScans, AnOldScanIsRunOrAddedTo) {
  tree.write(kNominal, kOld);
  begin("UNITS/INCH;\n" + kCall + kCall);
  answer_box("PROFILE", "OK");
  answer_box("ProExecStart", "EXEC_YES");
  answer_box("PROFILE", "OK", "APPEND");
  EXPECT_EQ(points_in("/u/qt7/part/PLATE/contour/S.001"), "10 ");
  EXPECT_EQ(tree.read(kNominal), kOld);
  answer_box("ProExecStart", "EXEC_YES");
  await_hits(1);
  touch_all({"14 5 5  0 0 -1"}, 1);
  finish();
  const std::string learned = end_learning();
  EXPECT_TRUE(std::regex_search(learned, std::regex("(SCAN/PROFILE;.*\n){2}ENDOF"))) << learned;
  EXPECT_EQ(points_in(kNominal), "10 14 ") << tree.read(kNominal);
  EXPECT_THAT(tree.read(kNominal), HasSubstr("SCAN/DIAMETER; 4,"));
}

TEST_F(LearnedScans, AnOldScanThatBeginsAgainIsMeasuredWhole) {
  const std::string old =
      "S.NOM = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE\n SETUP/MEASUREMENT; DCC, AUTO_ON\n"
      " MOVE/PROBE; 0, 5, 20\nL = SCAN/LINE; 3, 1, 0, A, B, B, YES\n DONE/;\n SCAN/END;\n";
  tree.write(kNominal, old);
  begin(kCall + kCall, "touch 3: miss\ntouch 11: miss\n");
  for (const char* choice : {"Measure this scan line again", "Begin again: all of the PROFILE"}) {
    answer_box("PROFILE", "OK");
    answer_box("ProExecStart", "EXEC_YES");
    after_miss(choice);
  }
  end_learning();
  for (const char* measured : {"S.001", "S.002"})
    EXPECT_EQ(points_in(std::string("/u/qt7/part/PLATE/contour/") + measured), "0 3 6 9 10 ");
  EXPECT_EQ(tree.read(kNominal), old);
}

}  // namespace
}  // namespace qt7::test
