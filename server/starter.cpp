// Starts the programs that clients ask for, and carries messages between them.
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>

#include "qt7/foundation/paths.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/leftovers.h"
#include "server/server.h"

namespace qt7::server {
namespace {

bool CheckFile(const std::string& path) { return file_exists(path); }

bool is_executable(const std::string& path) {
  struct stat file;
  return stat(real_path(path).c_str(), &file) == 0 && (file.st_mode & 0111) != 0;
}

// Says on standard error what is wrong with the program.
bool can_start(const std::string& path) {
  if (!CheckFile(path)) {
    fprintf(stderr, "ERROR: %s does not exist\n", path.c_str());
    return false;
  }
  if (is_executable(path)) return true;
  fprintf(stderr, "ERROR: %s not executable\n", path.c_str());
  return false;
}

// A process id of 0 when the program can't be started.
int start_announced(const char* name, const std::string& path,
                    const std::vector<std::string>& arguments) {
  fprintf(stderr, "\n\nPlease wait, starting %s...\n\n", name);
  if (!can_start(path)) return 0;
  const int pid = start_program(path, arguments);
  if (pid > 0) return pid;
  perror("msgserver/fork");
  return 0;
}

void pass_on(Server& server, int pid, ServerMessage message) {
  notify(server, pid, message.code, message);
}

// Under the lock that a starting compensation server waits for.
void remove_killed_compensation() {
  ServingLock lock;
  if (lock.take(kCompensationKeyFile, 0)) remove_compensation_objects();
}

void answer_waiting(Server& server, Auxiliary& auxiliary, int32_t status) {
  ServerMessage answer;
  answer.other_pid = status == kDone ? auxiliary.program.pid() : 0;
  answer.status = status;
  for (const int pid : auxiliary.waiting) notify(server, pid, auxiliary.start, answer);
  auxiliary.waiting.clear();
}

}  // namespace

void ForkDalvo(Server& server, const ServerMessage& request) {
  server.waiting_for_open = 0;
  close_dead_instance(server);
  const Slot& slot = server.slot;
  ServerMessage answer;
  answer.tag = request.tag;
  if (slot.in_use && slot.requester == request.pid) {
    answer.other_pid = slot.owner.pid();
    return reply(server, request, kDone, answer);
  }
  if (!slot.in_use || !server.compensation_child) {  // else the open instance needs its settings
    stop_compensation(server);                       // the new one begins with fresh settings
    server.compensation_child =
        start_announced("thermcomp", "/u/qt7/xeq/thermcomp.exe", {"thermcomp.exe", std::string()});
  }

  const StartData start = request.get<StartData>();
  if (start.program_kind < 1 || start.program_kind > 3)
    return reply(server, request, kNotStarted, answer);
  const std::string name = start.program_kind == 3 ? "VRXQT7" : "QT7";
  server.measuring_child = start_announced(name.c_str(), "/u/qt7/xeq/" + name + ".exe",
                                           {name, std::to_string(start.option_word)});
  if (!server.measuring_child) return reply(server, request, kNotStarted, answer);
  server.waiting_for_open = request.pid;
  server.user_tag = request.tag;
}

void StartAuxiliary(Server& server, Auxiliary& auxiliary, const ServerMessage& request) {
  if (auxiliary.program.alive()) {
    ServerMessage start;
    start.code = request.code;
    std::copy_n(request.data.data(), auxiliary.data_bytes, start.data.data());
    pass_on(server, auxiliary.program.pid(), start);
    ServerMessage answer;
    answer.other_pid = auxiliary.program.pid();
    return reply(server, request, kDone, answer);
  }
  if (!auxiliary.child) {
    if (!CheckFile(auxiliary.path)) return reply(server, request, kNotStarted);
    const int32_t argument = auxiliary.wants_argument ? request.get<StartData>().system_id : 0;
    const int child = start_program(auxiliary.path, {auxiliary.name, std::to_string(argument)});
    if (child < 0) {
      const std::string prefix = std::string("msgserver - could not execl ") + auxiliary.name;
      perror(prefix.c_str());
      return reply(server, request, kNotStarted);
    }
    auxiliary.child = child;
  }
  auxiliary.waiting.push_back(request.pid);
}

void ExecCpad(Server& server, const ServerMessage& request) {
  const std::string path = "/u/qt7/xeq/contourpad";
  if (!CheckFile(path)) return reply(server, request, kNotStarted);
  if (start_program(path, {"contourpad"}) < 0) perror("msgserver - could not execl contourpad");
}

void PidStatus(Server& server, Auxiliary& auxiliary, const ServerMessage& request) {
  if (request.code == auxiliary.up) {
    auxiliary.program = ProcessMark(request.pid);
    auxiliary.child = 0;
    reply(server, request, kDone);
    return answer_waiting(server, auxiliary, kDone);
  }
  // The contour analysis program's last message also has a receiver.
  if (auxiliary.ended == 30) {
    ServerMessage message = request;
    message.code = auxiliary.message;
    CmdFromPid(server, message);
  }
  auxiliary.program = {};
}

void CmdToPid(Server& server, Auxiliary& auxiliary, const ServerMessage& request) {
  ServerMessage answer = request;
  answer.status = kNotFound;
  answer.other_pid = auxiliary.program.pid();
  if (auxiliary.program.alive())  // the program answers to the sender, who stays named
    answer.status = server.post.send(auxiliary.program.pid(), request) ? kDone : kNotStarted;
  pass_on(server, request.pid, answer);
  if (request.code == auxiliary.stop) auxiliary.program = {};
}

void CmdFromPid(Server& server, const ServerMessage& request) {
  pass_on(server, request.other_pid, request);
}

void PassThru(Server& server, const ServerMessage& request) {
  close_dead_instance(server);
  const Slot& slot = server.slot;
  int32_t status = kNotFound;
  if (slot.in_use && slot.owner.pid() == request.other_pid) {
    status = slot.requester == request.pid ? kDone : kNotTheStarter;
    if (status == kDone) pass_on(server, slot.owner.pid(), request);
  }
  reply(server, request, status);
}

void ReturnStat(Server& server, const ServerMessage& request) {
  const Slot& slot = server.slot;
  if (!slot.in_use || slot.owner.pid() != request.pid || !slot.requester) return;
  ServerMessage status = request;
  status.other_pid = request.pid;
  pass_on(server, slot.requester, status);
}

void child_ended(Server& server, int pid) {
  close_dead_instance(server);
  server.post.forget(pid);
  if (pid == server.measuring_child) {
    server.measuring_child = 0;
    if (server.waiting_for_open) {  // it never came as far as opening its slot
      ServerMessage notice;
      notice.tag = server.user_tag;
      notice.other_pid = pid;
      notice.status = kNotStarted;
      notify(server, server.waiting_for_open, kStartMeasuring, notice);
      server.waiting_for_open = 0;
      stop_compensation(server);
    }
  }
  if (pid == server.compensation_child) server.compensation_child = 0;
  remove_killed_compensation();
  for (Auxiliary& auxiliary : server.auxiliaries) {
    if (pid != auxiliary.child) continue;
    auxiliary.child = 0;
    answer_waiting(server, auxiliary, kNotStarted);
  }
}

void stop_compensation(Server& server) {
  if (server.compensation_child) kill(server.compensation_child, SIGTERM);
}

}  // namespace qt7::server
