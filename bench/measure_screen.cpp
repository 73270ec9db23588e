// The measure screen of learn mode: how soon a touch is counted and hits are recognised, what the
// position costs, and whether a long sitting gets slower or larger.
#include <cmath>
#include <fstream>

#include "bench/timed.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/system/learn_sitting.h"

namespace {

using namespace qt7;

long resident_kb(int pid) {
  long size = 0, pages = 0;
  std::ifstream("/proc/" + std::to_string(pid) + "/statm") >> size >> pages;
  return pages * 4;
}

class ByHand : public test::LearnSitting {
 protected:
  void begin(const std::string& macro) {
    set_setting(setting::kMoveMode, 0);
    write_macro("LEARN.MAC", macro);
    learn_at_machine();
    await_hits(0);
  }
};

class Recognising : public ByHand {
 public:
  void TestBody() override {
    begin("%NEW = MACRO/AFR;\n");
    bench::processor_share("the window while hits are awaited", {program});
    const auto touch_bore = [this](int hit) {
      tell_machine(
          format_text("touch 50 40 %d  %f %f 0\n", -3 - hit % 15, std::cos(hit), std::sin(hit)));
    };
    bench::timed("a touch is counted", 0.05, [&] { touch_bore(0), await_hits(1); });
    for (int hit = 1; hit < kMaxHits; ++hit) touch_bore(hit);
    await_hits(kMaxHits);
    bench::timed("360 hits are recognised and shown", 0.2,
                 [this] { press("MEAS_OK"), await("AFRManage"); });
    press("afrESC");
  }
};

class LongSitting : public ByHand {
 public:
  void TestBody() override {
    set_setting(setting::kMoreHitsInLearn, 0);
    begin("%NEW = MACRO/POINT;\n#REPEATMACRO\n");
    const auto learn_point = [this] { tell_machine("touch 10 10 5  0 0 -1\n"), await_hits(0); };
    for (int feature = 1; feature <= 500; ++feature) {
      if (feature != 2 && feature != 500) {
        learn_point();
        continue;
      }
      bench::timed(format_text("feature %d, with the pause at its start", feature).c_str(), 0.8,
                   learn_point);
      std::printf("the process has %ld kB\n", resident_kb(program));
    }
  }
};

}  // namespace

int main() {
  Recognising().TestBody();
  LongSitting().TestBody();
  return testing::Test::HasFailure();
}
