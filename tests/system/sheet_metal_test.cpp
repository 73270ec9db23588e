// Sheet metal on the simulated machine: a bent bracket that lies off its place, against its truth.
// A run fails when the probe runs into the part.
#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

using testing::EndsWith;

std::string example(const std::string& extension) {
  std::stringstream text;
  text << std::ifstream(source_path("examples/sheet_metal" + extension)).rdbuf();
  return text.str();
}

std::string replaced(std::string text, const std::string& old, const std::string& by) {
  return text.replace(text.find(old), old.size(), by);
}

class SheetMetalPart : public RunningMachine, public testing::WithParamInterface<const char*> {
 protected:
  std::string measure(const std::string& program, const std::string& more_of_part = "") {
    tree.write("/temp/p.txt", replaced(program, "BALL, 4", "BALL, " + ball));
    tree.write("/temp/p.part", example(".part") + "probe " + ball + "\n" + more_of_part);
    return output_of("cd " + tree("/temp").string() + "; env -u DISPLAY timeout 200 " +
                     source_path("sim/runners/at_machine.sh") + " " + built_program("") +
                     runner_option + "p.txt < /dev/null 2>&1; echo status $?");
  }
  // Tip and alignment of the example.
  static std::string preamble() {
    const std::string text = example(".txt");
    return text.substr(0, text.find("MOVE/PROBE"));
  }

  const std::string ball = GetParam();
};

TEST_P(SheetMetalPart, EveryFeatureIsFoundTwoMillimetresLower) {
  EXPECT_THAT(measure(example(".txt")),
              EndsWith("surface at 30.000 90.000 -2.000\n"
                       "edge at 30.000 99.800 -2.000\n"
                       "hole 12.020 at 30.200 29.900 -2.000\n"
                       "slot 10.04 x 30.04 at 70.00 30.20 -2.00\n"
                       "stud 8.030 at 115.100 30.200 -2.000\n"
                       "hole in the flange 16.040 at 169.82 50.00 -12.67\n"
                       "status 0\n"));
}

TEST_P(SheetMetalPart, TheShaftTouchesWithTheBallUnderTheSheet) {
  const std::string program = preamble() + R"(
SHEET_METAL/SHAFT; , 0, 0, 1, 1.5, 9
SETUP/DEFAULT; NO
MOVE/PROBE; 30, 90, 30
TOP = SHEET_METAL/SURFACE; , EXECUTE, , 30, 90, 0, 0, 0, 1
DONE/;
MOVE/PROBE; 30, 110, 10
RIM = SHEET_METAL/EDGE; , EXECUTE, ZX_PLANE, 30, 100, 0, 1, 0, 0
DONE/;
MOVE/RELATIVE; 0, 0, 30
MOVE/PROBE; 39, 30, 20
HOLE = SHEET_METAL/HOLE; , EXECUTE, 4, 30, 30, 0, 0, 0, 1, 12
DONE/;
MOVE/RELATIVE; 0, 0, 30
MOVE/PROBE; 88, 30, 20
OBLONG = SHEET_METAL/SLOT; , EXECUTE, 6_POINTS, , 70, 30.2, 0, 0, 0, 1, 1, -0.01, 0, 10, 30
DONE/;
MOVE/RELATIVE; 0, 0, 40
MOVE/PROBE; 179, 50, 25
SETUP/DEFAULT; YES
EYE = SHEET_METAL/HOLE; , EXECUTE, 4, 169.82, 50, -10.67, 0.5, 0, 0.866, 16, 0
DONE/;
MOVE/RELATIVE; 0, 0, 30
FILE/WRITE; SCREEN, "edge %.3f %.3f, direction %.3f\n", RIM.X, RIM.Y, RIM.J
FILE/WRITE; SCREEN, "hole %.3f at %.3f %.3f %.3f\n", HOLE.D, HOLE.X, HOLE.Y, HOLE.Z
FILE/WRITE; SCREEN, "slot %.2f x %.2f at %.2f %.2f %.2f\n", OBLONG.R, OBLONG.D, OBLONG.X, OBLONG.Y, OBLONG.Z
FILE/WRITE; SCREEN, "slanting hole at %.1f %.1f %.1f\n", EYE.X, EYE.Y, EYE.Z
)";
  EXPECT_THAT(measure(program, "shaft 1.5 50\n"),
              EndsWith("edge 30.000 99.800, direction 1.000\n"
                       "hole 12.020 at 30.200 29.900 -2.000\n"
                       "slot 10.04 x 30.04 at 70.00 30.20 -2.00\n"
                       "slanting hole at 169.8 50.0 -12.7\n"
                       "status 0\n"));
}

TEST_P(SheetMetalPart, OlderProgramsFindTheirNominalFeatures) {
  const std::string program = preamble() + R"(
NOMINAL/AFFIX; BEFORE, N
NHOLE = NOMINAL/CIRCLE; 30, 30, 0, 0, 0, 1, 6
NOBLONG = NOMINAL/SLOT; 0, 70, 30, 0, 0, 0, 1, 1, 0, 0, 10, 30
NFOOT = NOMINAL/CYLINDER; 115, 30, 0, 0, 0, 1, 8, OUTER, 15
NHEAD = NOMINAL/CYLINDER; 115, 30, 15, 0, 0, 1, 8, OUTER, 13
MOVE/PROBE; 30, 30, 30
HOLE = METAL/NOMHOLE; 4, 3, 1
DONE/;
MOVE/RELATIVE; 0, 0, 30
OBLONG = METAL/NOMSLOT; 3, 1
DONE/;
MOVE/RELATIVE; 0, 0, 30
FOOT = METAL/NOMSTUD; 8, 3, 1
DONE/;
MOVE/RELATIVE; 0, 0, 30
HEAD = METAL/NOMSTUD; 6, 2, 3
DONE/;
FILE/WRITE; SCREEN, "hole %.3f at %.3f %.3f %.3f\n", HOLE.D, HOLE.X, HOLE.Y, HOLE.Z
FILE/WRITE; SCREEN, "slot %.2f x %.2f at %.2f %.2f %.2f\n", OBLONG.R, OBLONG.D, OBLONG.X, OBLONG.Y, OBLONG.Z
FILE/WRITE; SCREEN, "foot %.3f at %.3f %.3f %.3f\n", FOOT.D, FOOT.X, FOOT.Y, FOOT.Z
FILE/WRITE; SCREEN, "head %.3f at %.3f %.3f %.3f\n", HEAD.D, HEAD.X, HEAD.Y, HEAD.Z
)";
  EXPECT_THAT(measure(program), EndsWith("hole 12.020 at 30.200 29.900 -2.000\n"
                                         "slot 10.04 x 30.04 at 70.00 30.20 -2.00\n"
                                         "foot 8.030 at 115.100 30.200 -2.000\n"
                                         "head 8.030 at 115.100 30.200 13.000\n"
                                         "status 0\n"));
}

INSTANTIATE_TEST_SUITE_P(Ball, SheetMetalPart, testing::Values("2", "4", "8"),
                         [](const auto& ball) { return ball.param; });

}  // namespace
}  // namespace qt7::test
