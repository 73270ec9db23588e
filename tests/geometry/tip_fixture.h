// A private tree with the current tip as it is after a start: 4 mm ball, reference sphere of 25 mm.
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/status_segment.h"
#include "tests/support/fakes.h"
#include "tests/support/private_tree.h"

namespace qt7::test {

class TipTest : public testing::Test {
 protected:
  TipTest() {
    use_status_segment(nullptr);
    fakes() = {};
    fakes().wrist_in_use = [] { return 0; };
    tip_init();
    tip().wristtype = 0;
    tip().probetype = 1;
    tip_diameter(4);
    cv()->tip.refsphdia = 25;
  }
  ~TipTest() override { fakes() = {}; }

  static TipRecord& tip() { return cv()->tip.data; }
  // The current tip, changed, under a name in "temptip".
  template <typename Change>
  static void store(const std::string& name, Change change) {
    const TipRecord before = tip();
    change(tip());
    ASSERT_EQ(tip_write(kTempTip, name), 0) << name;
    tip() = before;
  }

  PrivateTree tree;
};

inline void expect_near(const double actual[3], const Vec3& expected, double tolerance = 1e-6) {
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(actual[i], expected[i], tolerance) << "component " << i;
}

}  // namespace qt7::test
