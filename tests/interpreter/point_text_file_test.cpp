// Text files of measured values become features in machine coordinates.
#include "qt7/interpreter/devices/point_text_file.h"
#include "tests/interpreter/running_program.h"

namespace qt7::test {
namespace {

class PointTexts : public RunningProgram {
 protected:
  int read(const std::string& text, bool inches = false) {
    tree.write("/u/tmp/POINTS", text);
    return f_ascii("/u/tmp/POINTS", "P", inches, part);
  }
  static FeatureRec find(const char* name) {
    FeatureRec feature;
    EXPECT_EQ(FindFeature(name, feature), 0) << name;
    return feature;
  }
  AlignRec part;
};

TEST_F(PointTexts, ColumnsAndUnits) {
  ASSERT_EQ(read("1 2 3 0 0 1\r\n\n! comment\n#XYZ SC2\n10, 20, 30, 5\n#TYP A X\n13.0 180 7\n"), 0);
  EXPECT_EQ(find("P[1]").id, 5);
  EXPECT_EQ(find("P[1]").ijk[2], 1);
  EXPECT_EQ(find("P[2]").id, 9);
  EXPECT_EQ(find("P[2]").scn[1], 5);
  EXPECT_EQ(find("P[3]").id, 13 | kHasAngle);  // the columns behind TYP count
  EXPECT_NEAR(find("P[3]").scn[2], 3.14159265358979, 1e-12);
  EXPECT_EQ(find("P[0]").scn[0], 3);
  ASSERT_EQ(read("#XYZ SC2\n10 20 30 5\n", true), 0);
  EXPECT_EQ(find("P[1]").xyz[2], 762);
  EXPECT_EQ(find("P[1]").scn[1], 127);
}

TEST_F(PointTexts, PartCoordinates) {
  part.state = 1;
  part.origin[0] = 100;
  part.matrix[1][0] = part.matrix[2][1] = part.matrix[0][2] = 1;
  ASSERT_EQ(read("1 2 3 1 0 0\n#Z Y X K J I\n3 2 1 0 0 1\n"), 0);
  for (const char* name : {"P[1]", "P[2]"}) {
    EXPECT_EQ(find(name).xyz[0], 103);
    EXPECT_EQ(find(name).xyz[1], 1);
    EXPECT_EQ(find(name).ijk[1], 1);
  }
}

TEST_F(PointTexts, FaultyLinesEndTheReading) {
  EXPECT_EQ(read("1 2 3 0 0 1\n1 2 3 4 5\n"), -24);
  find("P[1]");
  FeatureRec none;
  EXPECT_EQ(FindFeature("P[0]", none), -29);
  EXPECT_EQ(read("1 2 x 0 0 1\n"), -24);
  EXPECT_EQ(read("#???\n"), -105);
  EXPECT_EQ(f_ascii("/u/tmp/NONE", "P", false, part), -90);
}

}  // namespace
}  // namespace qt7::test
