// Whether a straight way leads through what was touched.
#include "qt7/gui/learn/ways/touched_feature.h"

#include <gtest/gtest.h>

namespace qt7 {
namespace {

// The next part lies a little elsewhere.
TEST(TouchedFeature, AWayPassesABossWithRoomUnlessItBeginsOrEndsNearer) {
  vtalk.retract = 4;
  const Touch touch{.ball = {12, 0, 0}, .to_axis = {-12, 0, 0}, .axis = {0, 0, 1}};
  const struct {
    Vec3 from, to;
    bool is_crossed;
  } ways[] = {{{-30, 12.03, 0}, {30, 12.03, 9}, true}, {{-30, 14.01, 0}, {30, 14.01, 9}, false},
              {{0, 12.5, 0}, {30, 12.5, 0}, false},    {{-30, 20, 0}, {0, 12.5, 0}, false},
              {{0, 12.5, 0}, {30, 11, 0}, true},       {{0, 12.5, 0}, {0, -30, 0}, true}};
  for (const auto& [from, to, is_crossed] : ways)
    EXPECT_EQ(touch.is_crossed(from, to), is_crossed) << from[0] << ' ' << from[1];
}

}  // namespace
}  // namespace qt7
