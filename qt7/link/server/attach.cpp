#include "qt7/link/server/attach.h"

#include <cerrno>
#include <cstdio>
#include <set>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/ipc/keys.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/messages.h"

namespace qt7 {
namespace {

std::set<void (*)(const ServerMessage&)> listeners;

int noted(int result) {
  if (result == kErrSystem) {
    const int number = attachment().server.error_number();
    error_details().system_error = number == EAGAIN ? number : 0;  // else there is no server
  }
  return result;
}

// Asks the server for the instance's keys, and attaches the status segment.
int reach_instance(int32_t option_word, int32_t code) {
  Attachment& a = attachment();
  StartData start;
  start.system_id = start.option_word = option_word;
  a.sent.set(start);
  if (const int error = GetAttachedServer(code)) return error;
  a.akeys = a.received.get<KeySet>();
  return attach_status_segment(a.akeys.segments[kStatusPart]) ? 0 : kErrAttach;
}

int attach_controller_queue() {
  Attachment& a = attachment();
  a.controller.queue = -1;
  if (a.akeys.controller_queue_key == 0) return 0;
  a.controller.queue = MessageQueue::open(a.akeys.controller_queue_key).id();
  if (a.controller.queue >= 0) return 0;
  printf("Error %d attaching to msg sys\n", errno);
  return kErrAttach;
}

void detach() {
  RemoveRing();
  RemovePoint();
  RemoveXproc();
  detach_status_segment();
  attachment().controller.queue = -1;
}

int attach_rest(bool cleared) {
  const KeySet& keys = attachment().akeys;
  const auto segment = [&](int part) { return keys.segments[part]; };
  const auto set = [&](int part) { return keys.semaphores[part]; };
  const int failed = cleared
                         ? InitRingBuffer(segment(kRingPart), set(kRingPart)) ||
                               InitPointBuffer(segment(kHitPart), set(kHitPart)) ||
                               InitXPROC(segment(kCellPart), set(kCellPart))
                         : GetAttached(segment(kRingPart)) || GetAttachedPB(segment(kHitPart)) ||
                               GetAttachedXPROC(segment(kCellPart));
  return failed ? kErrAttach : attach_controller_queue();
}

}  // namespace

Attachment& attachment() {
  static Attachment attachment;
  return attachment;
}

int InitSys(int32_t option_word) {
  int error = reach_instance(option_word, kOpenInstance);
  if (error && error != kErrAttach) return error;
  if (!error) {
    *cv() = {};
    cv()->semaphore = attachment().akeys.semaphores[kStatusPart];
    error = attach_rest(true);
  }
  if (error) CloseDalvo();  // the instance is open, and nobody would close it
  return error;
}

int GetAttachedSys(int32_t option_word) {
  int error = reach_instance(option_word, kAttachInstance);
  if (!error) error = attach_rest(false);
  if (error) detach();
  return error;
}

int CloseDalvo() {
  detach();
  const int result = SendAMessage(kClose, 0);
  attachment().server.drop_messages();
  return result;
}

int GetAttachedServer(int32_t code) {
  if (const int error = attachment().server.open()) return noted(error);
  return SendAMessage(code, code);
}

int SendAMessage(int32_t code, int32_t reply_code) {
  Attachment& a = attachment();
  a.sent.code = code;
  a.sent.status = 0;
  if (const int error = a.server.send(a.sent)) return noted(error);
  return reply_code ? GetAMessage(reply_code) : 0;
}

int GetAMessage(int32_t reply_code) {
  ServerMessage& message = attachment().received;
  if (const int error = attachment().server.await(message)) return noted(error);
  for (const auto listener : listeners) listener(message);
  if (!reply_code) return message.code;
  return message.code == reply_code ? message.status : kErrWrongReply;
}

int CheckServermessage() {
  ServerMessage& message = attachment().received;
  const int error = attachment().server.receive(message, 0);
  if (error) return noted(error);
  for (const auto listener : listeners) listener(message);
  return message.code;
}

void listen_to_server(void (*listener)(const ServerMessage&)) { listeners.insert(listener); }

}  // namespace qt7
