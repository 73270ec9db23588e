#include "sim/machine/brand.h"

#include <gtest/gtest.h>

#include "sim/machine/script.h"

namespace qt7::sim {
namespace {

TEST(Part, ABallTouchesWhereItsSurfaceMeetsThePart) {
  Part part;
  ASSERT_EQ(part.read("plane 0 0 0 0 0 1   # the top\n"
                      "bore 50 50 0 0 0 -1 10 30\n"
                      "sphere 0 0 100 12.5\n"),
            "");
  struct Case {
    const char* what;
    Vec3 from, direction;
    double way;
  };
  const Case cases[] = {
      {"plane", {20, 20, 10}, {0, 0, -1}, 9},
      {"wall of the bore", {50, 50, -5}, {0.6, 0.8, 0}, 9},
      {"bottom of the bore", {50, 50, 10}, {0, 0, -1}, 39},
      {"sphere from the side", {-30, 0, 100}, {1, 0, 0}, 16.5},
      {"past everything", {20, 20, 10}, {1, 0, 0}, -1},
  };
  for (const Case& c : cases)
    EXPECT_NEAR(part.way_to_touch(c.from, c.direction, 100, 1), c.way, 1e-6) << c.what;
  EXPECT_NE(part.read("plane 1 2\n"), "");
}

TEST(Part, FormErrorsStayWithinTheirSize) {
  Part part;
  part.add_bore({0, 0, 0}, {0, 0, 1}, 10, 0, 0.02);
  part.add_plane({0, 0, 100}, {0, 0, 1});
  double least = 100, most = 0;
  for (int i = 0; i < 36; ++i) {
    const double a = i * 10 * CCDEGTORAD;
    const double way = part.way_to_touch({0, 0, 5}, {std::cos(a), std::sin(a), 0}, 20, 1);
    least = std::min(least, way);
    most = std::max(most, way);
  }
  EXPECT_NEAR(least, 8.98, 1e-3);
  EXPECT_NEAR(most, 9.02, 1e-3);
}

class BrandControllerTest : public testing::Test {
 protected:
  BrandControllerTest() { part.add_plane({0, 0, 0}, {0, 0, 1}); }
  // The answers to some lines at one time.
  std::string ask(BrandController& controller, std::string_view lines, double now = 0) {
    controller.receive(lines, now);
    return controller.take_output(now);
  }
  Part part;
};

TEST_F(BrandControllerTest, MovesTakeTheirTimeAtRealSpeed) {
  BrandController controller(part, {.real_speed = true, .start = {0, 0, 50}});
  EXPECT_EQ(ask(controller, "MOVPAR 100,100,100\r\nACCEL 1000,1000,1000\r\n"), "%\r\n%\r\n");
  EXPECT_EQ(ask(controller, "MOVABS 200,0,50\r\nSHOW MOVABS\r\n"), "");
  EXPECT_NEAR(controller.next_due(), 2.1, 1e-9);
  EXPECT_EQ(ask(controller, "\x02", 1), "BUSY\r\n");
  EXPECT_EQ(ask(controller, "\x1a", 1.5), "");
  EXPECT_EQ(ask(controller, "GETPOS\r\n", 10).substr(0, 4), "POS ") << "held, but it answers";
  EXPECT_EQ(ask(controller, "\x02", 11.5), "BUSY\r\n") << "and goes on where it stood";
  EXPECT_EQ(ask(controller, "", 12), "");
  EXPECT_EQ(ask(controller, "", 12.2), "%\r\n") << "what waited behind the move was dropped";
  EXPECT_EQ(controller.position()[0], 200);
}

TEST_F(BrandControllerTest, ACancelledMoveStopsWhereItIs) {
  BrandController controller(part, {.real_speed = true, .start = {0, 0, 50}});
  ask(controller, "MOVPAR 100,100,100\r\nMOVABS 200,0,50\r\n");
  EXPECT_EQ(ask(controller, "\x19\x03\x02", 1.05), "READY\r\n");
  EXPECT_NEAR(controller.position()[0], 100, 1);
}

TEST_F(BrandControllerTest, ThePartStopsMovesAndErrorsStopTheRest) {
  BrandController controller(part, {.start = {0, 0, 50}});
  ask(controller, "PRBPIN 0,0,0,0,0,0,0,0,0,0,0,0,2\r\n");
  const std::string answer = ask(controller, "MOVABS 0,0,-5\r\nGETPOS\r\n");
  EXPECT_EQ(answer, "ERROR 01,MOVABS  ,TR_PRB03         ,Movement Interupted by the probe\r\n");
  EXPECT_NEAR(controller.position()[2], 1, 1e-3);
  EXPECT_EQ(ask(controller, "GETPOS\r\n"), "");
  EXPECT_EQ(ask(controller, "\x03MOVABS 0,0,50\r\n"), "%\r\n");
  EXPECT_EQ(ask(controller, "MOVEABS 0,0,1\r\n").substr(0, 19), "ERROR 01,MOVEABS ,T");
}

TEST_F(BrandControllerTest, ScriptedEventsComeBeforeTheirTouch) {
  BrandController controller(part, {.start = {0, 0, 50}});
  Script script;
  EXPECT_EQ(script.read("touch 2: miss\n1.5: done # later\n"), "");
  EXPECT_NE(script.read("touch: miss\n"), "");
  controller.before_command = [&](int command, int touch) {
    for (const std::string& event : script.take_before(command, touch)) controller.play(event, 0);
  };
  const std::string touch = "PROBE 5,5,0,0.0,0,0,1\r\n";
  EXPECT_EQ(ask(controller, touch).substr(0, 6), "POINT ");
  EXPECT_NE(ask(controller, touch).find("TR_PRB01"), std::string::npos);
  EXPECT_EQ(script.next_time(), 1.5);
  EXPECT_EQ(script.take_at(2), std::vector<std::string>{"done"});
}

}  // namespace
}  // namespace qt7::sim
