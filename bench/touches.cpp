// Touches on a simulated machine that needs no time to move: what the processes between the
// measuring program and the controller take. And what they take while nothing happens.
#include "bench/timed.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/link/controller.h"
#include "tests/system/running_machine.h"

namespace {

using namespace qt7;

class Touches : public test::RunningMachine {
 public:
  explicit Touches(bool with_own) : RunningMachine(with_own) {}

  void TestBody() override {
    std::puts(own ? "The own-protocol controller" : "The brand controller");
    reset_controller_link();
    switch_display_on();
    start_machine("plane 0 0 0 0 0 1\n");
    open_instance();
    int started = 0;
    bench::timed("the start", 0.5, [&] { started = fpxvaltalk(CCINIT); });
    if (started) return fail("the start");
    vtalk.probetype = 1;
    if (fpxvaltalk(CCCHANGEPROBE)) return fail("the probe");
    vtalk.ijk[2] = -1;
    vtalk.xyz[2] = 20;
    if (fpxvaltalk(CCMACHMOVE)) return fail("a move");
    vtalk.xyz[2] = 1;
    bench::timed("100 touches at once", 0.05, [this] {
      for (int i = 0; i < 100; ++i)
        if (vtalk.xyz[0] += 4, fpxvaltalk(CCMEASMOVE)) return fail("a touch");
      if (CheckPoints(100, 0)) fail("a hit");
    });
    ResetPB();
    bench::timed("100 touches one by one", 0.05, [this] {
      for (int i = 0; i < 100; ++i)
        if (vtalk.xyz[0] -= 4, fpxvaltalk(CCMEASMOVE) || CheckPoints(i + 1, 0))
          return fail("a touch");
    });
    bench::timed("a pause until it is on the line", 0.05, [this] {
      const std::size_t before = tree.read("/traffic").size();
      tell_controller(CCDOPAUSE);
      test::wait_for([&] {
        return tree.read("/traffic").find(own ? "m40" : "^Z", before) != std::string::npos;
      });
    });
    tell_controller(CCDOCONTINUE);
    bench::processor_share("port and link process idle, with the display",
                           {cv()->port_process, cv()->link_process});
  }

 private:
  void switch_display_on() {
    PortEntry ports[kPortEntries];
    PORTgetcodes("SERVO", ports[0]);
    ports[1].name = "OIT", ports[1].driver = "VT100", ports[1].device = "/dev/null";
    SettingsFile settings;
    if (PORTwritecodes(ports) || settings.InitSysconfed(kVarel)) return fail("the display");
    settings.conf[setting::kShowPosition].set(1);
    settings.WriteSysConfigFile(kVarel);
  }
  void fail(const char* what) { std::printf("%s failed: %d\n", what, valerror); }
};

}  // namespace

int main() {
  for (const bool own : {false, true}) Touches(own).TestBody();
}
