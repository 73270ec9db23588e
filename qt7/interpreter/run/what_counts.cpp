#include "qt7/interpreter/run/what_counts.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/tips/tips.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/work_planes.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/standard_plane.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {
namespace {

// Whether a headline is due depends on what has been printed.
WhatCounts::Report report_of(const Device& device) {
  WhatCounts::Report report{device, device.FileDesc};
  report.NeedBanner = false;
  return report;
}

// Values under the headline of another format would be misread.
void put_back_reports(const JudgedBy& judged) {
  for (int i = 0; i < kDevices; ++i) {
    Device& device = files().FD[i];
    const WhatCounts::Report &report = judged.reports[i], present = report_of(device);
    if (report.device != present.device || report == present) continue;
    const bool is_due = device.NeedBanner || device.BannerMode;
    static_cast<ReportSettings&>(device) = report;
    device.NeedBanner = is_due;
  }
  std::ranges::copy(judged.automatic_reports, files().FDAutoReport);
  files().FDglobal = judged.report_defaults;
}

JudgedBy judged_by() {
  JudgedBy now{.work_plane = {Misc.refpl, last_stored(Misc.refpl.name)},
               .tolerance = Tolerance,
               .msystem = Misc.msystem,
               .reports = {},
               .automatic_reports = std::to_array(files().FDAutoReport),
               .report_defaults = files().FDglobal};
  std::ranges::transform(files().FD, now.reports.begin(), report_of);
  return now;
}

void put_back_judging(const JudgedBy& judged, const FeatureRec& work_plane) {
  Misc.refpl = work_plane;
  Tolerance = judged.tolerance;
  (void)UpdateStdPlane(Tolerance.stdplane);
  Misc.msystem = judged.msystem;
  put_back_reports(judged);
}

}  // namespace

bool PlaneInUse::operator==(const PlaneInUse& other) const {
  return name == other.name && time == other.time && stored == other.stored &&
         std::ranges::equal(ijk, other.ijk);
}

WhatCounts what_counts() {
  return {judged_by(),  present_coordinates(), cv()->tip, signed_name(Misc.refpl),
          vtalk.prehit, vtalk.retract};
}

bool is_same_tip(const TipBlock& tip) {
  const TipBlock& present = cv()->tip;
  return tip.file_name == present.file_name && tip.data.rname == present.data.rname &&
         std::ranges::equal(tip.data.wrist, present.data.wrist);
}

void put_back_tip(const TipBlock& tip) {
  const TipBlock present = std::exchange(cv()->tip, tip);
  const int error = fpxvaltalk(CCUPDATEPROBE);
  if (error) cv()->tip = present;  // the controller has it
  tip_StandList(kProbeValues);
}

void put_back(const WhatCounts& counted) {
  put_back(counted.coordinates);
  put_back_judging(counted, counted.work_plane);
  if (is_same_tip(counted.tip)) put_back_tip(counted.tip);
}

void judge_as(const WhatCounts& counted) {
  if (judges_as_now(counted)) return;
  StatusSegment& status = *cv();
  status.inch = counted.coordinates.inch;
  status.angle_format = counted.coordinates.angle_format;
  status.second_angle_format = counted.coordinates.second_angle_format;
  status.units_changed = 1;
  FeatureRec plane;
  const bool is_gone = GetFeatData(counted.plane_name, 0, kPlane, plane) != kOk;
  put_back_judging(counted, is_gone ? Misc.refpl : plane);
}

bool judges_as_now(const WhatCounts& counted) {
  const StatusSegment& status = *cv();
  return counted.coordinates.inch == status.inch &&
         counted.coordinates.angle_format == status.angle_format &&
         counted.coordinates.second_angle_format == status.second_angle_format &&
         judged_by() == counted;
}

}  // namespace qt7
