#include "qt7/ipc/processes/wake_signals.h"

#include <sys/time.h>

#include <csignal>

namespace qt7 {
namespace {

volatile std::sig_atomic_t arrived[NSIG];

void repeat_alarm(bool on) {
  const timeval every = {0, on ? 10000 : 0};
  const itimerval timer = {every, every};
  setitimer(ITIMER_REAL, &timer, nullptr);
}

// A signal can arrive just before the wait that it is to end, so an alarm follows until the process
// has taken note.
void take_note(int signal) {
  if (signal == SIGALRM) return;
  arrived[signal] = 1;
  repeat_alarm(true);
}

}  // namespace

void catch_signal(int signal) {
  struct sigaction action = {};
  action.sa_handler = take_note;
  sigaction(SIGALRM, &action, nullptr);
  sigaction(signal, &action, nullptr);
}

bool take_signal(int signal) {
  if (!arrived[signal]) return false;
  arrived[signal] = 0;
  bool others = false;
  for (int other = 1; other < NSIG; ++other) others |= arrived[other] != 0;
  if (!others) repeat_alarm(false);
  return true;
}

}  // namespace qt7
