// The simulated machine, through the brand controller's line.
#include "sim/machine/controllers/brand.h"

#include <gmock/gmock.h>

#include "sim/machine/controllers/script.h"

namespace qt7::sim {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

const std::string kTop = "plane 0 0 0  0 0 1\n", kTouch = "PROBE 5,5,0,0.0,0,0,1\n";
const std::string kBall = "PRBPIN 0,0,0,0,0,0,0,0,0,0,0,0,2\n";

struct Station {
  explicit Station(const std::string& part, Machine::Options options = {.start = {0, 0, 50}})
      : machine(options) {
    EXPECT_EQ(machine.load(part), "");
    ask(kBall);
  }
  // The answers to some lines at one time.
  std::string ask(std::string_view lines, double now = 0) {
    controller.receive(lines, now);
    return controller.take_output(now);
  }
  std::string happens(std::string_view event, double now = 0) {
    const std::string wrong = controller.play(event, now);
    return wrong + controller.take_output(now);
  }

  Machine machine;
  BrandController controller{machine};
};

constexpr Machine::Options kRealSpeed{.real_speed = true, .start = {0, 0, 50}};

TEST(BrandController, MovesTakeTheirTimeAtRealSpeed) {
  Station s(kTop, kRealSpeed);
  EXPECT_EQ(s.ask("MOVPAR 100,100,100\r\nACCEL 1000,1000,1000\r\n"), "%\r\n%\r\n");
  EXPECT_EQ(s.ask("MOVABS 200,0,50\r\nSHOW MOVABS\r\n"), "");
  EXPECT_NEAR(s.controller.next_due(), 2.1, 1e-9);
  EXPECT_EQ(s.ask("\x02", 1), "BUSY\r\n");
  EXPECT_EQ(s.ask("\x1a", 1.5), "");
  EXPECT_THAT(s.ask("GETPOS\r\n", 10), StartsWith("POS 142.8")) << "held, but it answers";
  EXPECT_EQ(s.ask("\x02", 11.5), "BUSY\r\n") << "and goes on where it stood";
  EXPECT_EQ(s.ask("", 12), "");
  EXPECT_EQ(s.ask("", 12.2), "%\r\n") << "what waited behind the move was dropped";
  EXPECT_EQ(s.machine.pose(13).at[0], 200);

  s.ask("MOVABS 0,0,50\r\n", 20);
  EXPECT_EQ(s.ask("\x19\x03\x02", 21.05), "READY\r\n");
  EXPECT_NEAR(s.machine.pose(30).at[0], 100, 1) << "a cancelled move stops where it is";
}

TEST(BrandController, TableAndWristTakeTimeToo) {
  Station s(kTop, kRealSpeed);
  s.ask("MOVABS 0,0,50,-90\nPRBHTY PH9,90,-120\n");
  EXPECT_NEAR(s.machine.pose(1).table_deg, -45, 1e-9);
  EXPECT_EQ(s.ask("", 3), "%\r\n");
  EXPECT_NEAR(s.machine.pose(3).b_deg, -60, 1e-9);
  EXPECT_EQ(s.ask("SHOW MOVABS\n", 4),
            "%\r\nMOVABS 0.0000,0.0000,50.0000,270.0000,90.00,-120.00\r\n");
}

TEST(BrandController, ThePartStopsMovesAndErrorsStopTheRest) {
  Station s(kTop + "block 20 -9 0  30 9 10");
  EXPECT_EQ(s.ask("MOVABS 0,0,-5\r\nGETPOS\r\n"),
            "ERROR 01,MOVABS  ,TR_PRB03         ,Movement Interupted by the probe\r\n");
  EXPECT_NEAR(s.machine.pose(0).at[2], 1, 1e-6);
  EXPECT_EQ(s.ask("GETPOS\r\n"), "");
  EXPECT_THAT(s.ask("\x03MOVABS 50,0,5\r\n"), HasSubstr("TR_PRB03"))
      << "off one face, into another";
  EXPECT_EQ(s.ask("\x03MOVABS 0,0,50\r\n"), "%\r\n");
  EXPECT_THAT(s.ask("MOVEABS 0,0,1\r\n"), StartsWith("ERROR 01,MOVEABS ,T"));
}

TEST(BrandController, WhateverMovesCanCollide) {
  const std::string post = "cylinder 40 0 0  0 0 1  5 100\n";
  const std::string around = "MOVABS 0,40,50\nMOVCTR 0,0,50\n";
  const std::string far_side = " -40,3.54,50,0,0,-1,0\n";
  const struct {
    std::string part, lines;
    bool collides;
  } cases[] = {
      {post + "table 0 0 0", "MOVABS 0,-40,50\nMOVABS 0,-40,50,180\n", true},
      {post + "table 0 0 0", "MOVABS 0,-40,50\nMOVABS 0,-40,50,-180\n", false},
      {post + "probe 2  0 0 -40", "PRBHTY PH9,90,0\nPRBHTY PH9,90,180\n", true},
      {post + "probe 2  0 0 -40", "PRBTYP NUL\nPRBHTY PH9,90,0\nPRBHTY PH9,90,180\n", false},
      {"block 20 -9 60  30 9 70\nshaft 1 30", "MOVABS 50,0,50\n", true},
      {post, around + "PROBECA" + far_side, false},
      {post, around + "PROBECB" + far_side, true},
  };
  for (const auto& c : cases) {
    const std::string answer = Station(c.part).ask(c.lines);
    EXPECT_EQ(answer.find("TR_PRB02") != answer.npos || answer.find("TR_PRB03") != answer.npos,
              c.collides)
        << c.lines << answer;
  }
}

TEST(BrandController, HomingTakesItsTimeAndCanBeCancelled) {
  Station s(kTop, {.real_speed = true, .homed = false});
  EXPECT_THAT(s.ask("MOVABS 0,0,50\n"), HasSubstr("not homed"));
  EXPECT_EQ(s.ask("\x03"
                  "AUTZER\n\x02"),
            "BUSY\r\n");
  EXPECT_EQ(s.ask("\x19\x02SHOW AUTZER\n", 0.2), "READY\r\nDISABLED\r\n");
  EXPECT_EQ(s.ask("AUTZER\nSHOW AUTZER\n", 1), "");
  EXPECT_EQ(s.ask("\x02", 10), "ENABLED\r\nREADY\r\n");
  s.ask("MOVABS 500,0,50\n", 10);
  s.ask("AUTZER\n", 20);
  EXPECT_THAT(s.happens("estop", 21), HasSubstr("E-Stop"));
  EXPECT_EQ(s.ask("\x03SHOW AUTZER\nESTATUS\n", 99), "DISABLED\r\nESTOP\r\n");
}

TEST(BrandController, ItCorrectsTheScalesUntilItIsToldNotTo) {
  Station s("plane 0 0 39  0 0 1\nscale 0 0 100");
  const std::string touch = "PROBE 5,5,39,0,0,0,1\n";
  EXPECT_THAT(s.ask("SHOW GEO\n" + touch), HasSubstr("ENABLE GEO\r\nPOINT 5.0000,5.0000,40.0000"));
  EXPECT_THAT(s.ask("SET_PAR VOLCOMP,0\n" + touch), HasSubstr("5.0000,40.0040"));
}

TEST(BrandController, AScanFollowsTheSurfaceAndSaysWhenItIsDone) {
  Station s("cylinder 0 0 0  0 0 1  20 10", {.start = {50, 0, 5}});
  s.ask(
      "SCAPAR 1,10,5,STE\nSCADAT PLA,0,0,5,0,0,1,0\nSCASTA 20,0,5,0.0,1,0,0\n"
      "SCADIR 20,5,5,0.0,1,0,0\nSCASTO PNT, 0,20,5,0,1,0,0,0\nSCAN\n");
  const std::string answer = s.ask("", 1);
  EXPECT_THAT(answer, StartsWith("POINT 21.0000,0.0000,5.0000,0.0000,1.0000,0.0000,"));
  EXPECT_EQ(std::ranges::count(answer, 'P'), 8);
  EXPECT_THAT(answer, EndsWith("\r\n%\r\n"));
  EXPECT_LT(length(s.machine.pose(1).at - Vec3(0, 23.54, 5)), 0.05);
  s.ask("MOVABS 50,25,5\nSCASTO PNT, 0,90,5,0,1,0,0,0\nSCAN\n", 1);
  EXPECT_THAT(s.ask("", 2), EndsWith("No probe trigger\r\n")) << "its end is nowhere";
}

TEST(BrandController, PeopleAndAccidents) {
  const struct {
    std::string part, event, lines, answer;
  } cases[] = {
      {kTop, "touch 3 4 9  0 0 -2", "", "OPOINT 3.0000,4.0000,1.0000,0.0000,-0.0000,-0.0000,1.0"},
      {kTop, "touch 3 4 0  0 0 -1", "", "POINT 3.0000,4.0000,1.0000"},
      {"", "touch 3 4 7  0 0 -1", "", "POINT 3.0000,4.0000,8.0000"},
      {"block 0 0 0 9 9 9\nplace 100 0 0 90\nprobe 4  0 0 -30", "touch part -5 3 4  1 0 0", "",
       "POINT 97.0000,-2.0000,34.0000"},
      {kTop + "place 0 0 7", "jog part 1 2 3", "GETPOS\n", "POS 1.0000,2.0000,10.0000"},
      {kTop, "touch 3 4 9  1 0 0", "", "nothing to touch"},
      {kTop, "jog 3 4 -9", "", "inside the part"},
      {kTop, "touch 3 4", "", "say: touch"},
      {kTop, "tuch", "", "doesn't know the word \"tuch\""},
      {kTop, "miss", kTouch, "TR_PRB01"},
      {kTop, "hang 1", kTouch, "1.0000,0.0000\r\nERROR 01,RESEAT  ,"},
      {kTop, "bump", "", "Movement Interupted"},
      {kTop, "probe 6", kBall + kTouch, "5.0000,3.0000"},
      {kTop, "place 0 0 0.5", kTouch, "5.0000,1.5000"},
      {kTop, "damage POINT", "GETPOS\n" + kTouch + kTouch,
       "POINT ?.0000,5.0000,1.0000,0.0000\r\nPOINT 5"},
      {kTop, "lose VMAX 3", "SHOW VMAX\n", "VMAX 30.0,"},
      {kTop, "xoff", "", "\x13"},
      {kTop + "deadzone 170 190", "speak", "SHOW P_HWLIM\n", "\r\n190.0,"},
  };
  for (const auto& c : cases) {
    Station s(c.part);
    const std::string at_once = s.happens(c.event);
    EXPECT_THAT(at_once + s.ask(c.lines), HasSubstr(c.answer)) << c.event;
  }
}

TEST(Rack, ItChangesTheTipAndItsSlideFollowsTheOutputs) {
  Station s(kTop + "probe 3  0 0 -1\nstation 300 0 50\nprobe 2");
  EXPECT_THAT(s.ask(kTouch), HasSubstr(",1.0000,"));
  EXPECT_THAT(s.ask("MOVABS 300,0,50\n" + kTouch), HasSubstr(",2.5000,"));

  Rack& rack = s.machine.rack();
  const struct {
    const char *event, *outputs;
    int inputs;
  } steps[] = {{"rack jam door", "90", 0x50},  {"rack free", "90", 0x90}, {"rack L0", "01A0", 0xa0},
               {"rack jam slide", "90", 0xa0}, {"rack L0", "50", 0xa0},   {"rack free", "", 0x50}};
  for (const auto& step : steps) {
    EXPECT_EQ(s.happens(step.event), "");
    s.ask("??outwriteo" + std::string(step.outputs) + "\n");
    EXPECT_EQ(rack.inputs()[3], step.inputs) << step.event;
  }
  EXPECT_EQ(rack.answer("S\rI\rD\rK\r"), "Y0\r\nL0\r\nY0\r\n");
}

TEST(Script, EventsComeAtTheirMoment) {
  Station s(kTop);
  Script script;
  EXPECT_EQ(script.read("touch 2: miss\n1.5: done # later\nhand 2: print\nhand: jog 1 2 3\n"), "");
  EXPECT_THAT(script.read("\ntouch: miss\n", "a.events"), StartsWith("a.events:2: "));
  s.controller.before_command = [&](int, int touch) {
    for (const std::string& event : script.take(Script::kTouch, touch)) s.happens(event);
  };
  EXPECT_THAT(s.ask(kTouch), StartsWith("POINT "));
  EXPECT_THAT(s.ask(kTouch), HasSubstr("TR_PRB01"));
  EXPECT_EQ(script.next_time(), 1.5);
  EXPECT_THAT(script.take(Script::kTime, 2), testing::ElementsAre("done"));
  EXPECT_THAT(script.take(Script::kHand, 1), testing::ElementsAre("jog 1 2 3"));
}

}  // namespace
}  // namespace qt7::sim
