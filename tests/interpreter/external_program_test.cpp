// Programs that a part program starts: what they are given, and when they count as not started.
#include "qt7/interpreter/commands/external_program.h"

#include <chrono>
#include <cstdlib>
#include <thread>

#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "tests/interpreter/requests.h"
#include "tests/support/key_files.h"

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
  cv()->resolution[0][0] = 2;  // of millimetres, not of the counters
  const struct {
    const char *command, *arguments;
  } cases[] = {
      {"EXEC/EXTERNAL; SHOW, SHELL, ABC, 2*3", "<ABC><2*3>"},
      {"EXEC/EXTERNAL; SHOW, SHELL, @S, @2*3, @NONE", "<a b;touch /u/tmp/x $HOME><6.00><@NONE>"},
      {"EXEC/EXTERNAL; SHOW, SHELL, \"two words\", B", "<two words><B>"},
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
  const auto goes_on = [this] {
    EXPECT_EQ(shown(), "nothing");
    tree.write("/u/tmp/go", "");
    for (int i = 0; i < 1000 && !fs::exists(tree(kShown)); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(shown(), "<END>");
    fs::remove(tree("/u/tmp/go"));
  };
  ASSERT_EQ(line(7, "EXEC/EXTERNAL; WAITS, BACKGROUND"), 0);
  goes_on();
  // The operator ends the run that waits for it.
  reset_events();
  MessageState(true);
  AbortableWork run;
  run.abort();
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; WAITS, SHELL"), kErrAborted);
  MessageState(false);
  goes_on();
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

// The test plays the server, whose answers wait already.
TEST_F(ExternalPrograms, AreLeftToTheHelperThatRuns) {
  const KeyFiles keys{tree};
  const MessageQueue queue = MessageQueue::create(ipc_key(kServerKeyFile));
  ServingLock lock;
  ASSERT_TRUE(lock.take(kServerKeyFile, 0));
  ASSERT_EQ(attachment().server.open(), 0);
  reset_events();
  MessageState(true);
  const auto answer = [&](int32_t code, int32_t status) {
    ServerMessage message;
    message.code = code;
    message.status = status;
    EXPECT_TRUE(queue.send(getpid(), message));
  };
  tree.write("/u/tmp/ZSPAWNHELP", "");
  answer(54, kDone);
  EXPECT_EQ(Loadspawnhelp(), 0);
  answer(52, kDone);
  answer(53, kDone);
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; SHOW, SHELL, A"), 0);
  EXPECT_EQ(shown(), "nothing");
  EXPECT_THAT(tree.read("/u/tmp/spawnhelp"), testing::EndsWith("/shell/SHOW\nA\n"));
  ServerMessage request;
  for (const int32_t code : {54, 52}) {
    ASSERT_TRUE(queue.receive(ipc_key(kServerKeyFile), request, 0));
    EXPECT_EQ(request.code, code);
  }
  EXPECT_EQ(request.data[0], kInShell);
  EXPECT_EQ(request.data.data() + 4, tree("/u/tmp/spawnhelp"));

  const auto ask = [&](int32_t request) {
    ServerMessage message;
    message.code = kPassThrough;
    PassThroughData data;
    data.request = request;
    message.set(data);
    EXPECT_TRUE(queue.send(getpid(), message));
  };
  cv()->LearnMode = kExecuteMode;
  ask(kPauseProgram);
  answer(52, kDone);
  answer(53, kDone);
  ask(kContinueProgram);
  const std::string word = "A";
  EXPECT_TRUE(Usespawnhelp(kInShell, {&word, 1})) << "ended during a pause";
  {
    AbortableWork run;
    run.abort();
    EXPECT_TRUE(Usespawnhelp(kInShell, {&word, 1})) << "isn't started once more";
  }

  answer(52, kNotFound);  // it has died
  EXPECT_EQ(line(7, "EXEC/EXTERNAL; SHOW, SHELL, B"), 0);
  EXPECT_EQ(shown(), "<B>");
  answer(55, kDone);
  EXPECT_EQ(Unloadspawnhelp(), 0);
  EXPECT_EQ(Unloadspawnhelp(), 0) << "asks nobody";
  attachment().server = {};
}

}  // namespace
}  // namespace qt7::test
