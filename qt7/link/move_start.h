// Where moves by a distance or by an angle begin. One that was interrupted and is made again ends
// where it should have, and so does one in front of which the program goes on.
#pragma once
#include <optional>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

struct MoveStart {
  std::optional<Vec3> probe;
  std::optional<double> table;
  bool returns = false;  // the machine goes there first; else only what is left of the way
};
inline MoveStart move_start;         // of the present command's latest ones
inline MoveStart machine_stood;      // in front of them
inline MoveStart interrupted_start;  // for the next ones; empty: they begin where the machine is

}  // namespace qt7
