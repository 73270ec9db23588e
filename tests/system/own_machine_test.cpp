// What only the own-protocol controller meets, with the real port and link processes. The test
// itself is the measuring program.
#include <gmock/gmock.h>

#include "qt7/link/controller.h"
#include "tests/support/fakes.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

class OwnMachine : public RunningMachine {
 protected:
  OwnMachine() : RunningMachine(true) {
    reset_controller_link();
    vtalk.probetype = 1;
  }
  ~OwnMachine() override { fakes() = {}; }
};

TEST_F(OwnMachine, EveryHitKeepsItsDirectionThoughTheControllerBrakesForLong) {
  start_machine("sphere 0 0 0 50\n",
                "touch 100: xoff\n8: xon\n30: xon\n90: xon\ntouch 200: bump\ntouch 300: hang 2");
  open_instance();
  ASSERT_EQ(fpxvaltalk(CCINIT), 0) << tree.read("/traffic");
  const auto outwards = [](int i) {
    return std::array{0.6 * std::cos(i * M_PI / 180), 0.6 * std::sin(i * M_PI / 180), 0.8};
  };
  for (int i = 0; i < kMaxHits; ++i) {
    for (int k = 0; k < 3; ++k) vtalk.xyz[k] = 50 * outwards(i)[k], vtalk.ijk[k] = -outwards(i)[k];
    vtalk.retract = 4;  // so that each touch has its approach
    ASSERT_EQ(fpxvaltalk(CCMEASMOVE), 0) << i;
  }
  ASSERT_EQ(CheckPoints(kMaxHits, 0), 0);
  for (int i = 0; i < kMaxHits; ++i)
    for (int k = 0; k < 3; ++k) {
      ASSERT_NEAR(GetPointAddr()[i].xyz[k], 50 * outwards(i)[k], 1e-3) << i;
      ASSERT_EQ(GetPointAddr()[i].ijk[k], -outwards(i)[k]) << i;
    }
}

TEST_F(OwnMachine, ASilentControllerFailsTheStartAndTheNextOneBeginsAnew) {
  start_machine("sphere 0 0 0 50\n", "command 18: silence");
  open_instance();
  EXPECT_EQ(fpxvaltalk(CCINIT), kErrTimeOut);
  EXPECT_EQ(cv()->port_process + cv()->link_process, 0);
  EXPECT_EQ(output_of("pgrep -P " + std::to_string(getpid()) + " portpump"), "");
  std::filesystem::remove(tree("/dev/M_SERVO"));
  start_machine("sphere 0 0 0 50\n");
  EXPECT_EQ(fpxvaltalk(CCINIT), 0) << tree.read("/traffic");
}

}  // namespace
}  // namespace qt7::test
