// A feature that names no work plane is measured in the one that the lines above it have used last.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

struct Co;

bool may_choose_work_plane(const Co& co);
// Reports follow a command that names one of the part's own planes. Empty: it names none of them.
std::string standard_plane_of(const Co& co);

// Behind a text of the current level. Empty: only a run knows.
std::string work_plane_behind(std::string_view text);

// The tail followed `above` and comes behind `text` now, which begins with that. Where its first
// feature would be measured in another work plane, it names the former one; behind a jump all do.
void keep_work_plane(std::string_view above, std::string_view text, std::string& tail);

}  // namespace qt7
