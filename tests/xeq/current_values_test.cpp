#include "xeq/cvmon/current_values.h"

#include <gmock/gmock.h>

namespace qt7 {
namespace {

using testing::IsSupersetOf;

TEST(CurrentValues, AreShownInTheOperatorsUnitsAndByNumberWhereTheyHaveNoName) {
  StatusSegment s{};
  EXPECT_EQ(current_values(s).size(), 15u);
  s.inch = 1;
  s.part_alignment = {1, 0, {25.4, 0, 0}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
  s.counter_xyz[0] = 25.4, s.counter_xyz[1] = 50.8, s.counter_xyz[2] = 2.54;
  s.counter_table = 30.4999999999, s.second_angle_format = 2;
  s.LearnMode = 5, s.jog_box_event = 0x29, s.tip.data.probetype = -3;
  s.resolution[1][0] = 5.9, s.resolution[1][3] = 4, s.resolution[1][4] = 2;
  s.tip.data.rbyteoffset = -1;
  s.head_alignment.state = s.apex_state = s.apex_angle_unit = 1;
  s.apex_angle = 1;
  const std::vector<std::string> lines = current_values(s);
  EXPECT_THAT(lines,
              IsSupersetOf(
                  {"X =     2.0000   Y =     0.0000   Z =     0.1000",
                   "A = 0.000000   B = 0.000000   W = 30.300000 DMS",
                   "Units = ENGLISH;   LearnMode = 5;   JogBox = QT7 9",
                   "valmode = MANUAL_MODE Resolution XYZABW = 5 0 0 2 0 4",
                   "Origin: X = 1.000000   Y = 0.000000   Z = 0.000000",
                   "Matrix:     0.000000       -1.000000       0.000000",
                   "            1.000000       0.000000       0.000000", "Head Alignment = ENABLED",
                   "   rbyteoffset = -1 ('Do not Prb Comp') : prbdia = 0.000000 : vectcomp = 0",
                   "   OFF  X = 0.000000  Y = 0.000000  Z = 0.000000   wrist = FIXED  probe = -3",
                   "   APEX X = 0.000000  Y = 0.000000  Z = 0.000000   Ang = 57.296 DEG"}));
  EXPECT_EQ(lines.size(), 22u);
}

}  // namespace
}  // namespace qt7
