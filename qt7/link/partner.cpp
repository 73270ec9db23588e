#include "qt7/link/partner.h"

#include <chrono>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/processes.h"
#include "qt7/link/attach.h"
#include "qt7/link/events.h"

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;

struct Awaited {
  ProcessMark process;
  std::optional<Clock::time_point> end;
} awaited;

int await_answer(const char* name, int32_t code, int pid, int limit_ms) {
  if (pid > 0) awaited.process = ProcessMark(pid);
  if (limit_ms > 0) awaited.end = Clock::now() + std::chrono::milliseconds(limit_ms);
  const int result = WaitForAction(name, code);
  awaited = {};
  return result;
}

int send(const char* name, int32_t code, int32_t reply_code, const ServerMessage& request) {
  if (!attachment().server.is_open()) return kErrNoReceiver;
  attachment().sent.data = request.data;
  return SendServerMessage(name, code, reply_code);
}

}  // namespace

int tell_partner(const char* name, int32_t code, const ServerMessage& request) {
  return send(name, code, code, request);
}

int ask_partner(const char* name, int32_t code, int32_t answer_code, ServerMessage& message,
                int limit_ms) {
  if (const int error = tell_partner(name, code, message)) return error;
  const int result = await_answer(name, answer_code, attachment().received.other_pid, limit_ms);
  if (result == kOk) message = attachment().received;
  return result;
}

int start_partner(const char* name, int32_t code, int limit_ms) {
  if (const int error = send(name, code, 0, {})) return error;
  return await_answer(name, code, 0, limit_ms);
}

bool partner_is_lost() {
  return (awaited.process.pid() && !awaited.process.alive()) ||
         (awaited.end && Clock::now() > *awaited.end);
}

}  // namespace qt7
