// Requests without a controller: what a part program at a desk relies on.
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "tests/link/controller_fixture.h"
#include "tests/support/fakes.h"

namespace qt7 {
namespace {

using test::ControllerTest;

class Desk : public ControllerTest {
 protected:
  Desk() { XdvName = 0x2; }
  void aim(double x, double y, double z) {
    vtalk.xyz[0] = x;
    vtalk.xyz[1] = y;
    vtalk.xyz[2] = z;
  }
};

TEST_F(Desk, MovesSetThePositionAndTouchesAreHits) {
  ASSERT_EQ(fpxvaltalk(CCINIT), 0);
  aim(10, 20, 30);
  ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
  aim(1, 0, -5);
  ASSERT_EQ(fpxvaltalk(CCRELMOVE), 0);
  aim(0, 0, 0);
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_DOUBLE_EQ(vtalk.xyz[0], 11);
  EXPECT_DOUBLE_EQ(vtalk.xyz[2], 25);

  cv()->tip.data.rbyteoffset = 596;
  vtalk.W = 12;
  vtalk.ijk[2] = -1;
  aim(1, 2, 3);
  ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  ASSERT_EQ(CheckPoints(1, 0), 0);
  SetPoint hit;
  ASSERT_EQ(GetPoint(hit), 0);
  EXPECT_EQ(hit.xyz[1], 2);
  EXPECT_EQ(hit.ijk[2], -1);
  EXPECT_EQ(hit.table_angle, 12);
  EXPECT_EQ(hit.tip_address, 596);
  // The probe has gone back from the surface.
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_DOUBLE_EQ(vtalk.xyz[2], 3 + 2.54);

  EXPECT_EQ(CheckPoints(1, 0), -388);  // nobody will take another one
  EXPECT_EQ(NumberToBeRead(), 0) << "nothing may be queued for a controller";
}

TEST_F(Desk, PositionsFollowTableAndTip) {
  cv()->table_alignment.state = 1;
  for (int i = 0; i < 3; ++i) cv()->table_alignment.matrix[i][i] = 1;
  cv()->table_matrix[0][1] = -1;  // a quarter turn
  cv()->table_matrix[1][0] = cv()->table_matrix[2][2] = 1;
  cv()->tip.comp = 1;
  cv()->tip.data.xyz[2] = -100;
  aim(5, 0, 0);
  ASSERT_EQ(fpxvaltalk(CCMACHMOVE), 0);
  EXPECT_NEAR(std::abs(link_state.writemach[1]), 5, 1e-12);
  EXPECT_NEAR(link_state.writemach[2], 100, 1e-12);
  aim(0, 0, 0);
  ASSERT_EQ(fpxvaltalk(CCREADCOUNTER), 0);
  EXPECT_NEAR(vtalk.xyz[0], 5, 1e-12);
  EXPECT_NEAR(vtalk.xyz[2], 0, 1e-12);
}

TEST_F(Desk, TargetsThatAreNoPositionAreRefused) {
  for (const double value : {std::nan(""), HUGE_VAL, 1e9}) {
    aim(0, value, 0);
    EXPECT_EQ(fpxvaltalk(CCMACHMOVE), kErrBadRequest) << value;
  }
}

TEST_F(Desk, ManualScanTakesElevenHits) {
  int taken = 0;
  fakes().AppendMeasuredPoint = [&](const SetPoint& hit, int32_t, int) {
    EXPECT_EQ(hit.xyz[0], ++taken);
    return 2;
  };
  EXPECT_EQ(fpxvaltalk(CCSTARTSCAN), 0);
  EXPECT_EQ(taken, 11);
  fakes().AppendMeasuredPoint = [](const SetPoint&, int32_t, int) { return 1; };
  EXPECT_EQ(fpxvaltalk(CCSTARTSCAN), -316);
}

TEST_F(Desk, RequestsMadeInsideAnotherOneWaitForIt) {
  std::vector<int> served;
  fakes().CheckForAction = [&](const char*) {
    served.push_back(InValtalk);
    if (served.size() > 1) return 0;
    aim(7, 7, 7);  // a screen moves the machine meanwhile
    EXPECT_EQ(fpxvaltalk(CCMACHMOVE), 0);
    EXPECT_EQ(fpxvaltalk(CCDOPAUSE), 0);
    EXPECT_EQ(InValtalk, CCMEASMOVE);
    double counters[9];
    EXPECT_EQ(GetNewCounter(counters), kNewPosition);
    return 0;
  };
  EXPECT_EQ(fpxvaltalk(CCMEASMOVE), 0);
  EXPECT_EQ(served, (std::vector<int>{CCMEASMOVE, CCMACHMOVE}));

  int turns = 0;
  fakes().CheckForAction = [&](const char*) {
    EXPECT_EQ(++turns, 1) << "what waits behind a failure must not run";
    EXPECT_EQ(fpxvaltalk(CCMACHMOVE), 0);
    return kErrAborted;
  };
  EXPECT_EQ(fpxvaltalk(CCMACHMOVE), kErrAborted);
  EXPECT_EQ(fpxvaltalk(CCVALMANUAL), 0);

  // Likewise inside a wait for hits.
  for (const int result : {0, kErrAborted}) {
    cv()->report_rate = 0;
    fakes().CheckForAction = [&](const char*) {
      EXPECT_EQ(fpxvaltalk(CCONCOUNTERS), 0);
      return result;
    };
    EXPECT_EQ(CheckPoints(0, 0), result);
    EXPECT_EQ(cv()->report_rate != 0, result == 0);
  }
}

TEST_F(Desk, RequestsHaveNames) {
  EXPECT_STREQ(DbgVTALK(1), "CCONCOUNTERS      1");
  EXPECT_STREQ(DbgVTALK(62), "CCDISABLEFLY     62");
  EXPECT_STREQ(DbgVTALK(0), "NOTHING ACTIVE");
  EXPECT_STREQ(DbgVTALK(63), "UNKNOWN 63 ?");
  for (const int code : {0, 41, 42, 49, 63, -1})
    EXPECT_EQ(fpxvaltalk(ControllerCode{code}), kErrBadRequest);
}

}  // namespace
}  // namespace qt7
