// Sheet metal where a simulated part doesn't show it: refusals, settings, hits by hand, failures.
#include "qt7/foundation/error_explanation.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/interpreter/commands/nominal_commands.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/sheet/sheet_commands.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/tolerance.h"
#include "tests/measure/simulated_machine.h"

namespace qt7::test {
namespace {

using testing::DoubleNear;
using testing::HasSubstr;
using testing::Pointwise;

auto is_near(const Vec3& v) { return Pointwise(DoubleNear(1e-6), std::to_array(v.v)); }

class ThinSheet : public SimulatedMachine {
 protected:
  ThinSheet() {
    sm_init();
    register_nominal_handlers();
    register_older_handlers();
    Tolerance = {};
    fakes().consent = [](auto&&...) { return 0; };
    fakes().CheckPoints = [](int, int) { return 0; };
  }
  ~ThinSheet() override { sm_init(); }

  int done() { return FindFunc(co)(co, 1); }
  int measure(const std::string& line) {
    const int error = run(line);
    return error ? error : done();
  }
  // The machine has no motors; each request for hits gets the next of these ball centres.
  void by_hand(std::vector<Vec3> centres, const std::vector<Vec3>& directions) {
    fakes().CanDoDCC = [](char) { return kErrNoDcc; };
    fakes().UpdateManual = [=, next = std::size_t{0}](int count) mutable {
      for (PointsRequested += count; count-- > 0; ++next) {
        SetPoint hit;
        centres.at(next).copy_to(hit.xyz);
        directions.at(std::min(next, directions.size() - 1)).copy_to(hit.ijk);
        hit.tip_address = cv()->tip.data.rbyteoffset;
        if (const int error = PutPoint(hit)) return error;
      }
      return 0;
    };
  }
};

TEST_F(ThinSheet, WhatCantBeMeasuredIsRefusedBeforeAnyMove) {
  set_feature("DOT", kPoint, 0, 0, 0);
  const std::pair<std::string, int> cases[] = {
      {"HOLE; , EXECUTE, 4, 0,0,0, 0,0,1, 3.9", kErrProbeTooLarge},
      {"HOLE;", kErrNoHoleDirection},
      {"HOLE; DOT, NO, 4, 0,0,0, 0,0,1, 9", kErrFeatureKind},
      {"EDGE; DOT, NO, , 0,0,0, 1,0,0", kErrFeatureKind},
      {"EDGE; , EXECUTE, , 0,0,0, 1,0,0", kErrWithOwnText},
      {"STUD; , EXECUTE, 3, 0,0,0, 0,0,1, 8, 15", kErrDegenerate},
      {"STUD; , EXECUTE, 4, 0,0,0, 0,0,1, 8, 15", kErrTooFewHits},
      {"STUD; , EXECUTE, 6, 0,0,0, 0,0,1, 8, 6", kErrLevelsTooClose},
      {"STUD; , EXECUTE, 6, 0,0,0, 0,0,1, 8", kErrAutoArgumentEmpty},
      {"SLOT; , EXECUTE, 5_POINTS, , 0,0,0, 0,0,1, 1,0,0, 3, 20", kErrProbeTooLarge},
      {"SLOT; , EXECUTE, 5_POINTS, , 0,0,0, 0,0,1, 0,0,1, 8, 20", kErrDegenerate},
      {"SURFACE; , EXECUTE, , 0,0,0, 0,0,0", kErrDegenerate}};
  for (const auto& [line, error] : cases) EXPECT_EQ(run("F = SHEET_METAL/" + line), error) << line;

  ASSERT_EQ(run("SHEET_METAL/SETUP; , 5"), 0);
  EXPECT_EQ(run("F = SHEET_METAL/HOLE; , EXECUTE, 4, 0,0,0, 0,0,1, 9"), kErrWithOwnText);
  EXPECT_THAT(explained_error(kErrWithOwnText), HasSubstr("SHEET_METAL/SHAFT"));
  EXPECT_EQ(run("F = METAL/PLAINHOLE; 4"), kErrWithOwnText);
  EXPECT_TRUE(requests.empty());
}

TEST_F(ThinSheet, TheControllerKnowsEachApproachAndGetsItsOwnBackOnEveryWayOut) {
  ASSERT_EQ(run("SHEET_METAL/SHAFT; , 0, 0.3, 1, 1, 6"), 0);
  ASSERT_EQ(run("SHEET_METAL/SETUP; 1, , , , 1"), 0);
  vtalk.prehit = 1;
  for (const std::string line :
       {"SURFACE; , EXECUTE, , 0,0,0, 0,0,1", "EDGE; , EXECUTE, , 0,0,0, 1,0,0",
        "HOLE; , EXECUTE, 4, 0,0,0, 0,0,1, 30", "STUD; , EXECUTE, 6, 0,0,0, 0,0,1, 8, 15",
        "SLOT; , EXECUTE, 5_POINTS, , 0,0,0, 0,0,1, 1,0,0, 8, 20"}) {
    for (int failing = 0, result = -1; result != 0 || failing < std::ssize(requests); ++failing) {
      SCOPED_TRACE(line + ", failing " + std::to_string(failing));
      requests.clear();
      fakes().fpxvaltalk = [&, n = 0](int code) mutable {
        return n++ == failing && code != CCMOVEDEFAULT ? kErrServo : serve(code);
      };
      result = run("F = SHEET_METAL/" + line);
      ASSERT_TRUE(result == 0 || result == kErrServo) << result;
      double sent = 1;
      for (const Request& request : requests) {
        if (request.code == CCMOVEDEFAULT) sent = request.approach;
        if (request.code != CCMEASMOVE && request.code != CCMEASMOVECIRC) continue;
        EXPECT_EQ(request.approach, sent);
      }
      EXPECT_EQ(sent, 1);
      EXPECT_EQ(vtalk.prehit, 1);
    }
  }
}

TEST_F(ThinSheet, TouchesLieWhereTheyShould) {
  const auto touches = [&](const std::string& line) {
    requests.clear();
    EXPECT_EQ(measure("F = SHEET_METAL/" + line), 0) << line;
    std::erase_if(requests, [](const Request& request) {
      return request.code != CCMEASMOVE && request.code != CCMEASMOVECIRC;
    });
    return requests;
  };
  ASSERT_EQ(run("SHEET_METAL/SETUP; 2, , 10"), 0);
  const auto surface = touches("SURFACE; , EXECUTE, , 0,0,0, 0,0,1");
  ASSERT_EQ(surface.size(), 4) << "two samples give no plane";
  EXPECT_THAT(surface[1].target.v, is_near({-5, 10 * std::sin(D_PI / 3), 2}));

  const auto stud = touches("STUD; , NO, 9, 0,0,0, 0,0,1, 8, 10");
  for (int i = 0; i < 9; ++i) EXPECT_DOUBLE_EQ(stud.at(i).target[2], 2.5 * (i / 3 + 1));
  EXPECT_EQ(CurFeat.id, 0x108f);

  // The slant's allowance would reach past the middle.
  ASSERT_EQ(run("SHEET_METAL/SHAFT; , 0, 0.6, 0.8, 1, 9"), 0);
  for (const Request& touch : touches("HOLE; , NO, 4, 5,6,7, 0,0,1, 12"))
    EXPECT_LE(touch.approach, 6);
  EXPECT_THAT(CurFeat.xyz, is_near({5, 6, 7}));
  EXPECT_NEAR(CurFeat.scn[1], 12, 1e-6);

  // On a part that is turned by 90 degrees, its X is the machine's Y.
  ASSERT_EQ(run("SHEET_METAL/SHAFT; , 0, 0, 1, 1, 0"), 0);
  ASSERT_EQ(run("ALIGN/ROTATE; 90, Z_AXIS"), 0);
  EXPECT_THAT(touches("EDGE; , NO, YZ_PLANE, 0,0,0, 0,1,0").at(0).direction.v, is_near({0, -1, 0}));
  EXPECT_THAT(touches("EDGE; , NO, X_AXIS, 0,0,0, 1,0,0").at(0).direction.v, is_near({0, -1, 0}));
  EXPECT_THAT(touches("EDGE; , NO, X_AXIS, 0,0,0, -1,1,0").at(0).direction.v, is_near({0, 1, 0}));
  EXPECT_EQ(touches("EDGE; , EXECUTE, , 0,0,0, 0,1,0").size(), 3);
}

TEST_F(ThinSheet, ASlantingShaftTouchesTheLowerEdgeOnOneSide) {
  // A thin shaft that leans to +X by 45 degrees, in a hole of radius 10 through a sheet of 1.
  ASSERT_EQ(run("SHEET_METAL/SHAFT; , 1, 0, 1, 0.0000001, 6"), 0);
  ASSERT_EQ(run("SHEET_METAL/SETUP; , , , , 1"), 0);
  const Vec3 below = -6 / std::sqrt(2) * Vec3(1, 0, 1);
  by_hand({Vec3(10, 0, 0) + below, Vec3(-6 + 1, 8, 0) + below, Vec3(-6 + 1, -8, 0) + below},
          {{1, 0, 0}});
  ASSERT_EQ(measure("F = SHEET_METAL/HOLE; , NO, 3, 0,0,0, 0,0,1, 20"), 0);
  EXPECT_THAT(CurFeat.xyz, is_near({0, 0, 0}));
  EXPECT_NEAR(CurFeat.scn[1], 20, 1e-6);
}

TEST_F(ThinSheet, ByHandTheSamplesComeFirstAndGiveTheDirection) {
  by_hand({{0, 0, 1}, {5, 0, 1}, {0, 5, 1}, {1.2, 1.1, 1}}, {{0.6, 0, -0.8}});
  ASSERT_EQ(run("SHEET_METAL/SETUP; , , , , , , ALONG"), 0);
  Vec3(1, 1, 0).copy_to(Tolerance.values[0]);
  ASSERT_EQ(measure("F = SHEET_METAL/SURFACE; , EXECUTE, , 1,1,0, 0,0,1"), 0);
  EXPECT_THAT(CurFeat.xyz, is_near({1, 1, -1}));
  EXPECT_THAT(CurFeat.ijk, is_near({0, 0, 1}));
  EXPECT_EQ(value_of("F.P"), "-1");

  // The edge x = 0.5, touched askew.
  for (const std::string sampling : {"NO", "EXECUTE"}) {
    by_hand({{2.5, -4, 0}, {2.5, 4, 0}, {2.5, 0.3, 0}}, {{-0.8, 0.6, 0}});
    ASSERT_EQ(measure("F = SHEET_METAL/EDGE; , " + sampling + ", , 0,0,0, 1,0,0"), 0);
    EXPECT_THAT(CurFeat.xyz, is_near({0.5, 0, 0})) << sampling;
    EXPECT_THAT(CurFeat.ijk, is_near({1, 0, 0})) << sampling;
  }
}

TEST_F(ThinSheet, AHoleLearnedWithoutDirectionFacesTheOperatorsSide) {
  cv()->LearnMode = kLearnMode;
  cv()->counter_xyz[2] = 33;
  ASSERT_EQ(run("F = SHEET_METAL/HOLE; , LEARN"), 0);
  EXPECT_EQ(sm.DirVect[2], 33) << "where the operator has put the probe";
  PromptForMDP = 1;
  const int started = run("F = SHEET_METAL/HOLE; , LEARN");
  EXPECT_TRUE(CheckForSheetMetalDirVect(co.comm_opt_num));
  SavePointMDP(Vec3(0, 0, -20).v);
  PromptForMDP = 0;
  ASSERT_EQ(started, 0);
  by_hand({{3, 0, 5}, {0, 3, 5}, {-3, 0, 5}}, {{1, 0, 0}});
  ASSERT_EQ(fakes().UpdateManual(3), 0);
  ASSERT_EQ(done(), 0);
  EXPECT_THAT(CurFeat.xyz, is_near({0, 0, 5}));
  EXPECT_THAT(CurFeat.ijk, is_near({0, 0, -1}));
  EXPECT_NEAR(CurFeat.scn[1], 10, 1e-9);
  ResetMDP();
}

TEST_F(ThinSheet, ASetUpWithOneBadArgumentChangesNothing) {
  EXPECT_NE(run("SHEET_METAL/SETUP; 5, NO_SUCH, 7, , , , ALONG"), 0);
  EXPECT_NE(co.ar[1].ArgError, 0);
  EXPECT_EQ(sm.DefSamplePts, 3);
  EXPECT_EQ(sm.DefSampleRadius, 2.54);
  EXPECT_EQ(DevSign, 0);
}

TEST_F(ThinSheet, OnlyWhileLearningAnotherOverhangIsAskedFor) {
  std::string asked;
  fakes().PrteAskOk = [&](auto, std::string_view question) { return asked = question, false; };
  EXPECT_EQ(qt7::CheckSM_Overhang(5), 0);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(qt7::CheckSM_Overhang(5), 0);
  EXPECT_EQ(asked, "");
  EXPECT_EQ(qt7::CheckSM_Overhang(0), kErrAborted);
  EXPECT_THAT(asked, HasSubstr("\nDistance before: 5.000\nDistance now: 0.000 (BALL)\n Use it?\n"));
  EXPECT_EQ(sm.DefOverhang, 5);
}

TEST_F(ThinSheet, WithoutATouchProbeNothingIsMeasuredThatTakesNoHitsByHand) {
  ASSERT_EQ(run("NOMINAL/AFFIX; BEFORE, H"), 0);
  ASSERT_EQ(run("HA = NOMINAL/CIRCLE; 0, 0, 0, 0, 0, -1, 10"), 0);
  requests.clear();
  fakes().CanDoDCC = [](char ability) { return ability == 'P' ? kErrNoTouchProbe : 0; };
  EXPECT_EQ(run("A = METAL/PLAINHOLE; 3"), kErrNoTouchProbe);
  EXPECT_EQ(run("A = GEOM/SLOT; , 0, 0, 0, 1, 0, 0, 12, 40"), kErrNoTouchProbe);
  EXPECT_TRUE(requests.empty());
}

TEST_F(ThinSheet, AnOlderHoleTakesItsNormalFromItsHitsAndReportsAFailedFit) {
  ASSERT_EQ(run("NOMINAL/AFFIX; BEFORE, H"), 0);
  EXPECT_EQ(run("A = METAL/PLAINHOLE; 3"), kErrNoFeature);
  ASSERT_EQ(run("HA = NOMINAL/CIRCLE; 0, 0, 0, 0, 0, -1, 10"), 0);
  const auto with_hits = [&](std::array<Vec3, 3> centres) {
    EXPECT_EQ(run("A = METAL/PLAINHOLE; 3"), 0);
    for (int i = 0; i < 3; ++i) centres[i].copy_to(GetPointAddr()[i].xyz);
    return done();
  };
  ASSERT_EQ(with_hits({{{8, 0, 0}, {0, 6.4, 4.8}, {-8, 0, 0}}}), 0);
  EXPECT_THAT(CurFeat.ijk, is_near({0, 0.6, -0.8}));
  EXPECT_EQ(CurFeat.id, 4109);
  EXPECT_EQ(with_hits({{{8, 0, 0}, {0, 0, 0}, {-8, 0, 0}}}), kErrCircleFit);
}

}  // namespace
}  // namespace qt7::test
