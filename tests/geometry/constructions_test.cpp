#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/construct/distance.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/orientation.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/construct/symmetry.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"

namespace qt7 {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;

auto near(double x, double y, double z, double within = 1e-9) {
  return ElementsAre(DoubleNear(x, within), DoubleNear(y, within), DoubleNear(z, within));
}

FeatureRec feature(int32_t id, const Vec3& xyz, const Vec3& ijk = {}, double radius = 0) {
  FeatureRec made;
  made.id = id;
  xyz.copy_to(made.xyz);
  Vec3 direction = ijk;
  normalise(direction);
  direction.copy_to(made.ijk);
  made.scn[0] = radius;
  made.scn[1] = 2 * radius;
  if (id == kPlane) made.scn[0] = made.scn[1] = dot(xyz, direction);
  return made;
}

FeatureRec cone(const Vec3& apex, const Vec3& to_apex, double degrees) {
  FeatureRec made = feature(kCone, apex, to_apex);
  made.scn[2] = degrees * CCDEGTORAD;
  return made;
}

FeatureRec line(const Vec3& xyz, const Vec3& ijk) { return feature(kLine, xyz, ijk); }
FeatureRec plane(const Vec3& xyz, const Vec3& ijk) { return feature(kPlane, xyz, ijk); }
FeatureRec circle(const Vec3& xyz, const Vec3& ijk, double r) {
  return feature(kCircle, xyz, ijk, r);
}

TEST(Intersections, PointsOfTwoFeatures) {
  const FeatureRec x_axis = line({}, {1, 0, 0}), floor = plane({}, {0, 0, 1});
  const FeatureRec ring = circle({}, {0, 0, 1}, 5);  // its centre is the origin
  const struct {
    const char* name;
    FeatureRec a, b;
    int result;
    Vec3 point;
  } cases[] = {
      {"skew lines: the middle",
       line({3, 0, 0}, {0, 1, 0}),
       line({0, 7, 4}, {1, 0, 0}),
       0,
       {3, 7, 2}},
      {"nearly parallel lines",
       line({}, {1, 0, 0}),
       line({0, 1, 0}, {1, 0.01, 0}),
       0,
       {-100, 0, 0}},
      {"parallel lines", x_axis, line({0, 1, 0}, {-1, 0, 0}), -140, {}},
      {"line and plane", line({1, 2, 9}, {0, 0, 1}), floor, 0, {1, 2, 0}},
      {"plane and line in it", floor, x_axis, -142, {}},
      {"line through the centre", x_axis, ring, 0, {5, 0, 0}},
      {"line beside the centre", line({0, 0.1, 3}, {1, 0, 0}), ring, 0, {std::sqrt(24.99), 0.1, 0}},
      {"tangent", line({0, 5, 0}, {1, 0, 0}), ring, 0, {0, 5, 0}},
      {"line that misses: next to the axis", ring, line({-3, 6, 0}, {1, 0, 0}), 0, {0, 6, 0}},
      {"two circles", ring, circle({6, 0, 1}, {0, 0, 1}, 5), 0, {3, 4, 0}},
      {"touching circles", ring, circle({8, 0, 0}, {0, 0, 1}, 3), 0, {5, 0, 0}},
      {"touching to the last digit", ring, circle({4.86, 6.48, 0}, {0, 0, 1}, 3.1), 0, {3, 4, 0}},
      {"circles apart", ring, circle({8.1, 0, 0}, {0, 0, 1}, 3), -143, {}},
      {"circles of one centre", ring, circle({}, {0, 0, 1}, 3), -143, {}},
      {"circle and plane", ring, plane({3, 0, 0}, {1, 0, 0}), 0, {3, 4, 0}},
      {"plane beyond the circle", plane({6, 0, 0}, {1, 0, 0}), ring, -144, {}},
      {"two planes", floor, floor, kErrFeatureKind, {}},
      {"sphere", feature(kSphere, {}), floor, kErrFeatureKind, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FeatureRec point;
    ASSERT_EQ(int_point(c.a, c.b, point), c.result);
    if (c.result < 0) continue;
    EXPECT_THAT(point.xyz, near(c.point[0], c.point[1], c.point[2]));
    EXPECT_EQ(point.id, kPoint);
  }
}

TEST(Intersections, LinesOfTwoPlanes) {
  const struct {
    const char* name;
    FeatureRec a, b;
    int result;
    Vec3 point, direction;
  } cases[] = {
      {"one through the origin",
       plane({}, {0, 0, 1}),
       plane({10, 0, 0}, {0.6, 0, 0.8}),
       0,
       {10, 0, 0},
       {0, 1, 0}},
      {"the same exchanged",
       plane({10, 0, 0}, {0.6, 0, 0.8}),
       plane({}, {0, 0, 1}),
       0,
       {10, 0, 0},
       {0, -1, 0}},
      {"right angles",
       plane({3, 0, 0}, {1, 0, 0}),
       plane({0, 4, 0}, {0, 1, 0}),
       0,
       {3, 4, 0},
       {0, 0, 1}},
      {"obtuse",
       plane({0, 0, 2}, {0, 0, 1}),
       plane({1, 0, 2}, {1, 0, -1}),
       0,
       {1, 0, 2},
       {0, 1, 0}},
      {"both through the origin", plane({}, {0, 0, 1}), plane({}, {1, 0, 1}), 0, {}, {0, 1, 0}},
      {"parallel", plane({}, {0, 0, 1}), plane({0, 0, 5}, {0, 0, -1}), -147, {}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FeatureRec out;
    EXPECT_EQ(int_planeplane(c.a, c.b, out), c.result);
    EXPECT_THAT(out.xyz, near(c.point[0], c.point[1], c.point[2]));
    EXPECT_THAT(out.ijk, near(c.direction[0], c.direction[1], c.direction[2]));
  }
  FeatureRec out;
  const Vec3 from = {1, 2, 33};
  ASSERT_EQ(int_line(from.v, cases[2].a, cases[2].b, out), 0);
  EXPECT_THAT(out.xyz, near(3, 4, 33));
}

TEST(Intersections, CirclesCutFromSolids) {
  const FeatureRec cut = plane({0, 0, 3}, {0, 0, 1});
  const struct {
    const char* name;
    FeatureRec solid;
    int result;
    double radius;
  } cases[] = {
      {"sphere", feature(kSphere, {1, 2, 0}, {}, 5), 0, 4},
      {"sphere that only touches", feature(kSphere, {1, 2, 0}, {}, 3), -146, 0},
      {"cylinder", feature(kCylinder, {1, 2, 50}, {0, 0, 1}, 7), 0, 7},
      {"cylinder along the plane", feature(kCylinder, {1, 2, 50}, {1, 0, 0}, 7), -148, 0},
      {"cone", cone({1, 2, 13}, {0, 0, 1}, 90), 0, 10},
      {"cone beyond its apex", cone({1, 2, 1}, {0, 0, 1}, 90), -145, 0},
      {"plane", cut, kErrFeatureKind, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FeatureRec out;
    ASSERT_EQ(int_circle(cut, c.solid, out), c.result);
    if (c.result < 0) continue;
    EXPECT_THAT(out.xyz, near(1, 2, 3));
    EXPECT_NEAR(out.scn[0], c.radius, 1e-9);
    EXPECT_NEAR(out.scn[1], 2 * c.radius, 1e-9);
    EXPECT_EQ(out.id, kCircle);
  }
}

TEST(Angles, BetweenLinesAndPlanes) {
  const auto degrees = [](double d) {
    return Vec3(std::cos(d * CCDEGTORAD), std::sin(d * CCDEGTORAD), 0);
  };
  const struct {
    const char* name;
    FeatureRec a, b;
    double angle;
    int id;
  } cases[] = {
      {"lines that meet", line({}, degrees(0)), line({}, degrees(30)), 30, kAngleAndPlace},
      {"obtuse planes", plane({}, degrees(0)), plane({}, degrees(135)), 135, kAngleAndPlace},
      {"nearly opposite", plane({}, degrees(0)), plane({}, degrees(179.99)), 179.99, kAngleOnly},
      {"opposite", plane({}, {0, 0, 1}), plane({}, {0, 0, -1}), 180, kAngleOnly},
      {"the same", line({}, {0, 0, 1}), line({5, 0, 0}, {0, 0, 1}), 0, kAngleOnly},
      {"line in a plane", line({}, {1, 0, 0}), plane({}, {0, 0, 1}), 0, kAngleOnly},
      {"line over a plane", plane({}, {0, 0, 1}), line({3, 0, 3}, {1, 0, 1}), 45, kAngleAndPlace},
      {"upright", line({3, 0, 3}, {0, 0, 1}), plane({}, {0, 0, 1}), 90, kAngleAndPlace},
      {"upright but for rounding", line({3, 0, 3}, {1e-9, 0, 1}), plane({}, {0, 0, 1}), 90,
       kAngleAndPlace},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FeatureRec out;
    ASSERT_EQ(t_angle_between(c.a, c.b, out), 0);
    EXPECT_NEAR(out.scn[2] * RADI, c.angle, 1e-6);
    EXPECT_EQ(out.id, c.id);
  }
}

TEST(Angles, TwoPlanesMeetNextToThePartsOrigin) {
  AlignRec& part = cv()->part_alignment;
  part = {};
  part.origin[0] = 7;
  part.matrix[0][0] = part.matrix[1][1] = part.matrix[2][2] = 1;
  for (part.state = 0; part.state < 2; ++part.state) {  // an alignment that is off has none
    FeatureRec out;
    ASSERT_EQ(t_angle_between(plane({}, {0, 0, 1}), plane({}, {0, 1, 0}), out), 0);
    EXPECT_THAT(out.xyz, near(7 * part.state, 0, 0));
  }
  part = {};
}

TEST(Constructions, ClosestApproachOfTwoAxesServesAsAPoint) {
  FeatureRec out;
  ASSERT_EQ(int_cylinder(line({0, 0, 0}, {1, 0, 0}), line({5, 0, 6}, {0.6, 0.8, 0}), out), 0);
  EXPECT_THAT(out.xyz, near(5, 0, 3));
  EXPECT_THAT(out.scn, ElementsAre(DoubleNear(3, 1e-9), DoubleNear(6, 1e-9),
                                   DoubleNear(std::acos(0.6), 1e-9)));
  EXPECT_EQ(out.id, kClosestApproach);
  dist_remapfeat(out);
  EXPECT_EQ(out.id, kPoint);
  EXPECT_EQ(out.scn[0], -1);
  EXPECT_EQ(int_cylinder(line({}, {1, 0, 0}), line({0, 1, 0}, {1, 0, 0}), out), -149);
}

TEST(Constructions, ProjectionsAndPerpendiculars) {
  const FeatureRec floor = plane({0, 0, 5}, {0, 0, 1}), along = line({0, 3, 0}, {1, 0, 0});
  FeatureRec out;
  ASSERT_EQ(proj_point(feature(kPoint, {7, 8, 9}), floor, out), 0);
  EXPECT_THAT(out.xyz, near(7, 8, 5));
  ASSERT_EQ(proj_point(feature(kSphere, {7, 8, 9}), along, out), 0);
  EXPECT_THAT(out.xyz, near(7, 3, 0));
  ASSERT_EQ(proj_line(line({1, 2, 3}, {0, 3, 4}), floor, out), 0);
  EXPECT_THAT(out.ijk, near(0, 1, 0));
  EXPECT_THAT(out.xyz, near(1, 2, 5));
  EXPECT_EQ(proj_line(line({1, 2, 3}, {0, 0, 1}), floor, out), kErrPerpendicular);
  ASSERT_EQ(proj_circle(feature(kCircle | kOutside, {1, 2, 3}, {1, 0, 0}, 4), floor, out), 0);
  EXPECT_EQ(out.id, kCircle | kOutside);
  EXPECT_THAT(out.ijk, near(0, 0, 1));
  double foot[3] = {1, 1, 1};
  const Vec3 none;
  EXPECT_EQ(proj_pointline(none.v, none.v, none.v, foot), kErrLineDirection);
  EXPECT_THAT(foot, ElementsAre(0, 0, 0));

  ASSERT_EQ(perp_line(feature(kPoint, {7, 8, 0}), along, out), 0);
  EXPECT_THAT(out.xyz, near(7, 3, 0));
  EXPECT_THAT(out.ijk, near(0, 1, 0));
  EXPECT_EQ(perp_line(feature(kPoint, {7, 3, 0}), along, out), -152);
  ASSERT_EQ(perp_line(feature(kPoint, {7, 3, 5}), floor, out), 0);
  EXPECT_THAT(out.ijk, near(0, 0, 1));
  ASSERT_EQ(perp_plane(along, floor, out), 0);
  EXPECT_THAT(out.ijk, near(0, -1, 0));
  EXPECT_DOUBLE_EQ(out.scn[1], -3);
  EXPECT_EQ(perp_plane(floor, floor, out), kErrPerpendicular);
  EXPECT_EQ(perp_line(feature(kPoint, {7, 3, 5}), feature(kSphere, {}), out), kErrFeatureKind);
  ASSERT_EQ(perp_plane(along, feature(kCircle, {4, 5, 6}), out), 0);
  EXPECT_THAT(out.ijk, near(1, 0, 0));
  EXPECT_DOUBLE_EQ(out.scn[0], 4);
}

TEST(Constructions, Symmetry) {
  FeatureRec out;
  ASSERT_EQ(sym_line(line({0, 0, 0}, {1, 0, 0}), line({5, 10, 0}, {1, 0, 0}), out), 0);
  EXPECT_THAT(out.xyz, near(0, 5, 0));
  EXPECT_THAT(out.ijk, near(1, 0, 0));
  EXPECT_DOUBLE_EQ(out.scn[1], 5);
  ASSERT_EQ(sym_line(line({0, 0, 0}, {1, 0, 0}), line({4, 7, 0}, {0, 1, 0}), out), 0);
  EXPECT_THAT(out.xyz, near(4, 0, 0));
  EXPECT_THAT(out.ijk, near(std::sqrt(0.5), std::sqrt(0.5), 0));

  const FeatureRec left = plane({-4, 0, 0}, {-1, 0, 0}), right = plane({10, 2, 0}, {1, 0, 0});
  for (const auto& [mode, side] : {std::pair(0, -1), {1, 1}, {2, -1}}) {
    SCOPED_TRACE(mode);
    ASSERT_EQ(sym_plane(left, right, out, mode), 0);
    EXPECT_THAT(out.ijk, near(side, 0, 0));
    EXPECT_THAT(out.xyz, near(3, 1, 0));
    EXPECT_DOUBLE_EQ(out.scn[0], 3 * side);
  }
  ASSERT_EQ(sym_plane(plane({}, {0, 0, 1}), plane({10, 0, 0}, {1, 0, 0}), out, 0), 0);
  EXPECT_THAT(out.ijk, near(std::sqrt(0.5), 0, std::sqrt(0.5)));
  EXPECT_NEAR(out.scn[0], 10 * std::sqrt(0.5), 1e-9);
  ASSERT_EQ(sym_plane(feature(kPoint, {0, 0, 0}), feature(kCircle, {0, 8, 0}), out, 0), 0);
  EXPECT_THAT(out.ijk, near(0, 1, 0));
  EXPECT_DOUBLE_EQ(out.scn[1], 4);
  EXPECT_EQ(sym_plane(feature(kPoint, {}), feature(kPoint, {}), out, 0), -59);
}

TEST(Distances, EveryPairInSpaceAndInThePlane) {
  const FeatureRec work = plane({}, {0, 0, 1});
  const struct {
    const char* name;
    FeatureRec a, b;
    double in_space, in_plane;
  } cases[] = {
      {"points", feature(kCircle, {0, 0, 0}), feature(kSphere, {3, 4, 12}), 13, 5},
      {"point and upright axis", feature(kSphere, {3, 4, 9}),
       feature(kCylinder, {0, 0, 1}, {0, 0, 1}), 5, 5},
      {"tilted axis and point", line({0, 0, 0}, {0, 3, 4}), feature(kSphere, {5, 0, 0}), 5, 5},
      {"upright axes", line({0, 0, 3}, {0, 0, 1}), line({6, 8, 1}, {0, 0, -1}), 10, 10},
      {"an upright axis and one in the plane", line({0, 7, 3}, {0, 0, 1}),
       line({6, 0, 1}, {1, 0, 0}), std::sqrt(85), 7},
      {"axes in the plane", line({0, 0, 3}, {1, 0, 0}), line({6, 8, 3}, {1, 0, 0}), 8, 8},
      {"point and wall", plane({9, 0, 0}, {1, 0, 0}), feature(kSphere, {2, 1, 1}), 7, 7},
      {"axis and wall", line({2, 1, 1}, {0, 0, 1}), plane({9, 0, 0}, {1, 0, 0}), 7, 7},
      {"walls", plane({9, 0, 0}, {1, 0, 0}), plane({-2, 5, 5}, {1, 0, 0}), 11, 11},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FeatureRec out;
    ASSERT_EQ(dist_calc(0, false, c.a, c.b, work, out), 0);
    EXPECT_NEAR(out.scn[0], c.in_space, 1e-9);
    ASSERT_EQ(dist_calc(0, true, c.a, c.b, work, out), 0);
    EXPECT_NEAR(out.scn[1], c.in_plane, 1e-9);
    EXPECT_EQ(out.id, kDistance);
  }
  FeatureRec out;
  EXPECT_EQ(dist_calc(0, true, cases[0].a, work, work, out), -147);
  EXPECT_EQ(dist_calc(0, false, cases[0].a, FeatureRec(), work, out), kErrBadRequest);
}

// Two faces of a block 20 mm apart, each touched by a 4 mm ball.
TEST(Distances, BallCentresAreTakenToTheSurface) {
  cv()->tip = {};
  cv()->tip.data.prbdia = 4;
  cv()->tip.data.rbyteoffset = 1;
  FeatureRec left = feature(kPoint, {-2, 0, 0}, {1, 0, 0}),
             right = feature(kPoint, {22, 0, 0}, {-1, 0, 0});
  SetProbeCompInfo(left, 1, 0, 0, 0);
  SetProbeCompInfo(right, 1, 0, 0, 0);
  const FeatureRec work = plane({}, {0, 0, 1}), wall = plane({20, 0, 0}, {1, 0, 0});
  FeatureRec out;
  for (const bool in_plane : {false, true}) {
    ASSERT_EQ(dist_calc(4, in_plane, left, right, work, out), 0);
    EXPECT_NEAR(out.scn[0], 20, 1e-9);
    ASSERT_EQ(dist_calc(4, in_plane, wall, left, work, out), 0);
    EXPECT_NEAR(out.scn[0], 20, 1e-9);
  }
}

TEST(Distances, GaugePoints) {
  const FeatureRec top = plane({}, {0, 0, 1});
  const FeatureRec countersink = cone({0, 0, -10}, {0, 0, -1}, 90),
                   ball = feature(kSphere, {0, 0, 20}, {}, 5);
  FeatureRec out;
  ASSERT_EQ(dist_gage(12, top, countersink, out), 0);
  EXPECT_THAT(out.xyz, near(0, 0, -4));
  EXPECT_NEAR(out.scn[0], 4, 1e-9);
  ASSERT_EQ(dist_gage(8, top, ball, out), 0);
  EXPECT_NEAR(out.scn[0], 17, 1e-9);
  ASSERT_EQ(dist_gage(10, top, ball, out), 0);
  EXPECT_NEAR(out.scn[0], 20, 1e-9);
  EXPECT_EQ(dist_gage(10.1, top, ball, out), -290);
}

TEST(Distances, TruePosition) {
  AlignRec part;
  part.state = 1;
  part.origin[0] = 50;
  m_getrotmat(90, 2, part.matrix);
  const FeatureRec actual = feature(kCylinder | kOutside, {50, 10, 7}, {0, 0, 1}, 5);
  const FeatureRec nominal = feature(kCylinder, {49.8, 10.1, 3}, {0.01, 0, 1}, 6);
  const FeatureRec datum = plane({}, {0, 0, 1});
  FeatureRec out;
  ASSERT_EQ(dist_truepos(true, 3, true, 0, part, actual, nominal, datum, out), 0);
  EXPECT_THAT(out.xyz, near(49.8, 0.1, 0));  // the deviation, as a position of the machine
  EXPECT_THAT(out.scn, ElementsAre(12, 10, 0));
  EXPECT_EQ(out.dmean, 2 + 4 + 8 + 32 + 128);
  EXPECT_EQ(out.id, kTruePositionInPlane);
  ASSERT_EQ(dist_truepos(false, 0, false, 20, part, actual, nominal, datum, out), 0);
  EXPECT_EQ(out.dmean, 2 + 16 + 32);
  EXPECT_THAT(out.xyz, near(49.77, 0.1, 0));
  EXPECT_THAT(out.ijk, near(49.97, 0.1, 0));
  EXPECT_EQ(out.scn[2], 20);
  EXPECT_EQ(dist_truepos(false, 0, false, 20, part, actual, nominal, plane({}, {1, 0, 0}), out),
            -142);
}

SetPoint hit_at(double x, double y, double z) {
  SetPoint hit;
  Vec3(x, y, z).copy_to(hit.xyz);
  return hit;
}

TEST(Orientation, OverAReferenceLength) {
  const FeatureRec work = plane({}, {0, 0, 1}), x_axis = line({}, {1, 0, 0});
  const double tilt = 0.001;
  const struct {
    const char* name;
    int code;
    double nominal;
    FeatureRec feature, datum;
    double expected;
  } cases[] = {
      {"parallel lines", 36818, 0, x_axis, line({0, 5, 0}, {1, 0, 0}), 0},
      {"lines", 36818, 0, line({}, {1, tilt, 0}), x_axis, 100 * tilt},
      {"opposite faces", 36818, 0, plane({}, {tilt, 0, 1}), plane({}, {0, 0, -1}), 100 * tilt},
      {"hole to face", 36820, D_PI2, line({}, {tilt, 0, 1}), work, 100 * tilt},
      {"faces", 36820, D_PI2, plane({}, {1, 0, tilt}), work, 100 * tilt},
      {"120 degrees", 36816, 2 * D_PI / 3, plane({}, {std::sin(D_PI / 3), 0, 0.5}), work, 0},
      {"30 degrees", 36816, D_PI6, line({}, {std::cos(D_PI6), std::sin(D_PI6), 0}), x_axis, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    FeatureRec out;
    ASSERT_EQ(form_compute(false, c.code, c.nominal, 100, {}, work, c.feature, c.datum, out), 0);
    EXPECT_NEAR(out.scn[0], c.expected, 1e-6);
    EXPECT_EQ(out.id, kDistance);
  }
  FeatureRec out;
  EXPECT_EQ(form_compute(false, 36818, 0, 100, {}, work, x_axis, line({}, {0, 1, 0}), out),
            kErrPerpendicular);
  EXPECT_EQ(form_compute(false, 36818, 0, 0, {}, work, x_axis, x_axis, out), kErrTooFewHits);
  EXPECT_EQ(form_compute(false, 36821, 0, 0, {}, work, x_axis, x_axis, out), kErrBadRequest);
  EXPECT_EQ(form_compute(false, 36818, 0, 100, {}, work, feature(kSphere, {}), x_axis, out),
            kErrFeatureKind);
}

// Hits along a line or over a face that leans by an angle, each off by some um.
std::vector<SetPoint> leaning_hits(const Vec3& along, const Vec3& across) {
  std::vector<SetPoint> hits;
  for (int i = 0; i < 4; ++i) {
    const Vec3 p = Vec3(7, 8, 9) + 10.0 * i * along + (i % 2 ? 0.004 : 0) * across;
    hits.push_back(hit_at(p[0], p[1], p[2]));
  }
  return hits;
}

TEST(Orientation, ZonesOfTheHits) {
  const FeatureRec work = plane({}, {0, 0, 1}), post = line({}, {0, 0, 1});
  // Turned from upright by 30 degrees, and at right angles to that.
  const Vec3 up = {0.5, 0, std::sqrt(0.75)}, down = {std::sqrt(0.75), 0, -0.5};
  const Vec3 x = {1, 0, 0}, z = {0, 0, 1};
  const double a30 = D_PI6, a60 = 2 * D_PI6;
  const struct {
    const char* name;
    int code;
    double nominal;
    FeatureRec feature, datum;
    Vec3 along, across;
  } cases[] = {
      {"parallel faces", 36818, 0, plane({}, z), work, x, z},
      {"opposite faces", 36818, 0, plane({}, -z), work, x, z},
      {"line over a face", 36818, 0, line({}, x), work, x, z},
      {"face along a post", 36818, 0, plane({}, x), post, z, x},
      {"lines", 36818, 0, line({}, {2e-5, 0, 1}), post, z, x},
      {"wall on the floor", 36820, D_PI2, plane({}, x), work, z, x},
      {"face across a post", 36820, D_PI2, plane({}, z), post, x, z},
      {"line across a post", 36820, D_PI2, line({}, x), post, x, z},
      {"hole in a face", 36820, D_PI2, line({}, {2e-5, 0, 1}), work, z, x},
      {"ramp", 36816, D_PI - a30, plane({}, up), work, down, up},
      {"leaning post", 36816, a60, line({}, up), work, up, down},
      {"ramp beside a post", 36816, a60, plane({}, up), post, down, up},
      {"two posts", 36816, a30, line({}, up), post, up, down},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::vector<SetPoint> hits = leaning_hits(c.along, c.across);
    FeatureRec out;
    ASSERT_EQ(form_compute(false, c.code, c.nominal, 0, hits, work, c.feature, c.datum, out), 0);
    EXPECT_NEAR(out.scn[0], 0.004, 1e-9);
    // Both ways of measuring agree on what the nominal angle means.
    ASSERT_EQ(form_compute(false, c.code, c.nominal, 1, hits, work, c.feature, c.datum, out), 0);
    EXPECT_NEAR(out.scn[0], 0, 1e-4);
  }
}

TEST(Orientation, CoaxialityConcentricityRunout) {
  const FeatureRec datum = line({}, {0, 0, 1}), work = plane({}, {0, 0, 1});
  FeatureRec out;
  ASSERT_EQ(form_coax(100, feature(kCylinder, {0.1, 0, 50}, {0.001, 0, 1}, 5), datum, out), 0);
  EXPECT_NEAR(out.scn[0], 0.15, 1e-6);
  EXPECT_NEAR(out.scn[1], 0.30, 1e-6);
  ASSERT_EQ(form_conc(feature(kCircle, {3, 4, 9}), datum, work, out), 0);
  EXPECT_NEAR(out.scn[1], 10, 1e-9);
  ASSERT_EQ(form_conc(feature(kCircle, {3, 4, 9}), feature(kCircle, {0, 0, 2}), work, out), 0);
  EXPECT_NEAR(out.scn[0], 5, 1e-9);

  const std::vector<SetPoint> around = {hit_at(5.01, 0, 0), hit_at(0, 4.99, 3), hit_at(-5, 0, 6)};
  ASSERT_EQ(form_runout(around, feature(kCylinder, {}, {0, 0, 1}, 5), datum, out), 0);
  EXPECT_NEAR(out.form, 0.02, 1e-9);
  EXPECT_EQ(out.minpt, 2);
  EXPECT_EQ(out.maxpt, 1);
  EXPECT_NEAR(out.sdev, 0.01, 1e-9);
  ASSERT_EQ(form_runout(around, plane({0, 0, 1}, {0, 0, 1}), datum, out), 0);
  EXPECT_NEAR(out.scn[0], 6, 1e-9);
  EXPECT_NEAR(out.dmin, -1, 1e-9);
  ASSERT_EQ(form_runout({around.data(), 1}, feature(kCylinder, {}, {0, 0, 1}, 5), datum, out), 0);
  EXPECT_EQ(out.form, 0);
  EXPECT_EQ(out.sdev, 0);
  EXPECT_EQ(form_runout({}, datum, datum, out), kErrTooFewHits);
}

}  // namespace
}  // namespace qt7
