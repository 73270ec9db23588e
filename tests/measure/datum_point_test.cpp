// Datum points direct hits that were taken by hand; the work plane and what follows from it.
#include "qt7/measure/features/datum_point.h"

#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/tolerance.h"
#include "tests/measure/simulated_machine.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class DatumPoints : public test::SimulatedMachine {
 protected:
  DatumPoints() {
    PromptForMDP = 1;
    fakes().MsgeWarning = [this](std::string_view, std::string_view text) { asked += text; };
  }
  ~DatumPoints() override {
    PromptForMDP = 0;
    ResetMDP();
  }

  static SetPoint hit_at(const Vec3& point, int32_t tip_address = 1) {
    SetPoint hit;
    point.copy_to(hit.xyz);
    hit.tip_address = tip_address;
    return hit;
  }
  std::string asked;
};

std::vector<double> direction_of(const SetPoint& hit) { return {hit.ijk, hit.ijk + 3}; }

TEST_F(DatumPoints, TellFromWhichSideTheFirstHitCame) {
  const double centre[] = {0, 0, 0};
  const std::vector<double> outwards{1, 0, 0}, inwards{-1, 0, 0};
  for (const auto& [side, expected] : {std::pair(kInner, outwards), {kOuter, inwards}}) {
    ResetPB();
    EXPECT_EQ(PutPoint(hit_at({0, 5, 0}, -1)), 0);  // recalled, so it needs no direction
    EXPECT_EQ(PutPoint(hit_at({10, 0, 0})), 0);
    EXPECT_EQ(PutPoint(hit_at({0, 10, 0})), 0);
    SaveMDP(side, centre);
    ASSERT_EQ(AdjustMDP("test", nullptr), 0);
    EXPECT_EQ(direction_of(GetPointAddr()[1]), expected);
    EXPECT_EQ(direction_of(GetPointAddr()[2]), (std::vector<double>{0, 0, 0}));
    EXPECT_EQ(StateMDP(), kNoDatum);
  }
  SetPoint same = hit_at({0, 0, 0});
  SaveMDP(kInner, centre);
  EXPECT_EQ(AdjustMDP("test", &same), -52);
}

TEST_F(DatumPoints, ATouchedPointDirectsOneMeasuredPoint) {
  const double touched[] = {0, 0, 10}, first[] = {0, 0, 4}, second[] = {9, 0, 10};
  double direction[3] = {}, untouched[3] = {};
  SavePointMDP(touched);
  ASSERT_EQ(AdjustMEASUREMDP("test", true, first, direction), 0);
  ASSERT_EQ(AdjustMEASUREMDP("test", true, second, untouched), 0);
  EXPECT_EQ(direction[2], -1);
  EXPECT_EQ(untouched[0], 0);
  EXPECT_EQ(StateMDP(), kTouchedDatum) << "DONE still directs the first hit";
}

TEST_F(DatumPoints, AreAskedForOnMachinesThatNeedThem) {
  position = {1, 2, 3};
  CurLabel = "HOLE";
  ASSERT_EQ(CheckMDP(op::kGeomCircle, false, kScreenOpens), 0);
  EXPECT_TRUE(asked.starts_with("HOLE\n\n")) << asked;
  EXPECT_EQ(StateMDP(), kTouchedDatum | kUnusedDatum);

  asked.clear();
  EXPECT_EQ(CheckMDP(op::kGeomCircle, false, kScreenOpens), 0);
  EXPECT_EQ(asked, "") << "one is there already";
  ResetMDP();
  EXPECT_FALSE(WillPromptForMDP(op::kGeomCenter, false, kScreenOpens));
  EXPECT_TRUE(WillPromptForMDP(op::kGeomCenter, true, kScreenOpens));
  PromptForMDP = 0;
  EXPECT_FALSE(WillPromptForMDP(op::kGeomCircle, true, kForCommand));

  PromptForMDP = 1;
  PointsRequested = 0;
  SetPoint recalled = hit_at({1, 2, 8});
  ASSERT_EQ(RecallForMDP(36011, recalled, "HOLES"), 0);
  EXPECT_NE(asked.find("HOLES)"), std::string::npos) << asked;
  EXPECT_EQ(direction_of(recalled), (std::vector<double>{0, 0, 1}));
}

TEST_F(DatumPoints, TheStandardPlaneFollowsTheWorkPlane) {
  UpdateRefPlaneFromFeature(StandList[1].name);
  EXPECT_EQ(Tolerance.stdplane, 1);
  ASSERT_EQ(measure("SIDE = GEOM/PLANE; 0, 0, +Z, 0,0,0, 9,0,0, 9,9,0, 0,9,0"), 0);
  ASSERT_EQ(measure("C = GEOM/CIRCLE; , INNER, 4, 0,0,0, 12"), 0);
  UpdateRefPlaneFromFeature(StandList[2].name);
  UpdateRefPlaneFromFeature("C");
  EXPECT_EQ(Misc.refpl.name, "SIDE") << "the plane that the circle was measured in";
  EXPECT_EQ(Tolerance.stdplane, 2) << "another plane leaves it";
}

TEST_F(DatumPoints, AutomaticCommandsHaveNominalValues) {
  cv()->LearnMode = kLearnMode;
  done_pause_ms() = 0;
  const auto nominal = [this](std::string line, int axis) {
    Co command;
    EXPECT_EQ(BuildStruct(line, command), 0);
    EXPECT_EQ(ExecComm(command, kExecute | kCallHandler), 0) << line;
    double value = -1;
    return GetAutoFeatArg(axis, value) ? value : -1;
  };
  const std::string circle = "C = GEOM/CIRCLE; , INNER, 4, 7,8,9, 20";
  const std::string cylinder = "C = GEOM/CYLINDER; INNER, 8, 7,8,9, 20, 7,8,30";
  constexpr int kX = 0, kK = 10, kR = 11, kD = 12;
  EXPECT_EQ(nominal(circle, kX), 7);
  EXPECT_EQ(nominal(circle, kR), 10);
  EXPECT_EQ(nominal(circle, kK), -1);
  EXPECT_EQ(nominal(cylinder, kX), -1) << "it has two ends";
  EXPECT_EQ(nominal(cylinder, kD), 20);
  EXPECT_EQ(nominal("S = GEOM/SPHERE; INNER, 2, 4, 7,8,9, 20, 0,0,1, 20, 90", kK), 1);
}

}  // namespace
}  // namespace qt7
