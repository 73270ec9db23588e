// A program of 50,000 lines is stepped through and corrected in the window.
#include "bench/timed.h"
#include "qt7/foundation/run_flags.h"
#include "tests/system/operator_at_window.h"

namespace {

using namespace qt7;

constexpr int kLines = 50000, kScrollSteps = 100;

class LongProgram : public test::OperatorAtWindow {
 public:
  void TestBody() override {
    start_window(2);
    std::string text;
    for (int i = 0; i < kLines; ++i) text += "MOVE/PROBE; " + std::to_string(i % 100) + ", 2, 3\n";
    EXPECT_EQ(sim::store_program("PLATE", "A = 1\nB = 2\nC = 3\n" + text), 0);
    ServerMessage message = pass_through(program, kLearnPart);
    auto data = message.get<PassThroughData>();
    data.process_part = 3 | kAppendToPart | kStepMode;
    message.set(data);

    const double compiling_s = time("it is compiled", 5, "AppendScreen", [&] { send(message); });
    time("the jump list opens", 1, "jump2line_entry", [this] { press("xappendJUMP2LINE"); });
    const double before_s = processor_s();
    for (int i = 0; i < kScrollSteps; ++i) hands.press_at("vbar", 15, 200), rest(20);
    std::printf("%-48s %8.1f ms of the processor (allowed 50 ms)\n", "it scrolls by a page",
                (processor_s() - before_s) * 1000 / kScrollSteps);
    press("xjumpESC"), question("AppendScreen"), rest();
    press("xappendRESTART"), question("msge_manage"), rest();
    press("msgeOK"), question("xstep_up");

    time("Continue to the next stop", 0.1, "xstep_up", [this] { press("xstepCONTROL_Continue"); });
    rest();
    hands.type("xstepINSERTKEYIN", "NEW = 1"), question("msge_manage");
    time("a command is inserted", 2 * compiling_s, "xstep_up", [this] { press("msgeOK"); });
  }

 private:
  static void rest(int time_ms = 600) { usleep(time_ms * 1000); }
  void press(const char* button) { EXPECT_TRUE(hands.press(button)) << button; }

  double processor_s() const {
    double running_ns = 0;
    std::ifstream("/proc/" + std::to_string(program) + "/schedstat") >> running_ns;
    return running_ns / 1e9;
  }

  // Until the screen asks. Gives the program's processor time.
  template <typename Work>
  double time(const char* what, double allowed_s, const char* screen, Work work) {
    rest();
    const double before_s = processor_s();
    bench::timed(what, allowed_s, [&] { work(), question(screen); });
    const double taken_s = processor_s() - before_s;
    std::printf("%-48s %8.1f ms\n", "  of the processor", taken_s * 1000);
    return taken_s;
  }
};

}  // namespace

int main() {
  LongProgram().TestBody();
  return testing::Test::HasFailure();
}
