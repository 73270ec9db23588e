// The main records in readable form, for dbgprintf.
#pragma once
#include <cstdint>

#include "qt7/store/records.h"

namespace qt7 {

// Kinds of dbgprintf and what their first value points to.
enum RecordDumpKind {
  kDumpFeature = 1,           // FeatureRec
  kDumpTolerance = 3,         // AxisTable
  kDumpReportSettings = 4,    // Device
  kDumpToleranceResults = 5,  // AxisTable
  kDumpCommandReference = 6,  // CommandReference
  kDumpCheckedCommand = 7     // Co; the second value is the result of its argument check
};

// In which positions are judged and polar values count.
struct StandardPlane {
  int16_t number = 0;  // 0 XY, 1 YZ, 2 ZX
  // 1: the program has chosen it. Otherwise it is the last one that something was measured in.
  int16_t is_named = 0;

  bool operator==(const StandardPlane&) const = default;
};
constexpr StandardPlane measured_plane(int number) { return {static_cast<int16_t>(number), 0}; }
// By REPORT/STD_PLANE. With XY each program begins, so it chooses none: the system writes that
// line, too, where it puts back what an inserted line has changed.
constexpr StandardPlane named_plane(int number) {
  return {static_cast<int16_t>(number), static_cast<int16_t>(number != 0)};
}

// Three values for each report axis, in the order XYZUVLMNIJKRDAFSTP, and what follows them.
struct AxisTable {
  double values[3][18];
  StandardPlane stdplane;  // of tolerances
  int32_t lower_sign;      // 1: typed lower tolerances carry their own sign
  double bonus;            // of results
};

struct CommandReference {
  const Co* record;
  int32_t line;
  int64_t byte_offset;
};

void register_record_dumps();

}  // namespace qt7
