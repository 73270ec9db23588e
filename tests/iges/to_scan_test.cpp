// IGES files as scan programs.
#include <random>

#include "iges/segments.h"
#include "tests/iges/translator.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ToScan : public Translator {
 protected:
  std::vector<Vec3> points(const std::vector<Sample>& entities, const std::string& options) {
    draw(entities);
    const std::string reply = convert("CURVESTOSCAN", options);
    std::vector<Vec3> found;
    for (const std::string& line : lines_with(tree.read(kScan), "MEAS/")) {
      Vec3& p = found.emplace_back();
      std::sscanf(line.c_str(), " MEAS/; %lf, %lf, %lf", &p[0], &p[1], &p[2]);
    }
    EXPECT_EQ(reply, std::to_string(found.size()) + "\n");
    return found;
  }
  std::vector<double> xs(const std::vector<Sample>& entities, const std::string& options) {
    std::vector<double> found;
    for (const Vec3& point : points(entities, options)) found.push_back(point[0]);
    return found;
  }
};

TEST_F(ToScan, PointsWithAllSettings) {
  draw({{"116,25.4,50.8,76.2;"}, {"110,0,0,0,9,0,0;"}});
  EXPECT_EQ(convert("POINTSTOSCAN",
                    "UNITS ENGLISH\nDUNITS METRIC\nDECRES 2\nOPENCLOSED CLOSED\nMANUALDCC MANUAL\n"
                    "REFFEAT PLN1\nREFXYZ 1 2 x\nREFIJK 0 1\nDIRPT 0 0 2\nTOLERANCE 0.1 -0.2\n"
                    "SCANDIAMETER 3\n"),
            "1\n");
  EXPECT_EQ(tree.read(kScan),
            "PROGRAM = SCAN/START;\n"
            " SCAN/SETUP; ENGLISH, PROFILE, CLOSED, NO\n"
            " SCAN/TOL; 0.100000, -0.200000\n"
            " SCAN/REFERENCE; PLN1, PLANE, 1.000000, 2.000000, 0.000000, 0.000000, 1.000000, "
            "0.000000\n"
            " SCAN/DIAMETER; 3.000000, NO\n"
            " SETUP/MEASUREMENT; MANUAL, AUTO_OFF\n"
            " MEAS/; 1.000000, 2.000000, 3.000000, 0.000000, 0.000000, 1.000000\n"
            " SCAN/END;\n");
  EXPECT_EQ(convert("SCANTOPOINT"), "3\n");
  EXPECT_THAT(parameter_lists(tree.read(kDrawing)), ElementsAre("116,1.,2.,3.,0;"));
}

TEST_F(ToScan, Lines) {
  const Sample line = {"110,0,0,0,10,0,0;"};
  EXPECT_THAT(xs({line, {"110,30,0,0,12,0,0;"}}, "MINDISTANCE 3"),
              ElementsAre(0, 2.5, 5, 7.5, 10, 12, 15, 18, 21, 24, 27, 30));
  EXPECT_THAT(xs({line}, "MINDISTANCE 2\nEDGE 1"), ElementsAre(1, 3, 5, 7, 9));
  EXPECT_THAT(xs({line}, "MINDISTANCE 20\nEDGE 6"), ElementsAre(2.5, 5, 7.5));
  EXPECT_THAT(xs({{"110,1,0,0,1,0,0;"}, {"100,0,2,0,2,0,2,0;"}}, "MINDISTANCE 1\nEDGE 1"),
              ElementsAre(2, 1));
}

TEST_F(ToScan, ArcsRunFromStartToEndWhereverTheyLie) {
  const std::string across_180 = "100,0,0,0,-98.4807753,17.3648178,-98.4807753,-17.3648178;";
  const std::pair<std::string, std::function<Vec3(double, double)>> places[] = {
      {"124,1,0,0,0,0,1,0,0,0,0,1,0;", [](double x, double y) { return Vec3(x, y, 0); }},
      {"124,0,0,1,5,1,0,0,6,0,1,0,7;", [](double x, double y) { return Vec3(5, x + 6, y + 7); }},
      {"124,1,0,0,5,0,-1,0,0,0,0,1,0;", [](double x, double y) { return Vec3(x + 5, -y, 0); }}};
  for (const auto& [matrix, place] : places) {
    const auto found = points({{matrix}, {across_180, "", "1"}}, "MINDISTANCE 10");
    ASSERT_EQ(found.size(), 5u);
    for (std::size_t i = 0; i < 5; ++i) {
      const double angle = (170 + 5.0 * i) / RADI;
      EXPECT_LT(length(found[i] - place(100 * std::cos(angle), 100 * std::sin(angle))), 1e-5);
    }
  }
  // A circle, less a quarter at both ends.
  EXPECT_THAT(xs({{"100,0,0,0,1,0,1,0;"}}, "MINDISTANCE 2\nEDGE 9"), ElementsAre(0, -1, 0));
}

TEST_F(ToScan, ConicsAreSpacedAlongTheCurve) {
  const struct {
    const char* form;
    double a, c, d, e, f, x1, y1, x2, y2;
    std::size_t count;  // from the integral of the length
  } conics[] = {
      {"1", 1, 4, 0, 0, -400, 20, 0, 20, 0, 98}, {"0", -1, -4, 0, 0, 400, 0, 10, 20, 0, 74},
      {"2", 1, -1, 0, 0, -9, 5, 4, 5, -4, 11},   {"2", 1, -1, 0, 0, -9, -5, -4, -5, 4, 11},
      {"2", 1, -1, 0, 0, 9, 4, -5, -4, -5, 11},  {"3", 1, 0, 0, -4, 0, -4, 4, 4, 4, 13},
      {"3", 0, 1, 4, 0, 0, -4, 4, 0, 0, 7},
  };
  for (const auto& k : conics) {
    const std::string conic = format_text("104,%g,1E-17,%g,%g,%g,%g,2,%g,%g,%g,%g;", k.a, k.c, k.d,
                                          k.e, k.f, k.x1, k.y1, k.x2, k.y2);
    SCOPED_TRACE(conic);
    const auto found =
        points({{"124,1,0,0,0,0,1,0,0,0,0,1,5;"}, {conic, k.form, "1"}}, "MINDISTANCE 1\nEDGE 2");
    ASSERT_EQ(found.size(), k.count);
    EXPECT_LT(length(found.front() - Vec3(k.x1, k.y1, 7)), 1e-5);
    EXPECT_LT(length(found.back() - Vec3(k.x2, k.y2, 7)), 1e-5);
    for (std::size_t i = 1; i < found.size(); ++i) {
      const double x = found[i][0], y = found[i][1];
      EXPECT_NEAR(k.a * x * x + k.c * y * y + k.d * x + k.e * y + k.f, 0, 1e-4);
      EXPECT_NEAR(length(found[i] - found[i - 1]), length(found[1] - found[0]), 0.012);
    }
  }
}

TEST_F(ToScan, WithoutPointsAnOldScanStays) {
  draw({{"104,1,1,4,0,0,-4,0,2,0,0,1;", "1"},    // turned
        {"104,1,0,4,0,0,4,0,2,0,0,1;", "1"},     // imaginary
        {"104,1,0,-1,0,0,-9,0,5,4,-5,4;", "2"},  // on two branches
        {"104,1,0,0,0,0,0,0,0,0,0,1;", "3"},     // a line
        {"104,1,0,1,0,0,-1,0,1,0,0,1;", "4"}});
  const std::string no_data = "No data in file /u/tmp/IGESDropFile\n0\n";
  EXPECT_EQ(convert("CURVESTOSCAN", "MINDISTANCE 1"), no_data);
  EXPECT_THAT(tree.read(kScan), testing::EndsWith("AUTO_ON\n SCAN/END;\n"));
  tree.write(kScan, "old");
  EXPECT_EQ(convert("POINTSTOSCAN"), no_data);

  draw({{"110,0,0,0,100,0,0;"}});
  EXPECT_THAT(convert("CURVESTOSCAN"), HasSubstr("-1\nMINDISTANCE"));
  EXPECT_THAT(convert("CURVESTOSCAN", "MINDISTANCE 1\nDIRPT 0 0 0"),
              HasSubstr("-1\nThe probing direction"));
  EXPECT_THAT(convert("CURVESTOSCAN", "MINDISTANCE 1e-300"),
              HasSubstr("-1\nDE 1: more than ten million points"));
  EXPECT_EQ(tree.read(kScan), "old");
  std::filesystem::remove_all(tree(kScan).parent_path());
  EXPECT_EQ(
      convert("CURVESTOSCAN", "MINDISTANCE 1"),
      "-1\nCould not create SCAN file: " + std::string(kScan) + " (No such file or directory)\n");
}

TEST_F(ToScan, InterruptionsLeaveNoPieceOfUnderThreePoints) {
  const auto outline = [&](const std::vector<Sample>& entities) {
    points(entities, "MINDISTANCE 1\nINTERRUPT YES");
    std::string signs;
    for (const std::string& line : lines_with(tree.read(kScan), ""))
      signs += line.starts_with(" MEAS/") ? "." : line == " SCAN/INTERRUPT;" ? "|" : "";
    return signs;
  };
  EXPECT_EQ(outline({{"110,0,0,0,4,0,0;"}, {"110,5,0,0,9,0,0;"}}), ".....|.....|");
  EXPECT_EQ(outline({{"116,1;"}, {"116,2;"}, {"116,3;"}, {"116,4;"}, {"116,5;"}}), "...|..");
  EXPECT_EQ(outline({{"110,0,0,0,4,0,0;"}, {"116,5;"}}), "......|");
}

// On a coarse grid, where ties abound.
TEST(Segments, TheOrderIsThatOfAPlainSearch) {
  std::mt19937 random(1);
  for (int round = 0; round < 20; ++round) {
    std::vector<Vec3> points;
    std::vector<iges::Segment> open;
    for (int i = 0; i < 150; ++i) {
      open.push_back({points.size(), 1 + random() % 3});
      for (std::size_t k = 0; k < open.back().count; ++k)
        points.emplace_back(random() % 8, random() % 8, random() % 2);
    }
    const std::vector<iges::Segment> sorted = iges::sort_segments(open, points);

    std::vector<std::size_t> starts = {0};
    std::vector<double> jumps;
    Vec3 at = points[open[0].end()];
    for (open.erase(open.begin()); !open.empty();) {
      auto best = open.begin();
      double least = 1e15;
      for (auto s = open.begin(); s != open.end(); ++s) {
        const double first = length(points[s->first] - at);
        const double last = length(points[s->first + s->count - 1] - at);
        s->reversed = last <= first;
        if (std::min(first, last) < least) least = std::min(first, last), best = s;
      }
      starts.push_back(best->start());
      jumps.push_back(least);
      at = points[best->end()];
      open.erase(best);
    }
    jumps.push_back(length(points[0] - at));
    std::ranges::rotate(starts,
                        starts.begin() + (std::ranges::max_element(jumps) - jumps.begin()) + 1);
    ASSERT_EQ(sorted.size(), starts.size());
    for (std::size_t i = 0; i < starts.size(); ++i) ASSERT_EQ(sorted[i].start(), starts[i]);
  }
}

}  // namespace
}  // namespace qt7::test
