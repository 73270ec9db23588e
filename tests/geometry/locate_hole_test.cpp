// A hole's centre from one touch.
#include "qt7/geometry/construct/locate_hole.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "tests/geometry/tip_fixture.h"

namespace qt7 {
namespace {

using test::expect_near;

class HoleLocation : public testing::Test {
 protected:
  HoleLocation() {
    use_status_segment(nullptr);
    plane.ijk[2] = 1;
    plane.name = "EDGE";
    hits[0].tip_address = 12;
  }
  // Full angle and tilt of the shaft in degrees; the apex is 5 below the plane.
  int locate_taper(double angle, double tilt) {
    tip.taper = 1;
    tip.angle = angle * CCDEGTORAD;
    const double t = tilt * CCDEGTORAD;
    tip.shaftvec[0] = std::sin(t);
    tip.shaftvec[2] = -std::cos(t);
    tip.xyz[2] = 3;
    (Vec3(0, 0, -5) - 3 * Vec3(tip.shaftvec)).copy_to(hits[0].xyz);
    return locate_meas(tip, plane, hits, result);
  }

  TipRecord tip = {};
  FeatureRec plane, result;
  std::vector<SetPoint> hits{2};
};

TEST_F(HoleLocation, BallSitsInTheHole) {
  tip.prbdia = 10;
  hits[0].xyz[0] = 8;
  hits[0].xyz[2] = 4.999;
  ASSERT_EQ(locate_meas(tip, plane, hits, result), 0);
  expect_near(result.xyz, {8, 0, 0});
  expect_near(result.ijk, {0, 0, 1});
  EXPECT_EQ(result.id, kPoint);
  EXPECT_EQ(result.pts, 1);
  EXPECT_EQ(result.refplane, "EDGE");
  EXPECT_EQ(result.probecomp, 1);

  hits[0].xyz[2] = 5.08;
  cv()->inch = 1;
  EXPECT_EQ(locate_meas(tip, plane, hits, result), kErrWithOwnText);
  EXPECT_EQ(error_details().error_text,
            "The Probe is not in a hole\nProbe Radius = 0.197\n"
            "Dist from Probe Center to RefPlane = 0.200");
  EXPECT_EQ(locate_meas(tip, plane, {}, result), kErrTooFewHits);
}

TEST_F(HoleLocation, ConicalTip) {
  ASSERT_EQ(locate_taper(60, 0), 0);
  expect_near(result.xyz, {0, 0, 0});
  ASSERT_EQ(locate_taper(60, 10), 0);
  expect_near(result.xyz, {-1.187823, 0, 0});
  EXPECT_EQ(locate_taper(60, 30), 0);
  EXPECT_EQ(locate_taper(60, 31), kErrWithOwnText);
  EXPECT_EQ(error_details().error_text, "Apex (60.00) hitting bottom edge (A1 = 31.00)\n");
  EXPECT_EQ(locate_taper(120, 40), kErrWithOwnText);  // one side never reaches the plane
  EXPECT_EQ(locate_taper(60, 90), kErrLinePlane);
}

}  // namespace
}  // namespace qt7
