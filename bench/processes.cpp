// Requests to the message server and corrections of points, beside the bare queue calls. The
// servers are those of this build.
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "bench/timed.h"
#include "qt7/ipc/messages/server_client.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/comp_client.h"
#include "tests/support/build_tree.h"
#include "tests/support/key_files.h"

namespace {

constexpr int kTrips = 10'000;

// Answers every request on a queue of its own, with nothing but the system's calls.
void bare_round_trips() {
  using namespace qt7;
  MessageQueue queue(msgget(IPC_PRIVATE, 0600));
  ServerMessage message;
  const int child = fork();
  if (child == 0) {
    while (queue.receive(1, message, kForever) && queue.send(2, message)) {
    }
    _exit(0);
  }
  bench::timed("10,000 round trips with bare queue calls", 1, [&] {
    for (int i = 0; i < kTrips; ++i)
      if (!queue.send(1, message) || !queue.receive(2, message, kForever)) std::puts("lost!");
  });
  queue.remove();
  waitpid(child, nullptr, 0);
}

}  // namespace

int main() {
  using namespace qt7;
  const test::PrivateTree tree;
  const test::KeyFiles keys(tree);
  bare_round_trips();

  const int server_process = start_program(qt7::test::built_program("msgserver"), {"msgserver"});
  const int compensation = start_program(qt7::test::built_program("thermcomp"), {"thermcomp"});
  ServerClient server;
  while (!is_served(kServerKeyFile) || server.open() != 0) usleep(1000);
  bench::timed("10,000 requests to the message server", 1, [&] {
    for (int i = 0; i < kTrips; ++i) {
      ServerMessage message;
      message.code = kCountPrinters;
      if (server.send(message) || server.await(message)) std::puts("lost!");
    }
  });

  if (GetAttachedCompData() || InitCompData()) return 1;
  cv()->volcomp_switch = 1;
  bench::timed("10,000 points corrected", 1, [] {
    const double probe[3] = {};
    double point[3] = {100, 200, 300}, angle = 0;
    for (int i = 0; i < kTrips; ++i)
      if (dovolcomp(point, 0, probe, 0, point, angle)) std::puts("lost!");
  });
  kill(server_process, SIGTERM);
  kill(compensation, SIGTERM);
  while (wait(nullptr) > 0) {
  }
}
