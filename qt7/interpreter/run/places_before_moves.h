// A move by a distance begins where the program had brought the machine, also when the operator has
// the program go on at an earlier line. Each such move shows where the machine stood for all the
// commands since the move before.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "qt7/link/move_start.h"

namespace qt7 {

using CommandPlace = std::pair<int, int64_t>;  // program level and position

template <typename Place>
class PlacesBeforeMoves {
 public:
  void command_begins(CommandPlace command) {
    known_.erase(command);
    since_move_.insert(command);
  }
  // begun: where a move by a distance began; none: the machine has gone to a place of its own.
  void machine_moves(const std::optional<Place>& begun) {
    if (begun)
      for (const CommandPlace& command : since_move_) known_[command] = *begun;
    since_move_.clear();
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
  }

 private:
  std::map<CommandPlace, Place> known_;
  std::set<CommandPlace> since_move_;
};

}  // namespace qt7
