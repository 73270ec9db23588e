// The end of the system: every party is told, waited for as long as it lives and a limit allows,
// and all shared objects are removed.
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "server/server.h"

namespace qt7::server {
namespace {

using Clock = std::chrono::steady_clock;

// Serves requests until the condition holds.
template <typename Condition>
void serve_until(Server& server, int seconds, Condition done) {
  const auto end = Clock::now() + std::chrono::seconds(seconds);
  while (!done() && Clock::now() < end) {
    ServerMessage request;
    const bool received = server.post.receive(request, 20);
    handle_signals(server);
    if (received) MainLoop(server, request);
  }
}

bool gone(int pid) { return !ProcessMark(pid).alive(); }

void tell(Server& server, const ProcessMark& program, int32_t code) {
  if (program.alive()) notify(server, program.pid(), code);
}

// kFlush, kGoOn, or 0 when nobody answers.
int ask_operator(Server& server, int32_t tag, std::string_view text) {
  server.operator_answer = 0;
  if (gone(server.error_window)) return 0;
  ServerMessage question;
  question.tag = server.question = tag;
  StatusData data;
  data.text = text;
  question.set(data);
  notify(server, server.error_window, kAskOperator, question);
  serve_until(server, 120,
              [&] { return server.operator_answer != 0 || gone(server.error_window); });
  server.question = 0;
  return server.operator_answer;
}

// What is queued gets printed unless the operator says otherwise.
void drain_printers(Server& server) {
  if (is_printing(server)) {
    if (ask_operator(server, spool::kQueuesQuestion, "Print Queues not empty\nFlush or Process?") ==
        kFlush) {
      FlushPrintQue(server, -1);
    } else {
      printf("Waiting for print/plot queues to drain...\n");
      serve_until(server, 600, [&] { return !is_printing(server); });
    }
  }
  for (PrintQueue& queue : server.printing.printer) {
    if (!queue.open()) continue;
    printf("Closing down %s...\n", queue.role.name);
    const std::string file = queue.current.get<PrintData>().requested_file.str();
    if (queue.busy && !file.empty()) printf(" After this file is printed: %s\n", file.c_str());
    notify(server, queue.driver, kClose);
    serve_until(server, queue.busy ? 600 : 10, [&] {
      release_dead_printers(server);
      return !queue.open();
    });
  }
  FlushPrintQue(server, -1);  // of printers without a driver
}

void close_statistics(Server& server) {
  Auxiliary& package = server.statistics();
  const auto ended = [&] { return !package.program.alive(); };
  if (ended()) return;
  printf("Closing down Tallyset...\n");
  server.pending_requests = -1;
  tell(server, package.program, kCloseStatistics);
  serve_until(server, 10, [&] { return ended() || server.pending_requests >= 0; });
  const bool process = server.pending_requests > 0 &&
                       ask_operator(server, spool::kStatisticsQuestion,
                                    "Flush Tallyset requests\norContinue to process?") == kGoOn;
  tell(server, package.program, process ? kProcessStatistics : kFlushStatistics);
  serve_until(server, 60, ended);
}

void CloseOtherStuff(Server& server) {
  drain_printers(server);
  close_statistics(server);
}

}  // namespace

void CloseServer(Server& server, const ServerMessage& request) {
  server.stopping = true;
  reply(server, request, kDone);
  const Slot& slot = server.slot;
  if (slot.in_use) {
    ServerMessage kill;
    PassThroughData data;
    data.request = kGentleKill;
    kill.set(data);
    notify(server, slot.owner.pid(), kPassThrough, kill);
  }
  for (Auxiliary& auxiliary : server.auxiliaries)
    if (&auxiliary != &server.statistics())
      tell(server, auxiliary.program, auxiliary.stop ? auxiliary.stop : 28);
  CloseOtherStuff(server);
  if (server.error_window) notify(server, server.error_window, kClose);

  serve_until(server, 2, [&] {
    close_dead_instance(server);
    bool all_gone = !slot.in_use && gone(server.error_window);
    for (const Auxiliary& auxiliary : server.auxiliaries) all_gone &= !auxiliary.program.alive();
    return all_gone;
  });
  stop_compensation(server);
  serve_until(server, 3, [&] { return server.compensation_child == 0; });
  if (server.compensation_child) {  // it doesn't answer
    kill(server.compensation_child, SIGKILL);
    serve_until(server, 1, [&] { return server.compensation_child == 0; });
  }
  if (server.shell) {
    ServerMessage last;
    last.status = kServerLeaves;
    notify(server, server.shell, kClose, last);
  }
  // What isn't read now goes with the queue.
  serve_until(server, 1, [&] {
    const auto has_read = [&](int pid) { return gone(pid) || !server.post.has_unread(pid); };
    return has_read(server.shell) && has_read(request.pid);
  });
  CleanUp(server);
}

void CleanUp(Server& server) {
  FlushPrintQue(server, -1);
  remove_shared(server);
  exit(0);
}

void remove_shared(Server& server) {
  if (server.slot.in_use) RemDv(server, server.slot.owner.pid());
  RemCtllinkMess(server);
  server.post.queue().remove();
}

}  // namespace qt7::server
