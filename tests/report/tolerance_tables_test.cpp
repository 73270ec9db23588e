// Tables of tolerances and fits as operators write them, damaged ones too.
#include "qt7/plot/report/tolerance_tables.h"

#include <gtest/gtest.h>

#include <cstring>

#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/records.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

constexpr char kDirectory[] = "/u/qt7/usr_data/tolerance/";
constexpr int32_t kHole = kCircle, kShaft = kCircle | 0x80;

class TolerancesTest : public testing::Test {
 protected:
  TolerancesTest() { use_status_segment(nullptr); }
  ~TolerancesTest() override {
    FreeIsoTable();
    use_status_segment(nullptr);
  }
  int load_report_table(const std::string& text) {
    tree.write(std::string(kDirectory) + "T", text);
    return LoadReportTable("T");
  }
  int load_fits(const std::string& bytes) {
    tree.write(std::string(kDirectory) + "F", bytes);
    return LoadIsoTable("F");
  }
  test::PrivateTree tree;
};

TEST_F(TolerancesTest, ABadReportTableLeavesTheOldOne) {
  constexpr char kGood[] =
      "! in inches\n1\n1 -1\n2 -2\n!\n3 -3\n4 -4\n5 -5\n.1 0\n.2 0\n.3 0\n.4 0\n.5 -.5 last\n";
  ASSERT_EQ(load_report_table(kGood), 0);
  EXPECT_DOUBLE_EQ(rtab.code_upper[5], 127);
  EXPECT_DOUBLE_EQ(rtab.nominal_lower[5], -12.7);
  EXPECT_EQ(rtab.code_lower[0], 0);
  for (const char* bad : {"2\n1 1\n", "0\n1 1\n2\n", "0\n1 1\n2 2\n3 3\n4 4\n5 x\n"})
    EXPECT_EQ(load_report_table(bad), -131) << bad;
  EXPECT_NE(LoadReportTable("NONE"), 0);
  EXPECT_DOUBLE_EQ(rtab.code_upper[5], 127);
}

std::string field(std::string text) { return text.resize(8), text; }

std::string fits(int32_t unit, int32_t count, const std::vector<double>& limits,
                 const std::vector<std::string>& fields) {
  std::string bytes(8 + limits.size() * sizeof(double), '\0');
  std::memcpy(bytes.data(), &unit, 4);
  std::memcpy(bytes.data() + 4, &count, 4);
  for (std::size_t i = 0; i < limits.size(); ++i)
    std::memcpy(&bytes[8 + i * sizeof(double)], &limits[i], sizeof(double));
  for (const std::string& text : fields) bytes += field(text);
  return bytes;
}

TEST_F(TolerancesTest, FitsGiveTheDeviationsOfADiameter) {
  ASSERT_EQ(load_fits(fits(0, 2, {10, 50},
                           {"h7", "0",     "-0.015", "0",     "-0.021", "0",     "-0.030",  //
                            "H7", "0.015", "0",      "0.021", "0",      "0.030", "0",       //
                            "H8", "",      "0",      "0.1",   "",       "0.2",   "0"})),
            0);
  struct Case {
    int32_t id;
    double diameter;
    std::string fit, upper, lower;
  };
  for (const Case& c : {Case{kHole, 10, "h7", "0.021", "0"}, Case{kHole, 9.99, "H7", "0.015", "0"},
                        Case{kShaft, 50, "H7", "0", "-0.030"}}) {
    std::string fit = c.fit, upper, lower;
    EXPECT_TRUE(FindIsoTolerance(c.id, c.diameter, fit, upper, lower)) << c.diameter;
    EXPECT_EQ(upper + "/" + lower, c.upper + "/" + c.lower);
    EXPECT_EQ(fit, c.id == kShaft ? "h7" : "H7");
  }
  std::string fit = "H8", upper, lower;
  EXPECT_FALSE(FindIsoTolerance(kHole, 20, fit, upper, lower));  // half a pair
  fit = "K6";
  EXPECT_FALSE(FindIsoTolerance(kHole, 20, fit, upper, lower));

  cv()->inch = 1;  // 1 inch lies between 10 and 50 mm
  fit = "H7";
  EXPECT_TRUE(FindIsoTolerance(kHole, 1, fit, upper, lower));
  EXPECT_EQ(upper, "0.000827");
  EXPECT_TRUE(OkForIso(kShaft, axis::D));
  EXPECT_FALSE(OkForIso(kPlane, axis::D) || OkForIso(kHole, axis::R));
}

TEST_F(TolerancesTest, ADamagedTableOfFitsUnloadsTheOldOne) {
  const std::string good = fits(0, 0, {}, {"H7", "1", "0"});
  std::string fit = "H7", upper, lower;
  for (const std::string& bad :
       {std::string("\0\0\0", 3), fits(0, 3, {10}, {}), fits(0, -1, {}, {}),
        fits(0, 0x7fffffff, {10}, {}), fits(7, 0, {}, {})}) {
    ASSERT_EQ(load_fits(good), 0);
    EXPECT_TRUE(FindIsoTolerance(kHole, 1, fit, upper, lower));
    EXPECT_EQ(load_fits(bad), -131);
    EXPECT_FALSE(FindIsoTolerance(kHole, 1, fit, upper, lower));
  }
}

}  // namespace
}  // namespace qt7
