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

// Three values for each report axis, in the order XYZUVLMNIJKRDAFSTP, and what follows them.
struct AxisTable {
  double values[3][18];
  int32_t stdplane;    // of tolerances: 0 XY, 1 YZ, 2 ZX
  int32_t lower_sign;  // 1: typed lower tolerances carry their own sign
  double bonus;        // of results

  bool operator==(const AxisTable&) const = default;
};

struct CommandReference {
  const Co* record;
  int32_t line;
  int64_t byte_offset;
};

void register_record_dumps();

}  // namespace qt7
