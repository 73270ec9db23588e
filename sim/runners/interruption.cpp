#include "sim/runners/interruption.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <thread>

#include "qt7/interpreter/devices/file_table.h"

namespace qt7 {
namespace {

int wake_up[2];  // a pipe from the signal's handler, which may not write files itself
pid_t owner;

void end_by(int signal) {
  ::signal(signal, SIG_DFL);
  raise(signal);
}

void tell_thread(int signal) {
  const char number = static_cast<char>(signal);
  if (getpid() != owner || write(wake_up[1], &number, 1) != 1) end_by(signal);
}

// The program may be waiting for its keyboard, whose stream is locked then: so not all streams.
void write_waiting_output() {
  for (const Device& device : files().FD)
    if (device.fd && device.mode != kReadDevice) std::fflush(device.fd);
  std::fflush(stdout);
}

void await_signal() {
  char number = 0;
  if (read(wake_up[0], &number, 1) != 1) return;
  write_waiting_output();
  end_by(number);
}

}  // namespace

void keep_output_when_interrupted() {
  owner = getpid();
  if (pipe2(wake_up, O_CLOEXEC)) return;
  std::thread(await_signal).detach();
  struct sigaction action = {};
  action.sa_handler = tell_thread;
  action.sa_flags = SA_RESTART;
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaction(signal, &action, nullptr);
}

}  // namespace qt7
