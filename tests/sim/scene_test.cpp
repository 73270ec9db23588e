// Parts and probes as a ".part" file gives them, against touches worked out by hand.
#include <gmock/gmock.h>

#include "sim/machine/part/contact.h"
#include "sim/machine/part/part_file.h"

namespace qt7::sim {
namespace {

constexpr double kNothing = -1;
constexpr Vec3 kDown(0, 0, -1), kRight(1, 0, 0), kLeft(-1, 0, 0), kBack(0, 1, 0);

Scene scene_of(const std::string& text) {
  Scene scene;
  EXPECT_EQ(read_part_text("probe 2\n" + text, "test", scene), "");
  return scene;
}

double way_to_touch(const Scene& scene, const Pose& from, const Vec3& direction) {
  const auto clearance = [&](double way) {
    Pose pose = from;
    pose.at = from.at + way * unit(direction);
    return scene.clearance(pose);
  };
  return first_contact(clearance, 100).value_or(kNothing);
}

struct Touch {
  const char* what;
  std::string scene;
  Pose from;
  Vec3 direction;
  double way;
};

void expect_touches(std::initializer_list<Touch> touches) {
  for (const Touch& touch : touches)
    EXPECT_NEAR(way_to_touch(scene_of(touch.scene), touch.from, touch.direction), touch.way, 2e-5)
        << touch.what;
}

const std::string kBlock = "block 0 0 -20  100 60 0\n";
const std::string kSheet = "sheet 0 0 -1  100 60 0  60 90 4\n";

TEST(Scene, PlanesBoresAndSpheresCountInAnyOrder) {
  const std::string plate =
      "sphere 50 50 40 5\nbore 50 50 0  0 0 -1  10 30\nplane 0 0 0  0 0 1  # the top\n";
  expect_touches({
      {"plane", plate, {{20, 20, 10}}, kDown, 9},
      {"wall of the bore", plate, {{50, 50, -5}}, {0.6, 0.8, 0}, 9},
      {"bottom of the bore", plate, {{50, 50, 10}}, kDown, 39},
      {"sphere above the bore", plate, {{20, 50, 40}}, kRight, 24},
      {"past everything", plate, {{20, 20, 10}}, kRight, kNothing},
  });
}

TEST(Scene, ABallTouchesWhereItsSurfaceMeetsThePart) {
  const std::string pocket = kBlock + "cut block 20 20 -5  40 40 0\n";
  const std::string slot = kBlock + "cut slot 20 30 0  50 30 0  0 0 -1  4 20\n";
  const std::string cam = "cam 0 0 0  30 0 0  0 0 1  20 5 10\n";
  const std::string curved = "curved -50 -50 -30  50 50 0  100 -200\n";
  const Vec3 flank(0.5, std::sqrt(0.75), 0), slope = unit({0.3, -0.1, 1});
  expect_touches({
      {"around an edge", kBlock, {{-0.6, 30, 10}}, kDown, 9.2},
      {"past an edge", kBlock, {{-1.01, 30, 10}}, kDown, kNothing},
      {"rim of a bore", kBlock + "bore 50 30 0  0 0 -1  10", {{59.4, 30, 10}}, kDown, 9.2},
      {"into a flush pocket", pocket, {{30, 30, 10}}, kDown, 14},
      {"its wall", pocket, {{30, 30, -1.5}}, kRight, 9},
      {"into a step", kBlock + "cut block 0 0 -5  10 60 0", {{-10, 30, -2}}, kRight, 19},
      {"boss", kBlock + "cylinder 50 30 0  0 0 1  8 12", {{20, 30, 5}}, kRight, 21},
      {"boss in a pocket", pocket + "cylinder 30 30 -5  0 0 1  3 4", {{30, 30, 10}}, kDown, 10},
      {"a cut spares the boss above",
       kBlock + "block 0 0 5  100 60 9\ncut block 20 20 -5  40 40 0",
       {{30, 30, 2}},
       {0, 0, 1},
       2},
      {"cone", "cone 0 0 0  0 0 1  10 4 8", {{20, 0, 4}}, kLeft, 13 - 1.25},
      {"countersink",
       kBlock + "cut cone 50 30 0  0 0 -1  5 0 5",
       {{50, 30, 5}},
       kDown,
       10 - M_SQRT2},
      {"hollow sphere", kBlock + "cut sphere 50 30 0 10", {{50, 30, 0}}, {0, 3, -4}, 9},
      {"end of a slot", slot, {{30, 30, -5}}, kRight, 23},
      {"side of a slot", slot, {{30, 30, -5}}, kBack, 3},
      {"through a slot", slot, {{30, 30, 5}}, kDown, kNothing},
      {"nose of a cam", cam, {{50, 0, 5}}, kLeft, 14},
      {"flank of a cam", cam, {Vec3(10, 0, 5) + 30 * flank}, -flank, 14},
      {"saddle", curved, {Vec3(30, 20, -3.5) + 8 * slope}, -slope, 7},
      {"sheet", kSheet, {{30, 30, 10}}, kDown, 9},
      {"its edge", kSheet, {{30, -5, -0.5}}, kBack, 4},
      {"its bend", kSheet, {Vec3(60, 30, -5) + Vec3(12, 0, 16)}, {-3, 0, -4}, 14},
      {"inside its flange", kSheet, {{40, 30, -20}}, kRight, 23},
      {"end of its flange", kSheet, {{64.5, 30, -60}}, {0, 0, 1}, 14 + 4.5 * M_PI_2},
      {"a flange bent up", "sheet 0 0 -1  100 60 0  60 -90 4", {{40, 30, 20}}, kRight, 23},
  });
}

TEST(Scene, ThePartLiesWhereItIsPlacedAndTurnsWithTheTable) {
  const std::string ball = "sphere 30 0 0 5\nreference 0 80 0 10\n";
  const std::string turned = ball + "place 100 50 20  90\n";
  expect_touches({
      {"turned and shifted", turned, {{100, 80, 40}}, kDown, 14},
      {"tilted first", ball + "place 0 0 0  90 -90", {{0, 0, 50}}, kDown, 14},
      {"the reference sphere stays", turned, {{0, 80, 20}}, kDown, 9},
      {"clockwise off centre", ball + "table 10 5 0", {{5, -15, 20}, 90}, kDown, 14},
      {"without a table", ball, {{30, 0, 20}, 90}, kDown, 14},
      {"warm", "block 0 0 0 200 10 10\nwarm 40 23", {{250, 5, 5}}, kLeft, 49 - 0.092},
      {"long scales", "plane 200 0 0 1 0 0\nscale 100 0 0", {{250, 0, 0}}, kLeft, 49 - 0.0201},
  });
}

TEST(Scene, TheTipFollowsTheWristAndTheShaftTouchesToo) {
  const std::string top = "plane 0 0 0  0 0 1\n", shaft = "probe 4\nshaft 1 30\n";
  const std::string hole = kSheet + "cut cylinder 30 30 0  0 0 -1  5 1\n" + shaft;
  const double tilt = 15 / RADI;
  expect_touches({
      {"ball and offset", top + "probe 6  1 2 -40", {{0, 0, 50}}, kDown, 7},
      {"towards the front", "plane 0 0 0  0 1 0\nprobe 2  0 0 -40", {{0, 50, 0}, 0, 90}, -kBack, 9},
      {"then to the right",
       "plane 0 0 0  -1 0 0\nwrist 0 0 40",
       {{-50, 0, 0}, 0, 90, 90},
       kRight,
       9},
      {"shaft in a hole", hole, {{30, 30, -10}}, kRight, 4.5},
      {"ball in that hole", hole, {{30, 30, -0.5}}, kRight, 3},
      {"tilted shaft on an edge",
       kSheet + shaft,
       {{30, -20, -10}, 0, 15},
       kBack,
       20 - 10 * std::tan(tilt) - 0.5 / std::cos(tilt)},
      {"too short a shaft", kSheet + shaft, {{30, -20, -32}}, kBack, kNothing},
  });
}

TEST(Scene, FormErrorsHaveTheirSize) {
  const Scene scene = scene_of("bore 0 0 0  0 0 1  10 0 0.02\nplane 0 0 100  0 0 1\n");
  std::vector<double> ways;
  for (int angle = 0; angle < 360; angle += 10)
    ways.push_back(way_to_touch(scene, {{0, 0, 5}}, turned(kRight, kDown, angle)));
  EXPECT_NEAR(std::ranges::min(ways), 8.98, 1e-6);
  EXPECT_NEAR(std::ranges::max(ways), 9.02, 1e-6);
}

TEST(PartFile, ALineThatIsNotUnderstoodIsNamed) {
  for (const char* line :
       {"plain 0 0 0  0 0 1", "plane 1 2", "plane 0 0 0  0 0 1  0 7", "plane 0 0 0  0 0 1 top",
        "plane 0 0 0  0 0 0", "sphere 0 0 0 1,5", "sphere 0 0 0 nan", "sphere 0 0 0 -1",
        "cut plane 0 0 0  0 0 1", "block 0 0 0  1 1 0", "probe 4 0 0", "station 0 0 0",
        "cam 0 0 0  5 0 0  0 0 1  20 5 10", "sheet 0 0 0  9 9 1  5 90"}) {
    Scene scene;
    EXPECT_THAT(read_part_text("# a part\r\n\r\n" + std::string(line), "a.part", scene),
                testing::StartsWith("a.part:3: "))
        << line;
  }
}

}  // namespace
}  // namespace qt7::sim
