#include "qt7/measure/scan/scanning_commands.h"

#include <algorithm>
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/machine_state.h"
#include "qt7/measure/scan/grid_scan.h"
#include "qt7/measure/scan/line_scan.h"
#include "qt7/measure/scan/scan_program.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {
namespace {

constexpr int kPatternQuestion = 148;
constexpr const char* kPointBuffer = "POINTS";  // name of the append buffer

// The scanning command that has begun, until its DONE/.
struct Attempt {
  int32_t code = 0;
  FixedText<25> label;
  bool under_way = false;  // it had set out, and can be resumed
} attempt;

// Arguments

int read_length(Co& co, int slot, double& value) {
  return set_status(co, slot, GetNewUnits(co, slot, kLength, {&value, 1}));
}

int read_spacing(Co& co, int slot, double& value) {
  if (const int error = read_length(co, slot, value)) return error;
  return value > 0 ? 0 : set_status(co, slot, kErrSpacing);
}

double speed_of(const Co& co, int slot) { return co.ar[slot].u.d / (cv()->inch ? kMmPerInch : 1); }

// All that are wrong are marked.
int read_features(Co& co, int slot, std::span<FeatureRec> features) {
  int result = 0;
  for (FeatureRec& feature : features) {
    const int error = set_status(co, slot, GetFeatData(co.ar[slot].arg, 1, kHasPosition, feature));
    if (result == 0) result = error;
    ++slot;
  }
  return result;
}

// Start, direction and end of a line, brought into the plane in which it is scanned.
struct LineFeatures {
  FeatureRec at[3];
  FeatureRec plane = Misc.refpl;
};

int read_line_features(Co& co, int depth_slot, LineFeatures& line) {
  double depth = 0;
  if (const int error = read_length(co, depth_slot, depth)) return error;
  if (const int error = read_features(co, depth_slot + 1, line.at)) return error;
  Vec3 normal = line.plane.ijk;
  if (const int error = normalise(normal)) return error;
  const Vec3 origin = line.plane.xyz;
  const auto height = [&](const FeatureRec& f) { return dot(Vec3(f.xyz) - origin, normal); };
  if (depth == 0) depth = (height(line.at[0]) + height(line.at[1]) + height(line.at[2])) / 3;
  for (FeatureRec& feature : line.at)
    (Vec3(feature.xyz) + (depth - height(feature)) * normal).copy_to(feature.xyz);
  (origin + depth * normal).copy_to(line.plane.xyz);
  line.plane.scn[1] = dot(normal, line.plane.xyz);
  return 0;
}

int read_probe_position(Vec3& position) {
  const int error = request(CCREADCOUNTER);
  position = vtalk.xyz;
  return error;
}

// What each kind of scan needs before it sets out

int prepare_line(Co& co) {
  LineOrder order;
  LineFeatures line;
  if (const int error = read_spacing(co, 0, order.max_increment)) return error;
  if (const int error = read_length(co, 1, order.min_increment)) return error;
  if (const int error = read_line_features(co, 2, line)) return error;
  if (const int error = read_probe_position(order.probe)) return error;
  order.start = line.at[0].xyz;
  order.towards = line.at[1].xyz;
  order.end = line.at[2].xyz;
  return setupline(order, line.plane);
}

int prepare_grid(Co& co) {
  GridOrder order;
  FeatureRec corners[4];
  if (const int error = read_spacing(co, 0, order.ls)) return error;
  if (const int error = read_spacing(co, 1, order.gs)) return error;
  if (const int error = read_features(co, 2, corners)) return error;
  if (const int error = read_probe_position(order.probe)) return error;
  order.p1 = corners[0].xyz;
  order.p2 = corners[1].xyz;
  order.p3 = corners[2].xyz;
  order.p4 = corners[3].xyz;
  return setupgrid(order);
}

// The controller wants a point of the surface and the normal there. A point feature has the
// direction in which it was probed.
ScanPlace place_of(const FeatureRec& feature) {
  const bool is_point = (feature.id & kKindBits) == kPoint;
  const Vec3 direction = feature.ijk;
  const double to_surface = is_point && !feature.probecomp ? probe_radius() : 0;
  ScanPlace place;
  (Vec3(feature.xyz) + to_surface * direction).copy_to(place.point);
  (is_point ? -direction : direction).copy_to(place.direction);
  return place;
}

int prepare_controller(Co& co) {
  LineScan& scan = LPScanLineData;
  LineFeatures line;
  if (const int error = read_spacing(co, 0, scan.first_length)) return error;
  if (const int error = read_length(co, 2, scan.third_length)) return error;
  if (const int error = read_line_features(co, 3, line)) return error;
  scan.speed = speed_of(co, 1);
  scan.start = place_of(line.at[0]);
  scan.towards = place_of(line.at[1]);
  scan.end = place_of(line.at[2]);
  scan.end_is_plane = is_plane(line.at[2].id);
  std::copy_n(line.plane.xyz, 3, scan.plane_point);
  std::copy_n(line.plane.ijk, 3, scan.plane_normal);
  (-Vec3(scan.start.direction)).copy_to(scan.approach);
  return request(CCREADCOUNTER);
}

int scan_by_controller() { return request(CCSTARTSCANLPLINE); }

// The controller begins only at the start. With points from there the scan ends as it is.
int resume_by_controller() { return PointsInFile == OldPointsInFile ? scan_by_controller() : 0; }

struct ScanKind {
  int again_slot;      // of the switch "scan again in each run"
  bool needs_trigger;  // a touch-trigger probe
  int (*prepare)(Co& co);
  int (*scan)();
  int (*resume)();
};
constexpr ScanKind kLineScan = {6, true, prepare_line, doline, doline};
constexpr ScanKind kGridScan = {6, true, prepare_grid, dogrid, dogrid};
constexpr ScanKind kControllerScan = {7, false, prepare_controller, scan_by_controller,
                                      resume_by_controller};

// The road that all of them take

// Hits that are still on their way belong to what came before.
int open_feature(Co& co) {
  if (const int error = learning() ? WriteNSetPoint(0) : SyncSCAN()) return error;
  const auto approach_override = OverridePrehit;
  const int result = StartCurFeat(co, true, 0);
  OverridePrehit = approach_override;
  return result;
}

// When the operator has chosen to try a command again, the execution pass has written it into the
// actual a second time.
int begin_attempt(const Co& co) {
  const bool retried = ScanSyncErr & (kRetryCommand | kNextCommand);
  if (retried) ScanSyncErr = 0;
  if (retried && attempt.code == co.comm_opt_num && attempt.label == co.Label.view())
    return DeleteCoSOS(co, kDeleteMeasured);
  attempt = {co.comm_opt_num, co.Label};
  return 0;
}

int run_stored_points(const Co& co, bool by_hand) {
  if (const int error = StartScanCommand(co, kPointBuffer)) return error;
  if (!by_hand || !(GuiInterFlag & kUseController)) return 0;
  lprintf(0, "FORCE MANUAL scan\n");
  const int points = CountCommands(op::kMeasure, false);
  if (points < 0) return points;
  ScanInfo.forced_manual = true;
  return DoMANUALs(co, points);
}

int pass_stored_points() {
  for (Co next; ReadCoRTL(next);) {
    const int32_t code = next.comm_opt_num;
    if (code != op::kMeasure && code != op::kMoveProbe && code != op::kComment)
      return SetPosRTL(kCommandSection, next.CommOffset);
  }
  return ReadErrorRTL();
}

int may_move(const Co& co, const ScanKind& kind) {
  if (!without_controller()) {
    if (const int error = CanDoDCC('X')) return error;
    if (const int error = kind.needs_trigger ? CanDoDCC('P') : 0) return error;
  }
  return OkayToDoDCC(kPatternQuestion, co, 0, 0);
}

int set_out(Co& co, const ScanKind& kind) {
  if (const int error = kind.prepare(co)) return error;
  if (const int error = may_move(co, kind)) return error;
  if (const int error = StartScanCommand(co, kPointBuffer)) return error;
  attempt.under_way = true;
  return kind.scan();
}

int resume(const Co& co, const ScanKind& kind) {
  the_measure_display().UpdateMeasureScan(co);
  return kind.resume();
}

int scan_under_control(Co& co, const ScanKind& kind, bool can_scan = true) {
  if (const int error = begin_attempt(co)) return error;
  if (const int error = open_feature(co)) return error;
  if (!learning()) {
    const bool again = can_scan && given(co, kind.again_slot) && co.ar[kind.again_slot].u.i == 1;
    if (!again) return run_stored_points(co, DoAManualCmd());
    if (const int error = pass_stored_points()) return error;
  }
  if (const int error = attempt.under_way ? resume(co, kind) : set_out(co, kind)) return error;
  return EndScanCommand();
}

// DONE/
int complete(int32_t kind) {
  attempt = {};
  if (const int error = WriteNSetPoint(0)) return error;
  if (const int error = EndScanCommand()) return error;
  return CreateScanFeature(kind, CurFeat.name.str());
}

// SCAN/LINE
int N_13302(Co& co, int done) {
  return done ? complete(kScanLineRecord) : scan_under_control(co, kLineScan);
}

// SCAN/GRID
int N_13303(Co& co, int done) {
  return done ? complete(kScanLineRecord2) : scan_under_control(co, kGridScan);
}

// SCAN/LINE2. With a controller that can't, a run touches the stored points. The changes of speed
// stay until its end, since their lines don't run again when it begins again.
int N_13304(Co& co, int done) {
  if (done) {
    LPScanLineData.speed_changes = 0;
    return complete(kScanLineRecord);
  }
  const bool can_scan = servo_kind() == kVarel;
  if (!can_scan && learning()) return kErrNoContinuousScan;
  return scan_under_control(co, kControllerScan, can_scan);
}

// The link takes a negative spacing for a distance in space, positive ones for each axis.
int read_manual_spacing(Co& co) {
  constexpr int kFirst = 2, kInSpace = 1;
  constexpr double kNever = 1e10;
  double spacing[3] = {};
  if (co.ar[1].u.i == kInSpace) {
    if (const int error = read_spacing(co, kFirst, spacing[0])) return error;
    std::ranges::fill(vtalk.scandelta, -spacing[0]);
    return 0;
  }
  for (int i = 0; i < 3; ++i)
    if (given(co, kFirst + i))
      if (const int error = read_length(co, kFirst + i, spacing[i])) return error;
  if (std::ranges::max(spacing) <= 0) {
    for (int i = 0; i < 3; ++i) set_status(co, kFirst + i, kErrAllSpacings);
    return kErrAllSpacings;
  }
  for (int i = 0; i < 3; ++i) vtalk.scandelta[i] = spacing[i] > 0 ? spacing[i] : kNever;
  return 0;
}

// SCAN/MANUAL
int N_13301(Co& co, int done) {
  if (done) return complete(kScanLineRecord);
  if (const int error = begin_attempt(co)) return error;
  if (const int error = read_manual_spacing(co)) return error;
  vtalk.scanrate = co.ar[0].u.i;

  // The datum point was touched for this scan, not for the hits before it.
  int datum = kNoDatum;
  double datum_point[3];
  SaveAllMDP(datum, datum_point);
  ResetMDP();
  if (const int error = open_feature(co)) return error;
  RestoreAllMDP(datum, datum_point);

  if (!learning()) return run_stored_points(co, true);
  if (const int error = StartScanCommand(co, kPointBuffer)) return error;
  if (const int error = request(CCSTARTSCAN)) return error;
  return EndScanCommand();
}

// SCAN/SPEED
int N_13209(Co& co, int) {
  LineScan& scan = LPScanLineData;
  if (scan.speed_changes >= kSpeedChanges) return kErrIndexRange;
  LineScan::SpeedChange change;
  FeatureRec target;
  if (const int error = read_length(co, 0, change.first_value)) return error;
  if (const int error = read_features(co, 2, {&target, 1})) return error;
  if (const int error = read_length(co, 4, change.length)) return error;
  change.second_value = speed_of(co, 1);
  change.mode = co.ar[3].u.i;
  change.at_plane = is_plane(target.id);
  change.place = place_of(target);
  scan.change[scan.speed_changes++] = change;
  return 0;
}

// SCAN/STOP
int N_13210(Co& co, int) {
  if (const int error = read_length(co, 1, LPScanLineData.stop_length)) return error;
  LPScanLineData.stop_mode = co.ar[0].u.i;
  return 0;
}

}  // namespace

void forget_scanning() {
  attempt = {};
  LPScanLineData = {};
}

void register_scanning_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kScanManual, N_13301}, {op::kScanLine, N_13302},
                                         {op::kScanGrid, N_13303},   {op::kScanLine2, N_13304},
                                         {op::kScanSpeed, N_13209},  {op::kScanStop, N_13210}};
  add_handlers(kRows);
}

}  // namespace qt7
