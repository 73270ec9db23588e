// What the machine is about to do, for whoever is asked whether it may: kind, size, place and plane
// of the feature, and how many points it takes, on a face in rows.
#pragma once
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

// "CIRCLE INNER, D 25, at 30, 40, -5 in XY_PLANE: 4 points": of a measuring command whose arguments
// have been checked or filled. Empty for others.
std::string announced_moves(const Co& co);

}  // namespace qt7
