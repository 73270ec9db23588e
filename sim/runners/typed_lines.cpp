#include "sim/runners/typed_lines.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <limits>
#include <utility>

#include "sim/machine/part/words.h"

namespace qt7::sim {
namespace {

constexpr int kEveryRound = std::numeric_limits<int>::max();
constexpr const char* kWords =
    "The machine waits for hits by hand. Type here what you do at it:\n"
    "  touch X Y Z I J K        move the probe from there in that direction until it touches\n"
    "  touch part X Y Z I J K   the same in the part's own coordinates\n"
    "  jog [part] X Y Z         take the probe there\n"
    "  done, print              the jog box's buttons\n"
    "  estop, release           the emergency stop\n";

bool is_for_machine(std::string_view line) {
  constexpr std::string_view kBeginnings[] = {"touch", "jog",     "done", "print",
                                              "estop", "release", "hand", "hand:"};
  return std::ranges::find(kBeginnings, take_word(line)) != std::end(kBeginnings);
}

// A job in the background would be stopped for reading.
bool may_read() {
  const int foreground = tcgetpgrp(STDIN_FILENO);
  return foreground < 0 || foreground == getpgrp();
}

}  // namespace

bool TypedLines::read_more(int timeout_ms) {
  pollfd input{STDIN_FILENO, POLLIN, 0};
  if (ended_ || poll(&input, 1, timeout_ms) <= 0) return false;
  char bytes[4096];
  const ssize_t count = read(STDIN_FILENO, bytes, sizeof bytes);
  ended_ = count <= 0;
  if (!ended_)
    unread_.append(bytes, count);
  else if (!unread_.empty())
    unread_ += '\n';
  for (std::size_t end; (end = unread_.find('\n')) != std::string::npos; unread_.erase(0, end + 1))
    take(unread_.substr(0, end));
  return true;
}

// A file or a pipe has its lines long before their time: replies are kept for their question, and
// whatever follows a touch waits until hits are awaited.
void TypedLines::take(const std::string& line) {
  const bool is_early = !isatty(STDIN_FILENO);
  if (std::exchange(asked_, false) && !is_early) return replies_.push_back(line);
  if (has_replies_ && is_early && !is_for_machine(line)) return replies_.push_back(line);
  const int round = awaited_ ? round_ : round_ + 1;
  const bool has_moment = line.find(':') != std::string::npos;
  if (trimmed(line).starts_with(has_moment ? "hand" : "touch"))
    touches_until_ = std::max(touches_until_, has_moment ? kEveryRound : round);
  const bool waits = is_early && !has_moment && touches_until_ == round && is_for_machine(line);
  machine_.tell(waits ? "hand " + std::to_string(round) + ": " + line : line);
}

void TypedLines::pass_on() {
  constexpr std::size_t kMostReplies = 10'000;  // the input may have no end
  if (replies_.size() < kMostReplies && may_read()) read_more(0);
}

std::optional<std::string> TypedLines::reply() {
  for (asked_ = true; replies_.empty();)
    if (!read_more(-1)) return std::nullopt;
  asked_ = false;
  std::string line = std::move(replies_.front());
  replies_.pop_front();
  return line;
}

void TypedLines::await_hits(bool awaited) {
  awaited_ = awaited;
  if (!awaited) return;
  if (++round_ == 1) std::fputs(kWords, stderr);
  machine_.tell("awaited");
}

bool TypedLines::stand_in(const std::string& script) {
  if (touches_until_ > 0) return false;
  machine_.tell(script);
  touches_until_ = kEveryRound;
  return true;
}

}  // namespace qt7::sim
