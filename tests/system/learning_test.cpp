// The real measuring program learns, with an operator's clicks and keys.
#include <gmock/gmock.h>

#include <csignal>
#include <fstream>

#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;

class LearningInWindow : public LearnSitting {
 protected:
  // Its macro may ask before the window does.
  void learn() {
    start_window(kAtADesk);
    request_learning();
  }
};

TEST_F(LearningInWindow, AProgramIsLearnedAndStoredScreenshot) {
  write_macro("LEARN.MAC", "#GOTO NOWHERE\n");
  learn();
  EXPECT_THAT(question("msge_manage"), AllOf(HasSubstr("LEARN[1]"), HasSubstr("#GOTO NOWHERE")));
  EXPECT_TRUE(hands.press("msgeOK"));
  question("learn_entry");
  picture("learn-window");
  press_until_seen("mainKEY", "keyIN");
  question("keyboard");
  hands.type("keyIN", "width = 12.5");
  EXPECT_EQ(question("keyboard"), "OK");
  hands.type("keyIN", "ENDOF/PROGRAM;");
  EXPECT_EQ(next_state(), kIsIdle);
  EXPECT_THAT(tree.read(kText),
              AllOf(HasSubstr("WIDTH      = 12.5\n"), HasSubstr("ENDOF/PROGRAM")));
  EXPECT_EQ(tree.read(std::string(kText) + ".000"), "OLD = 1\n");
}

// Each block of docs/macros.md that is marked with a file's name; that of a picture is the command
// that draws it.
TEST_F(LearningInWindow, ThePageOfTheGuideMeasuresItsRingScreenshot) {
  const std::filesystem::path own = tree("/u/qt7/usr_data"), shipped = tree("/u/qt7/def_data");
  std::ifstream guide(source_path("docs/macros.md"));
  const std::regex file_name("```([A-Z0-9]+\\.([A-Z]{3}))");
  std::smatch name;
  for (std::string mark; std::getline(guide, mark);) {
    if (!std::regex_match(mark, name, file_name)) continue;
    std::string text;
    for (std::string line; std::getline(guide, line) && line != "```";) text += line + '\n';
    const std::string kind = name[2];
    const std::filesystem::path folder = kind == "ICN"                    ? "icon"
                                         : kind == "HLP" || kind == "IDX" ? "help/english"
                                                                          : "macro/english";
    create_directories(own / folder);
    if (kind == "IDX") copy_file(shipped / folder / name[1].str(), own / folder / name[1].str());
    if (kind == "ICN")
      EXPECT_EQ(std::system(("cd " + (own / folder).string() + " && " + text).c_str()), 0);
    else
      std::ofstream(own / folder / name[1].str(), std::ios::app) << text;
  }
  learn_at_machine();
  press_until_seen("menu_B9", "SETTINGS");
  press_until_seen("pageICON3", "OURS");
  picture("own-page");
  press_until_seen("mainHELP", "helpOK");
  picture("own-help");
  press_until_seen("helpOK", "helpOK", false);
  press_until_seen("pageICON0", "autoESC");
  show_the_machine({"50 40 -5  1 0 0", "50 40 -5  0 1 0", "50 40 -5  -1 0 0"});
  press("autoOK");
  let_it_measure();
  press("MEAS_OK");
  await("res_entry", "20.000");
  press("resOK");
  await_sight("resOK", false);
  EXPECT_THAT(end_learning(),
              testing::ContainsRegex("CIR1 = GEOM/CIRCLE;.*REPORT/FEATURE; CIR1, XYD"));
}

TEST_F(LearningInWindow, AKeyedLineKeepsAllValuesOrIsRefused) {
  learn_at_desk();
  const std::string line = R"(T = CAD/TEXT; , , , , 1, 2, 3, "%.1f", 5)";
  Learner::learn(line);
  key_in(R"(S = STRING/FORMAT; "%d", 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17)");
  EXPECT_THAT(await("keyboard"), HasSubstr("or give at most 17"));
  EXPECT_THAT(end_learning(), HasSubstr(line + "\n"));
}

TEST_F(LearningInWindow, TheEndOfALoopNeedsItsStart) {
  learn_at_desk();
  key_in("LOOP/END;");
  EXPECT_THAT(await("arg_popup"), HasSubstr("No loop has been started"));
  press("argESC");
  await("keyboard");
  for (const char* line : {"LOOP/START; 3", "A = 1", "LOOP/END;"}) Learner::learn(line);
  EXPECT_THAT(end_learning(), HasSubstr("LOOP/START; 3\nA = 1\nLOOP/END;\nENDOF"));
}

TEST_F(LearningInWindow, AtADeskAMoveToHereAsksWhereThatIsScreenshot) {
  learn_at_desk();
  choose(kMeasuring, "MOVES", "MOVES");
  press_icon("MOVES", "MEAS_MOVE", "argOK");
  EXPECT_EQ(await("arg_popup"), "MOVE/PROBE;");
  picture("move-at-a-desk");
  for (const char* field : {"fdkeybd-0", "fdkeybd-1", "fdkeybd-2"}) fill(field, "7");
  press("argOK");
  await_sight("argOK", false);
  EXPECT_THAT(end_learning(), HasSubstr("MOVE/PROBE; 7, 7, 7\n"));
}

TEST_F(LearningInWindow, WhatGoesToTheScreenIsShownWhenItsStepEndsScreenshot) {
  write_macro("LEARN.MAC",
              "FILE/WRITE; SCREEN, \"%d apples\\n\", 3\nFILE/WRITE; SCREEN, \"and pears\"\n");
  learn_at_desk();
  EXPECT_EQ(read_written_text(), "3 apples\nand pears");
  choose(kTips, "TIP_LIST", "argOK");
  await("arg_popup");
  fill("fdkeybd-0", "?");
  press("argOK");
  EXPECT_THAT(await("msg_manage"), HasSubstr("Tips in file"));
  picture("tips-listed");
  press("msgOK");
  await_sight("msgOK", false);
  EXPECT_THAT(end_learning(), HasSubstr("QUALIFY/LIST;"));
}

TEST_F(LearningInWindow, APullDownRunsAMacroScreenshot) {
  write_macro("LEARN.MAC", "#SET %MENUAB , POWER\n");
  learn();
  question("learn_entry");
  // Menus follow the real pointer.
  const auto click = [](const std::string& name) {
    output_of("xdotool search --name '^" + name + "$' mousemove --window %1 10 10 click 1");
  };
  click("menu_A5");
  EXPECT_TRUE(wait_for([&] { return hands.sees("menu_APANE5"); }));
  picture("pull-down");
  click("menu_APANE5");  // its first entry
  EXPECT_EQ(question("inputscreen"), "The part program");
}

TEST_F(LearningInWindow, ALoopingMacroObeysTheServer) {
  write_macro("LEARN.MAC", "#AGAIN\nUNITS/MM;\n#GOTO AGAIN\n");
  learn();
  EXPECT_TRUE(wait_for([&] { return tree.exists(std::string(kText) + ".R"); }));
  send(pass_through(program, kTerminateProgram));
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(LearningInWindow, ALoopingMacroObeysASignal) {
  write_macro("LEARN.MAC", "#INPUT\n#ENDINPUT\n#AGAIN\n#GOTO AGAIN\n");
  learn();
  question("inputscreen");
  question("learn_entry");
  hands.press("aOK");
  kill(program, SIGINT);
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
}

TEST_F(LearningInWindow, AnErrorInTheStartMacroIsFatalAndHasItsPlace) {
  write_macro("QT7.MAC", "!\n#ITEM NOSUCH / ;\n");
  start_server();
  program = ask(start_request(kAtADesk, own ? kOwnServo : kVarel)).other_pid;
  EXPECT_THAT(question("msge_manage"), AllOf(HasSubstr("FATAL..QT7.MAC[2]"), HasSubstr("#ITEM")));
  hands.press("msgeOK");
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
}

TEST_F(LearningInWindow, APartHeaderIsFilledInScreenshot) {
  start_window(kAtADesk);
  tree.write("/u/qt7/usr_data/template/H", "BY: @@@@@@\nPART: @@@@@@\n");
  execute("FILE/PART_HEADER; H\nFILE/PART_HEADER; H\nENDOF/PROGRAM;\n");
  EXPECT_EQ(question("HeaderScreenReply"), "BY: @@@@@@\nPART: @@@@@@\n");
  hands.type("aKEYIN-0", "A@B");
  picture("part-header");
  hands.type("aKEYIN-1", "P1");
  question("HeaderScreenReply");
  EXPECT_EQ(written, "BY: A@B   \nPART: P1    \n");
  EXPECT_TRUE(wait_for([&] { return !hands.press("aESC"); }));
  expect_to_stop_with(kErrAborted);
}

}  // namespace
}  // namespace qt7::test
