// Speed and memory of the printer drivers, behind the real spooler.
#include <cmath>
#include <cstdio>

#include "bench/timed.h"
#include "qt7/foundation/text/format_text.h"
#include "sim/operator/virtual_display.h"
#include "tests/printing/running_printers.h"

namespace qt7 {
namespace {

std::string spiral(int lines, const char* width, const char* height) {
  std::string commands = format_text("WINDOW(0,0.0,0.0,%s,%s)\nM(95.0,95.0)\n", width, height);
  for (int n = 0; n < lines; ++n) {
    const double radius = 90.0 * n / lines;
    if (n % 1000 == 0) commands += format_text("C(%d)\n", 4 + n / 1000 % 3);
    commands += format_text("L(%.3f,%.3f)\n", 95 + radius * std::cos(n / 50.0),
                            95 + radius * std::sin(n / 50.0));
  }
  return commands;
}

class Printing : public test::RunningPrinters {
 protected:
  void measure(const std::string& what, double allowed_seconds, auto queue_jobs) {
    bench::timed(what.c_str(), allowed_seconds, [&] {
      queue_jobs();
      EXPECT_TRUE(comes_to_rest());
    });
    const std::string status = format_text("/proc/%d/status", children.back());
    std::printf("  the driver's memory: %s", test::output_of("grep VmHWM " + status).c_str());
  }
};

TEST_F(Printing, Pages) {
  const sim::VirtualDisplay display;
  tree.write("/u/qt7/usr_data/printers/CONFIG",
             "\"black\" laserprint laserBW E B S 300 300 60 0\n"
             "\"colour\" laserprint laserCOLOR E C S 300 300 60 0\n");
  for (const std::string kind : {"black", "colour"}) {
    connect(0, "/temp/paper", "dotprint", kind.c_str());
    start_drivers();
    const std::string upright = spiral(10'000, "197.0", "271.0"),
                      turned = spiral(10'000, "271.0", "197.0");
    measure("A4 at 300 dots an inch, " + kind, 1,
            [&] { queue_file(spool::kPlotOnDevice, 6, upright); });
    measure("the same turned", 1, [&] { queue_file(spool::kPlotOnDevice, 7, turned); });
  }
}

TEST_F(Printing, PenPlotter) {
  connect(0, "/temp/paper", "vecplot", "HP-GL plotter");
  start_drivers();
  const std::string commands = spiral(100'000, "190.0", "190.0");
  measure("100,000 lines to HP-GL", 0.5, [&] { queue_file(spool::kPlot, 0, commands); });
}

TEST_F(Printing, Report) {
  connect(0, "/temp/paper");
  start_drivers();
  measure("10,000 report lines", 2, [&] {
    for (int n = 0; n < 10'000; ++n) queue_line(0, std::string(78, 'x') + "\n");
  });
  bench::processor_share("the driver when idle", {children.back()});
}

}  // namespace
}  // namespace qt7
