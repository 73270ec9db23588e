// Part programs on the simulated machine, started as ./run starts them, against the truth of the
// part.
#include <fcntl.h>
#include <gmock/gmock.h>

#include <regex>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "tests/support/source_text.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class RealParts : public RunningMachine {
 protected:
  RealParts() {
    install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
    install("msgserver", "/u/qt7/xeq/msgserver");
  }
  std::string outcome(const std::string& command, const std::string& typed = "") {
    tree.write("/temp/typed", typed);
    return output_of("cd " + tree("/temp").string() + "; env -u DISPLAY timeout 120 " + command +
                     " < typed 2>&1; echo status $?");
  }

  void switch_on(std::initializer_list<int> items) {
    SettingsFile settings;
    ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
    for (const int item : items) settings.conf[item].set(1);
    ASSERT_EQ(settings.WriteSysConfigFile(kVarel), 1);
  }

  const std::string in_window = built_program("run_in_window") + runner_option;
  const std::string at_machine =
      source_path("sim/runners/at_machine.sh") + " " + built_program("") + runner_option;
};

TEST_F(RealParts, TheExampleIsAlignedByHandAndMeasuredAlone) {
  const std::string said = outcome(in_window + source_path("examples/by_hand.txt"));
  EXPECT_THAT(said, HasSubstr("touch part X Y Z I J K"));
  EXPECT_THAT(said, HasSubstr("bore 25.020, boss 15.980, 45.000 from the bore\n"));
  EXPECT_THAT(said, EndsWith("status 0\n"));
}

// Neither the bore before it nor a feature without its DONE/ answers for another one.
TEST_F(RealParts, EachBoreHasItsOwnHitsOrIsMissing) {
  tree.write("/temp/p.part",
             "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10  25\nbore 150 40 0  0 0 -1  10  25\n");
  tree.write("/temp/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; TIP1, 4
REPORT/FORMAT; MEASURED, BY_AXIS, SCREEN
ON_ERROR/ALL; NEXT, 99
LOOP/START; 3
MOVE/PROBE; 50*LOOP.COUNT, 40, 20
BORE = GEOM/CIRCLE; , INNER, 4, 50*LOOP.COUNT, 40, -5, 20
DONE/;
NEXT = MOVE/PROBE; 50*LOOP.COUNT, 40, 20
REPORT/FEATURE; BORE, D, , SCREEN
LOOP/END;
FILE/WRITE; SCREEN, "%d bad\n", STATUS.BAD
OPEN = GEOM/CIRCLE; , INNER, 4, 150, 40, -5, 20
MOVE/PROBE; 150, 40, 20
MOVE/PROBE; 50, 40, 20
NEW = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20
DONE/;
FILE/WRITE; SCREEN, "X %.3f, D %.3f\n", NEW.X, NEW.D
)");
  EXPECT_THAT(outcome(at_machine + "p.txt"),
              EndsWith("BORE       D      20.000\nBORE        not measured\n"
                       "BORE       D      20.000\n1 bad\nX 50.000, D 20.000\nstatus 0\n"));
}

TEST_F(RealParts, ASheetIsSampledByHandBeforeItsHole) {
  tree.write("/temp/p.part", "sheet 0 0 -3  60 60 -2\ncut cylinder 30 30 -2  0 0 -1  6 1\n");
  tree.write("/temp/p.txt", R"(QUALIFY/DIAMETER; TIP1, 4
H = SHEET_METAL/HOLE; , EXECUTE
MANUAL/HITS; 3
DONE/;
FILE/WRITE; SCREEN, "%.3f at %.3f %.3f %.3f\n", H.D, H.X, H.Y, H.Z
)");
  tree.write("/temp/p.touches", R"(hand 1: touch part 20 20 5  0 0 -1
hand 1: touch part 40 20 5  0 0 -1
hand 1: touch part 30 40 5  0 0 -1
hand 2: touch part 30 30 -2.5  1 0 0
hand 2: touch part 30 30 -2.5  -1 1 0
hand 2: touch part 30 30 -2.5  -1 -1 0
)");
  EXPECT_THAT(outcome(in_window + "p.txt"), EndsWith("12.000 at 30.000 30.000 -2.000\nstatus 0\n"));
}

TEST_F(RealParts, TheBearingPlateGetsASheetThatShowsOneHoleOutOfPlace) {
  for (const char* name : {"/u/qt7/xeq/dotprint", "/u/qt7/xeq/dotprint.exe"})
    install("dotprint", name);
  const std::string plate = in_window + source_path("examples/bearing_plate.txt");
  for (const auto& [typed, serial_number] :
       {std::pair{"", "0017 "}, {"BP 120\n0018\nMiller\n", "0018 "}}) {
    const std::string said = outcome(plate, typed), sheet = tree.read("/temp/printer.prn");
    for (const char* line : {"4 good, 1 bad\n", "printer.prn\n", "status 0\n"})
      EXPECT_THAT(said, HasSubstr(line));
    for (const char* line :
         {serial_number, " 36.011 ", "to hole 3: 103.052 mm\n", "Out of tolerance:      1 "})
      EXPECT_THAT(sheet, HasSubstr(line));
  }
}

TEST_F(RealParts, ACastingThatLiesOffIsAlignedByPassesOverSixPoints) {
  const std::string said = outcome(in_window + source_path("examples/six_points.txt"));
  for (const char* line :
       {"Pass:                 2", "hole at X 30.000 Y 40.000, diameter 16.000\n"})
    EXPECT_THAT(said, HasSubstr(line));
  EXPECT_THAT(said, EndsWith("status 0\n"));
}

// Whoever executes them in turn in the shell has the next one's part on the machine by then.
TEST_F(RealParts, ExamplesOfLowPartsEndHighAndRunOnEitherController) {
  for (const std::string name : {"form_plots", "native_plate", "older_plate"}) {
    std::string program = source_text("examples/" + name + ".txt");
    program = std::regex_replace(program, std::regex("(FORMPLOT/PLOT|ENDOF).*"), "");
    tree.write("/temp/p.part", source_text("examples/" + name + ".part"));
    tree.write("/temp/p.txt", program + "P = COUNTER/READ;\nFILE/WRITE; SCREEN, \"Z %.0f\", P.Z\n");
    EXPECT_THAT(outcome(at_machine + "p.txt"), EndsWith("Z 100\nstatus 0\n")) << name;
  }
}

TEST_F(RealParts, ProbesAreFetchedFromTheRackWhicheverTheLastRunHasLeftOnTheHead) {
  std::string program = source_text("examples/probe_change.txt");
  program.resize(program.find("PROGRAM/PAUSE"));
  tree.write("/temp/p.part", source_text("examples/probe_change.part"));
  tree.write("/temp/p.txt", program + program);
  const std::string bores = "wide bore 24.020, narrow bore 4.012\n";
  EXPECT_THAT(outcome(at_machine + "p.txt"), EndsWith(bores + bores + "status 0\n"));
}

TEST_F(RealParts, TheRacksOwnProgramChangesProbesAndAJamStopsIt) {
  const std::string racks = "/u/qt7/run_data/toolchange/";
  tree.write(racks + "ToolInvList", "NONE\nTHICK\nFINE\n");
  tree.write(racks + "TC_ACR1", R"(TC_ACR1 = SUBROUTINE/START;
X = 280 + 20 * $2
TOOL/RACK; EXTEND
MOVE/PROBE; X, 50, 120
MOVE/PROBE; X, 50, 80
MOVE/PROBE; X, 50, 120
TOOL/RACK; RETRACT
SUBROUTINE/END;
)");
  tree.write(
      "/temp/p.part",
      "plane 0 0 0  0 0 1\nprobe 6\nstation 300 50 80\nprobe 2\nstation 320 50 80\nprobe 4\n");
  tree.write("/temp/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; TIP1, 4
TOOL/CHANGE; FINE
P = GEOM/POINT; YES
MEASURE/; 10,10,2, 0,0,-1
DONE/;
FILE/WRITE; SCREEN, "Z %.3f\n", P.Z
)");
  EXPECT_THAT(outcome(at_machine + "p.txt"), EndsWith("Z -1.000\nstatus 0\n"))
      << "a ball of 2 mm, taken for one of 4";
  if (!own) return;  // the brand's rack has no slide
  tree.write("/temp/p.events", "command 1: rack jam slide\n");
  EXPECT_THAT(outcome(at_machine + "p.txt"),
              testing::AllOf(HasSubstr("rack"), EndsWith("status 1\n")));
  EXPECT_THAT(tree.read("/u/tmp/traffic"), testing::Not(HasSubstr("X30D400")));
}

TEST_F(RealParts, TypedLinesAreTouchesOrReplies) {
  tree.write("/temp/p.part", "sphere 0 0 0 10\nplace 30 40 50\n");
  tree.write(
      "/temp/p.txt",
      "QUALIFY/DIAMETER; TIP1, 4\nN = TEXT/PROMPT;{\nHow many hits?\n}\n"
      "P = GEOM/POINT; YES\nMANUAL/HITS; N\nDONE/;\nFILE/WRITE; SCREEN, \"Z %.3f\\n\", P.Z\n");
  EXPECT_THAT(outcome(in_window + "p.txt", "touch part 0 0 30  0 0 -1\n1\n"),
              EndsWith("Z 60.000\nstatus 0\n"));
  EXPECT_THAT(outcome(in_window + "p.txt", "1"),
              EndsWith("Nobody is there to take hits by hand\nstatus 1\n"));

  tree.write("/temp/p.part", "sphere 0 0 0 10\nplace 30 40\n");
  for (const std::string& runner : {in_window, at_machine})
    EXPECT_THAT(outcome(runner + "p.txt"),
                testing::AllOf(HasSubstr("p.part:2: place needs"), EndsWith("status 1\n")));
  expect_nothing_left();
}

// The tips know their ball and offset only from the reference sphere.
TEST_F(RealParts, QualifiedTipsFindAPinOnTheTurnedTable) {
  switch_on({setting::kRotaryTable, setting::kMotorWrist});
  tree.write("/temp/p.part",
             "cylinder 0 0 0  0 0 1  20 30\ncylinder 60 0 0  0 0 1  5 40\nplace 200 300 0\n"
             "table 200 300 0\nreference 100 100 60 12.5\nprobe 3.98\nwrist 0 0 50\n");
  tree.write("/temp/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; ROUGH, 4
QUALIFY/SETUP; 25, 0, 0, 0
MOVE/WRIST; 0, 0
DOWN = QUALIFY/NEW_TIP; , OUTER, 3, 4, 100,100,60, 25, 0,0,1, 0, 90
DONE/;
MOVE/RELATIVE; 0, 0, 100
HUB = GEOM/CYLINDER; OUTER, 8, 200,300,25, 40, 200,300,10
DONE/;
FILE/WRITE; SCREEN, "hub %.3f\n", HUB.D
MOVE/RELATIVE; 0, 0, 100
MOVE/WRIST; 30, 0
TILTED = QUALIFY/NEW_TIP; , OUTER, 3, 4, 100,125,53.5, 25, 0,0,1, 0, 90
DONE/;
MOVE/RELATIVE; 0, 0, 100
MOVE/TABLE; SHORTEST, 90
PIN = GEOM/CIRCLE; XY_PLANE, OUTER, 4, 200, 240, 35, 10
DONE/;
FILE/WRITE; SCREEN, "pin %.3f %.3f %.3f\n", PIN.X, PIN.Y, PIN.D
MOVE/RELATIVE; 0, 0, 100
AXIS.IJK = FEATURE/SET; 0, 0, 1
QUALIFY/TABLE; HUB, AXIS
SETUP/COMPENSATE; , , ON
TOP = GEOM/POINT; YES
MEASURE/; 260,300,42, 0,0,-1
DONE/;
FILE/WRITE; SCREEN, "top %.3f %.3f %.3f\n", TOP.X, TOP.Y, TOP.Z
MOVE/PROBE; 280, 300, 50
SIDE = GEOM/POINT; YES
MEASURE/; 267,300,35, -1,0,0
DONE/;
FILE/WRITE; SCREEN, "side %.3f %.3f\n", SIDE.X, SIDE.Y
)");
  EXPECT_THAT(outcome(at_machine + "p.txt"),
              EndsWith("hub 40.000\npin 200.000 240.000 10.000\ntop 260.000 300.000 40.000\n"
                       "side 265.000 300.000\nstatus 0\n"))
      << tree.read("/u/tmp/traffic");
}

TEST_F(RealParts, WithoutAPartEveryPatternReadsAsOnTheConsole) {
  tree.write("/temp/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; TIP1, 4
P = GEOM/POINT; YES
MEASURE/; 10,10,5, 0,0,-1
DONE/;
TOP = GEOM/PLANE; 30, 30, +Z, 0,0,3, 90,0,3, 90,20,3, 0,20,3
DONE/;
BORE = GEOM/CIRCLE; TOP, INNER, 4, 50, 40, -5, 20
DONE/;
BALL = GEOM/SPHERE; OUTER, 3, 4, 10,20,30, 25, 0,0,1
DONE/;
SLOT = GEOM/SLOT; TOP, 50,40,-5, 1,0,0, 6, 30, 1
DONE/;
FILE/WRITE; SCREEN, "%.3f %.3f %.3f %.3f %.3f %.3f\n", P.Z, TOP.Z, BORE.D, BALL.D, BALL.Z, SLOT.D
)");
  for (const std::string& runner : {built_program("run_program") + " ", at_machine, in_window})
    EXPECT_THAT(outcome(runner + "p.txt"),
                EndsWith("3.000 3.000 20.000 25.000 30.000 30.000\nstatus 0\n"));
}

TEST_F(RealParts, WithoutAPartTheMachineIsSentWhereItIsWithOne) {
  tree.write("/temp/p.txt", R"(QUALIFY/DIAMETER; TIP1, 4
MOVE/PROBE; 50, 40, 20
BORE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20
DONE/;
FILE/WRITE; SCREEN, "%.3f\n", BORE.D
)");
  for (const char* part : {"", "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10\n"}) {
    tree.write("/temp/p.part", part);
    EXPECT_THAT(outcome(at_machine + "p.txt"), EndsWith("20.000\nstatus 0\n"));
    EXPECT_THAT(tree.read("/u/tmp/traffic"), HasSubstr(" 62.0000,40.0000,-5.0000,")) << part;
  }
}

// Raw lines, as the processes open them.
class Line {
 public:
  explicit Line(const char* role) {
    PortEntry port;
    EXPECT_GE(PORTgetcodes(role, port), 0) << role;
    line_ = open(real_path(port.device.view()).c_str(), O_RDWR | O_NOCTTY);
  }
  ~Line() { close(line_); }
  std::string ask(const std::string& question) const {
    std::string answer;
    if (write(line_, question.data(), question.size()) < 0) return answer;
    for (char byte; !answer.ends_with('\n') && read(line_, &byte, 1) == 1;) answer += byte;
    return answer;
  }

 private:
  int line_;
};

TEST_F(RealParts, TheSimulationTakesItsPlaceInTheTreeAndItsPartLater) {
  tree.write("/temp/a b.part", "plane 0 0 7  0 0 1");
  tree.write("/temp/script",
             "command 2: part " + tree("/temp/a b.part").string() + "\ncommand 3: hangup\n");
  name_controller("T&K");
  start("brand_machine", {"--script", tree("/temp/script")});
  ASSERT_TRUE(wait_for([&] { return std::filesystem::exists(tree("/dev/M_SERVO")); }));
  EXPECT_EQ(PORTgettype("SERVO"), kVarel);
  EXPECT_EQ(Line("PCHANGER").ask("S\r"), "Y0\r\n");

  const Line controller("SERVO");
  const std::string touch = "PROBE 1,2,6,0,0,0,1\r\n";
  EXPECT_THAT(controller.ask(touch), HasSubstr(",6.0000,"));
  EXPECT_THAT(controller.ask(touch), HasSubstr(",7.0000,"));
  EXPECT_EQ(controller.ask(touch), "");
}

}  // namespace
}  // namespace qt7::test
