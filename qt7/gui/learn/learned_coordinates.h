// Units and alignments as they stood when a command was learned. What is thrown away gives them
// back; what stays of it goes on counting in its own.
#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "qt7/geometry/alignment/alignment.h"
#include "qt7/gui/learn/pcd.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

struct LearnedCoordinates {
  int32_t inch = 0, angle_format = 0, second_angle_format = 0;
  AlignRec part, model;
  AlignmentSource source;
  std::array<FeatureRec, 3> aligned_by;  // what the part alignment was made from
  FixedText<25> level;

  // Where the alignment comes from doesn't matter.
  bool operator==(const LearnedCoordinates& other) const;
};

LearnedCoordinates present_coordinates();
void put_back(const LearnedCoordinates& coordinates);

// The commands that lead from the present coordinates to others, and those that lead back.
struct Detour {
  std::vector<pcd> there, back;
};
int detour_to(const LearnedCoordinates& others, Detour& detour);

// A place in a recalled alignment doesn't move with the part: the command gets the machine's
// coordinates, in the present unit. False: it needs none, or names its place.
bool place_on_machine(pcd& move, LearnedCoordinates& own);

}  // namespace qt7
