// Form plots of hits whose deviations are known.
#include "qt7/plot/form/form_plot.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <numbers>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/paths.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/plot/form/form_data.h"
#include "tests/plot/paper_screen.h"
#include "tests/support/private_tree.h"

namespace qt7::plot {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr const char* kData = "/temp/data";
constexpr std::size_t kCountOffset = 860;

std::string bytes_of(const auto& record) {
  return {reinterpret_cast<const char*>(&record), sizeof record};
}

std::string data_file(int kind, const std::vector<Triple>& points) {
  FeatureRec feature;
  feature.id = kind;
  feature.scn[0] = 10;
  feature.form = 0.02;
  std::string bytes = bytes_of(FileHead{5}) + bytes_of(feature) + bytes_of(feature) +
                      bytes_of(Triple()) + bytes_of(Triple()) + bytes_of(int32_t(points.size()));
  for (const auto& [x, y, z] : points) bytes += bytes_of(SetPoint{{x, y, z}});
  return bytes;
}

std::vector<Triple> three_lobes(int hits = 36) {
  std::vector<Triple> points;
  for (int n = 0; n < hits; ++n) {
    const double angle = (n + 0.5) * 2 * std::numbers::pi / hits;
    const double radius = 10 + 0.01 * std::cos(3 * angle);
    points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
  }
  return points;
}

class FormPlot : public testing::Test {
 protected:
  int plot_of(const std::string& bytes, int output = kFormOnScreen, double tolerance_mm = 0) {
    tree.write(kData, bytes);
    const auto print = [&](const std::string& path, bool) {
      printed.push_back(tree.read(path));
      return printer_answer;
    };
    return FormMain({kData, plot_file, output, tolerance_mm, print}, screen, other);
  }
  // The numbers behind each line of the picture that begins with the word.
  std::vector<std::array<double, 4>> drawn(const std::string& word) const {
    std::vector<std::array<double, 4>> shapes;
    for (const std::string_view line : split_lines(screen.window->picture.drawn)) {
      std::array<double, 4> n = {};
      if (line.starts_with(word))
        std::istringstream(std::string(line.substr(word.size()))) >> n[0] >> n[1] >> n[2] >> n[3];
      if (line.starts_with(word)) shapes.push_back(n);
    }
    return shapes;
  }

  test::PrivateTree tree;
  test::PaperScreen screen;
  int32_t writing = 0;
  Engine other{screen, writing};
  std::string plot_file;
  std::vector<std::string> printed;
  int printer_answer = kOk;
};

TEST(FormDeviations, TheHistogramCountsThem) {
  std::vector<double> lobed;
  for (const Triple& point : three_lobes()) lobed.push_back(std::hypot(point[0], point[1]) - 10);
  EXPECT_THAT(Deviations(lobed, 0).histogram_bins(), ElementsAre(6, 6, 6, 0, 0, 6, 6, 6));
  EXPECT_THAT(Deviations(std::vector(19, 0.5), 0).histogram_bins(), ElementsAre(0, 0, 0, 0, 19));
}

// The screen without a file has the proportions of no display, and a roundness below 1.
TEST_F(FormPlot, LobesLieWhereThePartHasThemAndInsideTheirBandOnAnyDisplay) {
  for (const Point display : {Point{800, 600}, Point{1920, 1080}}) {
    screen.size = display;
    ASSERT_EQ(plot_of(data_file(kCircle, three_lobes()), kFormOnScreen, 0.025), kOk);
    const auto circles = drawn("arc");
    ASSERT_EQ(circles.size(), 3u);
    const auto [left, top, width, height] = circles[0];
    EXPECT_NEAR(width, 240 * display.y / 600, 1);
    EXPECT_NEAR(height / width, 0.961, 0.005);
    int spokes = 0;
    for (const auto [x0, y0, x1, y1] : drawn("line")) {
      const auto polar = [&](double x, double y) {
        const double across = 2 * (x - left) / width - 1, up = 1 - 2 * (y - top) / height;
        return std::pair{std::hypot(across, up), std::atan2(up, across)};
      };
      const auto [radius, angle] = polar(x0, y0);
      const auto [foot_radius, foot_angle] = polar(x1, y1);
      if (std::abs(foot_radius - 1) > 0.015 || std::abs(foot_angle - angle) > 0.02) continue;
      ++spokes;
      // The band of 0.025 mm reaches 29.5 pixels from the circle of 120.
      EXPECT_NEAR(radius, 1 + 29.53 / 120 * 0.8 * std::cos(3 * angle), 0.02);
    }
    EXPECT_EQ(spokes, 36);
  }
}

TEST_F(FormPlot, AStraightnessBandOnOneSideKeepsItsWidth) {
  ASSERT_EQ(plot_of(data_file(kLine, {{0, 0.02, 0}, {10, 0.04, 0}}), kFormOnScreen, 0.01), kOk);
  std::vector<double> rows;
  for (const auto [x0, y0, x1, y1] : drawn("line"))
    if (x0 == 70 && x1 == 600) rows.push_back(y0);
  // 0.04 lies 45 pixels above the centre line, which is in row 101.
  EXPECT_THAT(rows, ElementsAre(62, 73));
}

// To the fit of a line along X, the hit with the lowest Y has the largest deviation.
TEST_F(FormPlot, TheValleyOfALineIsTheHitThatIsDrawnLowest) {
  const Triple low = {0, -0.02, 0}, high = {10, 0.02, 0};
  const std::string extremes = bytes_of(low) + bytes_of(high);
  std::string data = data_file(kLine, {low, high});
  data.replace(kCountOffset - extremes.size(), extremes.size(), extremes);
  ASSERT_EQ(plot_of(data, kFormOnPrinter), kOk);
  EXPECT_THAT(printed, ElementsAre(HasSubstr("\"   -0.0200     0.0200\"")));
}

TEST_F(FormPlot, TheTitleTellsWhenTheHitsWereTaken) {
  constexpr int32_t kNoonInGreenwich = 1'000'036'800;
  std::string data = data_file(kCircle, three_lobes());
  data.replace(0, sizeof(FileHead), bytes_of(FileHead{5, 5020, kNoonInGreenwich}));
  ASSERT_EQ(plot_of(data, kFormOnPrinter), kOk);
  EXPECT_THAT(printed, ElementsAre(HasSubstr("\"09-Sep-01/")));
}

TEST_F(FormPlot, HitsThatAllLieInOnePlaceAreDrawn) {
  for (const int kind : {kLine, kCircle, kPlane, kSphere}) {
    ASSERT_EQ(plot_of(data_file(kind, std::vector(12, Triple())), kFormOnPrinter), kOk);
    EXPECT_EQ(printed.back().find("\" 12\"") != std::string::npos, kind != kSphere) << kind;
  }
}

TEST_F(FormPlot, ItIsPrintedBesideAnOpenPlotWhichStaysAsItWas) {
  ASSERT_EQ(other.open({{kPixels, 0, 0, 100, 100}, kScreenDevice, "/temp/open"}), kOk);
  other.ScalePlot(2, 2);
  const std::string data = data_file(kCircle, three_lobes());
  EXPECT_EQ(plot_of(data, kFormOnBoth), kErrOpen);
  EXPECT_EQ(plot_of(data, kFormOnPrinter), kOk);
  EXPECT_THAT(printed, ElementsAre(HasSubstr("DRAWARC(")));
  other.LineTo(5, 5);
  EXPECT_EQ(screen.window->picture.drawn, "line 0 0 10 10\n");
  plot_file = "/temp/open";
  EXPECT_EQ(plot_of(data, kFormOnPrinter), kErrPlotBeingWritten);
}

TEST_F(FormPlot, NoTemporaryFileStaysAndEscapePrintsNothing) {
  const std::string data = data_file(kPlane, three_lobes());
  EXPECT_EQ(plot_of(data), kOk);
  screen.answer = kErrAborted;
  EXPECT_EQ(plot_of(data, kFormOnBoth), kErrAborted);
  EXPECT_TRUE(screen.window->closed);
  EXPECT_THAT(printed, IsEmpty());
  printer_answer = kErrSystem;
  EXPECT_EQ(plot_of(data, kFormOnPrinter), kErrSystem);
  EXPECT_THAT(list_directory("/u/tmp"), IsEmpty());
}

TEST_F(FormPlot, DamagedDataTouchNoFile) {
  plot_file = "/temp/kept";
  tree.write(plot_file, "kept");
  const std::string good = data_file(kCircle, three_lobes(361));
  const auto with = [&](std::size_t offset, const std::string& bytes) {
    return std::string(good)
        .replace(kCountOffset, 4, bytes_of(2))
        .replace(offset, bytes.size(), bytes);
  };
  for (const std::string& bytes :
       {good, good.substr(0, 500), with(0, "").substr(0, 900), with(kCountOffset, bytes_of(0)),
        with(872, bytes_of(std::nan("")))})
    EXPECT_EQ(plot_of(bytes, kFormOnPrinter), kErrRead);
  EXPECT_EQ(tree.read(plot_file), "kept");
}

}  // namespace
}  // namespace qt7::plot
