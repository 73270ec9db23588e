// Touches on a simulated machine that needs no time to move: what the processes between the
// measuring program and the controller take. And what they take while nothing happens.
#include "bench/timed.h"
#include "qt7/link/controller.h"
#include "tests/system/running_machine.h"

namespace {

using namespace qt7;

class Touches : public test::RunningMachine {
 public:
  void TestBody() override {
    connect_controller();
    start_machine("plane 0 0 0 0 0 1\n");
    open_instance();
    if (fpxvaltalk(CCINIT)) return fail("the start");
    vtalk.probetype = 1;
    if (fpxvaltalk(CCCHANGEPROBE)) return fail("the probe");
    vtalk.ijk[2] = -1;
    vtalk.xyz[2] = 20;
    if (fpxvaltalk(CCMACHMOVE)) return fail("a move");
    vtalk.xyz[2] = 1;
    bench::timed("100 touches at once", 15, [this] {
      for (int i = 0; i < 100; ++i)
        if (++vtalk.xyz[0], fpxvaltalk(CCMEASMOVE)) return fail("a touch");
      if (CheckPoints(100, 0)) fail("a hit");
    });
    ResetPB();
    bench::timed("100 touches one by one", 15, [this] {
      for (int i = 0; i < 100; ++i)
        if (--vtalk.xyz[0], fpxvaltalk(CCMEASMOVE) || CheckPoints(i + 1, 0)) return fail("a touch");
    });
    bench::processor_share("port and link process when idle",
                           {cv()->port_process, cv()->link_process});
  }

 private:
  void fail(const char* what) { std::printf("%s failed: %d\n", what, valerror); }
};

}  // namespace

int main() { Touches().TestBody(); }
