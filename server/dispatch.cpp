// Which handler serves a request.
#include <sys/wait.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <iterator>

#include "qt7/ipc/processes/wake_signals.h"
#include "server/server.h"

namespace qt7::server {
namespace {

bool serve_auxiliary(Server& server, const ServerMessage& request) {
  for (Auxiliary& auxiliary : server.auxiliaries) {
    const int32_t code = request.code;
    if (code == auxiliary.start)
      StartAuxiliary(server, auxiliary, request);
    else if (code == auxiliary.up || code == auxiliary.ended)
      PidStatus(server, auxiliary, request);
    else if (code == auxiliary.command || (auxiliary.stop && code == auxiliary.stop))
      CmdToPid(server, auxiliary, request);
    else if (code == auxiliary.message)
      CmdFromPid(server, request);
    else
      continue;
    return true;
  }
  return false;
}

bool starts_program(const Server& server, int32_t code) {
  return code == kOpenInstance || code == kStartMeasuring || code == 24 ||
         std::any_of(std::begin(server.auxiliaries), std::end(server.auxiliaries),
                     [code](const Auxiliary& auxiliary) { return auxiliary.start == code; });
}

}  // namespace

void reply(Server& server, const ServerMessage& request, int32_t status, ServerMessage answer) {
  answer.status = status;
  notify(server, request.pid, request.code, answer);
}

bool notify(Server& server, int pid, int32_t code, ServerMessage notice) {
  notice.pid = pid;
  notice.code = code;
  return server.post.send(pid, notice);
}

void MainLoop(Server& server, const ServerMessage& request) {
  if (server.stopping && starts_program(server, request.code))
    return reply(server, request, kNotStarted);
  if (serve_auxiliary(server, request)) return;
  switch (request.code) {
    case kEndAtOnce:
      _Exit(0);
    case kOpenInstance:
      return OpenDalvo(server, request);
    case kClose:
      return CloseDalvo(server, request);
    case kInstanceExists:
      return SysStat(server, request);
    case kAttachInstance:
      return AttachDalvo(server, request);
    case kStartMeasuring:
      return ForkDalvo(server, request);
    case kPassThrough:
      return PassThru(server, request);
    case kProgramStatus:
      return ReturnStat(server, request);
    case 24:
      return ExecCpad(server, request);
    case kAskOperator:
      server.error_window = request.pid;
      return tell_lost_by_former(server);
    case kStatisticsPending:
      server.pending_requests = request.tag;
      return;
    case kRegisterShell:
      server.shell = request.pid;
      return;
    case kStopSystem:
      if (server.stopping) return reply(server, request, kDone);
      CloseServer(server, request);
    case 0:
    case 68:
    case 69:
      return reply(server, request, kUnknownCode);
  }
  const bool answers = request.code == kFlush || request.code == kGoOn;
  if (answers && server.question && request.tag == server.question)
    server.operator_answer = request.code;
  else if (!serve_printing(server, request) && (request.code < kEndAtOnce || request.code > 77))
    reply(server, request, kUnknownCode);
}

void handle_signals(Server& server) {
  if (take_signal(SIGCHLD))
    for (int pid; (pid = waitpid(-1, nullptr, WNOHANG)) > 0;) child_ended(server, pid);
  if (take_signal(SIGTERM)) {
    stop_compensation(server);
    CleanUp(server);
  }
}

}  // namespace qt7::server
