#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/fits/solvers.h"
#include "qt7/geometry/form_plot_data.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "tests/support/private_tree.h"
#include "tests/support/reference_features.h"

namespace qt7 {
namespace {

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;

auto near(double x, double y, double z, double within = 1e-12) {
  return ElementsAre(DoubleNear(x, within), DoubleNear(y, within), DoubleNear(z, within));
}

TEST(Vectors, NormalisingRefusesNullAndAbsurdVectors) {
  double out[3], size = -1;
  const Vec3 right = {3, 0, 4}, tiny = {1e-5, 0, 0}, huge = {0, 2e12, 0};
  EXPECT_EQ(m_normvect(right.v, out, &size), 0);
  EXPECT_THAT(out, near(0.6, 0, 0.8));
  EXPECT_EQ(size, 5);
  EXPECT_EQ(m_normvect(tiny.v, out, &size), kErrDegenerate);
  EXPECT_THAT(out, Each(0));
  EXPECT_DOUBLE_EQ(size, 1e-10);
  EXPECT_EQ(m_normvect(huge.v, out, &size), kErrDegenerate);
  EXPECT_EQ(size, 0);
}

TEST(Vectors, SmallestAndLargest) {
  int smallest, largest;
  const double values[] = {3, 1, 1, 5, 5}, signs[] = {-2, 1, -7};
  m_minmax(values, false, smallest, largest);
  EXPECT_THAT(std::pair(smallest, largest), testing::Pair(1, 3));
  m_minmax(signs, true, smallest, largest);
  EXPECT_THAT(std::pair(smallest, largest), testing::Pair(1, 2));
}

void expect_rotation(const double m[3][3]) {
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) EXPECT_NEAR(dot(m[i], m[j]), i == j, 1e-12);
  EXPECT_NEAR(dot(cross(m[0], m[1]), m[2]), 1, 1e-12);
}

TEST(Vectors, FramesKeepTheirSigns) {
  double m[3][3], r[3][3], rt[3][3];
  m_getrotmat(-90, 2, m);
  EXPECT_THAT(spin(m, {1, 2, 3}).v, near(2, -1, 3));
  m_getrotmat(30, 1, m);
  EXPECT_THAT(spin(m, {0, 0, 1}).v, near(0.5, 0, std::sqrt(0.75)));

  reference::Random random(3);
  for (int i = 0; i < 20; ++i) {
    Vec3 n = random.direction();
    const Vec3 b = random.direction();
    m_orthmat(r, rt, n.v);
    expect_rotation(r);
    EXPECT_THAT(spin(rt, n).v, near(1, 0, 0));
    EXPECT_THAT(spin(r, {0, 0, 1}).v,
                near(n[1] / std::hypot(n[0], n[1]), -n[0] / std::hypot(n[0], n[1]), 0));
    ASSERT_EQ(m_gettransmat(n.v, m), 0);
    expect_rotation(m);
    EXPECT_THAT(m[2], near(n[0], n[1], n[2]));
    EXPECT_NEAR(m[0][1], 0, 1e-12);
    ASSERT_EQ(m_2vrotmat(n.v, b.v, m), 0);
    expect_rotation(m);
    EXPECT_THAT(spin(m, {0, 0, 1}).v, near(b[0], b[1], b[2]));
    EXPECT_GT(dot(spin(m, {1, 0, 0}), n), 0);
  }
  Vec3 up = {0, 0, 1}, side = {1, 0, 0};
  m_orthmat(r, rt, up.v);
  EXPECT_THAT(r[1], near(0, -1, 0));
  EXPECT_THAT(spin(rt, up).v, near(1, 0, 0));
  m_orthmat(r, rt, side.v);
  EXPECT_EQ(side[1], 1e-12);
  const Vec3 y = {0, 1, 0};
  EXPECT_EQ(m_gettransmat(y.v, m), kErrDegenerate);
  EXPECT_EQ(m_2vrotmat(up.v, up.v, m), kErrDegenerate);
}

TEST(Solvers, LeastSquares) {
  double a[4][kMostUnknowns] = {{1, 0, 2}, {0, 3, 1}, {1, 1, 1}, {2, 1, 0}}, b[4], x[3];
  for (int i = 0; i < 4; ++i) b[i] = 5 * a[i][0] - 6 * a[i][1] + 7 * a[i][2];
  ASSERT_EQ(householder(a, b, x, 3, 4), 0);
  EXPECT_THAT(x, near(5, -6, 7));
  double no_second[3][kMostUnknowns] = {{1, 0, 2}, {4, 0, 1}, {1, 0, 1}}, right[3] = {1, 2, 3};
  EXPECT_EQ(householder(no_second, right, x, 3, 3), 2);
  EXPECT_THAT(x, near(5, -6, 7));
}

TEST(Solvers, SingularValues) {
  reference::Random random(8);
  const int rows = 7;
  for (int set = 0; set < 200; ++set) {
    double a[rows][3], u[rows][3], w[3], v[3][3];
    for (auto& row : a) {
      random.direction().copy_to(row);
      if (set % 5 == 1) row[2] = 0;                    // flat
      if (set % 5 == 2) row[1] = row[2] = 2 * row[0];  // a line
      if (set % 5 == 3) row[0] = 0;
      if (set % 5 == 4) row[0] = 1e-9 * row[1];
    }
    std::copy_n(&a[0][0], 3 * rows, &u[0][0]);
    ASSERT_EQ(svdcmp(u, w, v, rows, 3), 0);
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < 3; ++j)
        ASSERT_NEAR(u[i][0] * w[0] * v[j][0] + u[i][1] * w[1] * v[j][1] + u[i][2] * w[2] * v[j][2],
                    a[i][j], 1e-12)
            << "set " << set;
    for (int i = 0; i < 3; ++i) {
      ASSERT_GE(w[i], 0);
      for (int j = 0; j < 3; ++j) ASSERT_NEAR(dot(v[i], v[j]), i == j, 1e-12);
    }
  }
  double a[2][3] = {}, w[3], v[3][3];
  EXPECT_EQ(svdcmp(a, w, v, 2, 3), 1);
}

TEST(Solvers, TriangularFactors) {
  double m[3][kMostUnknowns] = {{0, 2, 1}, {4, 1, 0}, {1, 1, 1}}, sign, b[] = {7, 6, 6};
  int rows[3];
  ASSERT_EQ(ludcmp(m, 3, rows, sign), 0);
  lubksb(m, 3, rows, b);
  EXPECT_THAT(b, near(1, 2, 3));
  double determinant = sign;
  for (int i = 0; i < 3; ++i) determinant *= m[i][i];
  EXPECT_NEAR(determinant, -5, 1e-12);
  double singular[2][kMostUnknowns] = {{1, 2}, {0, 0}};
  EXPECT_EQ(ludcmp(singular, 2, rows, sign), -1);
}

TEST(Solvers, RootsOfCubics) {
  const struct {
    double a, b, c;
    double roots[3];
  } cases[] = {{-7, 14, -8, {4, 2, 1}},
               {0, 0, -1, {1, 1, 1}},  // the complex pair gives way to the real root
               {-3, 3, -1, {1, 1, 1}},
               {-6, 11, -6, {1, 3, 2}}};
  for (const auto& c : cases) {
    double r[3];
    Cubic(c.a, c.b, c.c, r[0], r[1], r[2]);
    EXPECT_THAT(r, near(c.roots[0], c.roots[1], c.roots[2], 1e-7));
  }
}

TEST(Solvers, WriteTheirStepsWhileSwitchedOn) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/ZLUDDEBUG", "");
  double m[2][kMostUnknowns] = {{0, 0}, {1, 0}}, sign;
  int rows[2];
  testing::internal::CaptureStdout();
  EXPECT_EQ(ludcmp(m, 2, rows, sign), -1);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "ludcmp() debug is turned on - see /temp/lud.dbg!\n");
  EXPECT_EQ(tree.read("/temp/lud.dbg"), "ERROR: big=0.000000000000000\n");
}

template <typename T>
T read_at(const std::string& bytes, size_t offset) {
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

TEST(FormPlotData, HitsStandInTheFeaturesFrame) {
  const test::PrivateTree tree;
  std::filesystem::create_directories(tree("/u/qt7/part/P/formraw"));
  f_MakeDefPart("P");
  *cv() = {};
  cv()->part_alignment.state = 1;
  cv()->part_alignment.origin[2] = 100;
  m_getrotmat(0, 0, cv()->part_alignment.matrix);

  FeatureRec line;
  line.name = "EDGE";
  line.id = kLine;
  Vec3(10, 20, 30).copy_to(line.xyz);
  Vec3(0, 1, 0).copy_to(line.ijk);
  std::vector<SetPoint> hits(2);
  Vec3(10, 15, 30).copy_to(hits[0].xyz);
  Vec3(10.5, 25, 31).copy_to(hits[1].xyz);
  const Vec3 up = {0, 0, 1};
  Vec3 smallest = hits[0].xyz, largest = hits[1].xyz;
  ASSERT_EQ(setupplot(line, hits, up.v, line.xyz, smallest.v, largest.v), 0);
  const std::string bytes = tree.read("/u/qt7/part/P/formraw/EDGE");
  ASSERT_EQ(bytes.size(), 23904);
  EXPECT_EQ(read_at<int32_t>(bytes, 0), 5);
  EXPECT_THAT(read_at<FeatureRec>(bytes, 12).xyz, near(10, 20, -70));
  EXPECT_THAT(read_at<FeatureRec>(bytes, 412).xyz, near(0, 0, 0));
  EXPECT_THAT(read_at<FeatureRec>(bytes, 412).ijk, near(1, 0, 0));
  EXPECT_THAT(read_at<Vec3>(bytes, 812).v, near(10.5, 25, -69));  // the largest deviation first
  EXPECT_THAT(read_at<Vec3>(bytes, 836).v, near(10, 15, -70));
  EXPECT_EQ(read_at<int32_t>(bytes, 860), 2);
  EXPECT_THAT(read_at<SetPoint>(bytes, 864).xyz, near(-5, 0, 0));
  EXPECT_THAT(read_at<SetPoint>(bytes, 928).xyz, near(5, -0.5, 1));

  line.id = kSphere;
  EXPECT_EQ(setupplot(line, hits, up.v, line.xyz, smallest.v, largest.v), kErrFeatureKind);
}

TEST(FormPlotData, IsWrittenByTheFits) {
  const test::PrivateTree tree;
  f_MakeDefPart("P");
  *cv() = {};
  FeatureRec workplane, seed, out;
  workplane.id = kPlane;
  workplane.ijk[2] = 1;
  std::vector<SetPoint> hits(8);
  for (int i = 0; i < 8; ++i) {
    const double off[] = {0, -0.031, 0, 0.021, 0, -0.030, 0, 0.020}, r = 5 + off[i];
    Vec3(r * std::cos(i * D_PI4), r * std::sin(i * D_PI4), 7).copy_to(hits[i].xyz);
    hits[i].tip_address = -1;
  }
  out.name = "BORE";
  // The fit itself stands although its plot can't be written.
  EXPECT_EQ(circle_meas(true, workplane, false, seed, hits, out), kErrCreate);
  EXPECT_NEAR(out.form, 0.05, 0.002);
  std::filesystem::create_directories(tree("/u/qt7/part/P/formraw"));
  ASSERT_EQ(circle_meas(true, workplane, false, seed, hits, out), 0);
  const std::string bytes = tree.read("/u/qt7/part/P/formraw/BORE");
  // The extreme hits as they appear in the work plane.
  EXPECT_THAT(read_at<Vec3>(bytes, 812).v, near(hits[3].xyz[0], hits[3].xyz[1], 0, 1e-9));
  EXPECT_THAT(read_at<Vec3>(bytes, 836).v, near(hits[1].xyz[0], hits[1].xyz[1], 0, 1e-9));
  EXPECT_NEAR(read_at<SetPoint>(bytes, 864).xyz[2], 7, 1e-9);
}

TEST(FeatureFrame, FollowsThePartAxes) {
  *cv() = {};
  const struct {
    Vec3 axis, x;
  } cases[] = {{{0, 0, 1}, {1, 0, 0}},
               {{0, 0, -1}, {0, 1, 0}},
               {{1, 0, 0}, {0, 1, 0}},
               {{0, -0.8, 0.6}, {1, 0, 0}}};
  for (const auto& c : cases) {
    ASSERT_EQ(build_rotmat(c.axis.v), 0);
    EXPECT_THAT(spin(featalign.matrix, {1, 0, 0}).v, near(c.x[0], c.x[1], c.x[2]));
    EXPECT_THAT(spin(featalign.matrix, {0, 0, 1}).v, near(c.axis[0], c.axis[1], c.axis[2]));
    expect_rotation(featalign.matrix);
  }
  const Vec3 none;
  EXPECT_EQ(build_rotmat(none.v), kErrDegenerate);
}

}  // namespace
}  // namespace qt7
