// Programs that a part program starts: what they are given, and when they count as not started.
#include "qt7/interpreter/external_program.h"

#include <chrono>
#include <cstdlib>
#include <thread>

#include "tests/interpreter/requests.h"

namespace qt7::test {
namespace {

namespace fs = std::filesystem;

constexpr const char* kShown = "/u/tmp/shown";

class ExternalPrograms : public Requests {
 protected:
  ExternalPrograms() {
    for (const char* name : {"DISPLAY", "XXTERM", "XXTERMPATH", "XXTERMSWITCH"}) unsetenv(name);
    fs::create_directories(tree("/u/tmp"));
    install("SHOW",
            "#!/bin/sh\nprintf '<%s>' \"$@\" > \"$QT7_ROOT/u/tmp/part\"\n"
            "mv \"$QT7_ROOT/u/tmp/part\" \"$QT7_ROOT/u/tmp/shown\"\n");
    EXPECT_EQ(compile("! nothing\n"), 0);
    cv()->decimals = 3;
  }
  ~ExternalPrograms() override {
    for (const char* name : {"XXTERM", "XXTERMPATH", "XXTERMSWITCH"}) unsetenv(name);
  }

  void install(const std::string& name, const std::string& text, bool executable = true) {
    const std::string path = "/u/qt7/usr_data/shell/" + name;
    fs::create_directories(tree("/u/qt7/usr_data/shell"));
    tree.write(path, text);
    if (executable) fs::permissions(tree(path), fs::perms::owner_all);
  }
  std::string shown() {
    const std::string text = fs::exists(tree(kShown)) ? tree.read(kShown) : "nothing";
    fs::remove(tree(kShown));
    return text;
  }
};

TEST_F(ExternalPrograms, GetTheirArgumentsAsWordsOfTheirOwn) {
  ASSERT_EQ(line(7, "S = \"a b;touch /u/tmp/x $HOME\""), 0);
  ASSERT_EQ(line(7, "P = \"SHOW\""), 0);
  const struct {
    const char *command, *arguments;
  } cases[] = {
      {"EXEC/EXTERNAL; SHOW, SHELL, ABC, 2*3", "<ABC><2*3>"},
      {"EXEC/EXTERNAL; SHOW, SHELL, @S, @2*3, @NONE", "<a b;touch /u/tmp/x $HOME><6.000><@NONE>"},
      {"EXEC/EXTERNAL; @P, SHELL", "<>"},
      {"EXEC/EXTERNAL; SHOW, TERMINAL, @S", "<a b;touch /u/tmp/x $HOME>"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(line(7, c.command), 0) << c.command;
    EXPECT_EQ(shown(), c.arguments) << c.command;
  }
}

TEST_F(ExternalPrograms, ThatCannotStartAreErrors) {
  install("PLAIN", "text\n", false);
  install("STRANGE", "#!/no/such/interpreter\n");
  install("FAILS", "#!/bin/sh\nexit 3\n");
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; MISSING, SHELL"), -90);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; PLAIN, SHELL"), -113);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; STRANGE, SHELL"), -113);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; FAILS, SHELL"), 0);  // its own affair
  setenv("XXTERM", "term", 1);
  setenv("XXTERMPATH", "/no/such/terminal", 1);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; SHOW, TERMINAL"), -113);
}

TEST_F(ExternalPrograms, RunInTheChosenTerminal) {
  install("TERM", "#!/bin/sh\n[ \"$1\" = -e ] && shift && exec \"$@\"\n");
  setenv("XXTERM", "term", 1);
  setenv("XXTERMPATH", "/u/qt7/usr_data/shell/TERM", 1);
  setenv("XXTERMSWITCH", "-e", 1);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; SHOW, TERMINAL, A"), 0);
  EXPECT_EQ(shown(), "<A>");
}

TEST_F(ExternalPrograms, RunBesideTheProgram) {
  install("WAITS",
          "#!/bin/sh\nwhile [ ! -f \"$QT7_ROOT/u/tmp/go\" ]; do sleep 0.01; done\n"
          "exec \"$QT7_ROOT/u/qt7/usr_data/shell/SHOW\" END\n");
  ASSERT_EQ(line(7, "EXEC/EXTERNAL; WAITS, BACKGROUND"), 0);
  EXPECT_EQ(shown(), "nothing");
  tree.write("/u/tmp/go", "");
  for (int i = 0; i < 1000 && !fs::exists(tree(kShown)); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_EQ(shown(), "<END>");
}

// No server answers here, so the program is started directly.
TEST_F(ExternalPrograms, StartWithoutTheHelperThatWasAskedFor) {
  tree.write("/u/tmp/ZSPAWNHELP", "");
  EXPECT_NE(Loadspawnhelp(), 0);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; SHOW, SHELL, A"), 0);
  EXPECT_EQ(shown(), "<A>");
  EXPECT_EQ(tree.read("/u/tmp/spawnhelp").substr(0, 3), "-w\n");
  Unloadspawnhelp();
}

}  // namespace
}  // namespace qt7::test
