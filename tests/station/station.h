// An installed station whose folder has blanks, quotes and a dollar in its name, and an operator
// who presses a button until it has its effect.
#pragma once
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/prctl.h>

#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/ipc/screen_journal.h"
#include "sim/operator/hands.h"
#include "sim/operator/shell.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/pictures.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {

class Station : public RunningSystem {
 protected:
  Station() {
    prctl(PR_SET_CHILD_SUBREAPER, 1);  // so that whatever is left can be found
    copy_settings(tree);
    copy_vocabulary(tree);
    std::filesystem::copy(build_path("station/u"), tree("/u"),
                          std::filesystem::copy_options::recursive);
    install_programs(
        {"qyd", "msgserver", "prtalert", "VRXQT7", "vrxportpump", "vrxctllink", "dotprint"});
    for (const std::string name : {"xstop", "KILL_MSGSERVER", "KILL_QT7IPC"})
      install(name.c_str(), "/usr/bin/" + name);
    std::filesystem::create_directory_symlink(".", tree("/a 'b\" $c"));
    setenv("QT7_ROOT", tree("/a 'b\" $c").c_str(), 1);
    setenv(kJournalVariable, tree("/journal").c_str(), 1);
    tree.write("/examples/waits.txt",
               "PROGRAM/PAUSE; \"Turn the part\"\nA = STEP/STATE; OFF\nGOTO/; A\n");
  }
  ~Station() override {
    for (const int pid : descendants_of(getpid()))
      if (!is_neighbour(pid)) kill(pid, SIGKILL);
  }
  // Programs of the display, which the station didn't start.
  static bool is_neighbour(int pid) {
    const std::string name = name_of_process(pid);
    return name == "Xvfb" || name == "openbox" || name == "xterm" || name == "cat";
  }

  void install_programs(const std::vector<std::string>& names) {
    for (const std::string& name : names)
      for (const std::string& path : {"/u/qt7/xeq/" + name, "/u/qt7/xeq/" + name + ".exe"})
        std::filesystem::remove(tree(path)), install(name.c_str(), path);
  }

  // On the simulated machine.
  void start_station(std::vector<std::string> options = {}) {
    options.push_back(tree("/examples"));
    runner = start("run_shell", options);
  }
  void start_off_line() {
    runner = start("qyd");
    ASSERT_TRUE(wait_for([&] { return hands->sees("captions"); }));
  }

  // Until the shell has been found asleep several times in a row. While it is at work it drops a
  // press, or acts on it later.
  void rest(const std::function<bool()>& enough = [] { return false; }) {
    const int shell = process_named("qyd");
    const std::string file = "/proc/" + std::to_string(shell ? shell : runner) + "/stat";
    int asleep = 0;
    wait_for([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      char state = 0;
      std::string skipped;
      std::ifstream(file) >> skipped >> skipped >> state;
      asleep = state == 'S' ? asleep + 1 : 0;
      return asleep == kLooks || enough();
    });
  }
  static constexpr int kLooks = 6;

  void press(const char* button, const std::function<bool()>& has_effect) {
    const auto pressed = [&] {
      if (has_effect()) return true;
      hands->press(button);
      rest(has_effect);
      return has_effect();
    };
    ASSERT_TRUE(wait_for(pressed)) << button;
  }
  void press(const char* button, const char* opens) {
    press(button, [&] { return hands->sees(opens); });
  }
  void choose(const char* main_button, const char* option) {
    press(main_button, option);
    rest();
    hands->press(option);
  }
  void await(const char* name, bool seen = true) {
    ASSERT_TRUE(wait_for([&] { return hands->sees(name) == seen; })) << name;
  }
  // The dialog is the newest window, and the work window's buttons have the same names.
  void answer(const char* button) {
    await("msg");
    rest();
    ASSERT_TRUE(hands->press(std::string("msg/") + button));
  }

  bool controller_heard(const char* text) {
    return tree.read("/u/tmp/traffic").find(text) != std::string::npos;
  }
  void begin_homing(const char* command = "> AUTZER") {
    press("Qyd2", "msg");
    picture("shell_homing_question");
    answer("BigOK");
    ASSERT_TRUE(wait_for([&] { return controller_heard(command); }));
  }
  void load_first_part() {
    press("Qyd3", "load");
    picture("shell_load");
    press("BigOK", "captions");
  }
  void execute() {
    choose("Qyd4", "QydExecute");
    picture("shell_execute");
    press("BigOK", "captions");
  }
  void end_system() {
    choose("Qyd5", "QydExit");
    picture("shell_pause");
    press("BigOK", "msg");
    answer("BigOK");
    expect_clean_end();
  }

  int process_named(const std::string& name) {
    for (const int pid : descendants_of(getpid()))
      if (name_of_process(pid) == name && !ended(pid)) return pid;
    return 0;
  }
  void expect_clean_end() {
    int status = -1;
    ASSERT_TRUE(wait_for([&] { return waitpid(runner, &status, WNOHANG) != 0; }));
    EXPECT_EQ(status, 0);
    std::string left;
    EXPECT_TRUE(wait_for([&] {
      left.clear();
      for (const int pid : descendants_of(getpid()))
        if (!ended(pid) && !is_neighbour(pid)) left += name_of_process(pid) + " ";
      return left.empty();
    })) << left;
    expect_nothing_left();
  }

  void guard(int function, AccessLevel level) {
    PWbin table;
    ReadPWfile(table);
    table.levels[function] = 1 << level;
    table.ask_mode[function] = kAlwaysAsk;
    ASSERT_EQ(WritePWfile(table), 0);
  }

  std::optional<sim::VirtualDisplay> display{std::in_place};
  std::optional<sim::Hands> hands{std::in_place};
  int runner = 0;
};

}  // namespace qt7::test
