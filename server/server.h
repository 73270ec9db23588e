// The state of the message server, and its handlers by what they are about.
#pragma once
#include <cstdint>
#include <vector>

#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/messages/serving_queue.h"
#include "server/spooler.h"

namespace qt7::server {

// The one running measuring program with its shared segments.
struct Slot {
  bool in_use = false;
  int32_t system_id = 0;      // given by its opener; -1 after a close
  int32_t process_flags = 0;  // its option word
  int64_t start_time = 0;
  ProcessMark owner;
  int requester = 0;  // who asked for its start
  int segments[4] = {-1, -1, -1, -1};
  int semaphores[4] = {-1, -1, -1, -1};
  int controller_queue = -1;  // lives on for the next instance
  int32_t controller_queue_key = 0;
};

// A program that runs beside the measuring program.
struct Auxiliary {
  const char* path;
  const char* name;
  bool wants_argument;
  int data_bytes;  // of a start request, passed on to a program that runs
  // Codes: start it; it is up; it has ended; a command for it; a message from it; stop it.
  int32_t start, up, ended, command, message, stop;
  ProcessMark program;
  int child = 0;             // started, and not yet up
  std::vector<int> waiting;  // who asked for its start
};

struct Server {
  ServingLock lock;
  ServingQueue<ServerMessage> post;
  int shell = 0;         // the operator shell
  int error_window = 0;  // the window that asks the operator about printers
  Slot slot;
  int waiting_for_open = 0;  // who asked for the measuring program, until it has opened its slot
  int32_t user_tag = 0;
  int measuring_child = 0;
  int compensation_child = 0;
  bool stopping = false;
  PrintQueues printing;
  // A question of the shut-down to the operator: its tag while it is open, and the answer.
  int question = 0;
  int operator_answer = 0;
  int32_t pending_requests = -1;  // of the statistics package, once it has told them
  Auxiliary auxiliaries[4] = {
      {"/u/qt7/xeq/tallyset", "tallyset", true, 80, 18, 20, 21, 22, 23, 0, {}, 0, {}},
      {"/u/qt7/xeq/Contour.exe", "Contour.exe", false, 56, 27, 29, 30, 31, 32, 0, {}, 0, {}},
      {"/u/qt7/xeq/spawnhelp", "spawnhelp", true, 84, 54, 50, 51, 52, 53, 55, {}, 0, {}},
      {"/u/qt7/xeq/netwatch", "netwatch", true, 172, 74, 70, 71, 72, 73, 75, {}, 0, {}},
  };
  Auxiliary& statistics() { return auxiliaries[0]; }
};

// Answers a request: its code and a status, with what else the answer holds.
void reply(Server& server, const ServerMessage& request, int32_t status, ServerMessage answer = {});
// A notice of the server's own. False when the receiver is dead.
bool notify(Server& server, int pid, int32_t code, ServerMessage notice = {});

void MainLoop(Server& server, const ServerMessage& request);  // one request, by its code
// Notices children that have ended, and ends the process when it was told to.
void handle_signals(Server& server);

// The instance's slot (slot.cpp)
void OpenDalvo(Server& server, const ServerMessage& request);
void CloseDalvo(Server& server, const ServerMessage& request);
void SysStat(Server& server, const ServerMessage& request);
void AttachDalvo(Server& server, const ServerMessage& request);
void close_dead_instance(Server& server);  // when its owner died without closing it
void RemDv(Server& server, int requester);
void RemCtllinkMess(Server& server);

// Programs that are started, and messages between them (starter.cpp)
void ForkDalvo(Server& server, const ServerMessage& request);
void StartAuxiliary(Server& server, Auxiliary& auxiliary, const ServerMessage& request);
void ExecCpad(Server& server, const ServerMessage& request);
void PidStatus(Server& server, Auxiliary& auxiliary, const ServerMessage& request);
void CmdToPid(Server& server, Auxiliary& auxiliary, const ServerMessage& request);
void CmdFromPid(Server& server, const ServerMessage& request);
void PassThru(Server& server, const ServerMessage& request);
void ReturnStat(Server& server, const ServerMessage& request);
void child_ended(Server& server, int pid);
void stop_compensation(Server& server);

// The end (shutdown.cpp)
[[noreturn]] void CloseServer(Server& server, const ServerMessage& request);
[[noreturn]] void CleanUp(Server& server);
void remove_shared(Server& server);  // queues, segments and semaphores

}  // namespace qt7::server
