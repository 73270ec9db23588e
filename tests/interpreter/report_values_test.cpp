// Reported values as screens ask for them: in part coordinates and the operator's units.
#include "qt7/plot/report/report.h"
#include "qt7/plot/report/report_axes.h"
#include "tests/interpreter/running_program.h"

namespace qt7 {
namespace {

class ReportValues : public test::RunningProgram {
 protected:
  ReportValues() {
    cv()->inch = 1;
    AlignRec& part = cv()->part_alignment;  // its X is the machine's Y
    part = {};
    part.state = 1;
    part.matrix[1][0] = 1;
    part.matrix[0][1] = -1;
    part.matrix[2][2] = 1;
    part.origin[0] = 25.4;
  }
};

TEST_F(ReportValues, ScreensSeeThePartsFrame) {
  set_feature("HOLE", kCircle, 25.4, 50.8, 76.2, 12.7);
  FeatureRec shown;
  ASSERT_EQ(GetResUser("HOLE", shown), 0);
  EXPECT_NEAR(shown.xyz[0], 2, 1e-9);
  EXPECT_NEAR(shown.xyz[1], 0, 1e-9);
  EXPECT_NEAR(shown.scn[1], 0.5, 1e-9);
  double axes[18];
  EXPECT_EQ(GetMeasAxesUser(2, axes), 0);  // the plane of Z and X
  EXPECT_NEAR(axes[axis::U], std::hypot(3, 2), 1e-9);
  EXPECT_NEAR(axes[axis::V], std::atan2(2, 3) / CCDEGTORAD, 1e-9);
  EXPECT_NEAR(axes[axis::D], 0.5, 1e-9);
  EXPECT_EQ(GetMeasAxesUser(3, axes), -110);
  EXPECT_NE(GetResUser("NONE", shown), 0);

  FeatureRec plane;
  BuildFeature("TOP", plane);
  plane.id = kPlane;
  plane.ijk[0] = 1;
  plane.scn[1] = 76.2;
  ASSERT_EQ(UpdateFeatureFile(plane), 0);
  ASSERT_EQ(GetResUser("TOP", shown), 0);
  EXPECT_NEAR(shown.scn[0], 2, 1e-9);  // from the part's origin
}

TEST_F(ReportValues, APreviewIsTheReportWithTolerancesFromTheScreen) {
  set_feature("HOLE", kCircle, 25.4, 50.8, 0, 12.7);
  ReportSettings settings;
  settings.PrtAxes = "X";
  settings.TolFormat = kFullReport;
  settings.DecPrec[1] = 2;
  AxisTable tolerance = {}, back;
  tolerance.values[0][axis::X] = 1.5;  // inches
  tolerance.values[1][axis::X] = 1;
  std::string text;
  ASSERT_EQ(reportppv("HOLE.X", settings, tolerance, "", text), 0);
  EXPECT_EQ(text.substr(text.find('\n') + 1),
            "HOLE       X        2.00       1.50       1.00       0.00       0.50 -----*----\n");
  GetTolSystem(tolerance, Tolerance);
  EXPECT_DOUBLE_EQ(Tolerance.values[0][axis::X], 38.1);
  GetTolUser(back);
  EXPECT_DOUBLE_EQ(back.values[0][axis::X], 1.5);
}

}  // namespace
}  // namespace qt7
