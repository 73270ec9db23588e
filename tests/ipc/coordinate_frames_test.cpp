#include "qt7/ipc/segments/coordinate_frames.h"

#include <gmock/gmock.h>

namespace qt7 {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;

auto near(double x, double y, double z) {
  return ElementsAre(DoubleNear(x, 1e-12), DoubleNear(y, 1e-12), DoubleNear(z, 1e-12));
}

TEST(CoordinateFrames, PartAxesAreTheColumnsOfTheMatrix) {
  // Part X points along machine Y, part Y along machine -X.
  const AlignRec part = {1, 0, {10, 20, 30}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
  double p[3] = {10, 25, 31};
  a_mach2part(p, true, part, p);
  EXPECT_THAT(p, near(5, 0, 1));
  a_part2mach(p, true, part, p);
  EXPECT_THAT(p, near(10, 25, 31));

  double direction[3] = {0, 1, 0};
  a_mach2part(direction, false, part, direction);
  EXPECT_THAT(direction, near(1, 0, 0));

  AlignRec off = part;
  off.state = 0;
  double copy[3] = {};
  a_mach2part(p, true, off, copy);
  EXPECT_THAT(copy, near(10, 25, 31));
}

TEST(CoordinateFrames, TableRotationIsTakenOutAndPutBack) {
  const AlignRec table = {1, 0, {100, 0, 0}, {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}};
  const double quarter[3][3] = {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}};
  double p[3] = {101, 2, 3};
  a_raw2trans(true, table, quarter, p);
  EXPECT_THAT(p, near(97, 2, 1));
  a_trans2raw(true, table, quarter, p);
  EXPECT_THAT(p, near(101, 2, 3));
}

}  // namespace
}  // namespace qt7
