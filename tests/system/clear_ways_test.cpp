// Where the probe goes by itself: a run fails when it runs into the part.
#include <gmock/gmock.h>

#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

using testing::EndsWith;

class ClearWays : public RunningMachine {
 protected:
  std::string measure(const std::string& part, const std::string& program) {
    tree.write("/temp/p.part", part);
    tree.write("/temp/p.txt", "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\n" + program);
    return output_of("cd " + tree("/temp").string() + "; env -u DISPLAY timeout 200 " +
                     source_path("sim/runners/at_machine.sh") + " " + built_program("") +
                     runner_option + "p.txt < /dev/null 2>&1; echo status $?");
  }
};

TEST_F(ClearWays, TheProbeLeavesAFaceThatStandsProud) {
  EXPECT_THAT(measure("plane 0 0 4  0 0 1\n", R"(QUALIFY/DIAMETER; TIP1, 4
SETUP/MOTION; , , , 10, 2.54
MOVE/PROBE; 10, 10, 30
FACE = GEOM/PLANE; 30, 30, +Z, 0,0,0, 60,0,0, 60,40,0, 0,40,0
DONE/;
FILE/WRITE; SCREEN, "Z %.3f\n", FACE.Z
)"),
              EndsWith("Z 4.000\nstatus 0\n"));
}

// Each feature leaves the probe where the next one's straight way would lead through it.
TEST_F(ClearWays, PatternsBeginBesideWhatTheyMeasure) {
  EXPECT_THAT(measure("plane 0 0 0  0 0 1\n"
                      "cylinder 40 40 0  0 0 1  10 40\n"
                      "sphere 100 40 30 10\n"
                      "cone 160 40 0  0 0 1  15 8 30\n"
                      "cylinder 70 100 13  1 0 0  10 70\n"
                      "cut cone 40 100 0  0 0 -1  15 8 30\n",
                      R"(QUALIFY/DIAMETER; TIP1, 4
MOVE/PROBE; 40, 70, 30
RING = GEOM/CIRCLE; , OUTER, 4, 40,40,10, 20
DONE/;
BOSS = GEOM/CYLINDER; OUTER, 8, 40,40,25, 20, 40,40,10
DONE/;
SETUP/DEFAULT; NO
RING = GEOM/CIRCLE; , OUTER, 4, 40,40,20, 20, 60, 330
DONE/;
SETUP/DEFAULT; YES
FILE/WRITE; SCREEN, "ring %.3f, boss %.3f\n", RING.D, BOSS.D
MOVE/RELATIVE; 0, 0, 60
MOVE/PROBE; 100, 40, 80
BALL = GEOM/SPHERE; OUTER, 3, 4, 100,40,30, 20, 0,0,1
DONE/;
BALL = GEOM/SPHERE; OUTER, 3, 4, 100,40,30, 20, 0,0,1
DONE/;
BALL = GEOM/SPHERE; OUTER, 2, 4, 100,40,30, 20, 0,0,1, 45, 90
DONE/;
FILE/WRITE; SCREEN, "ball %.3f\n", BALL.D
MOVE/RELATIVE; 0, 0, 60
MOVE/PROBE; 180, 40, 60
MOVE/PROBE; 180, 40, 5
OUTER = GEOM/CONE; OUTER, 8, 160,40,25, 18.333, 160,40,5, 27.667
DONE/;
MOVE/RELATIVE; 0, 0, 60
MOVE/PROBE; 40, 100, 60
MOVE/PROBE; 40, 100, -24
INNER = GEOM/CONE; INNER, 8, 40,100,-5, 27.667, 40,100,-25, 18.333
DONE/;
FILE/WRITE; SCREEN, "cones %.2f %.2f\n", OUTER.A, INNER.A
MOVE/PROBE; 40, 100, 60
MOVE/PROBE; 90, 100, 60
LYING = GEOM/CYLINDER; OUTER, 12, 90,100,13, 20, 120,100,13, 0, 180
DONE/;
LYING = GEOM/CYLINDER; OUTER, 12, 90,100,13, 20, 120,100,13, 0, 180
DONE/;
FILE/WRITE; SCREEN, "shaft %.3f\n", LYING.D
)"),
              EndsWith("ring 20.000, boss 20.000\nball 20.000\ncones 26.27 26.27\nshaft 20.000\n"
                       "status 0\n"));
}

TEST_F(ClearWays, PointsAreTouchedFromOutside) {
  EXPECT_THAT(measure("block 0 0 -30  100 60 0\ncut cylinder 50 30 0  0 0 -1  15 30\n"
                      "place 300 100 0  90\n",
                      R"(QUALIFY/DIAMETER; TIP1, 4
ALIGN/MOVE; 300, 100, 0
ALIGN/ROTATE; 90, Z_AXIS
MOVE/PROBE; 10, 10, 30
LINE = GEOM/3D_LINE;
GENERATE/LINE; , 10,10,0, 90,10,0, 3
DONE/;
MOVE/PROBE; 120, 20, 30
SHEET_METAL/SHAFT; , 0, 0, 1, 4, 0
RIM = SHEET_METAL/EDGE; , , X_AXIS, 100,20,-5, 1,0,0
DONE/;
MOVE/PROBE; 120, 20, 30
MOVE/PROBE; -20, 20, 30
BACK = SHEET_METAL/EDGE; , , X_AXIS, 0,20,-5, -1,0,0
DONE/;
FILE/WRITE; SCREEN, "line at %.3f, edges %.3f %.3f\n", LINE.Z, RIM.X, BACK.X
MOVE/PROBE; -20, 20, 30
MOVE/PROBE; 50, 30, 30
UNITS/INCH;
MOVE/PROBE; 1.9685, 1.1811, -0.5906
BORE = GEOM/CYLINDER;
GENERATE/ROUND; 38105, 1.9685,1.1811,-0.5906, 0,0,1, 1.1811, , OUTWARD, 8
DONE/;
FILE/WRITE; SCREEN, "bore %.3f\n", BORE.D
)"),
              EndsWith("line at 0.000, edges 100.000 0.000\nbore 1.181\nstatus 0\n"));
}

}  // namespace
}  // namespace qt7::test
