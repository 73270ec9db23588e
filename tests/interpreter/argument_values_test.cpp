#include "qt7/interpreter/values/argument_values.h"

#include <gtest/gtest.h>

namespace qt7 {
namespace {

TEST(ArgumentValues, AxisOrders) {
  using Three = std::array<int, 3>;
  const struct {
    const char* text;
    int result;
    Three place, sign;
  } cases[] = {
      {"+X-Y+Z", 0, {0, 1, 2}, {1, -1, 1}}, {"ZXY", 0, {1, 2, 0}, {1, 1, 1}},
      {"Y", -158, {2, 0, 1}, {1, 1, 1}},    {"-Z+X", -158, {1, 2, 0}, {-1, 1, 1}},
      {"Z", -158, {1, 2, 0}, {1, 1, 1}},    {"X", -158, {0, 1, 2}, {1, 1, 1}},
      {"", -158, {0, 1, 2}, {1, 1, 1}},     {"YZ", -158, {2, 0, 1}, {1, 1, 1}},
  };
  for (const auto& c : cases) {
    Three place, sign;
    EXPECT_EQ(FindXYZ(c.text, place, sign), c.result) << c.text;
    EXPECT_EQ(place, c.place) << c.text;
    EXPECT_EQ(sign, c.sign) << c.text;
  }
  Three place, sign;
  EXPECT_EQ(FindXYZ("XX", place, sign), -159);
  for (const char* bad : {"+-X", "X,Y", "x", "XYZW"})
    EXPECT_EQ(FindXYZ(bad, place, sign), -130) << bad;
}

TEST(ArgumentValues, EmptyArgumentsGiveTheDefault) {
  Co co;
  co.ar[0].u.i = 7;
  co.ar[1].ArgError = -47;
  co.ar[2].ArgError = -41;
  int value = 0;
  EXPECT_EQ(GetIntNull(co, 0, 5, value), 0);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(GetIntNull(co, 1, 5, value), 0);
  EXPECT_EQ(value, 5);
  EXPECT_EQ(GetIntNull(co, 2, 9, value), -41);
  EXPECT_EQ(value, 5);
}

}  // namespace
}  // namespace qt7
