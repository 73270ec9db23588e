// Hits compensated with the tip's effective diameter in their direction.
#include "qt7/geometry/tips/tip_vector_comp.h"

#include "tests/geometry/tip_fixture.h"

namespace qt7 {
namespace {

using test::expect_near;

class VectorCompensation : public test::TipTest {
 protected:
  VectorCompensation() {
    tip().vectcomp = 1;
    tip().vcpole = 0.9;
    for (int ring = 0; ring < 3; ++ring)
      for (int sector = 0; sector < 8; ++sector)
        tip().vctable[ring][sector] = 1 + 0.1 * ring + 0.01 * sector;
  }
  static double ratio(double colatitude, double azimuth, int selector = 0) {
    const double s = std::sin(colatitude * CCDEGTORAD), a = azimuth * CCDEGTORAD;
    const Vec3 n = {s * std::cos(a), s * std::sin(a), std::cos(colatitude * CCDEGTORAD)};
    Vec3 place;
    double diameter = 0;
    EXPECT_EQ(tip_UseVCpt(kNotFromFile, selector, 0, n.v, place.v, diameter), 0);
    expect_near(place.v, -diameter / 2 * n);
    return diameter / 4;
  }
};

TEST_F(VectorCompensation, BetweenRingsAndSectors) {
  const struct {
    double colatitude, azimuth, ratio;
  } cases[] = {
      {0, 0, 0.9},     {30, 0, 1},        {30, 45, 1.01},  {15, 0, 0.95},
      {90, 90, 1.22},  {90, 22.5, 1.205}, {45, 135, 1.08}, {90, 350, 1.27 - 0.07 * 35 / 45},
      {60, 270, 1.16}, {120, 180, 1.14}};
  for (const auto& c : cases)
    EXPECT_NEAR(ratio(c.colatitude, c.azimuth), c.ratio, 1e-6) << c.colatitude << ' ' << c.azimuth;

  VqualState = 0;
  EXPECT_EQ(ratio(0, 0), 1);
  VqualState = 1;
  tip().shaftdiam = 2;
  EXPECT_EQ(ratio(0, 0, 1), 0.5);

  // In the tip's own frame.
  m_getrotmat(90, 1, tip().spmat);
  EXPECT_NEAR(ratio(90, 0), 0.9, 1e-6);
}

TEST_F(VectorCompensation, PlacesThatWereNotTouched) {
  tip().vectcomp = 1;
  cv()->tip.refsphdia = 20;
  // Only two hits near the tip's equator, in one sector, with 2.2 and 1.8 in place of 2 mm.
  std::vector<SetPoint> hits(3);
  hits[0].ijk[0] = -999999;
  for (int i = 1; i < 3; ++i) hits[i].xyz[1] = 12.4 - 0.2 * i;
  ASSERT_EQ(tip_DoVC(hits, {}), 0);
  EXPECT_EQ(tip().vcpole, 1);
  for (int sector = 0; sector < 8; ++sector) {
    EXPECT_EQ(tip().vctable[1][sector], 1);
    EXPECT_NEAR(tip().vctable[2][sector], 1.05, 1e-9);
  }
}

TEST_F(VectorCompensation, TipsOfTheFile) {
  store("SMALL", [](TipRecord& tip) { tip.prbdia = 1, tip.vectcomp = 0; });
  const Vec3 n = {0, 0, 1};
  Vec3 place;
  double diameter;
  ASSERT_EQ(tip_UseVCpt(12, 0, 0, n.v, place.v, diameter), 0);
  EXPECT_EQ(diameter, 1);
  ASSERT_EQ(tip_UseVCpt(kNotCompensated, 0, 0, n.v, place.v, diameter), 0);
  EXPECT_EQ(diameter, 0);
  expect_near(place.v, {0, 0, -0.5});
  tree.write("/u/qt7/run_data/tip/temptip", "");
  EXPECT_EQ(tip_UseVCpt(12, 0, 0, n.v, place.v, diameter), kErrTipRecord);
}

TEST_F(VectorCompensation, HitsAreCompensatedOnce) {
  tip().vectcomp = 0;
  std::vector<SetPoint> hits(3);
  for (int i = 0; i < 3; ++i) {
    hits[i].xyz[i] = 10;
    hits[i].ijk[i] = -1;
    hits[i].tip_address = i == 2 ? kNotCompensated : kNotFromFile;
  }
  FeatureRec sphere;
  sphere.id = kSphere;
  for (int again = 0; again < 2; ++again) {
    ASSERT_EQ(tip_UseVCptbuff(hits, sphere), 0);
    expect_near(hits[0].xyz, {8, 0, 0});
    expect_near(hits[1].xyz, {0, 8, 0});
    expect_near(hits[2].xyz, {0, 0, 10});
  }

  // From inside a hole the surface is outwards.
  hits[0].tip_address = kNotFromFile;
  hits[0].ijk[0] = 1;
  ASSERT_EQ(tip_UseVCptbuff(hits, sphere), 0);
  expect_near(hits[0].xyz, {10, 0, 0});
}

}  // namespace
}  // namespace qt7
