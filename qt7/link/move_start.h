// Where moves by a distance or by an angle begin. One that was interrupted and is made again ends
// where it should have.
#pragma once
#include <array>
#include <optional>

namespace qt7 {

struct MoveStart {
  std::optional<std::array<double, 3>> probe;
  std::optional<double> table;
};
inline MoveStart move_start;         // of the present command's latest ones
inline MoveStart interrupted_start;  // for the next ones; empty: they begin where the machine is

}  // namespace qt7
