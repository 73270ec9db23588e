// The print queues: each job waits for the driver of its printer, which gets one at a time. Files
// are copied when they are queued, so the requester may go on with its own.
#pragma once
#include <cstdint>
#include <deque>
#include <string>

#include "qt7/ipc/messages/print_messages.h"

namespace qt7::server {

struct Server;

struct PrintQueue {
  spool::Role role;
  std::deque<ServerMessage> jobs = {};
  ServerMessage current = {};  // at the driver, or failed and waiting for the operator's answer
  int driver = -1;
  bool busy = false;           // a job is at the driver
  bool error_pending = false;  // the operator has been asked
  bool absent = false;         // this station has no such printer
  bool has_lost_jobs = false;  // with its driver

  bool open() const { return driver > 0; }
  bool at_rest() const { return jobs.empty() && !busy && !error_pending; }
};

struct PrintQueues {
  PrintQueue printer[3] = {{spool::kRoles[0]}, {spool::kRoles[1]}, {spool::kRoles[2]}};
  int64_t last_file_second = 0;
  bool has_mark = false;        // in /temp, while anything waits
  bool lost_by_former = false;  // what waited when a server was cut off
};

void clear_former_queues(Server& server);  // at the start
void tell_lost_by_former(Server& server);  // once there is a window for it

// Serves a request or answer that concerns printers. False when the code is none of these.
bool serve_printing(Server& server, const ServerMessage& request);

void FlushPrintQue(Server& server, int queue);  // -1: all
bool is_printing(Server& server);               // something is queued, printed or asked about
// Drivers and windows that died hold nothing up.
void release_dead_printers(Server& server);

}  // namespace qt7::server
