// Going back to a learned command: what differs from then, and what can be brought back.
#include "qt7/measure/machine_state.h"

#include "qt7/foundation/option_codes.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/features/tolerance.h"
#include "tests/measure/simulated_machine.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class MachineStates : public test::SimulatedMachine {
 protected:
  MachineStates() {
    Tolerance.stdplane = 0;
    SaveNewState(&saved);
  }
  int compare() { return CheckOldState(&saved, differences); }

  MachineStateRec saved;
  std::string differences;
};

TEST_F(MachineStates, ChangesAreToldApart) {
  EXPECT_FALSE(SaveNewState(&saved)) << "two commands without a change share a state";
  EXPECT_EQ(compare(), 0);

  Misc.msystem = 1;
  EXPECT_EQ(compare(), kSilentChange);
  EXPECT_EQ(differences, "");

  cv()->tip.data.wrist[0] = 30;
  cv()->tip.file_name = "OTHER";
  saved.tip.file_name = "STAR";
  saved.tip.data.rname = "TIP2";
  EXPECT_EQ(compare(), kAskedChange | kTipChange | kSilentChange);
  EXPECT_NE(differences.find(" STAR\n"), std::string::npos) << differences;
  EXPECT_NE(differences.find(" TIP2\n"), std::string::npos) << differences;

  saved.in_use = 1;
  EXPECT_EQ(compare(), 0);
}

TEST_F(MachineStates, AnglesThatAMoveAssumesAreNoOtherTip) {
  std::fill_n(cv()->tip.data.wrist, 2, -1.0);
  SaveNewState(&saved);
  cv()->tip.data.wrist[0] = 90;
  cv()->tip.data.wrist[1] = -90;
  compare();
  EXPECT_EQ(differences, "");
  cv()->tip.data.wrist[0] = 15;
  EXPECT_TRUE(compare() & kTipChange);
}

TEST_F(MachineStates, WithoutMovesOnlyPlanesAndSettingsComeBack) {
  Tolerance.stdplane = 2;
  Misc.refpl = StandList[2];
  StandList[0].ijk[0] = 0.6;  // the part was aligned meanwhile
  StandList[0].ijk[2] = 0.8;
  Misc.msystem = 1;
  cv()->table_angle = 90;
  cv()->tip.data.wrist[1] = vtalk.AB[1] = 45;
  compare();
  ASSERT_EQ(RestoreOldState(&saved, false), 0);
  EXPECT_EQ(Tolerance.stdplane, 0);
  EXPECT_EQ(Misc.refpl.name, StandList[0].name);
  EXPECT_EQ(Misc.refpl.ijk[0], 0.6);
  EXPECT_EQ(Misc.msystem, 0);
  EXPECT_EQ(saved.changed, kAskedChange | kTipChange | kTableChange);
  EXPECT_TRUE(requests.empty());
  EXPECT_EQ(cv()->tip.data.wrist[1], 45) << "the head hasn't turned";

  ASSERT_EQ(RestoreOldState(&saved, true), 0);
  EXPECT_EQ(saved.changed, 0);
  EXPECT_EQ(cv()->tip.data.wrist[1], saved.tip.data.wrist[1]);
  EXPECT_EQ(count(CCMOVEWRIST), 1);
  EXPECT_EQ(vtalk.AB[1], 45) << "a head that stands there already isn't turned";
  EXPECT_EQ(count(CCTABLEWRITE), 1);
  EXPECT_EQ(vtalk.W, 0);
}

TEST_F(MachineStates, AWorkPlaneThatWasMeasuredAgainComesBackWhereItWasLast) {
  Misc.refpl.name = "TOP";
  Tolerance.stdplane = 2;
  SaveNewState(&saved);
  Misc.refpl.xyz[2] = -25;
  EXPECT_EQ(compare(), 0) << "nothing to ask about";
  EXPECT_TRUE(SaveNewState(&saved));
  for (const char* other : {"SIDE", "TOP"}) {
    Misc.refpl.name = other;
    Misc.refpl.xyz[2] = 7;
    Tolerance.stdplane = 1;
    UpdateStdPlane(1);
    restore_settings(saved);
    EXPECT_EQ(Misc.refpl.name, "TOP");
    EXPECT_EQ(Misc.refpl.xyz[2], -25);
    EXPECT_EQ(Tolerance.stdplane, 2);
    EXPECT_EQ(stdplXYZ[0], 2) << "polar values count in it";
  }
}

TEST_F(MachineStates, AFailedMoveKeepsWhatIsStillToDo) {
  cv()->table_angle = 90;
  Tolerance.stdplane = 2;
  compare();
  fails_at = 0;
  EXPECT_EQ(RestoreOldState(&saved, true), -128);
  EXPECT_EQ(saved.changed, kAskedChange | kTableChange | kStandardPlaneChange);
}

TEST_F(MachineStates, FeaturesAreMeasuredByHandWhereTheMachineCant) {
  PromptForMDP = 1;
  std::vector<int> asked;
  fakes().UpdateManual = [&](int hits) { return asked.push_back(hits), 0; };
  const char* const commands[] = {"F = GEOM/CIRCLE; , OUTER, 8, 10,0,0, 20",
                                  "F = GEOM/SPHERE; OUTER, 2, 5, 10,0,0, 20, 0,0,1",
                                  "F = GEOM/2D_LINE; , 5, 0,0,0, 0,1,0, 50,0,0",
                                  "F = GEOM/PLANE; 0, 0, +Z, 0,0,0, 9,0,0, 9,9,0, 0,9,0"};
  for (const int16_t probe : {1, 0}) {
    cv()->tip.data.probetype = probe;
    for (const char* command : commands) EXPECT_EQ(run(command), 0) << command;
    EXPECT_EQ(asked, probe ? std::vector<int>{} : (std::vector<int>{8, 10, 2, 3}));
  }
  ASSERT_EQ(run(commands[0]), 0);
  EXPECT_EQ(StateMDP(), kOuterCentre) << "the centre directs the first hit";
  PromptForMDP = 0;
}

TEST_F(MachineStates, NominalArgumentsCountUnderComputerControl) {
  const OptionRec* circle = GetOptId(op::kGeomCircle);
  ASSERT_TRUE(circle);
  const int nominal = circle->arguments[3], plane = circle->arguments[0];
  enum { kAlways = 1, kForScreen = 2 };
  const struct {
    uint8_t autostate, manordcc;
    bool expected;
  } cases[] = {{0, 0, false}, {1, 0, false}, {0, 1, false}, {1, 1, true}};
  for (const auto& c : cases) {
    Misc.autostate = c.autostate;
    Misc.manordcc = c.manordcc;
    EXPECT_EQ(ArgState(kForScreen, nominal), c.expected);
    EXPECT_TRUE(ArgState(kForScreen, plane));
    EXPECT_TRUE(ArgState(kAlways, nominal));
  }
}

}  // namespace
}  // namespace qt7
