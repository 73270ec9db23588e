// How soon the controller hears of the Escape key during a move that is being learned.
#include "bench/timed.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

TEST_F(LearnSitting, SpeedOfStopping) {
  learn_at_machine(kPlate, {"--real-speed"});
  for (int round = 0; round < 5; ++round) {
    key_in(round % 2 ? "MOVE/PROBE; 0, 0, 300" : "MOVE/PROBE; 400, 400, 300");
    await("wait_manage");
    usleep(500'000);  // it is on its way
    const std::size_t before = tree.read("/traffic").size();
    bench::timed("from the key to the controller", 0.1, [&] {
      hands.strike_key("autoESC", "Escape");
      await_traffic("> ^Z", before);
    });
    await("arg_popup");
    press("argESC");
    await("keyboard");
  }
}

}  // namespace
}  // namespace qt7::test
