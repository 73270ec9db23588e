#include "comp/armdefl.h"

#include <cmath>

#include "tests/comp/host.h"

namespace qt7::comp {
namespace {

using testing::HasSubstr;

struct Build {
  const char* name;
  int record, tables, constant, step;  // in doubles
};
constexpr Build kOlder = {"armdefl32.so", 313, 7, 5, 6},
                kNewer = {"armdefl32_2.so", 314, 5, 311, 312};
enum { kX, kY, kZ, kBending = 2, kOrigin, kReference };

class Armdefl : public Host, public testing::WithParamInterface<Build> {
 protected:
  // Tables from 0 to 1000 in steps of 20, reference positions 1000; no errors.
  Armdefl() {
    load(build_.name);
    for (const int axis : {kX, kY, kZ})
      value(axis, kReference) = 1000, value(axis, build_.step) = 20;
  }
  double& value(int axis, int index) { return file_[axis * build_.record + index]; }
  void fill(int axis, int table, double first, double growth = 0) {
    for (int i = 0; i < 51; ++i) value(axis, build_.tables + 51 * table + i) = first + growth * i;
  }
  int start(int arm = 1) { return start(binary(file_), arm); }
  int start(const std::string& bytes, int arm = 1) {
    write("machine.cmp", bytes);
    return EXPORTED(InitCompens)("machine.cmp", arm);
  }
  int mode(int number) { return EXPORTED(SetCompensMode)(number); }
  Point corrected(int type, Point point = {110, 250, -100}, Point extension = {}) {
    EXPORTED(COMPENSA)(type, extension.data(), point.data());
    return point;
  }
  void write_bending(const char* first, const char* second, const char* third) {
    write("RovoPar.txt", "3 100\n3 100\n3 100\n");
    write("Rcxfile.txt", first), write("Fzyfile.txt", second), write("Rmxfile.txt", third);
  }

  const Build build_ = GetParam();
  const bool newer_ = build_.record == kNewer.record;
  std::vector<double> file_ = std::vector<double>(3 * build_.record);
};
INSTANTIATE_TEST_SUITE_P(Builds, Armdefl, testing::Values(kOlder, kNewer),
                         [](const auto& row) { return row.index ? "Newer" : "Older"; });

TEST_P(Armdefl, HasItsFourExportsAndNoOthers) {
  EXPECT_THAT(
      exports_of(build_.name),
      testing::UnorderedElementsAre("InitCompens", "COMPENSA", "SetCompensMode", "DoneCompens"));
}

TEST_P(Armdefl, TheTypeSaysWhichWayAxisErrorsCount) {
  fill(kX, 0, 0, 2);  // 11 um at X = 110
  fill(kY, 2, 5);
  value(kY, build_.constant) = 40;  // urad about X: 4 um in Y at Z = -100, 2 um in Z by the probe
  ASSERT_EQ(start(), 2);
  const Point point = {110, 250, -100}, probe = {0, 50, 0};
  const std::pair<int, Point> kResults[] = {{0, {110.011, 250.004, -99.993}},
                                            {1, {109.989, 249.996, -100.007}},
                                            {2, point},
                                            {10, {250.004, -110.011, -99.993}},
                                            {11, {109.989, 249.996, -100.007}},
                                            {12, {109.989, 249.996, -100.007}}};
  for (const auto& [type, result] : kResults)
    EXPECT_THAT(corrected(type, point, probe), is_at(result)) << type;
  EXPECT_THAT(corrected(0, {1000, -1, 0}), is_at({1000.1, -1, 0}));  // the last sample; outside
  ASSERT_EQ(start(2), 2);
  EXPECT_THAT(corrected(0, {1001, -1, 0}), is_at({1001, -1, 0.005}));
}

TEST_P(Armdefl, TheArmBendsByItsTables) {
  value(kZ, kBending) = 80;  // k = 0.25 * 0.1: 2 urad about Z
  write_bending("10 1\n20 2\n40 3\n99 4\n", "0 1\n", "0 1\n");
  ASSERT_EQ(start(), 2);
  ASSERT_EQ(mode(0), 1);
  // The first table at 250 is 20 + 20 * 1.5, and the arm is 100 below the start.
  EXPECT_THAT(corrected(0), is_at({110 - 2e-6 * 249.995 * 249.995 / 250, 249.995, -100}));
  EXPECT_NEAR(corrected(1)[1], 250.005, 1e-9);
  EXPECT_THAT(corrected(11), is_at({110.0005, 250, -100}));
  EXPECT_NEAR(corrected(0, {0, 350, -100})[1], 349.996, 1e-9);
  EXPECT_NEAR(corrected(0, {0, 400, -100})[1], 400, 1e-9);

  write_bending("0 1\n", "8 1\n", "100 1\n100 2\n");
  ASSERT_EQ(mode(0), 1);
  const Point bent = corrected(0, {0, 250, -100}, {0, 0, -100});
  EXPECT_NEAR(bent[1], 250 + 0.002 + 0.001, 1e-9);
  EXPECT_NEAR(bent[2], -100 + 250.002e-5, 1e-9);
}

TEST_P(Armdefl, TheLongAxisHasItsOwnTable) {
  ASSERT_EQ(start(), 2);
  EXPECT_EQ(mode(2), -5);
  write("LXXD1.DAT", "8 1\n8 2\n");
  ASSERT_EQ(mode(2), 1);
  EXPECT_THAT(corrected(0, {30, 500, 0}), is_at({30.004, 500, 0}));
  EXPECT_THAT(corrected(0, {-1e300, 500, 0}), is_at({-1e300, 500, 0}));
  ASSERT_EQ(mode(1), 1);
  EXPECT_THAT(corrected(0, {30, 500, 0}), is_at({30, 500, 0}));
}

TEST_P(Armdefl, DamagedFilesAreRefusedAndTheOldDataStay) {
  fill(kX, 0, 7);
  const std::string good = binary(file_);
  EXPECT_EQ(start(good + 'x'), newer_ ? -1 : 2);
  ASSERT_EQ(start(good), 2);
  fill(kX, 0, 1);
  EXPECT_EQ(start(binary(file_).substr(1)), -1);
  for (const auto& [index, wrong] :
       {std::pair{+kOrigin, 1000.}, {build_.tables + 9, NAN}, {build_.step, 1e-320}}) {
    const double right = std::exchange(value(kZ, index), wrong);
    EXPECT_EQ(start(), -1) << index;
    value(kZ, index) = right;
  }
  for (const char* shapes : {"3 100\n3 0\n3 100\n", "3 100\n", "99999 1\n1 1\n1 1\n"}) {
    write("RovoPar.txt", shapes);
    EXPECT_EQ(start(), -1) << shapes;
  }
  EXPECT_EQ(mode(0), -2);
  write_bending("500 1\n500 2\n", "nan 1\n", "0 1\n");
  EXPECT_EQ(mode(0), -2);
  EXPECT_EQ(mode(3), -3);
  EXPECT_THAT(corrected(0), is_at({110.007, 250, -100}));
}

TEST_P(Armdefl, TracesInTheDirectoryOfItsFiles) {
  write("Config.wcp", "[Other]\r\nTRACE=0\r\n[Init]\r\nTrace = 1\r\n");
  ASSERT_EQ(start(), 2);
  if (newer_) std::filesystem::current_path("/");
  ASSERT_EQ(EXPORTED(InitCompens)("machine.cmp", 2), 2);
  ASSERT_EQ(mode(1), 1);
  corrected(0);
  EXPECT_EQ(EXPORTED(DoneCompens)(), 1);
  const std::string trace = whole_file("TRACE.WCP").value_or("");
  EXPECT_THAT(trace, HasSubstr(newer_ ? " Tipo macchina (Mode): 1\nFine" : "\nMode1\nFine"));
  EXPECT_THAT(trace, HasSubstr("Coord zeta traslata: 100.000000\n"));
  EXPECT_EQ(trace.starts_with("InitCompens call number 1\nIn InitCompens arm 1\n"), newer_);
  EXPECT_EQ(whole_file("DoneComp.log").has_value(), newer_);
}

}  // namespace
}  // namespace qt7::comp
