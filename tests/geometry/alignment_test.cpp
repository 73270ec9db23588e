// The part alignment from features, turned, and kept in files; the standard features that show it.
#include "qt7/geometry/alignment/alignment.h"

#include "qt7/foundation/error_explanation.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "tests/geometry/tip_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

using test::expect_near;

Vec3 column(const AlignRec& alignment, int i) {
  return {alignment.matrix[0][i], alignment.matrix[1][i], alignment.matrix[2][i]};
}

class Alignments : public testing::Test {
 protected:
  Alignments() {
    use_status_segment(nullptr);
    fakes() = {};
    align_init();
    StdAlignInit();
    StdPartAlignInit();
    plane.ijk[2] = 1;
    plane.scn[1] = 5;
    const Vec3 up_and_along = {0, 2, 1}, place = {7, 7, 30};
    up_and_along.copy_to(line.ijk);
    place.copy_to(line.xyz);
    Vec3(1, 2, 3).copy_to(origin.xyz);
  }
  ~Alignments() override { fakes() = {}; }

  test::PrivateTree tree;
  FeatureRec plane, line, origin;
  AlignRec& part = cv()->part_alignment;
};

TEST_F(Alignments, AxesTakeDirectionsFromTheText) {
  const Vec3 a = {0, 1, 0}, b = {-1, 0, 0}, c = {0, 0, 1};  // along the line, across, up
  const struct {
    const char* axes;
    Vec3 x, y, z;
    int map[3];
  } cases[] = {
      {"XYZ", a, b, c, {1, 2, 3}}, {"-XYZ", -a, b, c, {-1, 2, 3}}, {"ZX-Y", b, -c, a, {3, 1, -2}}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.axes);
    FeatureRec used = line;
    ASSERT_EQ(align_part(plane, used, origin, test.axes), 0);
    EXPECT_EQ(part.state, 1);
    expect_near(column(part, 0).v, test.x);
    expect_near(column(part, 1).v, test.y);
    expect_near(column(part, 2).v, test.z);
    expect_near(used.xyz, {7, 7, 5});
    EXPECT_EQ(AlignInfo.axes, test.axes);
    EXPECT_TRUE(std::equal(test.map, test.map + 3, AlignInfo.axis_map));
  }

  BuildStdAlign();
  expect_near(StandList[0].ijk, a);  // the XY plane, with Z along the line
  EXPECT_NEAR(StandList[0].scn[1], 2, 1e-9);
  expect_near(StandList[3].ijk, b);
  expect_near(StandList[6].xyz, {1, 2, 3});
  EXPECT_EQ(StandList[6].scn[0], -1);  // needs no compensation
  StdAlignInit();
  expect_near(StandList[0].ijk, {0, 0, 1});
  expect_near(StandList[6].xyz, {});
}

TEST_F(Alignments, NothingChangesOnAnError) {
  ASSERT_EQ(align_part(plane, line, origin, "XYZ"), 0);
  const AlignRec before = part;
  FeatureRec upright = line;
  plane.ijk[1] = 0;
  Vec3(0, 0, 2).copy_to(upright.ijk);
  const struct {
    const char* axes;
    int result;
  } cases[] = {{"XY", -158}, {"XXY", -159}, {"XYA", -130}, {"YXZ", -289}};
  for (const auto& test : cases) {
    EXPECT_EQ(align_part(plane, upright, origin, test.axes), test.result) << test.axes;
    expect_near(upright.xyz, line.xyz);
    EXPECT_EQ(std::memcmp(&part, &before, sizeof part), 0);
    EXPECT_EQ(AlignInfo.axes, "XYZ");
  }
}

// A direction that was set by hand has any length.
TEST_F(Alignments, TheAxesOfThePartHaveLengthOne) {
  plane.ijk[2] = 2;
  ASSERT_EQ(align_part(plane, line, origin, "XYZ"), 0);
  expect_near(column(part, 1).v, {-1, 0, 0});
  expect_near(column(part, 2).v, {0, 0, 1});
}

TEST_F(Alignments, ADamagedRecordIsRefusedAndNamed) {
  constexpr std::size_t kRecord = 12, kMatrix = kRecord + 40 + 32;
  constexpr char kPath[] = "/u/qt7/run_data/alignment/parts";
  const double tilted_deg = 1;
  ASSERT_EQ(align_part(plane, line, origin, "XY-Z"), 0);
  Vec3(0, 0, 1).copy_to(line.ijk);
  align_rotate(tilted_deg, line);
  ASSERT_EQ(align_write("parts", "A", 0, kPartAlignmentFile, part), 0);
  const std::string sound = tree.read(kPath);
  AlignRec read;
  const auto result_with = [&](std::size_t at, double value) {
    std::string bytes = sound;
    std::memcpy(&bytes[at], &value, sizeof value);
    tree.write(kPath, bytes);
    return align_read("parts", "A", kPartAlignmentFile, read);
  };
  const double rounded = std::round(part.matrix[0][0] * 1000) / 1000;
  EXPECT_EQ(result_with(kMatrix, rounded), 0);
  expect_near(read.origin, {1, 2, 3});
  read = {};
  for (const double damaged : {0.0, 1.0, std::nan(""), 1e300})
    EXPECT_EQ(result_with(kMatrix, damaged), kErrRead) << damaged;
  EXPECT_EQ(result_with(kMatrix - 8, INFINITY), kErrRead) << "origin";
  EXPECT_EQ(read.state, 0);
  EXPECT_TRUE(explained_error(kErrRead).ends_with(std::string(" A, ") + kPath));
}

TEST_F(Alignments, TurningGoesOnFromThePresentAlignment) {
  part.origin[0] = 9;
  FeatureRec axis;
  Vec3(-0.5, 0.5, 0.1).copy_to(axis.ijk);
  align_rotate(90, axis);  // X is the first of the nearest, whichever way the axis points
  EXPECT_EQ(part.state, 1);
  expect_near(part.origin, {});
  expect_near(column(part, 1).v, {0, 0, 1});
  expect_near(column(part, 2).v, {0, -1, 0});

  Vec3(0, 0, 1).copy_to(axis.ijk);  // now the part's Y
  align_rotate(90, axis);
  expect_near(column(part, 0).v, {0, 1, 0});
  expect_near(column(part, 1).v, {0, 0, 1});
  expect_near(column(part, 2).v, {1, 0, 0});
}

TEST_F(Alignments, KeptByName) {
  AlignRec read;
  EXPECT_EQ(align_read("parts", "A", kPartAlignmentFile, read), kErrFileMissing);
  ASSERT_EQ(align_part(plane, line, origin, "XYZ"), 0);
  part.state = 0;
  ASSERT_EQ(align_write("parts", "A", 97, kPartAlignmentFile, part), 0);
  ASSERT_EQ(align_write("parts", "cA", 0, kPartAlignmentFile, {}), 0);
  EXPECT_EQ(AlignInfo.record.name, "A");
  EXPECT_EQ(AlignInfo.file_name, "parts");
  EXPECT_EQ(tree.read("/u/qt7/run_data/alignment/parts").size(), 12u + 2 * 144);
  EXPECT_EQ(align_read("parts", "B", kPartAlignmentFile, read), kErrNoRecord);
  ASSERT_EQ(align_read("parts", "A", kPartAlignmentFile, read), 0);
  EXPECT_EQ(read.state, 1);
  expect_near(read.origin, {1, 2, 3});

  int questions = 0;
  fakes().DoFileConfirm = [&questions](int question, std::string_view, std::string_view) {
    ++questions;
    return question == 97 ? kErrRefused : 0;
  };
  EXPECT_EQ(align_write("parts", "A", 97, kPartAlignmentFile, {}), kErrRefused);
  EXPECT_EQ(align_write("parts", "A", 0, kPartAlignmentFile, read), 0);
  EXPECT_EQ(questions, 1);

  ASSERT_EQ(align_write("TableComp", "Table_1", 0, kTableAlignmentFile, read), 0);
  EXPECT_EQ(TableInfo.name, "Table_1");
  EXPECT_EQ(AlignInfo.record.name, "A");
  const std::string path = "/u/qt7/run_data/alignment/far_away";
  EXPECT_EQ(align_write(path, "B", 0, kPartAlignmentFile, read), 0);
  EXPECT_EQ(AlignInfo.file_name, path.substr(0, 15));
}

}  // namespace
}  // namespace qt7
