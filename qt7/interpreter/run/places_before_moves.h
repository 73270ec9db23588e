// A move by a distance begins where the program had brought the machine, also when the operator has
// the program go on at an earlier line. Each such move shows where the machine stood for all the
// commands since the move before.
#pragma once
#include <algorithm>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/link/move_start.h"

namespace qt7 {

using CommandPlace = std::pair<int, int64_t>;  // program level and position

template <typename Place>
class PlacesBeforeMoves {
 public:
  // number: grows with what the machine is told. awaited: where the next move by a distance begins,
  // if the operator's choice has decided that.
  void command_begins(int32_t number, CommandPlace command, const std::optional<Place>& awaited) {
    while (!begun_.empty() && begun_.front().number + kRingSlots < number) begun_.pop_front();
    if (since_move_.insert(command).second) begun_.push_back({number, command, before(command)});
    know(command, awaited);
  }
  // stood: where the machine was before a move by a distance; none: it has gone to a place of its
  // own.
  void machine_moves(const std::optional<Place>& stood) {
    for (const CommandPlace& command : since_move_)
      if (!stood || !before(command)) know(command, stood);  // unless another place was awaited
    since_move_.clear();
  }
  // The machine was at the command, and the program comes to what it began later once more. Of what
  // lies behind it, the first time counts, if a move has followed. A loop may have come to the rest
  // in its next turn.
  void stopped_at(int32_t number, CommandPlace stop) {
    while (!begun_.empty() && begun_.back().number > number) {
      const Begun last = begun_.back();
      begun_.pop_back();
      const bool no_move_followed = since_move_.erase(last.command) > 0;
      const bool had_begun_before = std::ranges::any_of(begun_, [&](const Begun& other) {
        return other.number > number && other.command == last.command;
      });
      if (last.command <= stop || no_move_followed || had_begun_before)
        know(last.command, last.former);
    }
  }
  // None: no such move has followed, and the machine needn't stand anywhere.
  std::optional<Place> before(CommandPlace command) const {
    const auto found = known_.find(command);
    return found == known_.end() ? std::nullopt : std::optional(found->second);
  }
  void forget_level(int level) {
    const auto on_level = [level](const CommandPlace& command) { return command.first == level; };
    std::erase_if(known_, [&](const auto& entry) { return on_level(entry.first); });
    std::erase_if(since_move_, on_level);
    std::erase_if(begun_, [&](const Begun& begun) { return on_level(begun.command); });
  }

 private:
  struct Begun {
    int32_t number;
    CommandPlace command;
    std::optional<Place> former;  // what was known of it
  };
  void know(CommandPlace command, const std::optional<Place>& place) {
    known_.erase(command);
    if (place) known_.emplace(command, *place);
  }

  std::map<CommandPlace, Place> known_;
  std::set<CommandPlace> since_move_;
  std::deque<Begun> begun_;  // that the machine may not have reached
};

}  // namespace qt7
