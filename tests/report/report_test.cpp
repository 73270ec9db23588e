// What is printed of a feature, to the character, and when it counts as out of tolerance.
#include "qt7/plot/report/report.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "qt7/foundation/language/command_db.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/features/standard_plane.h"
#include "tests/support/fakes.h"
#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

constexpr double kDegree = std::numbers::pi / 180;

class ReportTest : public testing::Test {
 protected:
  ReportTest() {
    test::copy_vocabulary(tree);
    use_status_segment(nullptr);
    cv()->angle_format = 1;
    fakes() = {};
    EXPECT_EQ(OpenDb(), 0);
    settings.DecPrec[0] = 3;
    settings.DecPrec[1] = 4;
    settings.TolFormat = kFullReport;
  }
  ~ReportTest() override {
    CloseDb();
    fakes() = {};
    use_status_segment(nullptr);
  }

  void tolerate(int axis, double nominal, double upper, double lower) {
    tolerance.values[0][axis] = nominal;
    tolerance.values[1][axis] = upper;
    tolerance.values[2][axis] = lower;
  }
  // What is printed below the headline.
  std::string printed(std::string_view axes) {
    settings.PrtAxes = axes;
    std::string text;
    EXPECT_EQ(report(feature, settings, tolerance, {.text = &text}, results, user_results), 0);
    return text;
  }

  test::PrivateTree tree;
  FeatureRec feature;
  ReportSettings settings;
  AxisTable tolerance = {}, results = {}, user_results = {};
};

FeatureRec feature_at(std::string_view name, int32_t id, double x, double y, double z) {
  FeatureRec feature;
  feature.name = name;
  feature.id = id;
  feature.xyz[0] = x;
  feature.xyz[1] = y;
  feature.xyz[2] = z;
  feature.ijk[2] = 1;
  return feature;
}

TEST_F(ReportTest, AxesAreListedWithTheirPlaceInTheTolerance) {
  feature = feature_at("P1", kPoint, 10.012, 20.08, 5);
  tolerate(axis::X, 10, 0.05, -0.05);
  tolerate(axis::Y, 20, 0.05, -0.05);
  settings.NeedBanner = true;
  constexpr char kLines[] =
      "P1         X      10.012     10.000      0.050     -0.050      0.012 ------*---\n"
      "           Y      20.080     20.000      0.050     -0.050      0.080      0.030\n";
  const std::string text = printed("XY");
  EXPECT_EQ(text.substr(text.find('\n') + 1), kLines);
  EXPECT_EQ(text.find("MEASURED") + 8, 24u);
  EXPECT_EQ(OutTol, kOutOfTolerance);
  EXPECT_EQ(printed("XY"), kLines);  // the headline stands once
  EXPECT_EQ(printed("X"), std::string(kLines, 80));
  EXPECT_EQ(OutTol, kInTolerance);

  settings.TolFormat = kMeasuredOnly;
  EXPECT_EQ(printed("X?Y"), "P1         X      10.012\n           Y      20.080\n");
  EXPECT_EQ(OutTol, kNotJudged);
  settings.TolFormat = kOnlyOutside;
  EXPECT_EQ(printed("XY"),
            "P1         Y      20.080     20.000      0.050     -0.050      0.080      0.030\n");
  settings.NeedBanner = true;
  EXPECT_EQ(printed("X"), "");
  EXPECT_EQ(OutTol, kInTolerance);
  EXPECT_TRUE(settings.NeedBanner);
}

TEST_F(ReportTest, InchesAndAnglesAreTheOperators) {
  feature = feature_at("CONE", kCone, 25.4, 0, 0);
  feature.scn[2] = 30.5125 * kDegree;  // 30 degrees 30' 45"
  tolerate(axis::A, 30 * kDegree, 1 * kDegree, 0);
  cv()->inch = 1;
  cv()->angle_format = 2;
  EXPECT_EQ(printed("XA"),
            "CONE       X      1.0000     0.0000     0.0000     0.0000     1.0000     1.0000\n"
            "           A    30.30.45   30.00.00    1.00.00    0.00.00    0.30.45 -----*----\n");
  feature.scn[2] = 31.5125 * kDegree;
  EXPECT_THAT(printed("A"), testing::EndsWith("    1.30.45    0.30.45\n"));
}

TEST_F(ReportTest, PositionsAreJudgedTogether) {
  feature = feature_at("HOLE", kCircle, 10.03, 20.04, 0);
  feature.scn[1] = 8.032;
  tolerate(axis::X, 10, 0, 0);
  tolerate(axis::Y, 20, 0, 0);
  tolerate(axis::D, 8, 0.05, 0);
  tolerate(axis::T, 0.08, 0, 0);
  settings.TolMode = kTruePosition;
  EXPECT_EQ(printed("XYDT"),
            "HOLE       X      10.030     10.000\n"
            "           Y      20.040     20.000\n"
            "           D       8.032      8.000      0.050      0.032            ------*---\n"
            "           TRUE POSITION                 0.080      0.100     53.130      0.020\n");
  EXPECT_EQ(OutTol, kOutOfTolerance);
  settings.TolMode = kTruePositionMaterial;  // the hole is 0.032 larger than it may be
  EXPECT_THAT(printed("XYD"), testing::EndsWith("      0.112      0.100     53.130 --------*-\n"));
  EXPECT_EQ(OutTol, kInTolerance);
  EXPECT_NEAR(results.bonus, 0.032, 1e-12);
  feature.id |= 0x80;  // a shaft has 0.018 left to its largest size
  printed("XYD");
  EXPECT_NEAR(results.bonus, 0.018, 1e-12);
  EXPECT_NEAR(results.values[2][axis::T], 0.002, 1e-12);

  settings.TolMode = kTruePosition;
  settings.TolFormat = kOnlyOutside;  // a size inside its limits has no line
  EXPECT_EQ(printed("DX").substr(0, 36), "HOLE       X      10.030     10.000\n");
}

TEST_F(ReportTest, PolarNominalsGiveThePosition) {
  feature = feature_at("HOLE", kCircle, 0.021, 50, 0);
  tolerate(axis::U, 50, 0, 0);
  tolerate(axis::V, 90 * kDegree, 0, 0);
  tolerate(axis::T, 0.05, 0, 0);
  settings.TolMode = kTruePosition;
  EXPECT_EQ(printed("UV"),
            "HOLE       U      50.000     50.000\n"
            "           V      89.976     90.000\n"
            "           TRUE POSITION                 0.050      0.042      0.000 --------*-\n");
}

TEST_F(ReportTest, AnEllipseWithoutWidthAllowsNothingBesideIt) {
  feature = feature_at("SLOT", kCircle, 0.03, 0.04, 0);
  settings.TolMode = kEllipse;
  const struct {
    double x, y, wide, high, zone;
    bool good;
  } cases[] = {
      {0.03, 0.04, 0.2, 0.2, 0.2, true}, {0, 0, 0.1, 0.3, 0.3, true},
      {0, 0.04, 0, 0.1, 0.1, true},      {0.001, 0.04, 0, 0.1, 0, false},
      {0.04, 0, 0.1, 0, 0.1, true},      {0.06, 1e-12, 0.1, 0.1, 0.1, false},
      {NAN, 0, 0.1, 0.1, NAN, false},
  };
  for (const auto& c : cases) {
    feature.xyz[0] = c.x;
    feature.xyz[1] = c.y;
    tolerate(axis::X, 0, c.wide, 0);
    tolerate(axis::Y, 0, c.high, 0);
    const std::string text = printed("Z");
    EXPECT_EQ(OutTol, c.good ? kInTolerance : kOutOfTolerance) << text;
    EXPECT_THAT(results.bonus, testing::NanSensitiveDoubleNear(c.zone, 1e-9)) << text;
  }
}

TEST_F(ReportTest, TwoFeaturesShareOneReport) {
  feature = feature_at("PAIR", 0x4000 | kCircle, 30.01, 40, 0);
  feature.ijk[0] = 30.03;  // the second position
  feature.ijk[1] = 40.04;
  feature.ijk[2] = 0;
  feature.dmean = 2 + 4 + 16;  // normal Z, bonus from the first size, in space
  feature.scn[1] = 6.025;
  feature.scn[2] = 12.5;
  tolerate(axis::X, 30, 0, 0);
  tolerate(axis::Y, 40, 0, 0);
  tolerate(axis::D, 6, 0.1, 0);
  tolerate(axis::T, 0.1, 0, 0);
  const std::string text = printed("XY");
  EXPECT_EQ(text.substr(0, text.rfind('\n', text.size() - 2) + 1),
            "PAIR       X      30.030     30.000                            0.030\n"
            "           Y      40.040     40.000                            0.040\n"
            "           D1      6.025      6.000      0.100      0.000      0.025 --*-------\n"
            "           L      12.500                                       0.045\n");
  EXPECT_EQ(text.substr(text.size() - 70),
            " TP                            0.125                 0.100 -------*--\n");
}

TEST_F(ReportTest, SheetMetalPointsHaveASign) {
  feature = feature_at("EDGE", kSheetMetalFeature | 1, 0, 0, 5.15);
  tolerate(axis::Z, 5, 0, 0);
  tolerate(axis::P, 0, 0.5, -0.5);
  EXPECT_EQ(printed("P"),
            "EDGE       P                             0.500     -0.500     -0.150 ---*------\n");
  feature.xyz[2] = 4.8;
  printed("P");
  EXPECT_NEAR(results.values[1][axis::P], 0.2, 1e-12);
}

TEST_F(ReportTest, TemplatesPlaceValuesWhereTheyLike) {
  fakes().GetExtValue = [](double&, const FeatureRec&, std::string_view extension) {
    return extension.find_first_of("XYD") == 0 ? 0 : -30;
  };
  feature = feature_at("HOLE", kCircle, 10.03, 20, 0);
  feature.scn[1] = 8.25;
  tolerate(axis::X, 10, 0.02, -0.02);
  tolerate(axis::D, 8, 0.5, 0);
  settings.TolFormat = kByUserFormat;
  settings.UserFmt = "MINE";
  const auto expand = [&](const std::string& lines) {
    tree.write("/u/qt7/usr_data/format/MINE", lines);
    return printed("X");
  };
  const struct {
    const char *line, *text;
  } cases[] = {
      {"@F|@XD:8:3|@x:7|@XN:6:1", "HOLE      |   0.030| 10.030|  10.0"},
      {"@X:25:1", "                10.0"},
      {"#D(Dia @D:5:2) #A(angle @A) end", "Dia  8.25  end"},
      {"#D(a#A(b)c) d", "ac d"},
      {"a#D b#A c", "ab"},
      {"$T5x$T1y$ $T@", "y$ $T@"},
      {"$T3ab$T9c", "  ab    c"},
      {"@~X~good~bad~!@~D~fine~BAD", "bad!fine"},
      {"@~Q~a~b~ @# mail@home", "@~Q~a~b~ @# mail@home"},
      {"@XO:8", "   0.010"},
      {"@A:4|", "    |"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(expand(std::string(c.line) + "\r\n"), std::string(c.text) + "\n") << c.line;
  EXPECT_EQ(expand("no line end"), "no line end\n");
  EXPECT_EQ(expand("#Honly a headline\n"), "");

  settings.NeedBanner = true;
  EXPECT_EQ(expand("#HName\n\n@F\n"), "Name\nHOLE      \n");
  EXPECT_EQ(expand("#HName\n@F\n"), "HOLE      \n");
  EXPECT_EQ(expand(std::string(200, 'x')).size(), 119u);
  settings.UserFmt = "MISSING";
  EXPECT_NE(report(feature, settings, tolerance, {}, results, user_results), 0);
}

TEST_F(ReportTest, DevicesGetPagesColoursAndStatistics) {
  std::string device, statistics;
  for (const int number : {kTextArea, kPrinter}) files().FD[number].OpenFlag = 1;
  fakes().UpdateText = [&](std::string_view text) { device += text; };
  fakes().SendToPrinter = [&](int, std::string_view text) { return device += text, 0; };
  fakes().TS_axes = [&](std::string_view, char axis, const double* values) {
    statistics += axis + std::to_string(values[0]) + ' ';
    return 0;
  };
  feature = feature_at("P1", kPoint, 1, 2, 0);
  settings.PrtAxes = "XY";
  settings.TolFormat = kMeasuredOnly;
  settings.BlankPerFeature = 2;
  settings.columns[3] = 2;
  const auto run = [&](int number) {
    device.clear();
    EXPECT_EQ(report(feature, settings, tolerance, {number, nullptr, "YT", number == 2}, results,
                     user_results),
              0);
    return device;
  };
  EXPECT_EQ(run(2),
            "P1         X  \\!3RED     1.000\\!5BLACK\n"
            "           Y  \\!3RED     2.000\\!5BLACK\n\n\n");
  EXPECT_EQ(files().FD[kPrinter].CurrentLine, 4);
  EXPECT_EQ(statistics, "Y2.000000 T4.472136 ");
  EXPECT_EQ(run(1), "P1         X       1.000\n           Y       2.000\n\n\n");
  EXPECT_EQ(run(kJudgeOnly), "");
  EXPECT_EQ(statistics, "Y2.000000 T4.472136 ");
}

TEST_F(ReportTest, OtherRecordsAreRefused) {
  feature = feature_at("V", kNumericVariable, 0, 0, 0);
  EXPECT_EQ(report(feature, settings, tolerance, {}, results, user_results), -106);
  feature.id = kPoint;
  tolerance.stdplane = 3;
  EXPECT_EQ(report(feature, settings, tolerance, {}, results, user_results), -110);
  feature.name = "";
  EXPECT_EQ(report(feature, settings, tolerance, {}, results, user_results), 0);
}

}  // namespace
}  // namespace qt7
