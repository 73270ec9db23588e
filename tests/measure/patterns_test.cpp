// Where the patterns of points lie, how the probe gets from one to the next, and that the machine's
// settings are back afterwards.
#include <cmath>

#include "qt7/interpreter/commands/setting_commands.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/measure/learning/instructions.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/features/set_points.h"
#include "tests/measure/simulated_machine.h"

namespace qt7 {
namespace {

using namespace std::string_view_literals;

class Patterns : public test::SimulatedMachine {
 protected:
  // Around the Z axis, in whole degrees.
  std::vector<int> azimuths(const Vec3& centre = {}) const {
    std::vector<int> result;
    for (const Vec3& hit : hits())
      result.push_back(static_cast<int>(
          std::lround(RADI * std::atan2(hit[1] - centre[1], hit[0] - centre[0]) + 360) % 360));
    return result;
  }
  std::vector<int> codes() const {
    std::vector<int> result;
    for (const test::Request& request : requests) result.push_back(request.code);
    return result;
  }
};

void expect_points(const std::vector<Vec3>& points, const std::vector<Vec3>& expected) {
  ASSERT_EQ(points.size(), expected.size());
  for (std::size_t i = 0; i < points.size(); ++i)
    EXPECT_LT(length(points[i] - expected[i]), 1e-9)
        << i << ": " << points[i][0] << ' ' << points[i][1] << ' ' << points[i][2];
}

TEST_F(Patterns, APlaneIsMeasuredInRowsForwardsAndBackwards) {
  ASSERT_EQ(run("P = GEOM/PLANE; 40, 20, +Z, 0,0,0, 100,0,0, 100,50,0, 0,50,0"), 0);
  expect_points(hits(), {{0, 0, 2},
                         {50, 0, 2},
                         {100, 0, 2},
                         {100, 25, 2},
                         {50, 25, 2},
                         {0, 25, 2},
                         {0, 50, 2},
                         {50, 50, 2},
                         {100, 50, 2}});
}

TEST_F(Patterns, ASphereBeginsAtItsPole) {
  ASSERT_EQ(run("S = GEOM/SPHERE; OUTER, 3, 4, 0,0,0, 16, 0,0,1, 0, 90"), 0);
  EXPECT_EQ(PointsRequested, 13);
  const std::vector<Vec3> points = hits();
  ASSERT_EQ(points.size(), 13u);
  for (int i = 0; i < 13; ++i) {
    const double polar = (i + 3) / 4 * 30 * CCDEGTORAD;
    EXPECT_NEAR(length(points[i]), 10, 1e-9) << i;
    EXPECT_NEAR(points[i][2], 10 * std::cos(polar), 1e-9) << i;
  }
}

TEST_F(Patterns, TheSidesOfASlotAreTouchedBetweenItsRoundEnds) {
  const struct {
    const char* size;
    double from_middle;
  } cases[] = {{"9, 10", 0.5}, {"10, 30", 3}, {"12, 12", 1.2}};  // the last is a square window
  for (const auto& c : cases) {
    ASSERT_EQ(run("S = GEOM/SLOT; XY_PLANE, 0,0,0, 1,0,0, " + std::string(c.size)), 0);
    EXPECT_NEAR(hits()[0][0], -c.from_middle, 1e-9) << c.size;
    EXPECT_NEAR(hits()[1][0], c.from_middle, 1e-9) << c.size;
  }
}

TEST_F(Patterns, ArcsKeepTheirEnds) {
  const struct {
    const char* arguments;
    std::vector<int> degrees;
  } cases[] = {{"8, 0,0,0, 20", {0, 45, 90, 135, 180, 225, 270, 315}},
               {"8, 0,0,0, 20, 0, 360", {0, 45, 90, 135, 180, 225, 270, 315}},
               {"4, 0,0,0, 20, 90", {90, 180, 270, 0}},
               {"3, 0,0,0, 20, 270, 90", {270, 0, 90}},
               {"3, 0,0,0, 20, 10, 50", {10, 30, 50}}};
  for (const auto& c : cases) {
    ASSERT_EQ(run("C = GEOM/CIRCLE; , INNER, " + std::string(c.arguments)), 0) << c.arguments;
    EXPECT_EQ(azimuths(), c.degrees) << c.arguments;
  }
  PointsRequested = 2;
  ResetPB();
  const double centre[3] = {};
  ASSERT_EQ(auto_circ(centre, kInner, 20, {0, D_PI}), 0);
  EXPECT_GT(hits()[1][1], 0) << "just short of half a circle";
}

TEST_F(Patterns, ACylindersLevelsTurnBack) {
  ASSERT_EQ(run("C = GEOM/CYLINDER; OUTER, 5, 0,0,0, 20, 0,0,30"), 0);
  EXPECT_EQ(azimuths(), (std::vector<int>{0, 120, 240, 240, 0}));
  EXPECT_EQ(hits()[2][2], 0);
  EXPECT_EQ(hits()[3][2], 30);
}

TEST_F(Patterns, TheOperatorIsToldFromWhereTheAnglesOfACylinderCount) {
  cv()->part_alignment = {1, 0, {}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
  for (const char* second : {"30,0,1", "-30,0,1", "0,30,1", "0,-30,1", "1,0,30", "1,0,-30"}) {
    ASSERT_EQ(run("C = GEOM/CYLINDER; OUTER, 5, 0,0,0, 20, " + std::string(second) + ", 0, 90"), 0);
    const std::string told = where_angles_count(co);
    const auto along = [&](const Vec3& hit, std::size_t sign) {
      Vec3 local;
      a_mach2part(hit.v, true, cv()->part_alignment, local.v);
      return local["XYZ"sv.find(told.at(sign + 1))];
    };
    EXPECT_GT(along(hits()[0], told.find('+')), 11.9) << second << ": " << told;
    EXPECT_GT(along(hits()[2], told.rfind('+')), 11.9) << second << ": " << told;
  }
}

TEST_F(Patterns, TheProbeStaysClearOfTheFeature) {
  ASSERT_EQ(run("C = GEOM/CIRCLE; , OUTER, 3, 0,0,0, 20"), 0);
  EXPECT_EQ(codes(), (std::vector<int>{CCMOVEDEFAULT, CCREADCOUNTER, CCFREEMOVE, CCFIRSTPREHIT,
                                       CCMEASMOVE, CCCIRCMOVE, CCMEASMOVECIRC, CCCIRCMOVE,
                                       CCMEASMOVECIRC, CCMOVEDEFAULT}));
  const double clear = 10 + 2.54 + 2;  // radius, distance, ball
  EXPECT_LT(length(requests[2].target - Vec3(clear, 0, 100)), 1e-9);
  EXPECT_LT(length(requests[3].target - Vec3(clear, 0, 0)), 1e-9);
  EXPECT_NEAR(length(requests[5].target), clear, 1e-9);

  // In a bore without room for arcs each point is approached from the centre.
  requests.clear();
  ASSERT_EQ(run("C = GEOM/CIRCLE; , INNER_ARC, 3, 0,0,0, 11"), 0);
  EXPECT_EQ(count(CCCIRCMOVE), 0);
  EXPECT_LT(length(requests[3].target), 1e-9);
  EXPECT_EQ(requests[4].approach, 5.5);
}

// From wherever the probe stands, no way leads through the feature, or beyond the arc that is free.
TEST_F(Patterns, TheWayToTheFirstPointLeadsAroundTheFeature) {
  constexpr double kFree = 12 - 1e-6;  // of the ball's centre, around a radius of 10
  const auto nearest = [](const Vec3& from, const Vec3& to) {
    double result = length(from);
    for (int i = 1; i <= 1000; ++i)
      result = std::min(result, length(from + i / 1000. * (to - from)));
    return result;
  };
  const struct {
    const char* line;
    bool ball;
    double last_free;  // azimuth in degrees
  } cases[] = {{"C = GEOM/CIRCLE; , OUTER, 4, 0,0,0, 20", false, 360},
               {"C = GEOM/CIRCLE; , OUTER, 4, 0,0,0, 20, 0, 200", false, 200},
               {"C = GEOM/CYLINDER; OUTER, 8, 0,0,0, 20, 0,0,30, 0, 200", false, 200},
               {"S = GEOM/SPHERE; OUTER, 2, 4, 0,0,0, 20, 0,0,1, 0, 90", true, 360},
               {"S = GEOM/SPHERE; OUTER, 2, 4, 0,0,0, 20, 0,0,1, 45, 120", true, 360}};
  for (const auto& c : cases)
    for (const bool free_move : {true, false})
      for (int degrees = 0; degrees <= c.last_free; degrees += 10)
        for (const double radius : {12.5, 14.54, 80.}) {
          SCOPED_TRACE(std::string(c.line) + " from " + std::to_string(degrees) + " at " +
                       std::to_string(radius) + (free_move ? "" : " without a free move"));
          program_settings().nofreeride = !free_move;
          position = {radius * std::cos(degrees / RADI), radius * std::sin(degrees / RADI), 3};
          requests.clear();
          ASSERT_EQ(run(c.line), 0);
          Vec3 at = position;
          for (const test::Request& move : requests) {
            if (move.code == CCREADCOUNTER || move.code == CCMOVEDEFAULT || move.code == CCVALWAIT)
              continue;
            Vec3 to = move.target, from = at;
            const bool touches = move.code == CCMEASMOVE;
            if (touches) to = to - move.approach * move.direction;
            if (!c.ball) from[2] = to[2] = 0;
            ASSERT_GE(nearest(from, to), std::min(length(from) - 1e-6, kFree));
            const double azimuth = std::fmod(RADI * std::atan2(to[1], to[0]) + 360, 360);
            ASSERT_TRUE(c.ball || azimuth < c.last_free + 1e-3 || azimuth > 360 - 1e-3);
            at = to;
            if (touches) break;
          }
        }
}

TEST_F(Patterns, LinesAreDividedAsTheSpacingSays) {
  const double start[] = {0, 0, 0}, end[] = {10, 0, 0}, direction[] = {0, 1, 0}, up[] = {0, 0, 1};
  const struct {
    double spacing;
    int points;
  } cases[] = {{3, 5}, {-3, 4}, {0, 2}, {20, 2}, {-20, 2}};
  for (const auto& c : cases) {
    PointsRequested = 0;
    ResetPB();
    ASSERT_EQ(auto_line(c.spacing, start, direction, end, true, up), 0);
    EXPECT_EQ(PointsRequested, c.points) << c.spacing;
    ASSERT_EQ(hits().size(), static_cast<std::size_t>(c.points)) << c.spacing;
    EXPECT_LT(length(hits().back() - Vec3(10, -2, 0)), 1e-9) << c.spacing;
  }
}

// Whatever request fails: its error is the command's, nothing more is probed, and the settings are
// those from before.
TEST_F(Patterns, AFailedMoveLeavesNoSettingBehind) {
  const char* const commands[] = {"F = GEOM/CIRCLE; , OUTER, 3, 0,0,0, 20",
                                  "F = GEOM/CYLINDER; INNER_ARC, 6, 0,0,0, 40, 0,0,30",
                                  "F = GEOM/CONE; INNER, 6, 0,0,0, 40, 0,0,30, 20",
                                  "F = GEOM/SPHERE; OUTER, 2, 3, 0,0,0, 20, 0,0,1, 0, 180",
                                  "F = GEOM/PLANE; 0, 0, +Z, 0,0,0, 100,0,0, 100,50,0, 0,50,0",
                                  "F = GEOM/SLOT; , 0,0,0, 1,0,0, 12, 40"};
  for (const char* command : commands) {
    fails_at = -1;
    requests.clear();
    ASSERT_EQ(run(command), 0) << command;
    const int all = static_cast<int>(requests.size());
    // The last request tells the controller the old distances again, while the machine still moves.
    for (fails_at = 0; fails_at < all; ++fails_at) {
      requests.clear();
      vtalk.prehit = 1.5, vtalk.retract = 2.5, vtalk.retmode = 1;
      EXPECT_EQ(run(command), -128) << command << " at " << fails_at;
      EXPECT_LE(static_cast<int>(requests.size()), fails_at + 1) << command;
      EXPECT_EQ(vtalk.prehit, 1.5) << command << " at " << fails_at;
      EXPECT_EQ(vtalk.retract, 2.5) << command << " at " << fails_at;
      EXPECT_EQ(vtalk.retmode, 1) << command << " at " << fails_at;
    }
  }
}

TEST_F(Patterns, OnlyTheArcBetweenTwoFarPointsIsTheLongOne) {
  std::vector<int> long_at;
  fakes().fpxvaltalk = [&](int code) {
    if (CircLongDriver) long_at.push_back(code);
    return serve(code);
  };
  const double centre[3] = {};
  PointsRequested = 2;
  ASSERT_EQ(auto_circ(centre, kInner, 20, {0, 1.5 * D_PI}), 0);
  EXPECT_EQ(long_at, std::vector<int>{}) << "it has no arcs";
  autolevelforcecircular = 1;
  ASSERT_EQ(auto_circ(centre, kOuter, 20, {0, 1.5 * D_PI}), 0);
  EXPECT_EQ(long_at, (std::vector<int>{CCCIRCMOVE, CCMEASMOVECIRC}));
}

// The machine is real here: a touch begins as far from its target as the controller was last told.
TEST_F(Patterns, EveryApproachBeginsOnItsOwnSideAndTheOldDistanceComesBack) {
  XdvName = 0;
  const double origin[] = {0, 0, 0}, up[] = {0, 0, 1}, deep[] = {0, 0, -30};
  double along[] = {1, 0, 0};
  const std::function<int()> patterns[] = {
      [&] {
        return auto_sph(false, origin, up, 2, 4, kOuter, 25, {0, D_PI / 2});
      },
      [&] {
        return auto_sph(false, origin, up, 2, 4, kInner, 7, {D_PI, D_PI / 2});
      },
      [&] {
        return PointsRequested = 9, auto_cone(origin, deep, kInner, 30, 6, {0, 4});
      },
      [&] {
        return auto_slot(false, {origin, along, up, 6, 30, true});
      },
      [&] {
        return auto_slot(false, {origin, along, up, 10, 30, false});
      },
      [&] {
        return auto_slot(false, {origin, along, up, 6, 7, false});
      }};
  for (const auto& pattern : patterns) {
    SCOPED_TRACE(&pattern - patterns);
    requests.clear();
    double told = vtalk.prehit = vtalk.retract = 2.54;
    ASSERT_EQ(pattern(), 0);
    for (const test::Request& request : requests) {
      if (request.code == CCMOVEDEFAULT) told = request.approach;
      if (request.code != CCMEASMOVE && request.code != CCMEASMOVECIRC) continue;
      EXPECT_EQ(told, request.approach);
      const bool hollow = &pattern != patterns, cone = &pattern == patterns + 2;
      Vec3 start = request.target - told * request.direction;
      if (cone) start[2] = 0;  // its middle is its axis
      EXPECT_TRUE(!hollow || dot(start, request.direction) > -1e-9);
    }
    EXPECT_EQ(told, 2.54);
  }
}

}  // namespace
}  // namespace qt7
