// When learned commands are thrown away, units and alignments become what they were before. What
// stays goes on counting in its own.
#pragma once
#include <vector>

#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

// The commands that lead from the present coordinates to others, and those that lead back.
struct Detour {
  std::vector<pcd> there, back;
};
int detour_to(const PartCoordinates& others, Detour& detour);

// A place in a recalled alignment doesn't move with the part: the command gets the machine's
// coordinates, in the present unit. False: it needs none, or names its place.
bool place_on_machine(pcd& move, PartCoordinates& own);

}  // namespace qt7
