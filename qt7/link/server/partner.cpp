#include "qt7/link/server/partner.h"

#include <algorithm>
#include <chrono>
#include <optional>

#include "qt7/foundation/error_codes.h"
#include "qt7/ipc/processes/processes.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/link/server/messages.h"

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;

struct Awaited {
  int32_t request = 0;  // until the server has confirmed it, an answer belongs to an earlier one
  int32_t code = 0;     // 0: an answer is dropped
  AnswerFilter counts = nullptr;
  std::optional<ServerMessage> answer;
} awaited;

// The statistics package answers in turn and doesn't say what. These answers are still to come, to
// questions that the operator has stopped.
struct {
  int pid = 0;
  int answers = 0;
} late;

// Also during a pause.
void take_answer(const ServerMessage& message) {
  if (message.code == kStatisticsMessage && late.answers > 0) return void(--late.answers);
  if (awaited.request) {
    if (message.code != awaited.request) return;
    awaited.request = 0;
    if (message.code == kStatisticsCommand && message.other_pid != late.pid)
      late = {message.other_pid, 0};  // it was started anew
    return;
  }
  if (!awaited.code || message.code != awaited.code || awaited.answer) return;
  if (!awaited.counts || awaited.counts(message)) awaited.answer = message;
}

// Before the request is sent: its answer may come while its confirmation is still waited for.
void expect_answer(int32_t request, int32_t code, AnswerFilter counts = nullptr) {
  listen_to_server(take_answer);
  awaited = {request, code, counts, {}};
}

int await_answer(const char* name, int pid, int limit_ms) {
  constexpr std::chrono::milliseconds kForLastAnswer(400), kBetweenLooks(250);
  const ProcessMark partner = pid > 0 ? ProcessMark(pid) : ProcessMark();
  Clock::time_point end = Clock::time_point::max(), next_look = Clock::now();
  if (limit_ms > 0) end = Clock::now() + std::chrono::milliseconds(limit_ms);
  const int result = WaitUntil(name, [&] {
    const Clock::time_point now = Clock::now();
    if (pid > 0 && now >= next_look) {  // a look at a process costs more than all else here
      next_look = now + kBetweenLooks;
      if (!partner.alive()) end = std::min(end, now + kForLastAnswer);
    }
    return awaited.answer || now > end;
  });
  if (result && !awaited.answer && awaited.code == kStatisticsMessage) ++late.answers;
  awaited.code = 0;
  if (result) return result;
  return awaited.answer ? MapMsgErrors(awaited.answer->status) : kErrNoReceiver;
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
                int limit_ms, AnswerFilter counts) {
  expect_answer(code, answer_code, counts);
  if (const int error = tell_partner(name, code, message)) return awaited = {}, error;
  const int result = await_answer(name, attachment().received.other_pid, limit_ms);
  if (result == kOk) message = *awaited.answer;
  return result;
}

int start_partner(const char* name, int32_t code, int limit_ms) {
  expect_answer(0, code);
  if (const int error = send(name, code, 0, {})) return awaited = {}, error;
  return await_answer(name, 0, limit_ms);
}

}  // namespace qt7
