// Moves ask first, and ask the machine only for what it can do.
#include "tests/measure/simulated_machine.h"

#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class Moves : public test::SimulatedMachine {
 protected:
  Moves() {
    vtalk.wrist = 1;
    fakes().CanDoDCC = [](char ability) {
      return tolower(ability) == 'w' && !vtalk.wrist ? kErrNoWrist : 0;
    };
    fakes().consent = [this](const MoveQuestion&, const Co&, int, int) {
      return ++questions, answer;
    };
  }
  int questions = 0, answer = 0;
};

TEST_F(Moves, NothingMovesWithoutTheOperatorsConsent) {
  EXPECT_EQ(run("MOVE/RELATIVE; 0, 0, 0"), 0);
  EXPECT_EQ(questions, 0);
  answer = 1;  // this machine leaves such moves out
  EXPECT_EQ(run("MOVE/PROBE; 1, 2, 3"), 0);
  answer = kErrAborted;
  for (const char* line : {"MOVE/PROBE; 1, 2, 3", "MOVE/RELATIVE; 1, 0, 0", "MOVE/ALL; 1, 2, 3",
                           "MOVE/WRIST; 90, 0", "MOVE/TABLE; SHORTEST, 90"})
    EXPECT_EQ(run(line), kErrAborted) << line;
  EXPECT_TRUE(requests.empty());
}

TEST_F(Moves, TargetsAreInPartCoordinatesAndTheOperatorsUnit) {
  cv()->inch = 1;
  cv()->part_alignment = {1, 0, {100, 0, 0}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
  ASSERT_EQ(run("MOVE/PROBE; 1, 0, 0"), 0);
  EXPECT_NEAR(requests.back().target[0], 100, 1e-9);
  EXPECT_NEAR(requests.back().target[1], 25.4, 1e-9);
  ASSERT_EQ(run("MOVE/RELATIVE; 0, 1, 0"), 0);
  EXPECT_NEAR(requests.back().target[0], -25.4, 1e-9);
}

TEST_F(Moves, AxesThatTheMachineHasntGotAreRefusedOnlyWhenNamed) {
  vtalk.wrist = 0;
  EXPECT_EQ(run("MOVE/ALL; 1, 2, 3, 90"), -311);
  EXPECT_TRUE(requests.empty());
  EXPECT_EQ(run("MOVE/ALL; 1, 2, 3"), 0);
  EXPECT_EQ(requests.back().code, CCALLMOVE);
}

TEST_F(Moves, AnAngleOfTheTableIsOneToTurnToUnlessTheCommandSaysBy) {
  cv()->table_angle = 200;
  cv()->second_angle_format = 1;  // degrees
  const struct {
    const char* line;
    double angle;
    int mode;
  } cases[] = {{"MOVE/ALL; 1, 2, 3, , , , 50, BY_ANGLE", 50, 3},
               {"MOVE/ALL; 1, 2, 3, , , , 50", 50, 0},
               {"MOVE/TABLE; BY_ANGLE, 10", 10, 3},
               {"MOVE/ALL; 1, 2, 3", 200, 0},
               {"MOVE/ALL; 1, 2, 3, , , , , BY_ANGLE", 0, 3}};
  for (const auto& c : cases) {
    ASSERT_EQ(run(c.line), 0) << c.line;
    EXPECT_EQ(vtalk.W, c.angle) << c.line;
    EXPECT_EQ(vtalk.tabmode, c.mode) << c.line;
  }
}

TEST_F(Moves, ARefusedTurnLeavesTheAnglesOfTheHead) {
  ASSERT_EQ(run("MOVE/WRIST; 90, 30"), 0);
  for (const double known : {90.0, -1.0}) {
    fakes().fpxvaltalk = [known](int code) {
      vtalk.AB[0] = known;  // -1: the turn failed on its way
      return code == CCREADCOUNTER ? 0 : kErrWristA;
    };
    for (const char* line : {"MOVE/WRIST; 200, 0", "MOVE/ALL; 1, 2, 3, 200, 0"}) {
      EXPECT_EQ(run(line), kErrWristA);
      EXPECT_EQ(cv()->tip.data.wrist[0], known == -1 ? 200 : 90) << line;
    }
  }
  fakes().fpxvaltalk = [](int) {
    std::copy_n(cv()->tip.data.wrist, 2, vtalk.AB);
    return kErrServo;  // the head has turned, and then the probe wasn't seated
  };
  EXPECT_EQ(run("MOVE/WRIST; 45, 0"), kErrServo);
  EXPECT_EQ(cv()->tip.data.wrist[0], 45);
}

TEST_F(Moves, OnlyNamedClassesOfMovesGetAnotherQuestion) {
  std::vector<int> classes;
  fakes().SetPromptForDCC = [&](int move_class, int) { classes.push_back(move_class); };
  ASSERT_EQ(run("MOVE/CONFIRM; , , ALWAYS"), 0);
  EXPECT_EQ(classes, std::vector<int>{2});
}

}  // namespace
}  // namespace qt7
