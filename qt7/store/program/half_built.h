// A stored program says in its head that it is being built from its text. One that an error or a
// crash has left so is never run, written over its text, or taken as up to date.
#pragma once
#include <string>

namespace qt7 {

[[nodiscard]] int mark_half_built(bool half_built);  // the current level's open set
bool is_half_built();
bool is_half_built(const std::string& command_file);

}  // namespace qt7
