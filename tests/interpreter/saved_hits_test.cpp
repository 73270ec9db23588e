// Commands that save hits, and the point features made from them.
#include "qt7/interpreter/scan/set_point_commands.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/features/set_points.h"
#include "tests/interpreter/running_program.h"

namespace qt7::test {
namespace {

TEST_F(RunningProgram, SavedHitsBecomePointsOnTheSurface) {
  register_set_point_handlers();
  use_point_buffer(nullptr);
  reset_set_points();
  cv()->tip.data.rbyteoffset = 1;
  cv()->tip.data.prbdia = 4;
  SetPoint hit;
  hit.xyz[0] = 12;
  hit.ijk[0] = -1;  // towards the surface
  hit.tip_address = 1;
  EXPECT_EQ(PutPoint(hit), 0);
  PointsRequested = 1;

  Co save;
  save.comm_opt_num = 36901;
  save.ar[0].ArgError = -47;
  save.Label = "HITS";
  ASSERT_NE(FindFunc(save), nullptr);
  EXPECT_EQ(FindFunc(save)(save, 0), 0);

  Co array;
  array.Label = "P";
  for (const bool compensate : {false, true})
    EXPECT_EQ(ArrayFromSetPoint("HITS", 1, 0, array, 0, false, compensate), 0);
  EXPECT_EQ(value_of("P[1].X"), "12");
  EXPECT_EQ(value_of("P[2].X"), "10");
  EXPECT_EQ(value_of("P"), "2");
}

}  // namespace
}  // namespace qt7::test
