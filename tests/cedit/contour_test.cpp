// The contour editor without its window.
#include <gmock/gmock.h>

#include "cedit/source/contour_files.h"
#include "cedit/source/picture.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/paths.h"
#include "tests/support/vocabulary.h"
#include "xeq/tool_driver.h"

namespace qt7::cedit {
namespace {

using testing::ElementsAre;

const std::string kPath = "/u/qt7/part/P/contour/S.NOM";

class EditedContour : public testing::Test {
 protected:
  EditedContour() {
    test::copy_vocabulary(tree);
    test::copy_settings(tree);
    EXPECT_EQ(InitToolGen("CEDIT"), 0);
  }
  ~EditedContour() override { CloseToolGen(); }

  static std::string scan(const std::string& body) {
    return "S = SCAN/START;\n" + body + "SCAN/END;\n";
  }
  ScanFault load(const std::string& body) {
    tree.write(kPath, scan(body));
    return contour.BuildFile(kPath);
  }
  std::vector<bool> marks() const {
    std::vector<bool> all;
    for (const Point& point : contour.points()) all.push_back(point.interrupted);
    return all;
  }

  test::PrivateTree tree;
  Contour contour;
};

TEST_F(EditedContour, MarksFollowTheText) {
  const std::string one = "MEAS/; 1.123456789,0,0\n", two = "meas/; 2, A+1, 0\n! why\n",
                    three = "MEAS/; 3, 0, 0\n", mark = "SCAN/INT;\n";
  ASSERT_FALSE(load(one + two + mark + three + one));
  EXPECT_THAT(marks(), ElementsAre(false, false, true, false));
  EXPECT_TRUE(contour.ModifyInterrupt(2, false) && contour.DeletePoints(2, 1));
  EXPECT_EQ(contour.WriteContour(), scan(one + two + one));

  ASSERT_FALSE(load(one + mark + two + mark + three));
  EXPECT_TRUE(contour.DeletePoints(1, 1));
  EXPECT_THAT(marks(), ElementsAre(false, true));
  EXPECT_TRUE(contour.ModifyInterrupt(1, false) && contour.ModifyInterrupt(0, true));
  EXPECT_EQ(contour.WriteContour(), scan(" SCAN/INTERRUPT;\n" + one + "! why\n" + three));
  EXPECT_THAT(list_directory("/u/qt7/part/P/contour"), ElementsAre("S.NOM"));
}

TEST_F(EditedContour, OnlyChangedValuesAreWrittenAnew) {
  ASSERT_FALSE(
      load("SCAN/SET; METRIC, SURFACE\nSCAN/REF; , GRID, 4, 5\nSCAN/DIA; 3\n"
           "SCAN/POINT; COMP, 1.123456789,A*2, 3, 0, B, 1\r\nMEAS/; 0, -1\n"));
  EXPECT_THAT(contour.header(), testing::FieldsAre(false, 1, 0, 4, 5, "", testing::_, 1.5));
  EXPECT_EQ(contour.shown_value(0, 1) + " " + contour.shown_value(0, 4), "A*2 -(B)");
  EXPECT_EQ(contour.shown_value(0, 5), "-1.0000");
  EXPECT_EQ(contour.shown_value(1, 1, {.polar = true}), "270.0000");
  EXPECT_EQ(contour.shown_value(1, 1, {.polar = true, .radians = true}), "-1.5708");

  contour.set_value(0, 5, 0.123456);
  contour.set_value(1, 4, -0.654321);
  EXPECT_TRUE(contour.ModifySetupProfile(true));
  EXPECT_EQ(contour.WriteContour(),
            scan("SCAN/SET; METRIC, SURFACE, CLOSED\nSCAN/REF; , GRID, 4, 5\nSCAN/DIA; 3\n"
                 "SCAN/POINT; COMP, 1.123456789,A*2, 3, 0, B, -0.123456\r\n"
                 "MEAS/; 0, -1, 0, 0, 0.654321, 0\n"));
  EXPECT_FALSE(Contour::can_hold(1e30));
}

TEST_F(EditedContour, ANewPointLiesBetweenItsNeighbours) {
  const std::string start = "MEAS/; 0, 0, 5, 1, 0, 0\n", corner = "MEAS/; 10, 4, 5, 0, 1, 0\n",
                    beyond = "SCAN/INT;\nMEAS/; 30, 0, 5\nMEAS/; 40, 0, 5\nMEAS/; A, 0, 5\n";
  ASSERT_FALSE(load(start + corner + beyond));
  for (const int after : {4, 3, 2, 1, 0, -1}) ASSERT_TRUE(contour.AddPoint(after));
  EXPECT_EQ(contour.WriteContour(),
            scan(" MEASURE/; 0, 0, 5, 1, 0, 0\n" + start +
                 " MEASURE/; 5, 2, 5, 0.707107, 0.707107, 0\n" + corner +
                 " MEASURE/; 10, 4, 5, 0, 1, 0\nSCAN/INT;\nMEAS/; 30, 0, 5\n"
                 " MEASURE/; 35, 0, 5\nMEAS/; 40, 0, 5\n MEASURE/; 40, 0, 5\nMEAS/; A, 0, 5\n"
                 " MEASURE/; A, 0, 5\n"));
  EXPECT_EQ(contour.points()[2].values[0], 5);
}

TEST_F(EditedContour, AdditionsAreLimited) {
  ASSERT_FALSE(load("MEAS/; 1, 1, 1\n"));
  for (int i = 0; i < 100; ++i) ASSERT_TRUE(contour.AddPoint(-1));
  EXPECT_EQ(contour.points().back().values[0], 1);
  EXPECT_FALSE(contour.AddPoint(0) || contour.ModifyInterrupt(1, true));
  ASSERT_FALSE(load("MEAS/; 1, 1, 1\n"));
  EXPECT_TRUE(contour.DeletePoints(0, 1));
  EXPECT_FALSE(contour.AddPoint(-1)) << "there is no place for it";
}

TEST_F(EditedContour, WhatCannotBeOpenedChangesNothing) {
  ASSERT_FALSE(load("MEAS/; 1, 1, 1\n"));
  EXPECT_THAT(load("! one\nMEAS 1\n"), testing::FieldsAre(kErrSyntax, 3));
  EXPECT_EQ(contour.total_points(), 1);

  tree.write("/u/qt7/part/P/info/S.NOM", "its namesake");
  EXPECT_TRUE(is_in_contour_directory(path_on_disk(kPath)));
  EXPECT_FALSE(is_in_contour_directory(path_on_disk("/u/qt7/part/P/contour/../info/S.NOM")));
  for (const char* name : {"", "..", "../X", "/u/tmp/X", "A B", "NINE_LONG", "LONG_ONE.NOMI"})
    EXPECT_EQ(scan_file_name(name), "") << name;
  EXPECT_EQ(scan_file_name("newc") + scan_file_name("NEWC.001"), "NEWC.NOMNEWC.001");
}

TEST_F(EditedContour, IsDrawnInProportionAndCutToTheArea) {
  ASSERT_FALSE(load("MEAS/; 5, 5, 5\n"));
  EXPECT_EQ(Picture(contour, {}).place_of(contour.points()[0]), (Dot{23, 196}));

  ASSERT_FALSE(
      load("SCAN/SET; METRIC, PROFILE, CLOSED\nMEAS/; 0, 0, 0\nMEAS/; 1, 0, 0\n"
           "SCAN/INT;\nMEAS/; 1, 1, 0\n"));
  const Picture whole(contour, {});
  EXPECT_EQ(whole.place_of(contour.points()[2]), (Dot{23 + 193, 3}));
  const auto strokes = whole.strokes({0, 2});
  EXPECT_EQ(strokes[kFirstRowInk].size(), 2u);
  EXPECT_THAT(strokes[kRowsInk], ElementsAre(Stroke{23, 196, 216, 196}, testing::_, testing::_));
  EXPECT_THAT(strokes[kContourInk], ElementsAre(testing::_, testing::_, Stroke{216, 3, 23, 196}));
  EXPECT_EQ(whole.find_selection({0, 100, 700, 100}, {0, 100}), 1);
  EXPECT_EQ(whole.find_selection({29, 190, 0, 0}, {29, 190}), 0);
  EXPECT_EQ(whole.find_selection({30, 190, 0, 0}, {30, 190}), std::nullopt);

  const Picture zoomed(contour, {.zoom = DataWindow{0, 1e-9, 0, 1e-9}});
  EXPECT_THAT(zoomed.strokes({0, 2})[kRowsInk], ElementsAre(Stroke{23, 196, 749, 196}));
}

}  // namespace
}  // namespace qt7::cedit
