// The operator shell, off line: its start, its rest, the list of parts, two runs and the end.
#include "bench/timed.h"
#include "tests/station/station.h"

namespace {

using namespace qt7;

class Shell : public test::Station {
 public:
  void TestBody() override {
    ASSERT_EQ(sim::store_program("A", "PROGRAM/PAUSE; \"Turn the part\"\n"), 0);
    for (int n = 1; n < 5000; ++n)
      std::filesystem::create_directory(tree("/u/qt7/part/P" + std::to_string(n)));
    bench::timed("from the start to the window", 1,
                 [this] { runner = start("qyd"), await("Qyd1"); });
    await("captions");
    settle();
    bench::processor_share("idle", {runner});
    bench::timed("5000 parts listed", 0.5, [this] { hands->press("Qyd3"), await("load"); });
    press("BigOK", "captions");

    for (const auto& [name, limit_s] : {std::pair{"from OK to the first question", 2.5},
                                        {"the same with the program loaded", 0.2}}) {
      choose("Qyd4", "QydExecute");
      bench::timed(name, limit_s, [this] { hands->press("BigOK"), await("xpauseOK"); });
      press("xpauseOK", [this] { return hands->is_on_top("Qyd4"); });
    }
    bench::timed("the end", 4, [this] { kill(runner, SIGTERM), expect_clean_end(); });
  }

 private:
  static void settle() { std::this_thread::sleep_for(std::chrono::seconds(1)); }
};

}  // namespace

int main() { Shell().TestBody(); }
