#include "qt7/interpreter/run/what_counts.h"

#include <algorithm>
#include <cstring>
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
void put_back_reports(const WhatCounts& counted) {
  for (int i = 0; i < kDevices; ++i) {
    Device& device = files().FD[i];
    const WhatCounts::Report &report = counted.reports[i], present = report_of(device);
    if (report.device != present.device || report == present) continue;
    const bool is_due = device.NeedBanner || device.BannerMode;
    static_cast<ReportSettings&>(device) = report;
    device.NeedBanner = is_due;
  }
  files().FDglobal = counted.report_defaults;
}

void put_back_nominals(const WhatCounts& counted) {
  Tolerance = counted.tolerance;
  (void)UpdateStdPlane(Tolerance.stdplane);
  Misc.msystem = counted.msystem;
}

}  // namespace

WhatCounts what_counts() {
  WhatCounts now{.coordinates = present_coordinates(),
                 .tip = cv()->tip,
                 .work_plane = Misc.refpl,
                 .plane_name = signed_name(Misc.refpl),
                 .plane_stored = last_stored(Misc.refpl.name),
                 .tolerance = Tolerance,
                 .msystem = Misc.msystem,
                 .prehit = vtalk.prehit,
                 .retract = vtalk.retract,
                 .reports = {},
                 .report_defaults = files().FDglobal};
  std::ranges::transform(files().FD, now.reports.begin(), report_of);
  return now;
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
  put_back_nominals(counted);
  put_back_reports(counted);
  Misc.refpl = counted.work_plane;
  if (is_same_tip(counted.tip)) put_back_tip(counted.tip);
}

void judge_as(const WhatCounts& counted) {
  if (judges_as_now(counted)) return;
  StatusSegment& status = *cv();
  status.inch = counted.coordinates.inch;
  status.angle_format = counted.coordinates.angle_format;
  status.second_angle_format = counted.coordinates.second_angle_format;
  status.units_changed = 1;
  put_back_nominals(counted);
  put_back_reports(counted);
  FeatureRec plane;  // one that is gone stays
  if (GetFeatData(counted.plane_name, 0, kPlane, plane) == kOk) Misc.refpl = plane;
}

bool judges_as_now(const WhatCounts& counted) {
  const StatusSegment& status = *cv();
  return counted.coordinates.inch == status.inch &&
         counted.coordinates.angle_format == status.angle_format &&
         counted.coordinates.second_angle_format == status.second_angle_format &&
         counted.msystem == Misc.msystem && counted.work_plane.name == Misc.refpl.name &&
         counted.work_plane.time == Misc.refpl.time &&
         std::ranges::equal(counted.work_plane.ijk, Misc.refpl.ijk) &&
         counted.plane_stored == last_stored(Misc.refpl.name) &&
         std::memcmp(&counted.tolerance, &Tolerance, sizeof Tolerance) == 0 &&
         std::ranges::equal(counted.reports, files().FD, {}, {}, report_of) &&
         counted.report_defaults == files().FDglobal;
}

}  // namespace qt7
