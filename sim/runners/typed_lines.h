// The runner's standard input: what a person does at the simulated machine, and, where nobody is at
// the window, the replies to the program's questions.
#pragma once
#include <deque>
#include <optional>
#include <string>

#include "sim/runners/simulated_machine.h"

namespace qt7::sim {

class TypedLines {
 public:
  TypedLines(const SimulatedMachine& machine, bool has_replies)
      : machine_(machine), has_replies_(has_replies) {}

  void pass_on();                      // what has come; never waits
  std::optional<std::string> reply();  // waits for it; nothing at the end of the input or a signal

  // The window begins or ceases to wait for hits by hand. The first time, the words are told.
  void await_hits(bool awaited);
  bool waits_in_vain() const { return awaited_ && ended_ && touches_until_ < round_; }
  // A script takes the place of the person, unless he has begun himself.
  bool stand_in(const std::string& script);

 private:
  bool read_more(int timeout_ms);
  void take(const std::string& line);

  const SimulatedMachine& machine_;
  const bool has_replies_;
  std::string unread_;
  std::deque<std::string> replies_;
  bool ended_ = false, asked_ = false, awaited_ = false;
  int round_ = 0;          // how often hits have been awaited
  int touches_until_ = 0;  // the last round for which there are some
};

}  // namespace qt7::sim
