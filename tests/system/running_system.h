// The message server and what it starts, on a private tree, with a client that plays the operator
// shell. Waits end with a state, and fail after a limit that no sound system needs.
#pragma once
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"
#include "tests/support/build_tree.h"
#include "tests/support/key_files.h"

namespace qt7::test {

template <typename Condition>
bool wait_for(Condition holds) {
  // What follows a failure seldom comes.
  const std::chrono::seconds patience(testing::Test::HasFailure() ? 2 : 60);
  const auto end = std::chrono::steady_clock::now() + patience;
  while (!holds()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return true;
}

// What a shell command prints.
inline std::string output_of(const std::string& command) {
  std::string output;
  FILE* run = popen(command.c_str(), "r");
  for (int c; (c = fgetc(run)) != EOF;) output += static_cast<char>(c);
  pclose(run);
  return output;
}

class RunningSystem : public testing::Test {
 protected:
  RunningSystem() {
    install("thermcomp", "/u/qt7/xeq/thermcomp.exe");
    install("measuring_client", "/u/qt7/xeq/QT7.exe");
  }
  ~RunningSystem() override {
    // What the server has just started may not have its queue yet, and would outlive both.
    for (const int pid : children_) {
      if (!ProcessMark(pid).alive()) continue;
      kill(pid, SIGSTOP);
      for (const int started : started_by(pid)) kill(started, SIGKILL);
      kill(pid, SIGKILL);
    }
    for (const int pid : others_)
      if (ProcessMark(pid).alive()) kill(pid, SIGKILL);
    for (const int pid : children_) waitpid(pid, nullptr, 0);
  }

  void install(const char* program, const std::string& path) {
    std::filesystem::create_symlink(built_program(program), tree(path));
  }
  int start(const char* program, const std::vector<std::string>& arguments = {}) {
    std::vector<std::string> words = {program};
    words.insert(words.end(), arguments.begin(), arguments.end());
    const int pid = start_program(built_program(program), words);
    children_.push_back(pid);
    return pid;
  }
  int run(const char* program, const std::vector<std::string>& arguments = {}) {
    const int pid = start(program, arguments);
    children_.pop_back();
    int status = -1;
    waitpid(pid, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  static bool ended(int pid) { return !ProcessMark(pid).alive(); }
  static std::vector<int> started_by(int parent) {
    const std::string id = std::to_string(parent);
    std::ifstream children("/proc/" + id + "/task/" + id + "/children");
    return {std::istream_iterator<int>(children), {}};
  }

  int start_server() {
    const int pid = start("msgserver", {std::to_string(getpid())});
    EXPECT_TRUE(wait_for([&] {
      ServerMessage hello = request(68);
      return is_served(kServerKeyFile) && shell.open() == 0 && shell.send(hello) == 0 &&
             shell.receive(hello, 1000) == 0;
    }));
    return pid;
  }

  static ServerMessage request(int32_t code) {
    ServerMessage message;
    message.code = code;
    return message;
  }
  // The next message with this code; others are dropped.
  ServerMessage next(int32_t code) {
    ServerMessage message;
    const bool came =
        wait_for([&] { return shell.receive(message, 100) == 0 && message.code == code; });
    EXPECT_TRUE(came) << "no message " << code;
    return message;
  }
  ServerMessage ask(ServerMessage message) {
    EXPECT_TRUE(wait_for([&] { return shell.send(message) == 0; }));  // the queue may be full
    return next(message.code);
  }
  void send(ServerMessage message) { EXPECT_EQ(shell.send(message), 0); }

  static ServerMessage start_request(int32_t option_word, int32_t kind = 1) {
    ServerMessage message = request(kStartMeasuring);
    StartData start;
    start.option_word = option_word;
    start.program_kind = kind;
    message.set(start);
    message.tag = 77;
    return message;
  }
  // Until the program is idle. Its process id.
  int start_measuring(int32_t option_word = 2) {
    const ServerMessage started = ask(start_request(option_word));
    EXPECT_EQ(started.status, kDone);
    EXPECT_EQ(started.tag, 77);
    others_.push_back(started.other_pid);
    EXPECT_EQ(next(kProgramStatus).get<StatusData>().state, kIsIdle);
    return started.other_pid;
  }
  static ServerMessage pass_through(int pid, int32_t bits) {
    ServerMessage message = request(kPassThrough);
    message.other_pid = pid;
    PassThroughData data;
    data.request = bits;
    data.part = "PLATE";
    data.file_kind = "llf";
    message.set(data);
    return message;
  }
  // Nothing may be left of queues, segments and semaphores.
  void expect_nothing_left() {
    EXPECT_TRUE(wait_for([&] { return keys.in_use().empty(); })) << keys.in_use().front();
  }

  PrivateTree tree;
  KeyFiles keys{tree};
  ServerClient shell;

 private:
  std::vector<int> children_, others_;
};

}  // namespace qt7::test
