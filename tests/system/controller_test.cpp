// The port process and the link process between the measuring program and a simulated machine.
#include <sys/prctl.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/ipc/segments/segments.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "tests/support/build_tree.h"
#include "tests/support/source_text.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

constexpr const char* kPlate = "plane 0 0 0 0 0 1\n";
constexpr const char* kTouch = "PROBE 20.0000,20.0000,-1.0000,0.0,0.0000,0.0000,1.0000\r\n";

TEST_F(RunningMachine, CommandsReachTheMachineAndHitsComeBack) {
  start_machine(kPlate, "touch 3: miss");
  open_instance();
  const int port = start_link();
  answer(kAnswerReady);
  EXPECT_EQ(cv()->port_process, port);
  control(kReadConstants);
  answer(kAnswerConstants);
  EXPECT_NE(tree.read("/u/qt7/sys_data/files/qt7varel.asc").find("VMAX 300.0 250.0"),
            std::string::npos);
  control(kProgramActive);

  command(95, "PRBPIN 0,0,0,0,0,0,0,0,0,0,0,0,2.0000\r\n");
  command(32, "MOVABS 20.0000,20.0000,30.0000\r\n");
  command(33, kTouch, 7);
  command(33, kTouch, 8);
  EXPECT_TRUE(wait_for([] { return NumberToBeReadPB() == 2; }));
  EXPECT_NEAR(GetPointAddr()->xyz[2], 1, 1e-3);

  command(33, kTouch, 9);
  const ServoErrorRecord error = answer(kAnswerServoError).get<ServoErrorRecord>();
  EXPECT_EQ(error.line, 9);
  EXPECT_FALSE(error.text.empty());
  EXPECT_EQ(cv()->jump_error, 321);

  control(kPurgeLink);
  answer(kAnswerPurged);
  PutJumpError(0);
  command(5, "GETPOS\r\n");
  EXPECT_EQ(answer(kAnswerPosition).get<PositionRecord>().xyz[0], 20);

  const int link = cv()->link_process;
  kill(port, SIGTERM);
  EXPECT_TRUE(wait_for([&] { return ended(port); }));
  kill(link, SIGTERM);
  answer(kAnswerEnded);
  EXPECT_TRUE(wait_for([&] { return ended(link); }));
}

TEST_F(RunningMachine, AnotherControllerInThePortTableStopsThePortProcess) {
  start_machine(kPlate);
  name_controller("T&K");
  open_instance();
  prctl(PR_SET_CHILD_SUBREAPER, 1);  // so that what it leaves behind is found
  const int port = start_link();
  int status = 0;
  EXPECT_EQ(waitpid(port, &status, 0), port);
  EXPECT_EQ(WEXITSTATUS(status), 255);
  // It ends a moment later, and then waits for this process to notice.
  const std::string living = "pgrep -r R,S,D,T -P " + std::to_string(getpid()) + " vrxctllink";
  EXPECT_TRUE(wait_for([&] { return output_of(living).empty(); }));
}

// As the distances are put back behind a pattern, when an error is left for the next request.
TEST_F(RunningMachine, AFullQueueIsNotAwaitedForEverWhenNobodyTakesItsLines) {
  start_machine(kPlate);
  open_instance();
  ASSERT_EQ(fpxvaltalk(CCINIT), 0);
  {
    const SegmentLock queue(ring_buffer()->semaphore), status(cv()->semaphore);
    const int link = cv()->link_process;  // stopped with a lock in its hands, it would keep that
    kill(link, SIGSTOP);
    ASSERT_TRUE(wait_for([&] { return activity_of(link) == Activity::kStopped; }));
  }
  const LeaveLinkErrors for_later;
  int error = 0;
  for (int i = 0; i < kRingSlots && !error; ++i) error = fpxvaltalk(CCMOVEDEFAULT);
  EXPECT_EQ(error, kErrServo);
}

// The example as a user runs it, and what happens when one of its touches meets nothing.
TEST_F(RunningMachine, APartProgramMeasuresThePartOnTheMachine) {
  std::string program = source_text("examples/plate.txt");
  program.resize(program.find("PROGRAM/PAUSE"));
  tree.write("/temp/plate.part", source_text("examples/plate.part"));
  const auto measure = [&](const std::string& text, const char* events) {
    tree.write("/temp/plate.txt", text);
    tree.write("/temp/plate.events", events);
    const std::string command = "timeout 60 " + test::source_path("sim/runners/at_machine.sh") +
                                " " + test::build_path("bin") + runner_option +
                                tree("/temp/plate.txt").string() + " 2>&1 < /dev/null";
    return output_of(command);
  };
  const std::string results =
      "the top is flat within 0.004 mm\n"
      "hole at X 50.000 Y 40.000, diameter 20.000, round within 0.012 mm\n";
  EXPECT_EQ(measure(program + program, ""), results + results) << "also from where it has ended";

  const std::string stopped = measure(program, "touch 12: miss");
  EXPECT_NE(stopped.find("plate.txt:8: "), std::string::npos) << stopped;
  EXPECT_NE(stopped.find("(-128)"), std::string::npos) << stopped;
}

// The machine's scales are a tenth of a percent too long. The controller knows that, and so does
// the error table.
TEST_F(RunningMachine, OnlyTheErrorTableCorrectsWhenThereIsOne) {
  if (own) GTEST_SKIP() << "that controller has no correction";
  constexpr double kScale = 1e-3, kReach = 1000 * kScale / (1 + kScale);
  std::vector<double> table = {128, 2, 0, -1000, -1000, -1000, 0, 2000, 2000, 2000, 0};
  table.resize(table.size() + 4);  // its number and offset
  for (int column = 0; column < 23; ++column) {
    const double error = column == 0 || column == 6 || column == 12 ? kReach : 0;
    table.insert(table.end(), {-error, error});
  }
  tree.write("/u/qt7/sys_data/files/comp.bin",
             {reinterpret_cast<char*>(table.data()), table.size() * sizeof(double)});
  const std::filesystem::path examples = source_path("examples");
  std::filesystem::copy_file(examples / "plate.txt", tree("/temp/plate.txt"));
  std::ifstream part(examples / "plate.part");
  tree.write("/temp/plate.part",
             std::string(std::istreambuf_iterator(part), {}) + "\nscale 1000 1000 1000\n");
  const std::string report =
      output_of("timeout 60 " + source_path("sim/runners/at_machine.sh") + " " + build_path("bin") +
                " " + tree("/temp/plate.txt").string() + " 2>&1 < /dev/null");
  EXPECT_NE(report.find("diameter 20.000"), std::string::npos) << report;
  const std::string traffic = tree.read("/u/tmp/traffic");
  const std::size_t off = traffic.find("> DISABLE GEO");
  EXPECT_LT(off, traffic.find("> MOVABS")) << traffic;
  EXPECT_NE(traffic.find("> ENABLE GEO", off), std::string::npos) << "as it was before";
}

// Nobody's consent is taken for granted, and no move that the machine can't make.
TEST_F(RunningMachine, TheConsoleAsksBeforeTheDrivesAndKnowsWhatTheMachineHas) {
  const auto run = [&](const std::string& program, const std::string& typed) {
    tree.write("/temp/ask.txt", program + "FILE/WRITE; SCREEN, \"the end\"\n");
    return output_of(
        "printf '" + typed + "' | timeout 60 " + test::source_path("sim/runners/at_machine.sh") +
        " " + test::build_path("bin") + runner_option + tree("/temp/ask.txt").string() + " 2>&1");
  };
  const char* const drives = "SERVO/CONTROL; OFF\nSERVO/CONTROL; ON\n";
  const struct {
    const char *program, *typed, *shown;
    bool ends;
  } cases[] = {{drives, "yes\n", "Engage the drives now", false},
               {drives, "", "(-197)", false},
               {drives, "yes\nyes\n", "Engage the drives now", true},
               {"MOVE/TABLE; SHORTEST, 90\n", "", "(-312)", false}};
  for (const auto& c : cases) {
    const std::string output = run(c.program, c.typed);
    EXPECT_NE(output.find(c.shown), std::string::npos) << output;
    EXPECT_EQ(output.find("the end") != std::string::npos, c.ends) << output;
  }
}

}  // namespace
}  // namespace qt7::test
