// The kinds of feature are ranked as their hits suggest, and only a recognition of its own hits
// completes a feature.
#include "qt7/measure/learning/recognition.h"

#include <cmath>

#include "qt7/foundation/option_codes.h"
#include "qt7/store/features/set_points.h"
#include "tests/measure/simulated_machine.h"
#include "tests/support/full_disk.h"
#include "tests/support/hand_hits.h"

namespace qt7 {
namespace {

struct Touch {
  Vec3 surface, direction;
};
using Touches = std::vector<Touch>;

// A little rough, so that no form error is decided by rounding.
double roughness(int hit) { return 0.002 * std::sin(2.4 * hit); }

Touches face(double width) {
  Touches touches;
  for (const Vec3& at :
       {Vec3{0, 0, 0}, {60, 0, 0}, {60, width, 0}, {0, width, 0}, {30, width / 2, 0}})
    touches.push_back({at + Vec3{0, 0, roughness(touches.size())}, {0, 0, -1}});
  return touches;
}

// Six hits on each level, from inside. radius_at: of a height.
Touches round(std::initializer_list<double> heights, double (*radius_at)(double)) {
  Touches touches;
  for (const double z : heights)
    for (int i = 0; i < 6; ++i) {
      const Vec3 out{std::cos(i * D_PI / 3 + z), std::sin(i * D_PI / 3 + z), 0};
      const double slope = (radius_at(z + 1e-4) - radius_at(z - 1e-4)) / 2e-4;
      const Vec3 normal = 1 / std::hypot(1, slope) * (out - Vec3{0, 0, slope});
      touches.push_back({(radius_at(z) + roughness(touches.size())) * out + Vec3{0, 0, z}, normal});
    }
  return touches;
}
double bore(double) { return 10; }

class Recognition : public test::SimulatedMachine {
 protected:
  void take_centres(std::span<const SetPoint> ball_centres) {
    ASSERT_EQ(run("ANY = GEOM/AFR; YES"), 0);
    for (SetPoint hit : ball_centres) {
      hit.tip_address = cv()->tip.data.rbyteoffset;
      EXPECT_EQ(PutPoint(hit), 0);
      ++PointsRequested;
    }
  }
  void take(const Touches& touches) {
    std::vector<SetPoint> hits(touches.size());
    for (std::size_t i = 0; i < hits.size(); ++i) {
      (touches[i].surface - 2 * touches[i].direction).copy_to(hits[i].xyz);
      touches[i].direction.copy_to(hits[i].ijk);
    }
    take_centres(hits);
  }
  std::vector<int32_t> ranking(const Touches& touches) {
    take(touches);
    return ranking();
  }
  std::vector<int32_t> ranking() {
    int valid = 0;
    EXPECT_EQ(AFR_CalculateResults(valid), 0);
    std::vector<int32_t> codes;
    for (int rank = 0; rank < valid; ++rank) codes.push_back(AFR_row(rank).code);
    return codes;
  }
};

TEST_F(Recognition, TheKindThatWasTouchedComesFirstWhateverCameBefore) {
  const struct {
    Touches touches;
    int32_t first;
  } cases[] = {
      {{{{1, 2, 3}, {0, 0, -1}}}, op::kGeomPoint},
      {round({0}, bore), op::kGeomCircle},
      {round({0}, [](double) { return 4.0; }), op::kGeomCircle},
      {round({0, -5}, bore), op::kGeomCircle},
      {round({0, -15, -30}, [](double z) { return 20 + z / 4; }), op::kGeomCone},
      {round({-2, -12, -18}, [](double z) { return std::sqrt(400 - z * z); }), op::kGeomSphere},
  };
  std::vector<std::vector<int32_t>> rankings;
  for (const auto& c : cases) {
    rankings.push_back(ranking(c.touches));
    ASSERT_FALSE(rankings.back().empty());
    EXPECT_EQ(rankings.back().front(), c.first);
  }
  for (std::size_t i = std::size(cases); i-- > 0;)
    EXPECT_EQ(ranking(cases[i].touches), rankings[i]);
}

// Everything round that is touched on two levels also lies on a ball, and a cone has the least
// deviations of all.
TEST_F(Recognition, AFewHitsByHandAreTheKindThatWasTouched) {
  constexpr int kSets = 8;  // none upright: a short bore would rightly be a circle
  using reference::Push;
  const struct {
    int32_t kind, code;
    int hits;
  } cases[] = {{kCylinder, op::kGeomCylinder, 5},
               {kCylinder, op::kGeomCylinder, 6},
               {kCone, op::kGeomCone, 6},
               {kSphere, op::kGeomSphere, 5},
               {kSphere, op::kGeomSphere, 6}};
  reference::Random random(102);
  for (const auto& c : cases)
    for (const Push push : {Push::kAlongMachineAxes, Push::kBetween, Push::kAlongNormals})
      for (int i = 0; i < kSets; ++i) {
        const reference::HandTouched how = {
            .kind = c.kind,
            .hits = c.hits,
            .push = push,
            .stand = i % 2 ? reference::Stand::kLying : reference::Stand::kTurned};
        const reference::Truth truth = c.kind == kSphere
                                           ? reference::touch_ball_by_hand(how, random)
                                           : reference::touch_by_hand(how, random);
        take_centres(truth.hits);
        EXPECT_EQ(ranking().front(), c.code)
            << c.hits << " hits, pushed " << static_cast<int>(push) << ", set " << i;
      }
}

TEST_F(Recognition, ABoreIsACircleAlsoBehindAFaceThatStandsAcrossIt) {
  take(round({0}, bore));
  XdvName = 0;
  Misc.refpl = StandList[2];
  EXPECT_EQ(ranking().front(), op::kGeomCircle);
  EXPECT_EQ(AFR_row(0).feature.refplane.view(), "XY_PLANE");
  EXPECT_NEAR(AFR_row(0).feature.scn[1], 20, 0.01);
}

TEST_F(Recognition, SpreadsTellLookAlikesApart) {
  const auto before = [&](const Touches& touches, int32_t first, int32_t second) {
    const auto codes = ranking(touches);
    return std::ranges::find(codes, first) < std::ranges::find(codes, second);
  };
  EXPECT_TRUE(before(face(50), op::kGeomPlane, op::kGeom2dLine));
  EXPECT_TRUE(before(face(50), op::kGeomPlane, op::kGeomCircle));
  EXPECT_TRUE(before(face(8), op::kGeom2dLine, op::kGeomPlane));
  Touches leaning = round({0, -15, -30}, bore);
  for (Touch& touch : leaning) touch.surface[0] += touch.surface[2] / 1000;
  EXPECT_TRUE(before(leaning, op::kGeomCylinder, op::kGeomCircle));
  EXPECT_EQ(ranking({{{0, 0, 0}, {0, 1, 0}}, {{40, 0, 0}, {0, 1, 0}}}).size(), 2u);
}

TEST_F(Recognition, OnlyItsOwnHitsCompleteAFeature) {
  ranking(round({0, -5}, bore));
  AFR_SetFileDesc("");
  AFR_GetOptId(0);
  take(round({0, -5}, bore));  // as in a run, where nobody chooses
  EXPECT_EQ(N_38112(co, 1), kErrTooFewHits);

  ranking(round({0, -5}, bore));
  AFR_GetOptId(0);
  --PointsRequested;
  EXPECT_EQ(N_38112(co, 1), kErrTooFewHits);
  ++PointsRequested;
  ASSERT_EQ(N_38112(co, 1), 0);
  double diameter = 0;
  ASSERT_EQ(expr("ANY.D", diameter), 0);
  EXPECT_NEAR(diameter, 20, 0.002);
}

TEST_F(Recognition, AFullDiskLeavesTheHits) {
  take(round({0, -5}, bore));
  int valid = 0;
  {
    const test::FullDisk full(0);
    EXPECT_LT(AFR_CalculateResults(valid), 0);
  }
  EXPECT_EQ(AFR_CalculateResults(valid), 0);
  EXPECT_EQ(AFR_row(0).code, op::kGeomCircle);
}

}  // namespace
}  // namespace qt7
