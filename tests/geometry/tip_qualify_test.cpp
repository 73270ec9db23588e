// Tips qualified on a sphere that stands at a known place, seen through tips of known offsets.
#include "qt7/geometry/tips/tip_qualify.h"

#include <cerrno>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/tips/tip_vector_comp.h"
#include "tests/geometry/tip_fixture.h"
#include "tests/support/fakes.h"
#include "tests/support/full_disk.h"

namespace qt7 {
namespace {

using test::expect_near;
constexpr double kReferenceRadius = 12.5;
const Vec3 kSphere = {300, 200, -150}, kReferenceOffset = {1, 2, -100};

Vec3 on_unit_sphere(double colatitude, double azimuth) {
  const double s = std::sin(colatitude * CCDEGTORAD);
  return {s * std::cos(azimuth * CCDEGTORAD), s * std::sin(azimuth * CCDEGTORAD),
          std::cos(colatitude * CCDEGTORAD)};
}

// radius: the tip's effective radius by colatitude and azimuth in degrees.
template <typename Radius>
std::vector<SetPoint> touch_uneven(const Vec3& offset, Radius radius) {
  std::vector<SetPoint> hits;
  const auto touch = [&](double colatitude, double azimuth) {
    SetPoint hit;
    const Vec3 n = on_unit_sphere(colatitude, azimuth);
    const double distance = kReferenceRadius + radius(colatitude, azimuth);
    (kSphere - offset + distance * n).copy_to(hit.xyz);
    (-n).copy_to(hit.ijk);
    hit.tip_address = kNotCompensated;
    hits.push_back(hit);
  };
  touch(0, 0);
  for (const double colatitude : {30.0, 60.0, 90.0})
    for (int sector = 0; sector < 8; ++sector) touch(colatitude, 45 * sector);
  return hits;
}

std::vector<SetPoint> touch_sphere(const Vec3& offset, double radius) {
  return touch_uneven(offset, [radius](double, double) { return radius; });
}

FeatureRec fitted(std::vector<SetPoint> hits) {
  FeatureRec seed, sphere;
  EXPECT_EQ(sphere_meas(false, seed, hits, sphere), 0);
  return sphere;
}

class Qualification : public test::TipTest {
 protected:
  Qualification() {
    kReferenceOffset.copy_to(cv()->tip.refsph);
    tip_qualsetup(kDiameterKnown | kOffsetKnown);
    Misc.seed = {};
  }
  int qualify(const std::string& name, std::vector<SetPoint> hits) {
    return tip_new(kTempTip, name, hits, fitted(hits));
  }
};

TEST_F(Qualification, FirstTipLocatesTheSphereForTheOthers) {
  store("OLD", [](TipRecord&) {});
  ASSERT_EQ(qualify("REF", touch_sphere(kReferenceOffset, 2)), 0);
  expect_near(cv()->tip.refsph, kSphere);
  expect_near(tip().xyz, kReferenceOffset);
  EXPECT_NEAR(tip().prbdia, 4, 1e-6);
  EXPECT_EQ(tip().qualrefdia, 25);
  EXPECT_EQ(tip().rbyteoffset, 12);  // tips of the sphere before are gone

  const Vec3 offset = {50, -20, -80};
  ASSERT_EQ(qualify("SIDE", touch_sphere(offset, 1)), 0);
  expect_near(tip().xyz, offset);
  EXPECT_NEAR(tip().prbdia, 2, 1e-6);
  expect_near(tip().qualdir, {0, 0, 1});
  EXPECT_EQ(tip().npts, 25);
  EXPECT_EQ(tip().qualrefdia, 0);

  tip() = {};
  tip().probetype = 1;
  ASSERT_EQ(tip_read(kTempTip, "REF", 0, false), 0);
  expect_near(tip().xyz, kReferenceOffset);
}

TEST_F(Qualification, TipsOfTheSphereBeforeStayUntilTheFirstNewOneIsWritten) {
  store("OLD", [](TipRecord&) {});
  {
    const test::FullDisk full(100);
    EXPECT_LT(qualify("REF", touch_sphere(kReferenceOffset, 2)), 0);
  }
  EXPECT_EQ(cv()->tip.firstqual, 0);
  expect_near(cv()->tip.refsph, kReferenceOffset);
  EXPECT_EQ(tip_read(kTempTip, "OLD", 0, false), 0);
}

TEST_F(Qualification, FailureLeavesTheTipAsItWas) {
  ASSERT_EQ(qualify("REF", touch_sphere(kReferenceOffset, 2)), 0);
  std::vector<SetPoint> hits = touch_sphere({50, -20, -80}, 1);
  const FeatureRec sphere = fitted(hits);
  const auto is_reference = [] {
    EXPECT_EQ(tip().rname, "REF");
    expect_near(tip().xyz, kReferenceOffset);
  };
  EXPECT_EQ(tip_new(kTempTip, "BAD", std::span(hits).first(3), sphere), kErrTooFewHits);
  is_reference();
  fakes().dovolcomp = [](const double*, double, const double*, int, double*) {
    return kErrCompensation;
  };
  EXPECT_EQ(tip_new(kTempTip, "BAD", hits, sphere), kErrCompensation);
  is_reference();

  // The compensation is off only while hits are taken.
  cv()->table_alignment.state = cv()->volcomp_switch = cv()->temperature_switch = 1;
  const auto corrections = [] {
    return cv()->table_alignment.state + cv()->volcomp_switch + cv()->temperature_switch +
           cv()->tip.comp;
  };
  EXPECT_EQ(tip_qualstate(0), 0);
  tip_compensate(false);
  EXPECT_EQ(corrections(), 0);
  EXPECT_EQ(tip_qualstate(0), 0);
  EXPECT_EQ(tip_qualstate(1), 0);
  EXPECT_EQ(corrections(), 4);
  EXPECT_EQ(tip().rbyteoffset, 12);
}

TEST_F(Qualification, NeedsTheReference) {
  std::vector<SetPoint> hits = touch_sphere({50, -20, -80}, 1);
  const FeatureRec sphere = fitted(hits);
  const struct {
    int known, result, relate;
  } cases[] = {{0, kErrNoReference, kErrReferenceDiameter},
               {2, kErrReferenceDiameter, kErrReferenceDiameter},
               {1, kErrReferenceOffset, 0}};
  FeatureRec measured;
  kSphere.copy_to(measured.xyz);
  for (const auto& c : cases) {
    tip_qualsetup(kForgetReference);
    tip_qualsetup(c.known);
    EXPECT_EQ(tip_new(kTempTip, "A", hits, sphere), c.result);
    EXPECT_EQ(tip_taper(kTempTip, "A", hits, sphere), c.result);
    EXPECT_EQ(tip_relate(kTempTip, "A", hits, sphere, measured), c.relate);
  }
  expect_near(tip().xyz, {50, -20, -80});
}

TEST_F(Qualification, CorrectedForTheOffsetOfEachTip) {
  // A machine whose X is too short by 1/1000 of the height of the ball.
  cv()->temperature_switch = 1;
  fakes().dovolcomp = [](const double* p, double, const double* offset, int, double* corrected) {
    EXPECT_EQ(cv()->temperature_switch, 0) << "the sphere isn't the warm part";
    const double height = p[2] + offset[2];
    corrected[0] = p[0] + height / 1000;
    corrected[1] = p[1];
    corrected[2] = p[2];
    return 0;
  };
  const auto as_read = [](const Vec3& offset) {
    std::vector<SetPoint> hits = touch_sphere(offset, 2);
    for (SetPoint& hit : hits) hit.xyz[0] -= (hit.xyz[2] + offset[2]) / 1000;
    return hits;
  };
  ASSERT_EQ(qualify("REF", as_read(kReferenceOffset)), 0);
  expect_near(cv()->tip.refsph, kSphere);
  ASSERT_EQ(qualify("LOW", as_read({0, 0, -300})), 0);
  expect_near(tip().xyz, {0, 0, -300}, 2e-3);  // the rough offset is a little off
  EXPECT_EQ(cv()->temperature_switch, 1);
}

TEST_F(Qualification, TableOfEffectiveDiameters) {
  ASSERT_EQ(qualify("REF", touch_sphere(kReferenceOffset, 2)), 0);
  const auto radius = [](double colatitude, double azimuth) {
    return colatitude == 0 ? 1.9 : azimuth == 0 || azimuth == 180 ? 2.01 : 1.99;
  };
  tip().vectcomp = 1;
  Misc.seed.ijk[2] = 1;
  std::vector<SetPoint> hits = touch_uneven({0, 0, -90}, radius);
  ASSERT_EQ(qualify("TABLE", hits), 0);
  ASSERT_EQ(tip().vectcomp, 1);
  EXPECT_EQ(tip().npts, 24);  // without the pole
  expect_near(tip().xyz, {0, 0, -90}, 5e-3);

  // In every direction that was touched the surface is found where it is.
  for (const double colatitude : {0.0, 30.0, 60.0, 90.0})
    for (const double azimuth : {0.0, 45.0, 315.0}) {
      const Vec3 n = on_unit_sphere(colatitude, azimuth);
      Vec3 place = (colatitude == 0 ? 1.9 : radius(colatitude, azimuth)) * n;
      double diameter;
      ASSERT_EQ(tip_UseVCpt(tip().rbyteoffset, 0, 0, n.v, place.v, diameter), 0);
      expect_near(place.v, {}, 5e-3);
    }

  tip().vectcomp = 1;
  ASSERT_EQ(qualify("POINT", touch_sphere({0, 0, -90}, 0.0004)), 0);
  EXPECT_EQ(tip().vectcomp, 0);
}

TEST_F(Qualification, ConicalTip) {
  ASSERT_EQ(qualify("REF", touch_sphere(kReferenceOffset, 2)), 0);
  // Points down; its apex is on a cone above the sphere while the side touches.
  const Vec3 apex = {5, 6, -120};
  const double half_angle = 20 * CCDEGTORAD, to_sphere = kReferenceRadius / std::sin(half_angle);
  std::vector<SetPoint> hits;
  for (const double down : {20.0, 30.0})
    for (int i = 0; i < 8; ++i) {
      const Vec3 out = on_unit_sphere(90, 45 * i);
      SetPoint hit;
      (kSphere - apex + Vec3(0, 0, to_sphere - down) + down * std::tan(half_angle) * out)
          .copy_to(hit.xyz);
      hit.tip_address = kNotCompensated;
      hits.push_back(hit);
    }
  FeatureRec seed, cone;
  ASSERT_EQ(cone_meas(true, seed, hits, cone), 0);
  ASSERT_EQ(tip_taper(kTempTip, "TAPER", hits, cone), 0);
  expect_near(tip().apex, apex, 1e-5);
  expect_near(tip().shaftvec, {0, 0, -1});
  EXPECT_NEAR(tip().angle, 2 * half_angle, 1e-7);
  EXPECT_EQ(tip().taper, 1);
  EXPECT_EQ(tip().prbdia, 0);
  // Where the normal at the first hit crosses the shaft.
  const double up = 20 / std::pow(std::cos(half_angle), 2) - to_sphere;
  expect_near(tip().xyz, apex + Vec3(0, 0, up), 1e-5);
}

TEST_F(Qualification, BallInAHole) {
  std::vector<SetPoint> hits(2);
  hits[0].xyz[0] = 7;
  FeatureRec sphere;
  ASSERT_EQ(tip_locate(5, 3, hits, sphere), 0);
  expect_near(sphere.xyz, {7, 0, -4});
  EXPECT_EQ(sphere.scn[1], 10);
  EXPECT_EQ(sphere.id, 137);
  EXPECT_EQ(sphere.pts, 1);
  EXPECT_EQ(tip_locate(5, 3, {}, sphere), kErrTooFewHits);
  EXPECT_EQ(tip_locate(3, 5, hits, sphere), kErrSystem);
  EXPECT_EQ(error_details().system_error, EDOM);
}

}  // namespace
}  // namespace qt7
