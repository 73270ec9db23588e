#include "qt7/store/argument_units.h"

#include <gtest/gtest.h>

#include "qt7/foundation/text/units.h"

namespace qt7 {
namespace {

TEST(ArgumentUnits, ErrorsOfArguments) {
  Co co;
  for (int i = 0; i < 3; ++i) co.ar[i].u.d = 50;
  co.ar[1].ArgError = -47;
  double values[3] = {};
  EXPECT_EQ(GetNewUnits(co, 0, kPercent, values), -47);
  for (const double value : values) EXPECT_EQ(value, 0.5);

  co.ar[1].ArgError = -5;
  values[0] = values[1] = values[2] = 0;
  EXPECT_EQ(GetNewUnits(co, 0, kPercent, values), -5);
  EXPECT_EQ(values[0], 0.5);
  EXPECT_EQ(values[2], 0);
  EXPECT_EQ(GetNewUnits(co, kMaxArguments - 2, kPercent, values), -110);
}

}  // namespace
}  // namespace qt7
