#include "sim/runners/simulated_machine.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "qt7/foundation/paths.h"

namespace qt7::sim {

SimulatedMachine::~SimulatedMachine() {
  if (events_ >= 0) close(events_);
  if (process_ <= 0) return;
  kill(process_, SIGTERM);
  kill(process_, SIGCONT);
  waitpid(process_, nullptr, 0);
}

bool SimulatedMachine::start(const std::string& program, std::vector<std::string> options) {
  const std::string path =
      std::filesystem::read_symlink("/proc/self/exe").replace_filename(program);
  options.insert(options.begin(),
                 {program, "--ends-with-input", "--log", real_path("/u/tmp/traffic")});
  std::vector<char*> words;
  for (std::string& option : options) words.push_back(option.data());
  words.push_back(nullptr);

  int events[2], said[2];
  if (pipe2(events, O_CLOEXEC) || pipe2(said, O_CLOEXEC)) return false;
  process_ = fork();
  if (process_ == 0) {
    setsid();
    dup2(events[0], STDIN_FILENO);
    dup2(said[1], STDOUT_FILENO);
    execv(path.c_str(), words.data());
    std::perror(path.c_str());
    _exit(1);
  }
  close(events[0]);
  close(said[1]);
  events_ = events[1];
  char first = 0;  // of "ready"
  const bool ready = read(said[0], &first, 1) == 1;
  close(said[0]);
  return ready;
}

void SimulatedMachine::tell(std::string_view event) const {
  if (events_ >= 0) dprintf(events_, "%.*s\n", static_cast<int>(event.size()), event.data());
}

}  // namespace qt7::sim
