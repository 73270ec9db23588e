// Shows the current values of a running measuring program on a terminal, and changes none of them.
#include <sys/ipc.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "qt7/link/server/attach.h"
#include "xeq/cvmon/current_values.h"

namespace {

// Nobody sends messages of this type; asking for one tells whether the queue is still there.
bool instance_runs() {
  constexpr int kMonitor = 123;
  qt7::CtlMsg message = qt7::attachment().controller;
  return qt7::GetMsg(message, kMonitor, IPC_NOWAIT) >= 0 || errno == ENOMSG;
}

}  // namespace

int main(int, char** argv) {
  std::printf("Enter XdvName :");
  std::fflush(stdout);
  int option_word = 0;
  if (std::scanf("%d", &option_word) != 1) {
    std::printf("%s needs the measuring program's option word, a decimal number\n", argv[0]);
    return -1;
  }
  if (const int error = qt7::GetAttachedSys(option_word)) {
    std::printf("%s failed to attach to the status segment: error = %d\n", argv[0], error);
    return error;
  }
  if (qt7::attachment().controller.queue < 0) {
    std::printf("%s failed to attach to MsghSys: error = -1\n", argv[0]);
    return -1;
  }
  std::printf("\033[2J\n");
  for (; instance_runs(); sleep(1)) {
    int row = 0;
    for (const std::string& line : qt7::current_values(*qt7::cv()))
      std::printf("\033[%d;0H%s\033[0K\n", ++row, line.c_str());
    std::fflush(stdout);
  }
  std::printf("Message system disappeared!!!\n");
  return -1;
}
