// In what a program's positions count: units and alignments, to be put back when it begins again or
// is given up.
#pragma once
#include <array>
#include <cstdint>

#include "qt7/geometry/alignment/alignment.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

struct PartCoordinates {
  int32_t inch = 0, angle_format = 0, second_angle_format = 0;
  AlignRec part, model;
  AlignmentSource source;
  std::array<FeatureRec, 3> aligned_by;  // what the part alignment was made from
  FixedText<25> level;

  // Where the alignment comes from doesn't matter.
  bool operator==(const PartCoordinates& other) const;
};

PartCoordinates present_coordinates();
void put_back(const PartCoordinates& coordinates);

}  // namespace qt7
