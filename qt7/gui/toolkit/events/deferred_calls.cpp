#include "qt7/gui/toolkit/events/deferred_calls.h"

#include <deque>
#include <string>
#include <utility>

#include "qt7/foundation/log.h"

namespace qt7 {
namespace {

struct Call {
  std::string name;
  std::function<void()> run;
};
std::deque<Call> calls;

std::string short_name(std::string_view name) { return std::string(name.substr(0, 15)); }

}  // namespace

void AddCall(std::string_view name, std::function<void()> call) {
  calls.push_back({short_name(name), std::move(call)});
  mp(3, "AddCall: [%zu] %s\n", calls.size(), calls.back().name.c_str());
}

bool NextCall() {
  if (calls.empty()) return false;
  // Out of the queue first: a call may wait, and its waiting loop runs the next ones.
  const Call call = std::move(calls.front());
  calls.pop_front();
  mp(3, "NextCall: [%zu] %s\n", calls.size(), call.name.c_str());
  call.run();
  return true;
}

void RemoveCall(std::string_view name) {
  const std::string removed = short_name(name);
  mp(3, "RemoveCall: %s\n", removed.c_str());
  std::erase_if(calls, [&](const Call& call) { return removed.empty() || call.name == removed; });
}

bool IsEmptyCall() { return calls.empty(); }

}  // namespace qt7
