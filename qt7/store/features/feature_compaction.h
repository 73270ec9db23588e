// Gives back the room that deleted records take in the working feature file.
#pragma once
#include <cstdint>
#include <string_view>

namespace qt7 {

// Records move down one by one and stay as they are, so a failure loses none.
[[nodiscard]] int compact_working_features();
// Its part in the name tree: the record has another place, and is otherwise as old as it was.
void move_node(std::string_view name, int32_t place);

}  // namespace qt7
