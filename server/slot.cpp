// The instance slot: the measuring program opens it, gets its shared segments, and closes it.
#include <sys/msg.h>

#include <cerrno>
#include <cstdio>
#include <ctime>

#include "qt7/ipc/keys.h"
#include "qt7/ipc/processes/leftovers.h"
#include "qt7/ipc/segments/segments.h"
#include "server/server.h"

namespace qt7::server {
namespace {

constexpr int kSlot = 0;
constexpr int32_t kWithoutController = 0x2;

// The queue between the measuring program and its controller link process.
bool make_controller_queue(Slot& slot) {
  if (slot.controller_queue >= 0) {
    MessageQueue(slot.controller_queue).drop(0);  // what the last instance didn't read
    return true;
  }
  const int32_t key = ipc_key(instance_key_file(kControllerQueueName, kSlot));
  const MessageQueue queue = MessageQueue::create(key);
  if (!queue) return false;
  slot.controller_queue = queue.id();
  slot.controller_queue_key = key;
  msqid_ds state;
  msgctl(queue.id(), IPC_STAT, &state);
  state.msg_qbytes = 32768;
  errno = 0;
  const int result = msgctl(queue.id(), IPC_SET, &state);  // refused where the limit is lower
  printf("Changing size to %d; RetVal= %d %d\n", 32768, result, errno);
  msgctl(queue.id(), IPC_STAT, &state);
  printf("Message size of CTLLINK(%d): #of msgs on q= %d\n", queue.id(),
         static_cast<int>(state.msg_qnum));
  printf("                    max #of bytes on q= %d\n", static_cast<int>(state.msg_qbytes));
  return true;
}

bool make_segments(Slot& slot) {
  for (int i = 0; i < kInstanceSegments; ++i) {
    const SegmentRow& row = kSegmentRows[i];
    const std::string segment = instance_key_file(row.segment_name, kSlot);
    const std::string semaphore = instance_key_file(row.semaphore_name, kSlot);
    remove_ipc_objects(segment);  // of an instance that was killed
    remove_ipc_objects(semaphore);
    slot.segments[i] = MakeShm(row.size, ipc_key(segment));
    slot.semaphores[i] = slot.segments[i] < 0 ? -1 : MakeSem(ipc_key(semaphore), 1);
    if (slot.semaphores[i] < 0) return false;
  }
  return true;
}

bool BuildStruct(Server& server, const ServerMessage& request) {
  Slot& slot = server.slot;
  const auto start = request.get<StartData>();
  const bool wants_controller = !(start.option_word & kWithoutController);
  if (!make_segments(slot) || (wants_controller && !make_controller_queue(slot))) {
    RemDv(server, request.pid);
    return false;
  }
  slot.owner = ProcessMark(request.pid);
  slot.requester = 0;
  slot.process_flags = start.option_word;
  slot.in_use = true;
  slot.start_time = time(nullptr);
  slot.system_id = start.system_id;
  return true;
}

ServerMessage BuildKeyset(const Slot& slot) {
  KeySet keys;
  keys.slot = kSlot;
  if (!(slot.process_flags & kWithoutController))
    keys.controller_queue_key = slot.controller_queue_key;
  std::copy_n(slot.segments, kInstanceSegments, keys.segments);
  std::copy_n(slot.semaphores, kInstanceSegments, keys.semaphores);
  ServerMessage message;
  message.set(keys);
  return message;
}

void free_slot(Server& server) {
  Slot& slot = server.slot;
  RemDv(server, slot.owner.pid());
  slot.in_use = false;
  slot.system_id = -1;
  slot.owner = {};
  slot.requester = 0;
}

// Tells who asked for the program's start.
void report_end(Server& server, int starter, int program) {
  ServerMessage notice;
  notice.other_pid = program;
  notice.status = kProgramEnded;
  if (starter) notify(server, starter, kStartMeasuring, notice);
}

}  // namespace

void OpenDalvo(Server& server, const ServerMessage& request) {
  if (!ProcessMark(request.pid).alive()) return;
  close_dead_instance(server);
  Slot& slot = server.slot;
  int32_t status = kDone;
  if (slot.in_use)
    status = slot.system_id == request.get<StartData>().system_id ? kExists : kNotFound;
  else if (!BuildStruct(server, request))
    status = kNotStarted;
  reply(server, request, status, status == kDone ? BuildKeyset(slot) : ServerMessage{});

  if (!server.waiting_for_open) return;
  ServerMessage notice;
  notice.tag = server.user_tag;
  notice.other_pid = request.pid;
  notice.status = status;
  if (status == kDone) slot.requester = server.waiting_for_open;
  notify(server, server.waiting_for_open, kStartMeasuring, notice);
  server.waiting_for_open = 0;
}

void CloseDalvo(Server& server, const ServerMessage& request) {
  if (!server.slot.in_use || server.slot.owner.pid() != request.pid)
    return reply(server, request, kNotFound);
  const int starter = server.slot.requester;
  free_slot(server);
  reply(server, request, kDone);
  report_end(server, starter, request.pid);
}

void SysStat(Server& server, const ServerMessage& request) {
  close_dead_instance(server);
  const bool exists = server.slot.system_id == request.get<StartData>().system_id;
  reply(server, request, exists ? kExists : kNotFound);
}

void AttachDalvo(Server& server, const ServerMessage& request) {
  close_dead_instance(server);
  if (server.slot.in_use)
    reply(server, request, kDone, BuildKeyset(server.slot));
  else
    reply(server, request, kNotFound);
}

void close_dead_instance(Server& server) {
  if (!server.slot.in_use || server.slot.owner.alive()) return;
  const int starter = server.slot.requester, program = server.slot.owner.pid();
  server.post.forget(program);
  free_slot(server);
  report_end(server, starter, program);
  stop_compensation(server);  // its client would have done so
}

void RemDv(Server& server, int requester) {
  printf("RemDv(%d) - pid = %d\n", kSlot, requester);
  for (int i = 0; i < kInstanceSegments; ++i) {
    int& segment = server.slot.segments[i];
    int& semaphore = server.slot.semaphores[i];
    if (segment >= 0)
      if (const int error = RemoveShm(segment)) printf("RemoveShm error %d\n", error);
    if (semaphore >= 0)
      if (const int error = RemoveSem(semaphore)) printf("RemoveSem error %d\n", error);
    segment = semaphore = -1;
  }
}

void RemCtllinkMess(Server& server) {
  if (server.slot.controller_queue < 0) return;
  if (!MessageQueue(server.slot.controller_queue).remove())
    perror("msgserver: error removing ctllink mess sys");
  server.slot.controller_queue = -1;
}

}  // namespace qt7::server
