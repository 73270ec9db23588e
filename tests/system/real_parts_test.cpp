// Part programs on the simulated machine, started as ./run starts them, against the truth of the
// part.
#include <gmock/gmock.h>

#include "qt7/foundation/settings.h"
#include "qt7/foundation/settings_file.h"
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

  const std::string in_window = built_program("run_in_window") + " ";
  const std::string at_machine =
      source_path("sim/runners/at_machine.sh") + " " + built_program("") + " ";
};

TEST_F(RealParts, TheExampleIsAlignedByHandAndMeasuredAlone) {
  const std::string said = outcome(in_window + source_path("examples/by_hand.txt"));
  EXPECT_THAT(said, HasSubstr("touch part X Y Z I J K"));
  EXPECT_THAT(said, EndsWith("bore 25.020, boss 15.980, 45.000 from the bore\nstatus 0\n"));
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
FILE/WRITE; SCREEN, "%.3f %.3f %.3f %.3f %.3f\n", P.Z, TOP.Z, BORE.D, BALL.D, BALL.Z
)");
  for (const std::string& runner : {built_program("run_program") + " ", at_machine})
    EXPECT_THAT(outcome(runner + "p.txt"),
                EndsWith("3.000 3.000 20.000 25.000 30.000\nstatus 0\n"));
}

}  // namespace
}  // namespace qt7::test
