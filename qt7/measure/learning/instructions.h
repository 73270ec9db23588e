// What the operator is told to do for the arguments that he has left empty.
#pragma once
#include <cstdint>
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

std::string GetNorthPoleText();
std::string GetAutoInstructions(int32_t code);
std::string GetLearnAMoveText(int32_t code);
// From where the angles of a cylinder or cone count depends on its axis. Empty for other commands,
// and where there are none.
std::string where_angles_count(const Co& co);

}  // namespace qt7
