// The commands behind ./run end with right values or a message, and leave nothing behind.
#include <gmock/gmock.h>

#include <ranges>

#include "qt7/ipc/processes/process_tree.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

constexpr const char* kHole =
    "MOVE/PROBE; 50, 40, 20\nHOLE = GEOM/CIRCLE; , INNER, 4, 50, 40, -5, 20\nDONE/;\n"
    "FILE/WRITE; SCREEN, \"D %.3f\\n\", HOLE.D\n";

class RunnerFaults : public RunningMachine {
 protected:
  explicit RunnerFaults(bool with_own = std::getenv("QT7_TEST_OWN")) : RunningMachine(with_own) {
    install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
    install("msgserver", "/u/qt7/xeq/msgserver");
    tree.write("/temp/p.part", "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10  25\n");
  }
  // The output ends when the last process has closed it.
  FILE* begin(bool window, const std::string& program) {
    tree.write("/temp/p.txt", program);
    const std::string runner =
        window ? built_program("run_in_window")
               : source_path("sim/runners/at_machine.sh") + " " + built_program("");
    return popen(("cd " + tree("/temp").string() + "; env -u DISPLAY " + built_program("keep_run") +
                  " " + runner + runner_option + "p.txt < /dev/null 2>&1; echo status $?")
                     .c_str(),
                 "r");
  }
  static std::string rest_of(FILE* run) {
    std::string output;
    for (int c; (c = fgetc(run)) != EOF;) output += static_cast<char>(c);
    pclose(run);
    return output;
  }
  std::string outcome(bool window, const std::string& program) {
    return rest_of(begin(window, program));
  }
};

TEST_F(RunnerFaults, WithoutADisplayEachStopIsPrintedAndContinued) {
  EXPECT_THAT(outcome(true, "STEP/STATE; ON\nA = 1\nFILE/WRITE; SCREEN, \"%g\\n\", A\n"),
              testing::MatchesRegex("A += 1\n +FILE/WRITE.*\n +FILE/WRITE.*\n1\nstatus 0\n"));
}

struct Fault {
  bool window;
  const char* victim;  // the end of its name; empty: all, as by the terminal
  int signal;
};

void PrintTo(const Fault& fault, std::ostream* out) { *out << fault.signal; }

class KilledRun : public RunnerFaults, public testing::WithParamInterface<Fault> {};

constexpr Fault kFaults[] = {
    {false, "", SIGINT},          {false, "run_program", SIGKILL}, {false, "portpump.exe", SIGKILL},
    {false, "_machine", SIGKILL}, {false, "bash", SIGKILL},        {false, "run_program", SIGSTOP},
    {true, "", SIGINT},           {true, "QT7.exe", SIGKILL},      {true, "QT7.exe", SIGINT},
    {true, "msgserver", SIGKILL}, {true, "Xvfb", SIGKILL},         {true, "run_in_window", SIGKILL},
    {true, "keep_run", SIGKILL},
};
std::string name_of(const testing::TestParamInfo<Fault>& info) {
  const auto [window, victim, signal] = info.param;
  std::string name = (window ? "window_" : "console_") + std::string(victim) + "_";
  std::erase(name, '.');
  return name + sigabbrev_np(signal);
}
INSTANTIATE_TEST_SUITE_P(, KilledRun, testing::ValuesIn(kFaults), name_of);

TEST_P(KilledRun, EndsWithAMessageAndTheNextOneWorks) {
  const auto [window, victim, signal] = GetParam();
  FILE* run = begin(window, "AGAIN = " + std::string(kHole) + "GOTO/; AGAIN\n");
  ASSERT_TRUE(wait_for([&] { return tree.read("/u/tmp/traffic").size() > 6000; }));
  const std::size_t before = tree.read("/u/tmp/traffic").size();
  const std::vector<int> all = descendants_of(getpid());
  for (const int pid : all | std::views::drop(1)) {  // the first tells the status
    const std::string name = name_of_process(pid);
    if (!*victim && getsid(pid) == getsid(0)) kill(pid, signal);
    if (!*victim || !name.ends_with(victim)) continue;
    kill(pid, signal);
    break;
  }
  const std::string said = rest_of(run);
  EXPECT_THAT(said, testing::AllOf(testing::ContainsRegex(" was | has |broken|\\(-[0-9]+\\)"),
                                   testing::ContainsRegex("status [1-9]")));
  for (const int pid : all)
    EXPECT_TRUE(wait_for([&] { return ended(pid); })) << name_of_process(pid);
  expect_nothing_left();
  if (victim != std::string("_machine")) {
    EXPECT_THAT(tree.read("/u/tmp/traffic").substr(before), HasSubstr(own ? "m40" : "> ^Z"));
  }
  EXPECT_THAT(outcome(window, kHole), EndsWith("D 20.000\nstatus 0\n"));
}

TEST_F(RunnerFaults, NoiseOnTheLineEndsTheRunWithItsReason) {
  for (const auto& [event, reason] : {std::pair{"touch 2: damage POINT 4", "was damaged"},
                                      {"0: damage VMAX 3", "was damaged"},
                                      {"touch 2: xoff", "took no commands"}}) {
    tree.write("/temp/p.events", event);
    EXPECT_THAT(outcome(false, std::string(kHole) + kHole),
                testing::AllOf(HasSubstr(reason), EndsWith("status 1\n")))
        << event;
  }
}

TEST_F(RunnerFaults, WithNobodyAtTheArgumentScreenTheArgumentsErrorEndsTheRun) {
  EXPECT_THAT(outcome(true, "MANUAL/HITS; 400\n"),
              testing::AllOf(HasSubstr("p.txt:1: Argument 1 (Number of hits)"),
                             HasSubstr("At most 360 (-154)\n  MANUAL/HITS;400\nstatus 1\n")));
}

// Nothing follows this reply, for the program waits for it.
TEST_F(RunnerFaults, AReplyWhoseLineFeedIsDamagedOrLostStillCounts) {
  for (const char* event : {"touch 4: damage 00,0.00,0.00 2", "touch 4: lose 00,0.00,0.00 2"}) {
    tree.write("/temp/p.events", event);
    EXPECT_THAT(outcome(false, kHole), EndsWith("D 20.000\nstatus 0\n")) << event;
    EXPECT_THAT(tree.read("/u/tmp/traffic"), testing::ContainsRegex("0\\.00\\??[MP]")) << event;
  }
}

TEST_F(RunnerFaults, ANarrowSlotIsMeasuredWithoutTouchingItsOtherWall) {
  tree.write("/temp/p.part", "block 0 0 -20  99 99 0\ncut slot 38 40 0  62 40 0  0 0 -1  3 15\n");
  EXPECT_THAT(outcome(false, R"(QUALIFY/DIAMETER; TIP1, 4
MOVE/PROBE; 50, 40, 20
S = GEOM/SLOT; , 50,40,-5, 1,0,0, 6, 30, 1
DONE/;
FILE/WRITE; SCREEN, "%.3f %.3f\n", S.X, S.Y
)"),
              EndsWith("50.000 40.000\nstatus 0\n"));
}

TEST_F(RunnerFaults, AWarmPartIsCorrectedWithoutAnErrorTable) {
  tree.write("/temp/p.part", "plane 0 0 0  0 0 1\nbore 150 150 0  0 0 -1  100\nwarm 40\n");
  EXPECT_THAT(outcome(false, R"(T = 40
ROOM = 20
COMPENSATE/DEGREES; T, ROOM, ROOM, ROOM
COMPENSATE/TEMPERATURE; ON
MOVE/PROBE; 150, 150, 20
HOLE = GEOM/CIRCLE; , INNER, 4, 150, 150, -5, 200
DONE/;
FILE/WRITE; SCREEN, "D %.2f\n", HOLE.D
)"),
              EndsWith("D 200.00\nstatus 0\n"))
      << "200.046 uncorrected";
}

// The second bore lies 100, 50 from the first, whichever came first: alignment or correction.
TEST_F(RunnerFaults, PlacesOnAWarmPartAreRightWhereverTheCorrectionIsSwitchedOn) {
  tree.write("/temp/p.part",
             "plane 0 0 0  0 0 1\nbore 50 50 0  0 0 -1  10\nbore 150 100 0  0 0 -1  10\n"
             "place 300 200 0\nwarm 40\n");
  const std::string begin = "T = 40\nROOM = 20\nCOMPENSATE/DEGREES; T, ROOM, ROOM, ROOM\n",
                    on = "COMPENSATE/TEMPERATURE; ON\n", off = "COMPENSATE/TEMPERATURE; OFF\n",
                    align =
                        "MOVE/PROBE; 350, 250, 20\n"
                        "B = GEOM/CIRCLE; , INNER, 4, 350, 250, -5, 20\nDONE/;\n"
                        "MOVE/PROBE; 350, 250, 20\n"
                        "ALIGN/MOVE; B.X, B.Y, 0\n",
                    store = "ALIGN/SAVE; FIXTURE, A\nALIGN/OFF;\n",
                    recall = "ALIGN/RECALL; FIXTURE, A\n",
                    measure =
                        "MOVE/PROBE; 100, 50, 20\n"
                        "H = GEOM/CIRCLE; , INNER, 4, 100, 50, -5, 20\nDONE/;\n"
                        "FILE/WRITE; SCREEN, \"%.3f %.3f\\n\", H.X, H.Y\n";
  for (const std::string& way :
       {on + align, on + align + off + on, align + on + off + on, align + store + on + recall,
        on + align + store + off + recall + on})
    EXPECT_THAT(outcome(false, begin + way + measure), EndsWith("100.000 50.000\nstatus 0\n"))
        << way;
  EXPECT_THAT(outcome(false, begin + align + on), HasSubstr("has measured nothing since"));
}

TEST_F(RunnerFaults, ADamagedErrorTableFailsTheStart) {
  tree.write("/u/qt7/sys_data/files/comp.bin", std::string(100, '\0'));
  for (const bool window : {false, true})
    EXPECT_THAT(outcome(window, kHole),
                testing::AllOf(HasSubstr("comp.bin is damaged"), EndsWith("status 1\n")));
  expect_nothing_left();
}

TEST_F(RunnerFaults, AMistakeInTheTextLeavesNoCopyOfIt) {
  EXPECT_THAT(outcome(true, "UNITS/MM;\nMOVE/NOWHERE;1,2\n\nV1=6\n"),
              testing::MatchesRegex("p.txt:2: [^\n]*\n  MOVE/NOWHERE;1,2\nstatus 1\n"));
  EXPECT_FALSE(std::filesystem::exists(tree("/temp/p.edited.txt")));
}

class RunnerWithOwnController : public RunnerFaults {
 protected:
  RunnerWithOwnController() : RunnerFaults(true) {}
};

TEST_F(RunnerWithOwnController, NeedsAPartOnlyForTouches) {
  std::filesystem::remove(tree("/temp/p.part"));
  for (const bool window : {false, true}) {
    EXPECT_EQ(outcome(window, "FILE/WRITE; SCREEN, \"here\\n\"\n"), "here\nstatus 0\n");
    EXPECT_THAT(outcome(window, kHole), HasSubstr("describe the part in p.part\nstatus 1\n"));
  }
}

TEST_F(RunnerFaults, AnEditedTextIsKeptBesideTheGivenOne) {
  tree.write("/temp/p.edited.txt", "of an earlier run");
  FILE* run = begin(true, "AGAIN = " + std::string(kHole) + "GOTO/; AGAIN\n");
  ASSERT_TRUE(
      wait_for([&] { return tree.read("/u/tmp/traffic").find("POINT") != std::string::npos; }));
  tree.write("/u/qt7/part/P/program/llf", "V1=6\n");  // as the editor does
  kill(descendants_of(getpid()).at(1), SIGINT);
  EXPECT_THAT(rest_of(run), HasSubstr("edited lies in p.edited2.txt"));
  EXPECT_EQ(tree.read("/temp/p.edited2.txt"), "V1=6\n");
}

}  // namespace
}  // namespace qt7::test
