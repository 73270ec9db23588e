#include <gmock/gmock.h>

#include <functional>
#include <limits>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/fits/flatness.h"
#include "qt7/ipc/segments/status_segment.h"
#include "tests/support/hand_hits.h"

namespace qt7 {
namespace {

using reference::Random;
using reference::Shape;
using reference::Truth;
using testing::DoubleNear;
using testing::ElementsAre;

SetPoint hit_at(double x, double y, double z, const Vec3& direction = {}) {
  SetPoint hit;
  Vec3(x, y, z).copy_to(hit.xyz);
  direction.copy_to(hit.ijk);
  hit.tip_address = -1;
  return hit;
}

FeatureRec plane_feature(const Vec3& normal, double d) {
  FeatureRec plane;
  plane.name = "WORK";
  plane.id = kPlane;
  normal.copy_to(plane.ijk);
  plane.scn[0] = plane.scn[1] = d;
  return plane;
}

auto near(double x, double y, double z, double within = 1e-5) {
  return ElementsAre(DoubleNear(x, within), DoubleNear(y, within), DoubleNear(z, within));
}

// Hits on a circle in a plane x = const or z = const whose radius is off by turns.
void add_circle(std::vector<SetPoint>& hits, const Vec3& centre, double radius, const Vec3& a,
                const Vec3& b) {
  for (int i = 0; i < 8; ++i) {
    const double r = radius + (i % 2 ? -0.01 : 0.01), angle = i * D_PI4;
    const Vec3 p = centre + r * std::cos(angle) * a + r * std::sin(angle) * b;
    hits.push_back(hit_at(p[0], p[1], p[2]));
  }
}

TEST(Fits, PublishedExamples) {
  FeatureRec seed, out;
  const FeatureRec xy = plane_feature({0, 0, 1}, 0);
  std::vector<SetPoint> hits;
  for (const auto& [x, y] : {std::pair(1, 7), {2, 6}, {5, 8}, {7, 7}, {9, 5}, {3, 7}})
    hits.push_back(hit_at(x, y, 0));
  ASSERT_EQ(circle_meas(false, xy, false, seed, hits, out), 0);
  EXPECT_THAT(out.xyz, near(4.73978, 2.98353, 0));
  EXPECT_NEAR(out.scn[0], 4.71422, 1e-5);
  EXPECT_NEAR(out.form, 1.41300, 1e-5);
  EXPECT_NEAR(out.sdev, 0.63969, 1e-5);

  hits.clear();
  add_circle(hits, {}, 25, {1, 0, 0}, {0, 1, 0});
  ASSERT_EQ(circle_meas(false, xy, false, seed = {}, hits, out = {}), 0);
  EXPECT_THAT(out.xyz, near(0, 0, 0, 1e-9));
  EXPECT_NEAR(out.scn[1], 50, 1e-9);
  EXPECT_NEAR(out.form, 0.02, 1e-9);
  EXPECT_NEAR(out.sdev, 0.012649, 1e-6);
  EXPECT_EQ(out.refplane, "WORK");

  hits.clear();
  add_circle(hits, {100, 200, 300}, 10, {0, 1, 0}, {0, 0, 1});
  add_circle(hits, {160, 200, 300}, 10, {0, 1, 0}, {0, 0, 1});
  ASSERT_EQ(cylinder_meas(seed = {}, hits, out = {}), 0);
  EXPECT_THAT(out.ijk, near(1, 0, 0, 1e-9));
  EXPECT_THAT(out.xyz, near(130, 200, 300, 1e-9));
  EXPECT_NEAR(out.scn[1], 20, 1e-9);
  EXPECT_NEAR(out.form, 0.02, 1e-9);
  EXPECT_NEAR(out.sdev, 0.012060, 1e-6);
}

TEST(Fits, FormOfAPlaneWithAndWithoutTheMinimumZone) {
  const double heights[3][3] = {{0, 4, 1}, {2, 5, 0}, {1, 3, 2}};
  std::vector<SetPoint> hits;
  for (int i = 0; i < 9; ++i)
    hits.push_back(hit_at(10 * (i / 3), 10 * (i % 3), 0.01 * heights[i / 3][i % 3], {0, 0, -1}));
  FeatureRec out;
  ASSERT_EQ(plane_meas(false, false, hits, out), 0);
  EXPECT_NEAR(out.form, 0.0500, 1e-6);
  EXPECT_GT(out.ijk[2], 0.99);
  ASSERT_EQ(plane_meas(false, true, hits, out), 0);
  EXPECT_NEAR(out.form, 0.0475, 1e-6);
}

// Both directions across have the same extent, which the decomposition must not take as a reason to
// turn them for ever.
TEST(Fits, APlaneThroughTheCornersOfASquare) {
  for (int side = 1; side <= 20; ++side)
    for (int twist = 0; twist <= 100; ++twist) {
      const double s = side, high = 1 + twist / 1000.0;
      std::vector<SetPoint> hits = {hit_at(0, 0, 1), hit_at(s, 0, high), hit_at(s, s, 1),
                                    hit_at(0, s, high)};
      FeatureRec out;
      ASSERT_EQ(plane_meas(false, false, hits, out), 0) << side << " " << twist;
      ASSERT_NEAR(out.form, high - 1, 1e-9);
    }
}

// The least distance of two planes around the points, over all that touch three of them on one side
// or two on each.
double width_of(const std::vector<SetPoint>& hits) {
  const int n = static_cast<int>(hits.size());
  double least = std::numeric_limits<double>::infinity();
  const auto consider = [&](Vec3 normal) {
    if (normalise(normal) < 0) return;
    double low = 1e9, high = -1e9;
    for (const SetPoint& hit : hits) {
      low = std::min(low, dot(hit.xyz, normal));
      high = std::max(high, dot(hit.xyz, normal));
    }
    least = std::min(least, high - low);
  };
  const auto edge = [&](int i, int j) { return Vec3(hits[j].xyz) - Vec3(hits[i].xyz); };
  for (int i = 0; i < n; ++i)
    for (int j = i + 1; j < n; ++j)
      for (int k = 0; k < n; ++k)
        for (int l = k + 1; l < n; ++l) consider(cross(edge(i, j), edge(k, l)));
  return least;
}

TEST(Fits, MinimumZoneIsTheExactWidth) {
  Random random(5);
  for (int set = 0; set < 40; ++set) {
    const Vec3 normal = random.direction();
    const Vec3 x = reference::detail::beside(normal), y = cross(normal, x);
    const double noise = set % 2 ? 0.0002 : 0.05;
    std::vector<SetPoint> hits;
    for (int i = 0; i < 4 + set % 9; ++i) {
      // Every other set lies on a grid, with rows of hits in line.
      const double u = set % 4 < 2 ? random.between(0, 100) : 10.0 * (i % 3);
      const double v = set % 4 < 2 ? random.between(0, 100) : 10.0 * (i / 3) + i % 3;
      const Vec3 p = u * x + v * y + random.between(0, noise) * normal;
      hits.push_back(hit_at(p[0], p[1], p[2]));
    }
    FeatureRec out;
    ASSERT_EQ(plane_meas(false, true, hits, out), 0);
    EXPECT_NEAR(out.form, width_of(hits), 1e-9) << "set " << set;
  }
}

struct FitCase {
  const char* name;
  int32_t kind;
  int least_hits;
  int own_error;
  std::function<int(std::span<SetPoint>, FeatureRec&)> fit;
};

const FeatureRec kWorkplane = plane_feature({0, 0, 1}, 5);

const FitCase kFits[] = {
    {"point", kPoint, 1, kErrDegenerate,
     [](auto hits, auto& out) { return point_meas(1, hits, out); }},
    {"line", kLine, 2, kErrLineFit,
     [](auto hits, auto& out) { return line_meas(false, kWorkplane, false, hits, out); }},
    {"line in space", kLine, 2, kErrLineFit,
     [](auto hits, auto& out) { return line3d_meas(1, hits, out); }},
    {"circle", kCircle, 3, kErrCircleFit,
     [](auto hits, auto& out) {
       FeatureRec seed;
       return circle_meas(false, kWorkplane, false, seed, hits, out);
     }},
    {"plane", kPlane, 3, kErrPlaneFit,
     [](auto hits, auto& out) { return plane_meas(false, false, hits, out); }},
    {"sphere", kSphere, 4, kErrSphereFit,
     [](auto hits, auto& out) {
       FeatureRec seed;
       return sphere_meas(true, seed, hits, out);
     }},
    {"cylinder", kCylinder, 5, kErrCylinderFit,
     [](auto hits, auto& out) {
       FeatureRec seed;
       return cylinder_meas(seed, hits, out);
     }},
    {"cone", kCone, 6, kErrConeFit,
     [](auto hits, auto& out) {
       FeatureRec seed;
       return cone_meas(false, seed, hits, out);
     }},
    {"slot", kSlot, 5, kErrSlotFit,
     [](auto hits, auto& out) { return slot_meas(kWorkplane.ijk, AlignRec(), hits, out); }},
};

TEST(Fits, RefuseWhatTheyCannotFit) {
  for (const FitCase& fit : kFits) {
    SCOPED_TRACE(fit.name);
    FeatureRec out;
    std::vector<SetPoint> hits(fit.least_hits - 1);
    EXPECT_EQ(fit.fit(hits, out), kErrTooFewHits);
    EXPECT_EQ(out.id, 0);
    hits.resize(kMaxHits + 1);
    EXPECT_EQ(fit.fit(hits, out), kErrTooManyHits);
    hits.resize(12);
    hits[7].xyz[1] = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(fit.fit(hits, out), fit.own_error);
    if (fit.kind == kPoint || fit.kind == kSlot) continue;
    std::vector<SetPoint> one_place(12, hit_at(1, 2, 3, {0, 0, -1}));
    EXPECT_EQ(fit.fit(one_place, out), fit.own_error);
  }
}

// Many cylinders and cones go through a single level, two opposite lines or too few places, and on
// a flat face the largest fits best.
TEST(Fits, RefuseASurfaceThatTheHitsLeaveFree) {
  Random random(6);
  std::vector<SetPoint> ring, rough_ring, face, places, two_lines;
  for (int i = 0; i < 12; ++i) {
    const double angle = i * D_PI6;
    ring.push_back(hit_at(20 * std::cos(angle), 20 * std::sin(angle), 5));
    rough_ring.push_back(hit_at(20 * std::cos(angle) + random.between(0, 0.005),
                                20 * std::sin(angle), 5 + random.between(0, 0.005)));
    face.push_back(hit_at(10 * (i % 4), 10 * (i / 4), 0.001 * (i % 5), {0, 0, -1}));
    places.push_back(hit_at(20 * std::cos(3 * angle), 20 * std::sin(3 * angle), i % 4 < 3 ? 0 : 9));
    two_lines.push_back(hit_at(i % 2 ? 20 : -20, 0, 5 * (i / 2), {i % 2 ? 1.0 : -1.0, 0, 0}));
  }
  for (const auto& hits : {ring, rough_ring, face, places, two_lines}) {
    for (const FitCase& fit : kFits) {
      if (fit.kind != kCylinder && fit.kind != kCone) continue;
      FeatureRec out;
      std::vector<SetPoint> touched = hits;
      EXPECT_EQ(fit.fit(touched, out), fit.own_error) << fit.name << ' ' << out.scn[1];
    }
  }
}

// Roughness must not decide how large a ball is that was touched on one level.
TEST(Fits, ASingleRingOfHitsIsNoSphere) {
  Random random(4);
  for (const double height : {0.0, 3.0, 8.0}) {
    std::vector<SetPoint> hits;
    for (int i = 0; i < 8; ++i) {
      const double angle = i * D_PI4, r = std::sqrt(12.5 * 12.5 - height * height);
      hits.push_back(hit_at(r * std::cos(angle), r * std::sin(angle) + random.between(0, 0.002),
                            height + random.between(0, 0.002)));
    }
    FeatureRec seed, out;
    EXPECT_EQ(sphere_meas(false, seed, hits, out), kErrSphereFit) << out.scn[1];
    hits.push_back(hit_at(0, 0, 12.5));
    ASSERT_EQ(sphere_meas(false, seed, hits, out), 0);
    EXPECT_NEAR(out.scn[1], 25, 0.02);
  }
}

// An opposite pair on the second level holds the axis only by the square of its tilt. Other
// cylinders go through the same five hits, lying across.
TEST(Fits, ACylinderWithAnOppositePairOfHits) {
  Random random(3);
  for (const double noise : {0.0, 0.001})
    for (int i = 0; i < 200; ++i) {
      const double radius = random.whole(5, 60), height = random.whole(20, 100);
      std::vector<SetPoint> hits;
      for (const int degrees : {0, 120, 240, 90, 270}) {
        const double angle = degrees * CCDEGTORAD, r = radius + random.between(-noise, noise);
        const Vec3 out = {std::cos(angle), std::sin(angle), 0};
        hits.push_back(hit_at(r * out[0], r * out[1], hits.size() < 3 ? 0 : height, -out));
      }
      FeatureRec seed, cylinder;
      ASSERT_EQ(cylinder_meas(seed, hits, cylinder), 0);
      ASSERT_NEAR(cylinder.ijk[2], 1, 1e-3) << radius << ' ' << height;
      ASSERT_NEAR(cylinder.scn[0], radius, 0.01 + noise);
    }
}

// The corners of a rhombic prism lie exactly on a cylinder across it, too. Up and down, from place
// to place.
TEST(Fits, AnOvalRingIsNoCylinderAcrossIt) {
  std::vector<SetPoint> hits;
  for (const int i : {0, 4, 5, 1, 2, 6, 7, 3}) {
    const Vec3 out = {std::cos(i * D_PI2), std::sin(i * D_PI2), 0};
    const double radius = i % 2 ? 93.17 : 92.83;
    hits.push_back(hit_at(radius * out[0], radius * out[1], i < 4 ? 0 : 17, -out));
  }
  FeatureRec seed, ring;
  ASSERT_EQ(cylinder_meas(seed, hits, ring), 0);
  EXPECT_NEAR(ring.ijk[2], 1, 1e-9);
  EXPECT_NEAR(ring.scn[0], 93, 1e-3);
  EXPECT_NEAR(ring.form, 0.34, 1e-3);
}

// Balls of 4 and 7 mm.
void use_two_tips() {
  cv()->tip = {};
  cv()->tip.data.prbdia = 4;
  cv()->tip.data.shaftdiam = 7;
  cv()->tip.data.rbyteoffset = 1;
}

// Five hits can lie on several cylinders and six on several cones. Hands push along the machine's
// axes, or only roughly at the surface.
TEST(Fits, AFewHitsByHandGiveTheSurfaceThatWasTouched) {
  constexpr int kSets = 24;
  constexpr double kAlmostAlike = 0.1;  // how much the cylinders through five hits may differ
  using reference::Push;
  use_two_tips();
  const struct {
    int32_t kind;
    int hits;
    double other_ball_radius = 0;
  } cases[] = {{kCylinder, 5}, {kCylinder, 6},      {kCone, 6},
               {kCone, 7},     {kCylinder, 6, 3.5}, {kCone, 8, 3.5}};
  Random random(38);
  for (const auto& c : cases)
    for (const Push push :
         {Push::kAlongMachineAxes, Push::kBetween, Push::kAlongNormals, Push::kFromAbove}) {
      SCOPED_TRACE(testing::Message() << c.kind << " with " << c.hits << " hits, pushed "
                                      << static_cast<int>(push) << ' ' << c.other_ball_radius);
      int refused = 0;
      for (int i = 0; i < kSets; ++i) {
        Truth truth = reference::touch_by_hand({.kind = c.kind,
                                                .hits = c.hits,
                                                .push = push,
                                                .stand = static_cast<reference::Stand>(i % 4),
                                                .other_ball_radius = c.other_ball_radius},
                                               random);
        FeatureRec seed, out;
        const bool cone = c.kind == kCone;
        if (cone ? cone_meas(false, seed, truth.hits, out) : cylinder_meas(seed, truth.hits, out)) {
          ++refused;
          continue;
        }
        EXPECT_NEAR(cone ? out.scn[2] * truth.radius : out.scn[1],
                    cone ? 2 * truth.half_angle * truth.radius : 2 * truth.radius, kAlmostAlike)
            << "set " << i;
      }
      EXPECT_LE(refused, kSets / 6);
    }
}

// Shafts that lie, touched from above at five uneven places.
TEST(Fits, ABallThatWouldHaveSlidAlongASurfaceHasNotTouchedIt) {
  use_two_tips();
  Random random(5);
  for (int i = 0; i < 60; ++i) {
    Truth truth = reference::touch_by_hand(
        {.kind = kCylinder, .hits = 5, .push = reference::Push::kFromAbove, .unsteady = 0.3},
        random);
    FeatureRec seed, out;
    if (cylinder_meas(seed, truth.hits, out)) continue;
    EXPECT_NEAR(out.scn[1], 2 * truth.radius, 0.2) << "set " << i;
  }
}

// They leave no form error with any of the surfaces: only pushes and levels could tell.
TEST(Fits, AsFewHitsAsUnknownsAreRefusedWhereAnotherSurfaceIsNearlyAsLikely) {
  use_two_tips();
  // A short lying taper of 75.1 degrees, which would become one of 46.
  const std::vector<SetPoint> taper = {
      hit_at(-0.1324, -0.0002, -0.3197, {0, 0, -1}),  hit_at(-0.164, -9.9495, -28.5291, {0, 1, 0}),
      hit_at(-0.1256, 22.0785, -22.9198, {0, -1, 0}), hit_at(0.5617, -5.2207, -32.3421, {0, 0, 1}),
      hit_at(0.5935, 21.0289, -24.2799, {0, -1, 0}),  hit_at(0.5512, 3.2793, -0.2838, {0, 0, -1})};
  // An upright bore of 68.13, touched at five heights, which would become one of 71.42.
  const std::vector<SetPoint> bore = {
      hit_at(-0.3857, -0.0245, 0.1114, {1, 0, 0}), hit_at(-38.5486, 18.6816, 6.0331, {0, 1, 0}),
      hit_at(-6.6757, -34.1972, 14.8138, {1, 0, 0}), hit_at(-57.3804, 4.5116, -17.7959, {-1, 0, 0}),
      hit_at(-55.3564, -31.9042, -23.8, {-1, 0, 0})};
  FeatureRec seed, out;
  std::vector<SetPoint> hits = taper;
  EXPECT_EQ(cone_meas(false, seed, hits, out), kErrConeFit) << out.scn[2] / CCDEGTORAD;
  hits = bore;
  EXPECT_EQ(cylinder_meas(seed, hits, out), kErrCylinderFit) << out.scn[1];
}

// Hits as ball centres: the features are those of the surfaces that were touched, from outside and
// from inside, also when the tip was changed between the hits.
TEST(Fits, HitsAreCompensatedForTheBall) {
  use_two_tips();
  Random random(11);
  for (const FitCase& fit : kFits) {
    if (fit.kind == kPoint || fit.kind == kSlot) continue;
    for (const int way : {0, 1, 2, 3}) {
      const bool inside = way % 2, two_tips = way / 2;
      SCOPED_TRACE(std::string(fit.name) + (inside ? " inside" : " outside") +
                   (two_tips ? " with two tips" : ""));
      Shape shape;
      shape.kind = fit.kind;
      shape.in_space = std::string(fit.name) == "line in space";
      shape.levels = fit.kind == kLine || fit.kind == kCircle ? 1 : 3;
      shape.hits = 24;
      shape.noise = 0.003;
      shape.place = {30, -20, 5};
      if (fit.kind != kLine && fit.kind != kCircle) shape.axis = random.direction();
      Truth truth = reference::make_truth(shape, random);
      for (SetPoint& hit : truth.hits) {
        if (inside) (-Vec3(hit.ijk)).copy_to(hit.ijk);
        hit.diameter_selector = two_tips && random.whole(0, 1);
        (Vec3(hit.xyz) - (hit.diameter_selector ? 3.5 : 2) * Vec3(hit.ijk)).copy_to(hit.xyz);
        hit.tip_address = 1;
      }
      FeatureRec out;
      ASSERT_EQ(fit.fit(truth.hits, out), 0);
      EXPECT_EQ(out.id & 0x7f, fit.kind);
      const bool has_sides = fit.kind != kLine && fit.kind != kPlane;
      EXPECT_EQ((out.id & kOutside) != 0, has_sides && !inside);
      EXPECT_NEAR(std::fabs(dot(out.ijk, truth.axis)), fit.kind == kSphere ? 0 : 1, 1e-9);
      if (fit.kind == kPlane) {
        EXPECT_NEAR(dot(out.ijk, truth.axis), inside ? -1 : 1, 1e-9);
      }
      const Vec3 from = Vec3(out.xyz) - truth.place;
      if (fit.kind == kPlane)
        EXPECT_NEAR(dot(from, truth.axis), 0, 1e-7);
      else if (fit.kind != kSphere && fit.kind != kCone && fit.kind != kCircle)
        EXPECT_NEAR(length(from - dot(from, truth.axis) * truth.axis), 0, 1e-7);
      else
        EXPECT_THAT(out.xyz, near(truth.place[0], truth.place[1], truth.place[2], 1e-7));
      if (has_sides) {
        const bool cone = fit.kind == kCone;
        EXPECT_NEAR(cone ? out.scn[2] : out.scn[1], cone ? 2 * truth.half_angle : 20, 1e-7);
      }
      EXPECT_NEAR(out.form, truth.form, 1e-7);
    }
  }
}

struct RandomSet {
  int32_t kind;
  bool directions;  // the hits know where the probe came from
  int count;
};

// Aligned and arbitrary axes, 1 mm to 3 m, arcs from 30 degrees, few and many hits.
TEST(Fits, RandomFeaturesAreFoundExactly) {
  const RandomSet sets[] = {{kCylinder, true, 1000}, {kCone, true, 1000},   {kLine, true, 1000},
                            {kCylinder, false, 200}, {kCircle, false, 200}, {kSphere, false, 200}};
  for (const RandomSet& set : sets) {
    Random random(set.kind);
    for (int i = 0; i < set.count; ++i) {
      Shape shape;
      shape.kind = set.kind;
      shape.axis = i % 4 ? random.direction() : Vec3(i % 3 == 0, i % 3 == 1, i % 3 == 2);
      shape.place = 1000 * random.direction();
      shape.radius = 0.5 * std::pow(3000, random.between(0, 1));
      shape.half_angle = random.between(5, 70) * CCDEGTORAD;
      shape.height = shape.radius * random.between(0.5, 6);
      if (set.kind == kCone)
        shape.height = shape.radius / std::tan(shape.half_angle) * random.between(0.3, 1.5);
      if (i % 2) shape.arc = random.between(30, 300) * CCDEGTORAD;
      shape.in_space = set.kind == kLine;
      shape.levels = set.kind == kCircle || set.kind == kLine ? 1 : random.whole(2, 4);
      shape.hits = shape.levels * random.whole(4, 9);
      shape.noise =
          std::min(0.005, 0.02 * shape.radius * (1 - std::cos(std::min(shape.arc, D_PI) / 2)));
      Truth truth = reference::make_truth(shape, random);
      if (!set.directions)
        for (SetPoint& hit : truth.hits) std::fill_n(hit.ijk, 3, 0.0);
      const FeatureRec plane = plane_feature(truth.axis, dot(truth.axis, truth.place));
      FeatureRec seed, out;
      int result = 0;
      switch (set.kind) {
        case kCylinder:
          result = cylinder_meas(seed, truth.hits, out);
          break;
        case kCone:
          result = cone_meas(false, seed, truth.hits, out);
          break;
        case kLine:
          result = line3d_meas(0, truth.hits, out);
          break;
        case kCircle:
          result = circle_meas(false, plane, false, seed, truth.hits, out);
          break;
        default:
          result = sphere_meas(true, seed, truth.hits, out);
          break;
      }
      ASSERT_EQ(result, 0) << set.kind << " set " << i;
      // Without directions, another cylinder that leaves less of a few hits is the better answer.
      const double squares = out.sdev * out.sdev * (shape.hits - 5);
      if (set.kind == kCylinder && !set.directions && squares < 0.999 * truth.squares) continue;
      ASSERT_NEAR(out.form, truth.form, 1e-6) << set.kind << " set " << i;
      if (set.kind == kCone || set.kind == kLine) {
        // Cones point to their apex, lines from the first hit to the last.
        ASSERT_NEAR(dot(out.ijk, truth.axis), 1, 1e-12) << set.kind << " set " << i;
      }
      if (set.kind != kLine) {
        const bool cone = set.kind == kCone;
        ASSERT_NEAR(cone ? out.scn[2] / 2 : out.scn[0], cone ? truth.half_angle : truth.radius,
                    1e-6)
            << set.kind << " set " << i;
      }
    }
  }
}

TEST(Fits, LinesInSpace) {
  const struct {
    Vec3 direction;
    int balanced_axis;
  } cases[] = {{{0, 1, 0}, 0}, {{0, 0, 1}, 1}, {{1, 0, 0}, 2}, {{0.6, 0, -0.8}, 1}};
  for (const auto& line : cases) {
    std::vector<SetPoint> hits;
    const double off[] = {0.01, -0.01, -0.01, 0.01};
    for (int i = 0; i < 4; ++i) {
      Vec3 p = Vec3(5, 6, 7) + 10.0 * i * line.direction;
      p[line.balanced_axis] += off[i];
      hits.push_back(hit_at(p[0], p[1], p[2]));
    }
    FeatureRec out;
    ASSERT_EQ(line3d_meas(0, hits, out), 0);
    EXPECT_THAT(out.ijk, near(line.direction[0], line.direction[1], line.direction[2], 1e-12));
    EXPECT_NEAR(out.form, 0.01, 1e-12);
    EXPECT_EQ(out.dmin, 0);
    std::reverse(hits.begin(), hits.end());
    ASSERT_EQ(line3d_meas(0, hits, out), 0);
    EXPECT_LT(dot(out.ijk, line.direction), 0);
  }
}

// The edge of a part that stands turned on the machine, touched with a joystick.
TEST(Fits, ALineInSpaceIsTouchedAcrossIt) {
  use_two_tips();
  for (const int degrees : {0, 8, 30, 60}) {
    const double angle = degrees * CCDEGTORAD;
    const Vec3 along(std::cos(angle), std::sin(angle), 0),
        out(std::sin(angle), -std::cos(angle), 0);
    std::vector<SetPoint> hits;
    for (int i = 0; i < 4; ++i) {
      const Vec3 at = Vec3(100, 50, -5) + 15.0 * i * along + (i == 2 ? 3.5 : 2) * out;
      hits.push_back(hit_at(at[0], at[1], at[2], degrees < 45 ? Vec3(0, 1, 0) : Vec3(-1, 0, 0)));
      hits[i].tip_address = 1;
      hits[i].diameter_selector = i == 2;
    }
    FeatureRec line;
    ASSERT_EQ(line3d_meas(1, hits, line), 0);
    EXPECT_NEAR(dot(Vec3(line.xyz) - Vec3(100, 50, -5), out), 0, 1e-9) << degrees;
    EXPECT_NEAR(dot(line.ijk, along), 1, 1e-12) << degrees;
  }
}

TEST(Fits, PointsAndLinesRememberTheirCompensation) {
  std::vector<SetPoint> hits = {hit_at(0, 0, 5, {0, 0, -1}), hit_at(4, 0, 5, {0, 0, -1})};
  for (SetPoint& hit : hits) hit.tip_address = 12, hit.table_angle = 30, hit.diameter_selector = 1;
  FeatureRec out;
  ASSERT_EQ(point_meas(0, hits, out), 0);
  EXPECT_THAT(out.xyz, near(2, 0, 5));
  EXPECT_THAT(out.ijk, near(0, 0, -1));
  EXPECT_THAT(out.scn, ElementsAre(12, 30, 1));
  EXPECT_EQ(out.probecomp, 0);
  EXPECT_DOUBLE_EQ(out.dmax, 2);
  EXPECT_DOUBLE_EQ(out.sdev, std::sqrt(8));
  for (SetPoint& hit : hits) hit.tip_address = -1;
  ASSERT_EQ(point_meas(0, hits, out), 0);
  EXPECT_EQ(out.scn[0], -1);
  EXPECT_EQ(out.probecomp, 1);

  // Hits of a line whose direction isn't known stay as they are.
  hits = {hit_at(10, 0, 9), hit_at(0, 10, 9)};
  hits[0].tip_address = 7;
  ASSERT_EQ(line_meas(false, kWorkplane, false, hits, out), 0);
  EXPECT_THAT(out.ijk, near(-std::sqrt(0.5), std::sqrt(0.5), 0));
  EXPECT_THAT(out.xyz, near(5, 5, 5));
  EXPECT_EQ(out.scn[0], 7);
  EXPECT_EQ(out.form, 0);
  ASSERT_EQ(line_meas(false, kWorkplane, true, hits, out), 0);
  EXPECT_THAT(out.xyz, near(5, 5, 9));
}

TEST(Fits, SlotsFromSidesAndFromRoundEnds) {
  // 30 long and 10 wide, its long axis at 30 degrees in a turned part frame.
  AlignRec part;
  part.state = 1;
  part.origin[0] = 100;
  m_getrotmat(40, 2, part.matrix);
  double turned[3][3];
  m_getrotmat(70, 2, turned);
  const auto place = [&](double along, double across) {
    const Vec3 p = Vec3(100, 0, 0) + spin(turned, {along, across, 2});
    return hit_at(p[0], p[1], p[2]);
  };
  std::vector<SetPoint> sides = {place(-5, -5), place(6, -5), place(1, 5), place(15, 0),
                                 place(-15, 0)};
  const Vec3 normal = {0, 0, 1};
  FeatureRec out;
  ASSERT_EQ(slot_meas(normal.v, part, sides, out), 0);
  EXPECT_THAT(out.xyz, near(100, 0, 2, 1e-9));
  EXPECT_THAT(out.ijk, near(turned[0][0], turned[1][0], 0, 1e-9));
  EXPECT_THAT(out.scn, near(10, 30, 0, 1e-9));
  EXPECT_EQ(out.id, kSlot);
  // With two balls, each hit by hand a little deeper.
  cv()->tip.data.prbdia = 4;
  cv()->tip.data.shaftdiam = 6;
  sides = {place(-5, -3), place(6, -2), place(1, 3), place(13, 0), place(-12, 0)};
  for (int i = 0; i < 5; ++i) {
    sides[i].tip_address = 1;
    sides[i].diameter_selector = i == 1 || i == 4;
    sides[i].xyz[2] -= i;
  }
  ASSERT_EQ(slot_meas(normal.v, part, sides, out), 0);
  EXPECT_THAT(out.xyz, near(100, 0, 2, 1e-9));
  EXPECT_THAT(out.ijk, near(turned[0][0], turned[1][0], 0, 1e-9));
  EXPECT_THAT(out.scn, near(10, 30, 0, 1e-9));

  std::vector<SetPoint> ends = {place(10, 5),  place(15, 0),   place(10, -5), place(-10, 5),
                                place(-15, 0), place(-10, -5), place(99, 99)};
  for (int i = 0; i < 3; ++i) ends[i].xyz[2] += 4;
  ASSERT_EQ(slot_meas(normal.v, part, ends, out), 0);
  EXPECT_THAT(out.xyz, near(100, 0, 4, 1e-9));
  EXPECT_THAT(out.ijk, near(turned[0][0], turned[1][0], 0, 1e-9));
  EXPECT_THAT(out.scn, near(10, 30, 0, 1e-9));
  EXPECT_EQ(out.pts, 7);
}

// Regular patterns of many hits, in their order and shuffled, and hits that all come from above.
TEST(Fits, NeitherOrderNorDirectionsOutvoteTheDeviations) {
  const struct {
    int levels, per_level;
    double radius, height;
    bool from_above;
  } patterns[] = {{60, 4, 20, 100, false}, {60, 6, 3, 600, false}, {30, 4, 70, 30, false},
                  {2, 180, 20, 10, false}, {3, 3, 20, 4, true},    {3, 4, 20, 4, true},
                  {2, 8, 20, 4, true}};
  Random random(1);
  for (const int32_t kind : {kCylinder, kCone}) {
    for (const auto& pattern : patterns) {
      for (const bool shuffled : {false, true}) {
        SCOPED_TRACE(testing::Message() << kind << ": " << pattern.levels << " x "
                                        << pattern.per_level << ", shuffled " << shuffled);
        const double half_angle = std::min(D_PI6, pattern.radius / pattern.height);
        Truth truth = reference::make_truth({.kind = kind,
                                             .radius = pattern.radius,
                                             .height = pattern.height,
                                             .half_angle = half_angle,
                                             .noise = 0.005,
                                             .hits = pattern.levels * pattern.per_level,
                                             .levels = pattern.levels,
                                             .place = {100, 200, 0}},
                                            random);
        if (shuffled) reference::shuffle(truth.hits, random);
        if (pattern.from_above)
          for (SetPoint& hit : truth.hits) Vec3(0, 0, -1).copy_to(hit.ijk);
        FeatureRec seed, out;
        ASSERT_EQ(kind == kCone ? cone_meas(false, seed, truth.hits, out)
                                : cylinder_meas(seed, truth.hits, out),
                  0);
        EXPECT_NEAR(std::abs(out.ijk[2]), 1, 1e-9);
        EXPECT_NEAR(out.form, truth.form, 1e-6);
      }
    }
  }
}

TEST(Fits, ALongShaftIsFoundFromTwoArcsInAnyOrder) {
  Random random(1);
  const Vec3 axis(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = cross(axis, x);
  for (int set = 0; set < 60; ++set) {
    std::vector<SetPoint> hits(12);
    for (int i = 0; i < 12; ++i) {
      const int level = i / 6;
      const double angle = set + 0.3 * level + 0.35 * (i % 6);
      (20 * std::cos(angle) * x + 20 * std::sin(angle) * y + 100.0 * level * axis)
          .copy_to(hits[i].xyz);
      hits[i].tip_address = -1;
    }
    reference::shuffle(hits, random);
    FeatureRec seed, out;
    ASSERT_EQ(cylinder_meas(seed, hits, out), 0) << set;
    EXPECT_NEAR(out.form, 0, 1e-6) << set;
  }
}

}  // namespace
}  // namespace qt7
