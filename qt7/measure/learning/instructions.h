// What the operator is told to do for the arguments that he has left empty.
#pragma once
#include <cstdint>
#include <string>

namespace qt7 {

std::string GetNorthPoleText();
std::string GetAutoInstructions(int32_t code);
std::string GetLearnAMoveText(int32_t code);

}  // namespace qt7
