// Plots: many lines into a file and into the window, and a form plot of a full hit buffer.
#include "bench/timed.h"
#include "qt7/plot/engine/engine.h"
#include "tests/system/operator_at_window.h"

namespace {

using namespace qt7;

class Plots : public test::OperatorAtWindow {
 public:
  void TestBody() override {
    start_window(2);
    run_program(
        "FORMPLOT/ON;\nMOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\n"
        "HOLE = GEOM/CIRCLE; , INNER, 360, 50, 40, -5, 20\nDONE/;\n");
    bench::timed("100,000 lines written", 0.5, write_lines);
    bench::timed("an empty program, for comparison", 1, [this] { run_program("V1=1\n"); });
    bench::timed("replayed into the window", 1, [this] { run_program("PLOT/REPLAY; LINES\n"); });
    bench::timed("a form plot of 360 hits, until it asks", 0.1, [this] {
      execute("FORMPLOT/PLOT; HOLE\n");
      question("CloseDraw");
    });
    hands.press("plotOK");
    next_state();
  }

 private:
  void run_program(const std::string& text) {
    execute(text);
    EXPECT_EQ(next_state(), kIsIdle);
  }

  static void write_lines() {
    plot::NoPlotScreen no_screen;
    int32_t writing = 1;
    plot::Engine plot(no_screen, writing);
    EXPECT_EQ(plot.open({{plot::kMillimetres, 0, 0, 200, 100},
                         plot::kFirstPrinterDevice,
                         "/u/qt7/part/PLATE/plot/LINES"}),
              0);
    for (int n = 0; n < 100000; ++n) plot.LineTo(n % 1999 / 10.0, n % 997 / 10.0);
    EXPECT_EQ(plot.close(false), 0);
  }
};

}  // namespace

int main() {
  Plots().TestBody();
  return testing::Test::HasFailure();
}
