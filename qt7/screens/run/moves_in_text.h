// By which lines of a program the machine moves, first or last: its text tells where a run comes
// from, also when it hasn't run.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

std::string first_move_in(std::string_view lines);  // "": none
bool has_end(std::string_view lines);

// What the machine does last in the program.
struct LastWork {
  std::string move, feature;
  bool operator==(const LastWork&) const = default;
};
LastWork last_work();
void find_last_work();  // learning goes on behind it, perhaps without a run
void program_was_edited(const LastWork& before);

}  // namespace qt7
