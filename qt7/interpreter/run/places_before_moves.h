// A move by a distance begins where the program had brought the machine, also when the operator has
// the program go on at an earlier line. Each such move shows where the machine stood for all the
// commands since the move before.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <utility>

#include "qt7/link/move_start.h"

namespace qt7 {

using CommandPlace = std::pair<int, int64_t>;  // program level and position

template <typename Place>
class PlacesBeforeMoves {
 public:
  // awaited: where the next move by a distance begins, if the operator's choice has decided that.
  void command_begins(CommandPlace command, const std::optional<Place>& awaited) {
    since_move_.try_emplace(command, before(command));
    know(command, awaited);
  }
  // stood: where the machine was before a move by a distance; none: it has gone to a place of its
  // own.
  void machine_moves(const std::optional<Place>& stood) {
    for (const auto& [command, former] : since_move_)
      if (!stood || !before(command)) know(command, stood);  // unless another place was awaited
    since_move_.clear();
  }
  // A move has ended the list when it was made. So what came then lies behind it, and wasn't
  // reached.
  void stopped_at(CommandPlace command) {
    if (since_move_.contains(command)) return;
    for (const auto& [ahead, former] : since_move_) know(ahead, former);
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
    std::erase_if(since_move_, [&](const auto& entry) { return on_level(entry.first); });
  }

 private:
  void know(CommandPlace command, const std::optional<Place>& place) {
    known_.erase(command);
    if (place) known_.emplace(command, *place);
  }

  std::map<CommandPlace, Place> known_;
  std::map<CommandPlace, std::optional<Place>> since_move_;  // and what was known of them before
};

}  // namespace qt7
