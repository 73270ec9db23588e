// Statistics from the window: the header that the operator fills in, and a chart on paper.
#include <gmock/gmock.h>

#include "printplot/source/start_printers.h"
#include "qt7/ipc/messages/print_messages.h"
#include "tests/system/operator_at_window.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

class StatisticsInWindow : public OperatorAtWindow {
 protected:
  ~StatisticsInWindow() override {
    for (const int child : helpers) kill(child, SIGKILL), waitpid(child, nullptr, 0);
  }
  void connect_plotter() {
    for (const char* name : {"/u/qt7/xeq/vecplot", "/u/qt7/xeq/vecplot.exe"})
      install("dotprint", name);
    PortEntry ports[kPortEntries];
    ports[0].name = spool::kRoles[0].name;
    ports[0].connection = 'P';
    ports[0].device = "/temp/paper";
    ports[0].driver = "vecplot";
    ports[0].text = "HP-GL plotter";
    tree.write("/u/qt7/sys_data/files/uart.bin", {reinterpret_cast<char*>(ports), sizeof ports});
    helpers = StartPrinters(shell);
  }
  void start_package() {
    tree.write("/u/tallyset/VERSION", "");
    const std::string log = tree("/temp/package");
    helpers.push_back(start_program(
        "/bin/sh", {"sh", "-c", "exec " + built_program("package_stand_in") + " > " + log}));
    ASSERT_TRUE(wait_for([&] { return tree.read("/temp/package") == "ready\n"; }));
  }
  // From a pause. Where the program had stopped.
  std::string go_on_at(const char* label) {
    EXPECT_EQ(next_state(), kHasPaused);
    answer("Pause_manage", "PauseESC");
    EXPECT_EQ(next_state(), kErrAborted);
    const std::string stopped = question("ErrorRecScreen");
    EXPECT_TRUE(hands.strike_key("xerrJUMP2LINE", "Return"));
    question("jump2line_entry");
    hands.type("xjumpSEARCHTEXT", label);
    hands.press("xjumpOK");
    answer("msge_manage", "msgeOK");
    return stopped;
  }

  static constexpr int32_t kAtADesk = 2;
  std::vector<int> helpers;
};

TEST_F(StatisticsInWindow, TheHeaderReachesTheFileAndTheChartThePlotter) {
  tree.write("/u/qt7/usr_data/template/H", "LOT: @@@@@@\n");
  start_window(kAtADesk);
  connect_plotter();
  start_package();
  execute(
      "STATISTICS/NEW_PART;\nSTATISTICS/PART_HEADER; H\nB = DEFINE/POINT; 1.05, 2, 3\n"
      "REPORT/FEATURE; B, 0, X, SCREEN\nREPORT/FEATURE; B, 0, X, SCREEN\nSTATISTICS/UPDATE;\n"
      "LISTING/CHART; B, X\nENDOF/PROGRAM;\n");
  question("HeaderScreenReply");
  hands.type("aKEYIN-0", "L7");
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_TRUE(wait_for([&] { return tree.read("/temp/paper").find("PD") != std::string::npos; }));
  EXPECT_FALSE(tree.exists("/u/tallyset/DROP"));

  const auto file = std::filesystem::directory_iterator(tree("/u/qt7/part/PLATE/stat"))->path();
  const std::string dump =
      output_of(built_program("dumper") + " 21 " + file.filename().string() + " PLATE");
  for (const char* text : {"H: CurPart = PLATE", "T: text = LOT: L7", "units = MM; axis = X",
                           "1.05", "Total records = 4"})
    EXPECT_THAT(dump, HasSubstr(text));
}

// However often he goes back. What he passes over in a loop replaces nothing of the round before.
TEST_F(StatisticsInWindow, WhatIsMeasuredAgainAfterAStopCountsOnce) {
  start_window(kAtADesk);
  execute(
      "N=1\nSTATISTICS/NEW_PART;\nLOOP/START; 2\nHOLE = DEFINE/POINT; N, 0, 0\n"
      "REPORT/FEATURE; HOLE, 0, X, SCREEN\nPROGRAM/PAUSE; \"Look\"\n"
      "RIM = DEFINE/POINT; N+10, 0, 0\nREPORT/FEATURE; RIM, 0, X, SCREEN\nN=N+1\nLOOP/END;\n"
      "PROGRAM/PAUSE; \"Look\"\nSTATISTICS/UPDATE;\nENDOF/PROGRAM;\n");
  answer("PauseScreen", "xpauseOK");
  for (const char* label : {"RIM", "HOLE", "HOLE"}) {
    answer("PauseScreen", "xUSERABORT");
    go_on_at(label);
    EXPECT_EQ(next_state(), kHasContinued);
  }
  answer("PauseScreen", "xpauseOK");
  answer("PauseScreen", "xpauseOK");
  EXPECT_EQ(next_state(), kIsIdle);
  const auto file = std::filesystem::directory_iterator(tree("/u/qt7/part/PLATE/stat"))->path();
  const std::string dump =
      output_of(built_program("dumper") + " 21 " + file.filename().string() + " PLATE");
  EXPECT_THAT(dump, testing::ContainsRegex("= 1\\.0(.|\n)*= 11\\.0(.|\n)*= 3\\.0(.|\n)*= 13\\.0"
                                           "(.|\n)*Total records = 5"));
}

// The operator didn't want to wait for the first answer.
TEST_F(StatisticsInWindow, ALateAnswerIsNotTakenForThatToTheNextQuestion) {
  const auto is_asked = [] { std::this_thread::sleep_for(std::chrono::seconds(1)); };
  start_window(kAtADesk);
  start_package();
  execute(
      "STATISTICS/NEW_PART;\nB = DEFINE/POINT; 0.05, 0.07, 0\nREPORT/FEATURE; B, 0, XY, SCREEN\n"
      "STATISTICS/UPDATE;\nFILE/WRITE; SCREEN, \"sent\"\nPROGRAM/PAUSE; \"Wait\"\n"
      "F = STATISTICS/FEEDBACK; B, X\nG = STATISTICS/FEEDBACK; B, Y\n"
      "FILE/WRITE; SCREEN, \" %g\", G\nENDOF/PROGRAM;\n");
  question("PauseScreen");
  kill(helpers.back(), SIGSTOP);
  read_it();
  hands.press("xpauseOK");
  is_asked();
  send(pass_through(program, kPauseProgram));
  EXPECT_THAT(go_on_at("G"), HasSubstr("F=STATISTICS/FEEDBACK"));
  is_asked();
  kill(helpers.back(), SIGCONT);
  await_text("sent 70");
}

}  // namespace
}  // namespace qt7::test
