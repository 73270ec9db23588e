// What a touch costs the simulated controller, without its line: to the approach point, onto the
// surface and back.
#include <string>

#include "bench/timed.h"
#include "qt7/foundation/text/format_text.h"
#include "sim/machine/controllers/brand.h"

namespace {

using namespace qt7;

void touch_bore(const char* what, const std::string& part) {
  constexpr int kTouches = 10'000;
  sim::Machine machine({.start = {50, 30, -5}});
  sim::BrandController controller(machine);
  const std::string wrong = machine.load(part);
  controller.receive("PRBPIN 0,0,0,0,0,0,0,0,0,0,0,0,4\r\n", 0);
  std::string answers;
  bench::timed(what, kTouches * 0.0001, [&] {
    for (int i = 0; i < kTouches; ++i) {
      const double x = std::cos(i * D_PI4), y = std::sin(i * D_PI4);
      controller.receive(
          format_text("PROBE %.4f,%.4f,-5,0,%.4f,%.4f,0\r\n", 50 + 10 * x, 30 + 10 * y, -x, -y), 0);
      answers = controller.take_output(0);
    }
  });
  if (!wrong.empty() || !answers.starts_with("POINT")) std::printf("failed: %s\n", wrong.c_str());
}

}  // namespace

int main() {
  const std::string plate =
      "block 0 0 -20  200 60 0  0.004\nbore 50 30 0  0 0 -1  10  0  0.006\n"
      "reference 300 40 60  12.5\nplace 0.1 0.1 0  0.1\nprobe 4\n";
  std::string holes;
  for (int i = 0; i < 20; ++i) holes += format_text("bore %d 10 0  0 0 -1  2\n", 80 + 5 * i);
  touch_bore("10,000 touches of a plate", plate);
  touch_bore("... with a shaft", plate + "shaft 2 30\n");
  touch_bore("... and 20 more bores", plate + "shaft 2 30\n" + holes);
}
