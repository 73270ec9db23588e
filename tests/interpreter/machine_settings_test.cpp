// Settings of machine and run: what is kept, what the controller is told, and what it may refuse.
#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/measuring_context.h"
#include "tests/interpreter/requests.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class MachineSettings : public Requests {
 protected:
  MachineSettings() {
    EXPECT_EQ(compile("! nothing\n"), 0);
    vtalk = {};
    program_settings() = {};
    XdvName = 0;
    fakes().fpxvaltalk = [this](int request) {
      requests.push_back(request);
      return 0;
    };
  }
  int run(const std::string& text) {
    requests.clear();
    return line(15, text);
  }

  std::vector<int> requests;
};

TEST_F(MachineSettings, TheControllerIsAsked) {
  EXPECT_EQ(run("SERVO/CONTROL; ON"), 0);
  EXPECT_THAT(requests, testing::Contains(CCSERVOMODE));
  EXPECT_EQ(vtalk.servomode, 1);

  EXPECT_EQ(run("SERVO/FLY; ON"), 0);
  EXPECT_EQ(program_settings().FlyMode, 0);  // it can't
  fakes().FlyCapable = [] { return true; };
  EXPECT_EQ(run("SERVO/FLY; ON"), 0);
  EXPECT_EQ(program_settings().FlyMode, 1);

  EXPECT_EQ(run("SERVO/ECHO; \"ABC\""), 0);
  EXPECT_EQ(ServoEcho, "ABC");
  EXPECT_EQ(run("SERVO/REINIT;"), -129);

  vtalk.probetype = 1;
  fakes().fpxvaltalk = [](int request) {
    if (request != CCCHANGEPROBE) return 0;
    vtalk.probetype = cv()->tip.data.probetype = 0;  // as the link does when it isn't answered
    return -128;
  };
  for (const char* line : {"SETUP/PROBE; SP600", "PROBE/TYPE; SP600"}) {
    EXPECT_LT(run(line), 0);
    EXPECT_EQ(vtalk.probetype, 1);
    EXPECT_EQ(cv()->tip.data.probetype, 1) << "the probe that was there can still touch";
  }
}

TEST_F(MachineSettings, MotionIsGivenInPartsOfWhatTheMachineCanDo) {
  link_state.servo_kind = kOwnServo;  // whose limits count in its own units
  fakes().GETservovalue = [](int parameter) { return parameter == 20 ? 500.0 : 40.0; };
  cv()->inch = 1;
  ASSERT_EQ(run("SETUP/MOTION; 50,, 10, 0.1"), 0);
  EXPECT_EQ(vtalk.motion[0].speed, 20);
  EXPECT_EQ(vtalk.motion[6].speed, 20);
  EXPECT_EQ(vtalk.motion[1].speed, 0);
  EXPECT_EQ(vtalk.motion[3].acceleration, 50);
  EXPECT_DOUBLE_EQ(vtalk.prehit, 2.54);
  const ControllerRequest before = vtalk;
  EXPECT_LT(run("SETUP/MOTION; 20, 30, 101"), 0);
  EXPECT_EQ(run("SETUP/MOTION; 0"), kErrBelowRange) << "a move would never end";
  EXPECT_EQ(vtalk.motion[0].speed, before.motion[0].speed);
  EXPECT_EQ(run("SETUP/MOTION; 50, , , 0"), 0);
  EXPECT_EQ(vtalk.prehit, before.prehit) << "it would collide at each hit";
  EXPECT_EQ(
      screen,
      "SETUP/MOTION; 50, , , 0\nleaves the distance before a hit as it was, as that can't be 0.\n");
  fakes().CanDoDCC = [](char) { return kErrNoDcc; };
  EXPECT_EQ(run("SETUP/MOTION; 0"), 0) << "the operator moves it";
  link_state = {};
}

TEST_F(MachineSettings, SwitchesOfTheRun) {
  EXPECT_EQ(run("SETUP/PREHIT; 0, 1, 0, 2"), 0);
  EXPECT_EQ(OverridePrehit, 10);
  EXPECT_EQ(run("SETUP/COMPENSATE; , ON, ON, OFF"), -90);  // no table has been measured
  EXPECT_EQ(cv()->tip.comp, 1);
  EXPECT_EQ(run("SETUP/COMPENSATE; , OFF, OFF, OFF"), 0);
  EXPECT_EQ(cv()->tip.comp, 0);
  EXPECT_EQ(VqualState, 0);

  fakes().ForceDccIn321 = [] { return true; };
  EXPECT_EQ(run("SETUP/MEASUREMENT; MANUAL"), 0);
  EXPECT_EQ(Misc.manordcc, 1);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(run("SETUP/MEASUREMENT; MANUAL"), -1370);
}

TEST_F(MachineSettings, WhatHasNoEffectHereIsToldOnceInARun) {
  const std::string said =
      "SETUP/COMPENSATE; ON, ON\n"
      "has no effect, as this station has no table of its machine's errors.\n"
      "PROBE/STATE; OFF\nhas no effect, as this controller heeds the probe in each move.\n";
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(run("SETUP/COMPENSATE; ON, ON"), 0);
    EXPECT_EQ(run("PROBE/STATE; OFF"), 0);
    EXPECT_EQ(screen, said);
  }
  EXPECT_EQ(cv()->volcomp_switch, 0);
  EXPECT_EQ(cv()->tip.comp, 1) << "what follows counts";
  start(kExecuteMode);
  EXPECT_EQ(run("CONTROL/PROBE_OFF;"), 0);
  EXPECT_THAT(screen, testing::EndsWith("heeds the probe in each move.\n"));
  EXPECT_GT(screen.size(), said.size());
}

}  // namespace
}  // namespace qt7::test
