// What REPORT commands choose: tolerances, devices, formats, and which features are counted.
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/features/tolerance.h"
#include "qt7/store/variables/reserved_vars.h"
#include "tests/interpreter/requests.h"

namespace qt7::test {
namespace {

class ReportCommands : public Requests {
 protected:
  ReportCommands() {
    Tolerance = {};
    EXPECT_EQ(compile("! nothing\n"), 0);
  }
  int run(const std::string& text) { return line(7, text); }
  static Device& device(const std::string& name) { return files().FD[FindFileSlot(name, false)]; }
};

TEST_F(ReportCommands, NominalsAndTolerancesByAxis) {
  cv()->inch = 1;
  EXPECT_EQ(run("REPORT/NOMINAL; X, 1, 0.5, -0.5"), 0);
  EXPECT_EQ(run("REPORT/NOMINAL; X, 2"), 0);
  EXPECT_EQ(run("REPORT/NOMINAL; I, 1"), 0);
  EXPECT_DOUBLE_EQ(Tolerance.values[0][axis::X], 50.8);
  EXPECT_DOUBLE_EQ(Tolerance.values[1][axis::X], 12.7);
  EXPECT_DOUBLE_EQ(Tolerance.values[2][axis::X], -12.7);
  EXPECT_EQ(Tolerance.values[0][axis::I], 1);
  EXPECT_LT(run("REPORT/NOMINAL; XY, 1"), 0);
  EXPECT_EQ(gm->co.ar[0].ArgError, -26);
  EXPECT_LT(run("REPORT/NOMINAL; Q, 1"), 0);
  EXPECT_EQ(gm->co.ar[0].ArgError, -130);

  cv()->inch = 0;
  EXPECT_EQ(run("REPORT/NOMAXES; ZYD, 10, 20"), 0);
  EXPECT_EQ(Tolerance.values[0][axis::Z], 10);
  EXPECT_EQ(Tolerance.values[0][axis::Y], 20);
  EXPECT_EQ(Tolerance.values[0][axis::D], 0);
}

TEST_F(ReportCommands, SettingsWaitForTheDevice) {
  ASSERT_EQ(run("REPORT/FORMAT; OUT_OF_TOL, TP_RFS, LATER"), 0);
  ASSERT_EQ(run("REPORT/COLORS; LATER, 3, , 5"), 0);
  ASSERT_EQ(run("FILE/OPEN; LATER, WRITE, FILE"), 0);
  EXPECT_EQ(device("LATER").TolFormat, kOnlyOutside);
  EXPECT_EQ(device("LATER").TolMode, kTruePosition);
  EXPECT_EQ(device("LATER").columns[0], 3);
  EXPECT_EQ(device("LATER").columns[1], 5);
  EXPECT_LT(run("REPORT/FORMAT; NOFORMAT, , LATER"), 0);
  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(run("REPORT/FORMAT; USER, , LATER"), kErrBadRequest);
  EXPECT_EQ(run("REPORT/GLOBAL; LATER, , , , , , USER"), kErrBadRequest);
  EXPECT_EQ(device("LATER").TolFormat, kOnlyOutside);
}

TEST_F(ReportCommands, AllDevicesOrSome) {
  ASSERT_EQ(run("REPORT/GLOBAL; , , , , XYZ, D, ONE_LINE, TP_MMC"), 0);
  const FileTable& table = files();
  EXPECT_EQ(table.FD[kPrinter].PrtAxes, "XYZ");
  EXPECT_EQ(table.FD[kPrinter].UserFmt, "ONE_LINE");
  EXPECT_EQ(table.FD[kStatisticsFile].PrtAxes, "D");
  EXPECT_EQ(table.FD[kStatisticsFile].spool, kPrinter);
  ASSERT_EQ(run("FILE/OPEN; NEW, WRITE, FILE"), 0);
  EXPECT_EQ(device("NEW").PrtAxes, "XYZ");
  EXPECT_EQ(device("NEW").TolMode, kTruePositionMaterial);

  ASSERT_EQ(run("REPORT/AUTO; , , , , YES"), 0);
  EXPECT_EQ(table.FDAutoReport[kTextArea] + table.FDAutoReport[kStatisticsFile], 0);
  EXPECT_EQ(table.FDAutoReport[kDevices], 12);
  ASSERT_EQ(run("REPORT/AUTO; NEW, , , , NO"), 0);
  EXPECT_EQ(table.FDAutoReport[kDevices], 11);
}

TEST_F(ReportCommands, ReportedFeaturesAreCounted) {
  const auto counters = [] {
    std::string text;
    for (int entry = 0; entry < 3; ++entry) text += std::to_string(GetRsvLONG(kRsvStatus, entry));
    return text;
  };
  ASSERT_EQ(run("P = DEFINE/POINT; 1, 2, 3"), 0);
  ASSERT_EQ(run("REPORT/FORMAT; TOLERANCE, BY_AXIS, SCREEN"), 0);
  ASSERT_EQ(run("REPORT/NOMINAL; X, 1, 0.1, -0.1"), 0);
  ASSERT_EQ(run("REPORT/FEATURE; P, X, , SCREEN"), 0);
  EXPECT_THAT(screen, HasSubstr("1.000"));
  EXPECT_EQ(counters(), "110");
  ASSERT_EQ(run("REPORT/NOMINAL; X, 5"), 0);
  ASSERT_EQ(run("REPORT/FEATURE; P,,, SCREEN"), 0);  // X again
  EXPECT_EQ(counters(), "211");
  EXPECT_EQ(run("REPORT/FEATURE; NOTHERE, X, , SCREEN"), -154);  // the operator may name another
  EXPECT_EQ(counters(), "211");
  ASSERT_EQ(run("ON_ERROR/OUT_OF_TOL; 1, FAR"), 0);
  EXPECT_EQ(run("REPORT/FEATURE; P,,, SCREEN"), -88);
}

}  // namespace
}  // namespace qt7::test
