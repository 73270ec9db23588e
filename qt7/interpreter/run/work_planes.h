// A feature that names no work plane is measured in the one that the lines above it have used last.
#pragma once
#include <string>
#include <string_view>

namespace qt7 {

struct Co;

std::string work_plane_of(const Co& co);  // that the command uses or measures; empty: none

// Behind a text of the current level. Empty: in a subroutine its caller's.
std::string work_plane_behind(std::string_view text);
inline constexpr std::string_view kUnknownPlane = "?";  // a called subroutine may have used another

// The tail comes behind other lines now. Where its first feature would be measured in their work
// plane, it names the former one.
void keep_work_plane(std::string_view former, std::string_view present, std::string& tail);

}  // namespace qt7
