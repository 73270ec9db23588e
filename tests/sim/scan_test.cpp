#include "sim/machine/scan.h"

#include <gtest/gtest.h>

#include "sim/machine/part/part_file.h"

namespace qt7::sim {
namespace {

constexpr Vec3 kUp(0, 0, 1);

Scan scan(const std::string& part, const Vec3& first, const ScanOrder& order) {
  Scene scene;
  EXPECT_EQ(read_part_text("probe 6\n" + part, "test", scene), "");
  return follow_surface(scene, {first}, kUp, order);
}

TEST(Scan, GoesRoundTheWayItIsToldUpToItsEnd) {
  const struct {
    Vec3 towards, end;
    double spacing, angle_deg;
  } cases[] = {{{20, 5, 5}, {0, 20, 5}, 2, 90},
               {{20, -5, 5}, {0, 20, 5}, 2, 270},
               {{20, 5, 5}, {20, 0, 5}, 2, 360},
               {{20, 5, 5}, {0, 20.5, 5}, 0.02, 90}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.angle_deg);
    const Scan round =
        scan("cylinder 0 0 0  0 0 1  20 10", {23, 0, 5}, {kUp, c.towards, c.end, {}, 0, c.spacing});
    ASSERT_TRUE(round.reaches_end);
    EXPECT_NEAR(round.points.size(), 23 * c.angle_deg / RADI / c.spacing + 1, 1);
    EXPECT_LT(length(round.points.back().at - Vec3(0, 0, 5) - 23 * unit({c.end[0], c.end[1], 0})),
              0.01);
    for (const ScanPoint& point : round.points) {
      ASSERT_NEAR(std::hypot(point.at[0], point.at[1]), 23, 1e-5);
      ASSERT_NEAR(dot(point.normal, point.at), 23, 1e-5);
    }
  }
}

TEST(Scan, ClimbsAStepAndStopsAtAPlane) {
  const Scan step = scan("plane 0 0 0  0 0 1\nblock 20 -50 -1  90 50 10", {0, 0, 3},
                         {{0, 1, 0}, {5, 0, 0}, {40, 7, 7}, Vec3(1, 0, 0), 0, 1});
  ASSERT_TRUE(step.reaches_end);
  EXPECT_LT(length(step.points.back().at - Vec3(40, 0, 13)), 1e-5);
  const auto on_wall = [](const ScanPoint& point) { return point.normal[0] == -1; };
  EXPECT_GE(std::ranges::count_if(step.points, on_wall), 7);
}

TEST(Scan, GivesUpWhenItsEndIsNotOnTheContour) {
  const Scan round =
      scan("cylinder 0 0 0  0 0 1  20 10", {23, 0, 5}, {kUp, {20, 5, 5}, {0, 40, 5}, {}, 0, 2});
  EXPECT_FALSE(round.reaches_end);
  EXPECT_LT(round.points.size(), 80u);
}

}  // namespace
}  // namespace qt7::sim
