// Commands measure features on a simulated machine: from their arguments through pattern, hits,
// compensation and fit to the stored feature.
#include <cmath>

#include "qt7/foundation/errors.h"
#include "qt7/geometry/tips/tip_qualify.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/life_cycle.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/features/set_points.h"
#include "tests/measure/simulated_machine.h"

namespace qt7 {
namespace {

using test::SimulatedMachine;

TEST_F(SimulatedMachine, FeaturesComeOutAsTheirNominals) {
  const struct {
    const char* line;
    std::vector<std::pair<const char*, const char*>> values;
  } cases[] = {
      {"PL = GEOM/PLANE; 40, 20, +Z, 0,0,5, 100,0,5, 100,50,5, 0,50,5",
       {{"PL.K", "1"}, {"PL.Z", "5"}}},
      {"LI = GEOM/2D_LINE; , 10, 0,0,-2, 0,1,0, 50,0,-2", {{"LI.Y", "0"}, {"LI.I", "1"}}},
      {"CI = GEOM/CIRCLE; , INNER, 8, 10, 20, 0, 12",
       {{"CI.X", "10"}, {"CI.Y", "20"}, {"CI.D", "12"}}},
      {"BO = GEOM/CIRCLE; , OUTER, 5, 10, 20, 0, 12, 45", {{"BO.X", "10"}, {"BO.D", "12"}}},
      {"CY = GEOM/CYLINDER; INNER_ARC, 10, 10,20,0, 30, 10,20,-40",
       {{"CY.X", "10"}, {"CY.D", "30"}, {"CY.I", "0"}}},
      {"CO = GEOM/CONE; OUTER, 12, 0,0,0, 30, 0,0,20, 10", {{"CO.X", "0"}, {"CO.Z", "30"}}},
      {"SP = GEOM/SPHERE; OUTER, 3, 4, 5,6,7, 25, 0,0,1, 0, 90",
       {{"SP.X", "5"}, {"SP.Y", "6"}, {"SP.Z", "7"}, {"SP.D", "25"}}},
      {"SI = GEOM/SPHERE; INNER, 2, 4, 5,6,7, 25, 0,0,1, 90, 180", {{"SI.Z", "7"}, {"SI.D", "25"}}},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(measure(c.line), 0) << c.line;
    for (const auto& [name, value] : c.values) {
      double result = 0, expected = std::stod(value);
      ASSERT_EQ(expr(name, result), 0) << name;
      EXPECT_NEAR(result, expected, 1e-6) << name;
    }
  }
}

TEST_F(SimulatedMachine, PointsTakeTheirDirectionFromWhatTheCommandSays) {
  const double diagonal = 1 / std::sqrt(3.0);
  set_feature("CIR1", kCircle, 0, 0, 0, 10);
  const struct {
    const char* line;
    Vec3 direction;
  } cases[] = {{"P1 = GEOM/POINT; YES", {0, -0.6, -0.8}},
               {"P2 = GEOM/POINT; VECTOR, CIR1", {0, 0, -1}},
               {"P3 = GEOM/POINT; 3AXES", {diagonal, -diagonal, -diagonal}},
               {"P5 = GEOM/POINT; SPHERE", {0, 0, -1}}};
  for (const auto& c : cases) {
    ASSERT_EQ(run(c.line), 0) << c.line;
    SetPoint hit;
    const double xyz[] = {0, 0, 12}, ijk[] = {0, -0.6, -0.8};
    std::copy_n(xyz, 3, hit.xyz);
    std::copy_n(ijk, 3, hit.ijk);
    hit.tip_address = cv()->tip.data.rbyteoffset;
    EXPECT_EQ(PutPoint(hit), 0);
    PointsRequested = 1;
    ASSERT_EQ(complete_feature(co), 0) << c.line;
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(CurFeat.ijk[i], c.direction[i], 1e-9) << c.line << i;
  }
  EXPECT_EQ(run("P6 = GEOM/POINT; POLAR, CIR1"), -106) << "wants a plane";
}

TEST_F(SimulatedMachine, RefusesWhatItCantMeasure) {
  const struct {
    const char* line;
    int error;
  } cases[] = {
      {"A = GEOM/CIRCLE; , INNER, 400, 10, 20, 0, 12", -103},
      {"A = GEOM/CIRCLE; , INNER, 4, 10, 20, 0, 3.9", -393},
      {"A = GEOM/CYLINDER; INNER, 361, 0,0,0, 30, 0,0,9", -103},
      {"A = GEOM/CYLINDER; INNER, 8, 0,0,0, 30, 0,0,0", -18},
      {"A = GEOM/CONE; OUTER, 9, 0,0,0, 30, 0,0,20, 30", -18},
      {"A = GEOM/CONE; INNER, 9, 0,0,0, 30, 0,0,50, 3", -393},
      {"A = GEOM/SPHERE; OUTER, 18, 20, 0,0,0, 30, 0,0,1", -103},
      {"A = GEOM/PLANE; 1, 1, +Z, 0,0,0, 100,0,0, 100,50,0, 0,50,0", -103},
      {"A = GEOM/PLANE; 0, 0, +X, 0,0,0, 100,0,0.01, 100,50,0, 0,50,0", -157},
      {"A = GEOM/PLANE; 0, 0, +Z, 0,0,0, 10,0,0, 10,0,0, 0,50,0", -357},
      {"A = GEOM/2D_LINE; , 0.01, 0,0,0, 0,1,0, 10,0,0", -103},
      {"A = GEOM/2D_LINE; , 1, 0,0,0, 0,1,0, 0,0,0", -382},
      {"A = GEOM/SLOT; , 0,0,0, 1,0,0, 3, 40", -393},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(measure(c.line), c.error) << c.line;
    EXPECT_EQ(count(CCMEASMOVE) + count(CCMEASMOVECIRC) + count(CCFREEMOVE), 0) << c.line;
  }
  EXPECT_EQ(value_of("A.X"), "error -29");
  EXPECT_NE(GetError(-357).find(": 2 & 3"), std::string::npos) << GetError(-357);
  EXPECT_EQ(measure("A = GEOM/SPHERE; OUTER, 17, 20, 0,0,0, 30, 0,0,1"), 0);
}

// Without a controller a tip gets the diameter and place that it was simulated with.
TEST_F(SimulatedMachine, TipsAreQualifiedOnTheReferenceSphere) {
  const std::string sphere = "OUTER, 3, 4, 5,6,7, 25, 0,0,1, 0, 90";
  EXPECT_EQ(measure("T1 = QUALIFY/NEW_TIP; , " + sphere), -298) << "what is the reference sphere?";
  cv()->tip.refsphdia = 25;
  tip_qualsetup(kDiameterKnown | kOffsetKnown);
  ASSERT_EQ(run("T1 = QUALIFY/NEW_TIP; , " + sphere), 0);
  EXPECT_EQ(count(CCSAVESTARTWRIST), 1);
  EXPECT_EQ(cv()->tip.comp, 0) << "hits are taken without the old tip's offset";
  ASSERT_EQ(FindFunc(co)(co, 1), 0);
  EXPECT_EQ(cv()->tip.comp, 1);
  EXPECT_EQ(cv()->tip.data.rname, "T1");
  EXPECT_NEAR(cv()->tip.data.prbdia, 4, 1e-6);
  EXPECT_EQ(cv()->tip.firstqual, 1);
  EXPECT_EQ(run("R = QUALIFY/LOCATE; 25, 6"), -375) << "it has been located";

  ASSERT_EQ(run("T2 = QUALIFY/NEW_TIP; , " + sphere), 0);
  ASSERT_EQ(FindFunc(co)(co, 1), 0);
  for (const double offset : cv()->tip.data.xyz) EXPECT_NEAR(offset, 0, 1e-6);

  // A failed pattern ends the qualification too.
  fails_at = static_cast<int>(requests.size()) + 5;
  EXPECT_EQ(run("T3 = QUALIFY/NEW_TIP; , " + sphere), -128);
  EXPECT_EQ(cv()->tip.comp, 1);
  EXPECT_NE(cv()->tip.data.rbyteoffset, kNotCompensated);
}

TEST_F(SimulatedMachine, StoredHitsOfAFeatureThatFailedLeaveTheFormerFile) {
  const auto take = [this](int hits) {
    EXPECT_EQ(run("B = GEOM/SETPOINT;"), 0);
    Co creator = co;
    for (int i = 0; i < hits; ++i) EXPECT_EQ(run("MEASURE/; 1,2,3, 0,0,-1"), 0);
    return creator;
  };
  Co whole = take(3);
  ASSERT_EQ(FindFunc(whole)(whole, 1), 0);
  Co failed = take(1);
  StartErrorRecovery(0);
  EXPECT_EQ(FindFunc(failed)(failed, 1), kErrNoHandler);
  take(1);
  CloseThings();  // the program ends without DONE/
  PointsRequested = 0;
  ResetPB();
  EXPECT_EQ(ReadSetPoint("B", 1, 0, false), 0);
  EXPECT_EQ(PointsRequested, 3);
}

// The machine is still at its touches when the next feature begins.
TEST_F(SimulatedMachine, HitsOfAFeatureWithoutDoneDontReachTheNextOne) {
  std::vector<SetPoint> on_their_way;
  const auto arrive = [&] {
    for (const SetPoint& hit : std::exchange(on_their_way, {})) EXPECT_EQ(PutPoint(hit), 0);
  };
  fakes().fpxvaltalk = [&](int code) {
    if (code == CCVALWAIT) arrive();
    if (code != CCMEASMOVE) return 0;
    on_their_way.emplace_back();
    std::copy_n(vtalk.xyz, 3, on_their_way.back().xyz);
    return 0;
  };
  done_pause_ms() = 0;
  for (std::string line :
       {"A = GEOM/CIRCLE; , INNER, 4, 0, 0, 0, 40", "B = GEOM/CIRCLE; , INNER, 4, 100, 0, 0, 20"}) {
    ASSERT_EQ(BuildStruct(line, co), 0);
    ASSERT_EQ(ExecComm(co, kExecute | kCallHandler), 0) << line;
    co = {};
  }
  arrive();
  ASSERT_EQ(hits().size(), 4u);
  for (const Vec3& hit : hits()) EXPECT_NEAR(hit[0], 100, 10);
}

TEST_F(SimulatedMachine, LearnedCommandsAreCompletedWithoutTheProgram) {
  cv()->LearnMode = kLearnMode;
  done_pause_ms() = 0;
  const auto learn = [](std::string line) {
    Co command;
    EXPECT_EQ(BuildStruct(line, command), 0) << line;
    return ExecComm(command, kExecute | kCallHandler);
  };
  ASSERT_EQ(learn("C = GEOM/CIRCLE; , INNER, 4, 7,8,9, 20"), 0);
  EXPECT_TRUE(Misc.donepending);
  ASSERT_EQ(learn("DONE/;"), 0);
  EXPECT_FALSE(Misc.donepending);
  EXPECT_EQ(value_of("C.X"), "7");

  // All nominal values are still to be learned.
  EXPECT_EQ(learn("P = GEOM/PLANE; , , , , , , , , , , , , , , "), kErrArgumentEmpty);
  EXPECT_EQ(learn("C = GEOM/CIRCLE;"), 0) << "the operator takes the hits";
}

TEST_F(SimulatedMachine, AMeasuredPlaneIsTheWorkPlaneOfWhatFollows) {
  ASSERT_EQ(measure("FRONT = GEOM/PLANE; 0, 0, -Y, 0,0,0, 50,0,0, 50,0,50, 0,0,50"), 0);
  ASSERT_EQ(measure("C = GEOM/CIRCLE; , INNER, 4, 10, 0, 10, 12"), 0);
  EXPECT_NEAR(CurFeat.ijk[1], -1, 1e-9);
  EXPECT_EQ(CurFeat.refplane, "FRONT");
}

}  // namespace
}  // namespace qt7
