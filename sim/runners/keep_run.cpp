// Runs a command of ./run and sees to its end, whichever of its processes dies, hangs or is
// interrupted: nothing of it stays, neither a process nor a queue or segment.
//   keep_run COMMAND [ARGUMENT...]
// There are two keepers, one the child of the other, so that either may be killed too.
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <map>
#include <optional>

#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/leftovers.h"
#include "qt7/ipc/processes/process_tree.h"
#include "qt7/ipc/processes/processes.h"

namespace qt7::sim {
namespace {

constexpr timespec kLook = {0, 250'000'000};
// Time is counted in looks, so that it stands still while the whole job is stopped.
constexpr int kLooksAtStopped = 16, kLooksAfterInterrupt = 32;
constexpr int kEndLimit_ms = 1500;

bool is_machine(int pid) { return name_of_process(pid).ends_with("_machine"); }

// The servers outlast their clients, and the machine must hear the hold.
int turn_to_end(int pid) {
  const std::string name = name_of_process(pid);
  return is_machine(pid) ? 2 : name.starts_with("msgserver") || name.starts_with("thermcomp");
}

sigset_t awaited_signals() {
  sigset_t signals;
  sigemptyset(&signals);
  for (const int signal : {SIGCHLD, SIGINT, SIGTERM, SIGHUP, SIGQUIT}) sigaddset(&signals, signal);
  return signals;
}

class Keeper {
 public:
  // The outer keeper watches only the inner one, and leaves it the time to do its work.
  Keeper(int child, bool outer) : child_(child), outer_(outer) {}

  int keep() {
    const sigset_t signals = awaited_signals();
    const int patience = outer_ ? 2 * kLooksAfterInterrupt : kLooksAfterInterrupt;
    for (std::optional<int> since_interrupt; !child_has_ended();) {
      const int signal = sigtimedwait(&signals, nullptr, &kLook);
      if (signal > 0 && signal != SIGCHLD && !since_interrupt) {
        since_interrupt = 0;
        kill(child_, SIGTERM);
      }
      if (signal > 0) continue;
      look_for_stopped();
      if (since_interrupt && ++*since_interrupt == patience) kill(child_, SIGKILL);
    }
    clear_up();
    if (WIFEXITED(status_)) return WEXITSTATUS(status_);
    std::fprintf(stderr, "The run was broken off (%s)\n", strsignal(WTERMSIG(status_)));
    return 1;
  }

 private:
  bool child_has_ended() {
    int status = 0;
    for (int pid; (pid = waitpid(-1, &status, WNOHANG)) > 0;)
      if (pid == child_) return status_ = status, true;
    return false;
  }

  // The others know what to do when it has died. A silent machine is waited for, though.
  void look_for_stopped() {
    for (const int pid : outer_ ? std::vector{child_} : descendants_of(getpid())) {
      if (activity_of(pid) != Activity::kStopped) {
        stopped_for_.erase(pid);
      } else if (++stopped_for_[pid] == kLooksAtStopped) {
        std::fprintf(stderr, "%s was stopped, and %s\n", name_of_process(pid).c_str(),
                     is_machine(pid) ? "the run waits for it" : "is killed");
        if (!is_machine(pid)) kill(pid, SIGKILL);
      }
    }
  }

  static void clear_up() {
    for (const int turn : {0, 1, 2})
      for (const int pid : descendants_of(getpid()))
        if (turn_to_end(pid) == turn) end_process(pid, kEndLimit_ms);
    ServingLock server, compensation;
    if (!server.take(kServerKeyFile, 0)) return;  // another system runs in this tree
    remove_instance_objects(0);
    remove_ipc_objects(kServerKeyFile);
    if (compensation.take(kCompensationKeyFile, 0)) remove_compensation_objects();
  }

  const int child_;
  const bool outer_;
  int status_ = 0;
  std::map<int, int> stopped_for_;
};

// The child's id, or 0 in the child. Processes whose parents die become the caller's children.
int fork_kept() {
  prctl(PR_SET_CHILD_SUBREAPER, 1);
  const int child = fork();
  if (child < 0) std::perror("keep_run"), _exit(1);
  if (child == 0) prctl(PR_SET_PDEATHSIG, SIGTERM);
  return child;
}

}  // namespace
}  // namespace qt7::sim

int main(int argc, char** argv) {
  using namespace qt7::sim;
  if (argc < 2) return std::fputs("usage: keep_run COMMAND [ARGUMENT...]\n", stderr), 2;
  sigset_t signals = awaited_signals(), before;
  sigaddset(&signals, SIGPIPE);
  sigprocmask(SIG_BLOCK, &signals, &before);
  for (const bool outer : {true, false})
    if (const int child = fork_kept()) return Keeper(child, outer).keep();
  sigprocmask(SIG_SETMASK, &before, nullptr);
  execv(argv[1], argv + 1);
  std::perror(argv[1]);
  _exit(1);
}
