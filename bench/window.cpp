// The measuring program with its window, as the operator feels it: start, rest, work and answers.
#include "bench/timed.h"
#include "qt7/ipc/processes/process_tree.h"
#include "tests/system/operator_at_window.h"

namespace {

using namespace qt7;

std::string many(const std::string& line) {
  std::string text;
  for (int i = 0; i < 10000; ++i) text += line;
  return text;
}

class Window : public test::OperatorAtWindow {
 public:
  void TestBody() override {
    start_server();
    bench::timed("from the start to the window", 1, [this] {
      program = ask(start_request(2, kVarel)).other_pid;
      test::wait_for([this] { return hands.sees("mainHELP"); });
    });
    bench::timed("from there to idle", 1, [this] { next_state(); });
    bench::processor_share("idle", {program});

    bench::timed("10,000 assignments", 5, [this] { execute(many("V1=2+3\n")), next_state(); });
    bench::timed("10,000 lines of text", 5, [this] {
      execute(many("FILE/WRITE; SCREEN, \"The hole is as round as it should be\\n\"\n"));
      next_state();
    });

    execute("A = FILE/WRITE; SCREEN, \".\\n\"\nGOTO/; A\n");
    await_text(".");
    bench::timed("a pause is obeyed", 0.25, [this] { hands.press("xUSERABORT"), next_state(); });
    answer("Pause_manage", "PauseESC");
    expect_to_stop_with(-197);

    execute("STEP/STATE; ON\nMACRO/START;\nV1=1\nMACRO/END;\n");
    answer("xstep_up", "xstepCONTROL_Continue");
    question("x_delay");
    bench::timed("a button answers during a delay", 0.1,
                 [this] { hands.press("delayESC"), next_state(); });
  }
};

class WaitingQuestion : public test::OperatorAtWindow {
 public:
  void TestBody() override {
    start_machine("");
    start_window(0);
    execute("HOLE = GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 4\nDONE/;\n");
    question("MeasureScreen");
    bench::processor_share("the window while hits are awaited", {program});
    bench::processor_share("the link process meanwhile", {descendants_of(program).at(1)});
  }
};

}  // namespace

int main() {
  Window().TestBody();
  WaitingQuestion().TestBody();
  return testing::Test::HasFailure();
}
