// Touches on a simulated machine that needs no time to move: what the processes between the
// measuring program and the controller take. And what they take while nothing happens.
#include <fstream>

#include "bench/timed.h"
#include "qt7/link/controller.h"
#include "tests/system/running_machine.h"

namespace {

using namespace qt7;

double processor_seconds(int pid) {
  std::ifstream file("/proc/" + std::to_string(pid) + "/stat");
  std::string word;
  for (int i = 0; i < 13; ++i) file >> word;
  double user = 0, system = 0;
  file >> user >> system;
  return (user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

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
    const double before =
        processor_seconds(cv()->port_process) + processor_seconds(cv()->link_process);
    constexpr int kIdle_s = 5;
    sleep(kIdle_s);
    const double used =
        processor_seconds(cv()->port_process) + processor_seconds(cv()->link_process) - before;
    std::printf("port and link process when idle: %.1f %% of a processor\n", 100 * used / kIdle_s);
  }

 private:
  void fail(const char* what) { std::printf("%s failed: %d\n", what, valerror); }
};

}  // namespace

int main() { Touches().TestBody(); }
