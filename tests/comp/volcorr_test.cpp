#include "comp/volcorr.h"

#include <cmath>
#include <map>

#include "qt7/foundation/text/format_text.h"
#include "tests/comp/host.h"

namespace qt7::comp {
namespace {

constexpr int kSamples = 50;

// Starts 0, steps 10. Table 0 grows by 0.001 a sample, the others are constant.
std::vector<double> map_of(int word, const std::map<int, double>& constants,
                           int samples = kSamples) {
  const bool extended = word & 0x80;
  std::vector<double> values =
      extended ? std::vector<double>{1. * word, 1. * samples, 0, 0, 0, 0, 0, 10, 10, 10, 0, 7}
               : std::vector<double>{1. * word, 0, 0, 0, 10, 10, 10};
  values.insert(values.end(), {1, 2, 3});
  for (int table = 0; table < ((word & 0x7b) == 3 ? 29 : 23); ++table)
    for (int i = 0; i < samples; ++i)
      values.push_back(table == 0                  ? 0.001 * i
                       : constants.contains(table) ? constants.at(table)
                                                   : 0);
  if (!extended) values.push_back(7);
  return values;
}

std::string as_text(const std::vector<double>& values) {
  std::string text;
  for (const double value : values) text += format_text("%+.17g\r\n", value);
  return text;
}

class Volcorr : public Host {
 protected:
  Volcorr() { load("volcorr.so"); }
  int start(const std::string& bytes) {
    write("comp.dat", bytes);
    return EXPORTED(Trevam_Initialize_Volcomp)();
  }
  Point from_machine(Point point = {25, 30, 100}, Point probe = {0, 0, -50}) {
    EXPORTED(Trevam_CompensateFromCMM)(point.data(), probe.data(), point.data());
    return point;
  }
  const std::vector<double> bridge_ = map_of(1, {{4, 1e-5}, {6, 0.002}, {18, 1e-6}});
};

TEST_F(Volcorr, HasItsTwelveExportsAndNoOthers) {
  EXPECT_THAT(exports_of("volcorr.so"),
              testing::AllOf(testing::SizeIs(12), testing::Each(testing::StartsWith("Trevam_"))));
}

TEST_F(Volcorr, CorrectsBothWaysByTextAndBinaryMaps) {
  for (const std::string& file : {as_text(bridge_), binary(bridge_)}) {
    ASSERT_EQ(start(file), 0);
    EXPECT_THAT(from_machine(), is_at({24.998025, 29.998, 100}));
    Point point = {25, 30, 100}, probe = {0, 0, -50}, out;
    EXPORTED(Trevam_CompensateToCMM)(point.data(), probe.data(), out.data());
    EXPECT_THAT(out, is_at({25.001975, 30.002, 100}));
    EXPORTED(Trevam_ReportProbeOffset)(out.data());
    EXPECT_THAT(out, is_at({1, 2, 3}));
  }
  EXPECT_NEAR(from_machine({485, 0, 50})[0], 485 - 0.0485 + 485e-6, 1e-9);  // the last interval
  EXPECT_NEAR(from_machine({900, 0, 50})[0], 900 - 0.048 + 900e-6, 1e-9);
}

TEST_F(Volcorr, TheWholeKindChoosesTheFormulas) {
  // dX of kind 1: -X f18 - (Z + pz) e9; 8, 16: -(Z + pz) e9; others: -Y g18 - pz e9, 3: + Y h0.
  const std::pair<int, double> kErrors[] = {
      {1, -25e-6 - 50e-5}, {5, -25e-6 - 50e-5},         {8, -50e-5},
      {16, -50e-5},        {2, -30e-6 + 50e-5},         {9, 50e-5},
      {10, 50e-5},         {3, -30e-6 + 50e-5 + 30e-4}, {0x83, -30e-6 + 50e-5 + 30e-4}};
  for (const auto& [word, error] : kErrors) {
    ASSERT_EQ(start(binary(map_of(word, {{9, 1e-5}, {18, 1e-6}, {23, 1e-4}}))), 0) << word;
    EXPECT_NEAR(from_machine()[0], 25 - 0.0025 - error, 1e-9) << word;
  }
}

TEST_F(Volcorr, TheOffsetCarriesThePositionOntoTheTarget) {
  for (const int kind : {1, 2}) {
    ASSERT_EQ(start(binary(map_of(kind, {{3, 2e-4}, {4, 1e-4}, {11, 3e-4}, {21, 1e-6}}))), 0);
    const Point position = {25, 30, 100}, target = {40, 10, 20};
    Point offset;
    ASSERT_EQ(EXPORTED(Trevam_VolOffset)(position.data(), target.data(), offset.data()), 0);
    Point reached = from_machine(position, offset);
    for (int i = 0; i < 3; ++i) reached[i] += offset[i];
    EXPECT_THAT(reached, is_at(target));
  }
}

TEST_F(Volcorr, ADamagedMapIsRefusedAndTheOldOneStays) {
  EXPECT_EQ(EXPORTED(Trevam_Initialize_Volcomp)(), 1);
  EXPECT_THAT(from_machine(), is_at({25, 30, 100}));
  ASSERT_EQ(start(binary(bridge_)), 0);
  const auto with = [this](int index, double value) {
    auto values = bridge_;
    values[index] = value;
    return values;
  };
  for (const std::string& file :
       {std::string(), binary(bridge_).substr(0, 5000), as_text(bridge_).substr(0, 500),
        binary(with(40, NAN)), as_text(with(40, NAN)), binary(with(5, 0)), binary(with(5, 1e-320)),
        binary(map_of(0x81, {}, 201)), binary(map_of(0x81, {}, 1))}) {
    EXPECT_EQ(start(file), 1);
    EXPECT_THAT(from_machine(), is_at({24.998025, 29.998, 100}));
  }
}

}  // namespace
}  // namespace qt7::comp
