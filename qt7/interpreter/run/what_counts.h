// What features are measured, judged and reported by. It is kept wherever one may return, and put
// back as a whole.
#pragma once
#include <array>
#include <cstdint>
#include <string>

#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/interpreter/devices/file_table.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

struct PlaneInUse : FeatureRec {
  int64_t stored = 0;  // last_stored; another one of that name may have come since

  bool operator==(const PlaneInUse& other) const;
};

// With the units, all that a jump puts back. A new setting needs its field here, and its line in
// judged_by and put_back_judging.
struct JudgedBy {
  PlaneInUse work_plane;
  AxisTable tolerance = {};
  int32_t msystem = 0;  // 2-D or 3-D
  struct Report : ReportSettings {
    FixedText<24> device;  // another one may take its place
    bool operator==(const Report&) const = default;
  };
  std::array<Report, kDevices> reports;
  std::array<int32_t, kDevices + 1> automatic_reports = {};
  ReportDefaults report_defaults;  // of devices that are opened later

  bool operator==(const JudgedBy&) const = default;
};

struct WhatCounts : JudgedBy {
  PartCoordinates coordinates;  // units and alignment
  TipBlock tip;
  std::string plane_name;          // with its sign, which a turned alignment doesn't show later
  double prehit = 0, retract = 0;  // the machine keeps them over a return
};
WhatCounts what_counts();

// For a program that begins again or is given up. A tip that was chosen since stays: the machine
// has it.
void put_back(const WhatCounts& counted);
bool is_same_tip(const TipBlock& tip);  // as the present one, perhaps with another diameter
void put_back_tip(const TipBlock& tip);

// For a jump: alignment and tip stay as they stand on the machine.
void judge_as(const WhatCounts& counted);
bool judges_as_now(const WhatCounts& counted);

}  // namespace qt7
