// The message server: starts the measuring program, hands it its shared segments, passes messages
// between the processes of the system, and clears up at the end.
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/leftovers.h"
#include "qt7/ipc/processes/wake_signals.h"
#include "server/server.h"

namespace qt7::server {
namespace {

constexpr const char* kName = "MSGSERVER";

void ServerSys(Server& server) {
  const int32_t key = ipc_key(kServerKeyFile);
  if (key == -1) {
    printf("%s: Unable to create message key from %s\n", kName, kServerKeyFile.data());
    exit(0);
  }
  // A predecessor may still be shutting down.
  const bool alone = server.lock.take(kServerKeyFile, 3000);
  if (alone) {  // what is still there was left by a server that was killed
    remove_ipc_objects(kServerKeyFile);
    remove_instance_objects(0);
  }
  errno = EEXIST;
  const MessageQueue queue = alone ? MessageQueue::create(key) : MessageQueue();
  if (!queue) {
    printf("%s: Unable to create message system - errno = %d\n", kName, errno);
    exit(0);
  }
  server.post = {queue, key};
  clear_former_queues(server);
}

void set_signals() {
  // Keys typed at the terminal and ends of lines must not end the server.
  for (const int signal : {SIGHUP, SIGINT, SIGQUIT, SIGUSR1, SIGUSR2, SIGPIPE})
    std::signal(signal, SIG_IGN);
  catch_signal(SIGCHLD);
  catch_signal(SIGTERM);
}

// Somebody removed the queue; a new server may start at once.
[[noreturn]] void give_up(Server& server) {
  printf(" Have given up... Msgserver Quitting....\n");
  stop_compensation(server);
  remove_shared(server);
  server.lock.release();
  for (const char* count : {"3...\n", "2...\n", "1...\n", "0...Bye!\n"}) {
    fputs(count, stdout);
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
  exit(0);
}

// The next message. Returns without one when a signal came.
bool GetServermessage(Server& server, ServerMessage& message) {
  constexpr int kMostFailures = 3;
  for (int failures = 0;;) {
    if (server.post.receive(message, kForever)) return true;
    if (errno == EINTR || errno == ENOMSG) return false;
    printf("%s: Serious Error %d when reading msg\n", kName, errno);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    if (++failures > kMostFailures) give_up(server);
    printf(" Will try again...\n");
  }
}

}  // namespace
}  // namespace qt7::server

int main(int argc, char** argv) {
  using namespace qt7::server;
  setvbuf(stdout, nullptr, _IOLBF, 0);
  Server server;
  if (argc > 1) {
    server.shell = atoi(argv[1]);
    printf("Msgserver starting up....\n");
  }
  ServerSys(server);
  set_signals();
  for (;;) {
    qt7::ServerMessage request;
    const bool received = GetServermessage(server, request);
    handle_signals(server);
    if (received) MainLoop(server, request);
  }
}
