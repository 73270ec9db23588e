// Hits that are calculated, given one by one, or recalled, on a simulated machine.
#include <cmath>

#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/command_records.h"
#include "tests/measure/simulated_machine.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

class SingleHits : public test::SimulatedMachine {
 protected:
  SingleHits() {
    Misc.manordcc = Misc.autostate = 1;
    EXPECT_EQ(StartCurFeat(feature("F1"), true, 1), 0);
  }
  Co& feature(const char* name) {
    co = {};
    co.Label = name;
    return co;
  }
  std::vector<std::string> written() {
    std::vector<std::string> lines;
    std::string line;
    for (int number; GetAdditionalCo(co, line, number) == 1;)
      lines.push_back(line.substr(line.find_first_not_of(' ')));
    return lines;
  }
};

void expect_near(const Vec3& actual, const Vec3& expected) {
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(actual[i], expected[i], 1e-6) << "axis " << i;
}

// The tip has 4 mm, and points are given on the surface.
TEST_F(SingleHits, PatternsLieOnTheNominalSurface) {
  ASSERT_EQ(run("GENERATE/LINE; , 0,0,0, 10,0,0, 3"), 0);
  ASSERT_EQ(hits().size(), 3u);
  for (int i = 0; i < 3; ++i) expect_near(hits()[i], {5.0 * i, 0, 2});

  ResetPB();
  ASSERT_EQ(run("GENERATE/LINE; , 7,0,0, 10,0,0, 1"), 0);
  ASSERT_EQ(hits().size(), 1u);
  expect_near(hits()[0], {7, 0, 2});

  const struct {
    const char* line;
    int low_hits, high_hits;
    double (*distance)(const Vec3&);  // of the ball's centre from the surface
  } cases[] = {
      {"GENERATE/ROUND; 38105, 0,0,0, 0,0,2, 30, , OUTWARD, 5", 2, 3,
       [](const Vec3& p) { return 15 - std::hypot(p[0], p[1]); }},
      {"GENERATE/ROUND; 38107, 0,0,0, , , , 30, , INWARD, 4", 3, 1,
       [](const Vec3& p) { return length(p) - 15; }},
      {"GENERATE/ROUND; 38106, 0,0,0, 0,0,1, , 60, OUTWARD, 7", 3, 4,
       [](const Vec3& p) { return -p[2] * 0.5 - std::hypot(p[0], p[1]) * std::sqrt(0.75); }},
  };
  for (const auto& c : cases) {
    ResetPB();
    ASSERT_EQ(run(c.line), 0) << c.line;
    ASSERT_EQ(static_cast<int>(hits().size()), c.low_hits + c.high_hits) << c.line;
    for (const Vec3& hit : hits()) EXPECT_NEAR(c.distance(hit), 2, 1e-6) << c.line;
    const double first_level = hits()[0][2];
    for (int i = 1; i < c.low_hits; ++i) EXPECT_NEAR(hits()[i][2], first_level, 1e-6) << c.line;
  }
}

TEST_F(SingleHits, WhatCannotBeGeneratedMovesNothing) {
  EXPECT_EQ(run("GENERATE/ROUND; 38104, 0,0,0, 0,0,1, 30, , OUTWARD, 5"), -377);
  EXPECT_EQ(run("GENERATE/ROUND; 38105, 0,0,0, 0,0,1, , , OUTWARD, 5"), -48);
  EXPECT_EQ(run("GENERATE/POINT; 38102, 0,0,0"), -377);
  EXPECT_TRUE(requests.empty());
}

TEST_F(SingleHits, GeneratedCommandsFollowTheLearnedOne) {
  ASSERT_EQ(run("GENERATE/LINE; , 0,0,0, 10,0,0, 2, 1, VALUES"), 0);
  const auto hit_at = [](const std::string& x) {
    return testing::MatchesRegex("MEAS/; " + x +
                                 "[.0]*, 0[.0]*, 0[.0]*, -?0[.0]*, -?0[.0]*, -1[.0]*, 0");
  };
  EXPECT_THAT(written(),
              testing::ElementsAre("MOVE/PROBE;", hit_at("0"), "MOVE/PROBE;", hit_at("10")));
  ASSERT_EQ(run("GENERATE/POINT; 38101, 1,2,3, 0,0,-2, 0, VALUES, VALUES"), 0);
  EXPECT_THAT(written(), testing::ElementsAre("MEAS/; 1, 2, 3, 0, 0, -2, 0"));
  // They measure what the command has measured, without it.
  for (const char* line :
       {"GENERATE/PLANE; , 1,2,3, 0,1,0, 3", "GENERATE/ROUND; 38103, 1,2,3, , , , 20, , INWARD, 3",
        "GENERATE/ROUND; 38106, 0,0,0, 0,0,1, , 60, OUTWARD, 4"}) {
    ResetPB();
    Misc.refpl = StandList[1];
    ASSERT_EQ(run(line), 0) << line;
    const std::vector<Vec3> calculated = hits();
    ResetPB();
    for (const std::string& hit : written()) ASSERT_EQ(run(hit.c_str()), 0) << hit;
    ASSERT_EQ(hits().size(), calculated.size()) << line;
    for (std::size_t i = 0; i < calculated.size(); ++i)
      EXPECT_LT(length(hits()[i] - calculated[i]), 1e-3) << line;
  }
  Misc.manordcc = 0;
  fakes().UpdateManual = [](int) { return 0; };
  ASSERT_EQ(run("GENERATE/LINE; , 0,0,0, 10,0,0, 2, 1"), 0);
  EXPECT_THAT(written(), testing::ElementsAre("MANU/HITS; 1", "MANU/HITS; 1"));
}

TEST_F(SingleHits, PointsForAnotherProbeTouchAtTheSamePlace) {
  ASSERT_EQ(run("MEASURE/; 0,0,10, 0,0,-1, 3.9"), 0);
  cv()->inch = 1;
  ASSERT_EQ(run("MEASURE/; 0,0,1, 0,0,-1, 0.1"), 0);
  EXPECT_NEAR(hits()[0][2], 10.05, 1e-9);
  EXPECT_NEAR(hits()[1][2], 25.4 + 0.73, 1e-9);
}

TEST_F(SingleHits, DistancesOfOneHitDontLastBeyondIt) {
  vtalk.prehit = 5;
  vtalk.retract = 3;
  position = {0, 0, 2};
  OverridePrehit = 1;  // near enough already
  ASSERT_EQ(run("MEASURE/; 0,0,0, 0,0,-1"), 0);
  EXPECT_EQ(vtalk.prehit, 5);
  // The controller searches as far as it was told last.
  const std::pair<int, double> with_approach[] = {
      {CCREADCOUNTER, 5}, {CCMOVEDEFAULT, 2}, {CCMEASMOVE, 2}, {CCMOVEDEFAULT, 5}};
  ASSERT_EQ(requests.size(), std::size(with_approach));
  for (std::size_t i = 0; i < requests.size(); ++i)
    EXPECT_EQ(std::pair(requests[i].code, requests[i].approach), with_approach[i]) << i;

  for (int failing = 0; failing < 3; ++failing) {
    requests.clear();
    fails_at = failing;
    position = {0, 0, 50};
    EXPECT_EQ(run("MEASURE/; 0,0,0, 0,0,-1"), -128);
    EXPECT_EQ(vtalk.prehit, 5);
    EXPECT_EQ(PointsRequested, 1);
  }
}

TEST_F(SingleHits, WithoutADirectionTheProbeGoesStraightToThePoint) {
  position = {0, 30, 40};
  ASSERT_EQ(run("MEASURE/; 0,0,0"), 0);
  expect_near(requests.back().direction, {0, -0.6, -0.8});
  position = {};
  EXPECT_EQ(run("MEASURE/; 0,0,0"), -52);

  XdvName = 0;  // with a machine a line's hits share the direction of the first
  CurFeat.comm_opt_num = op::kGeom2dLine;
  MeasurePtsTaken = 0;
  EXPECT_EQ(run("MEASURE/; 0,0,0, , , , 0"), -154);
  EXPECT_EQ(co.ar[4].ArgError, -379);
  ASSERT_EQ(run("MEASURE/; 0,0,0, 0,0,-1, 0"), 0);
  ASSERT_EQ(run("MEASURE/; 9,0,0, , , , 0"), 0);
  expect_near(requests.back().direction, {0, 0, -1});
}

TEST_F(SingleHits, ScanProgramsAreRecalledBySection) {
  tree.write("/u/qt7/part/P/contour/PROFILE.O01",
             "SCAN/SETUP; ENGLISH, PROFILE\n"
             "SCAN/POINT; COMPENSATED, 1,0,0, 0,0,1\n"
             "TOP = MOVE/PROBE; 0,0,0\n"
             "SCAN/POINT; NOT_COMPENSATED, 2,0,0, 0,0,1\n"
             "SCAN/POINT; COMPENSATED, 3,0,0, 0,0,1\n"
             "END = MOVE/PROBE; 0,0,0\n"
             "SCAN/POINT; COMPENSATED, 4,0,0, 0,0,1\n");
  const struct {
    const char* line;
    std::vector<double> x;
  } cases[] = {{"RECALL/CONTOUR; PROFILE.O01", {25.4, 50.8, 76.2, 101.6}},
               {"RECALL/CONTOUR; PROFILE.O01, TOP", {50.8, 76.2}},
               {"RECALL/CONTOUR; PROFILE.O01, TOP, 2, 2", {76.2, 101.6}},
               {"RECALL/CONTOUR; PROFILE.O01, , 4", {101.6}}};
  for (const auto& c : cases) {
    ResetPB();
    PointsRequested = 0;
    ASSERT_EQ(run(c.line), 0) << c.line;
    ASSERT_EQ(hits().size(), c.x.size()) << c.line;
    for (size_t i = 0; i < c.x.size(); ++i) EXPECT_NEAR(hits()[i][0], c.x[i], 1e-9) << c.line;
  }
  EXPECT_EQ(cv()->inch, 0);
  EXPECT_EQ(run("RECALL/CONTOUR; PROFILE.O01, , 5"), -102);
  EXPECT_EQ(run("RECALL/CONTOUR; MISSING.O01"), -90);
}

TEST_F(SingleHits, AScanOfAnotherTipIsRecalledAsOursWouldHaveTakenIt) {
  tree.write("/u/qt7/part/P/contour/OTHER.001",
             "SCAN/DIAMETER; 1, NO\nMEASURE/; 10,0,0, 1,0,0\n"
             "SCAN/POINT; NOT_COMPENSATED, 10,0,0, 1,0,0\n");
  ASSERT_EQ(run("RECALL/CONTOUR; OTHER.001"), 0);
  expect_near(hits()[0], {8.5, 0, 0});
  expect_near(hits()[1], {10, 0, 0});
}

TEST_F(SingleHits, FeaturesAreRecalledAsTheHitsTheyWere) {
  set_feature("P1", kPoint, 1, 2, 3, 4);
  ASSERT_EQ(run("RECALL/FEATURE; P1"), 0);
  EXPECT_EQ(GetPointAddr()[0].tip_address, -1);  // 2: no tip's place in a file
  set_feature("P1", kPoint, 1, 2, 3, 2);
  ASSERT_EQ(run("RECALL/FEATURE; P1"), 0);
  EXPECT_EQ(GetPointAddr()[1].tip_address, 1);
  expect_near(hits()[1], {1, 2, 3});
  EXPECT_EQ(PointsRequested, 2);
}

TEST_F(SingleHits, ByHandARowOfHitsIsOneScreen) {
  Co record;
  for (const char* line : {"MEASURE/; 1, 0, 0", "MEASURE/; 2, 0, 0", "MEASURE/; 3, 0, 0"})
    ASSERT_EQ(pass1(line, kPassParse | kPassWrite, record), 0);
  cv()->tip.data.probetype = 0;  // a hard probe
  std::vector<int> screens;
  fakes().UpdateManual = [&](int hits) { return screens.push_back(hits), 0; };
  ASSERT_EQ(SetPosRTL(kCommandSection, 0), 0);
  while (ReadCoRTL(co)) ASSERT_EQ(execute(), 0);
  EXPECT_THAT(screens, testing::ElementsAre(3));
}

}  // namespace
}  // namespace qt7
