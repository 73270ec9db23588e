#include "qt7/measure/features/manual_hits.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/construct/distance.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/commands_ahead.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/machine_state.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {
namespace {

constexpr int kHitQuestion = 142;

// Which distances the way from the probe to the point replaces.
enum PrehitOverride : int {
  kShorterApproach = 0x1,
  kLongerApproach = 0x2,
  kShorterRetract = 0x4,
  kLongerRetract = 0x8
};

Vec3 MeasureVector;  // probing direction of the feature's first hit, machine coordinates

Vec3 SurfaceToCenter(const Co& co, const Vec3& point, const Vec3& direction) {
  const bool has_diameter = given(co, 6);
  if (!has_diameter && !IsSCANNominalActive()) return point;
  double diameter = ScanInfo.nominal_diameter.value_or(vtalk.prbdia);
  if (has_diameter) diameter = co.ar[6].u.d * (cv()->inch ? kMmPerInch : 1);
  return centre_of_our_ball(point, direction, diameter);
}

int read_machine_position(Vec3& position) {
  const int error = request(CCREADCOUNTER);
  position = vtalk.xyz;
  return error;
}

bool read_direction(const Co& co, Vec3& direction) {
  if (!given(co, 3) || GetNewUnits(co, 3, kNoUnit, direction.v) || normalise(direction))
    return false;
  a_part2mach(direction.v, false, cv()->part_alignment, direction.v);
  return true;
}

struct Distances {
  double approach = vtalk.prehit, retract = vtalk.retract;
};

// To a point before the surface, unless the probe is near enough already. distances: of this hit.
int approach(const Vec3& point, const Vec3& direction, Distances& distances) {
  if (OverridePrehit) {
    Vec3 position;
    if (const int error = read_machine_position(position)) return error;
    const double way = dist_3d(position.v, point.v);
    const auto replaces = [way](double distance, int shorter, int longer) {
      return (way <= distance && (OverridePrehit & shorter)) ||
             (way >= distance && (OverridePrehit & longer));
    };
    if (replaces(vtalk.retract, kShorterRetract, kLongerRetract)) distances.retract = way;
    if (replaces(vtalk.prehit, kShorterApproach, kLongerApproach)) {
      distances.approach = way;
      return kOk;
    }
  }
  (point - vtalk.prehit * direction).copy_to(vtalk.xyz);
  return request(CCFIRSTPREHIT);
}

// Features whose later hits may leave out the direction of the first.
bool keeps_direction(int32_t creator) {
  return creator == op::kGeom2dLine || creator == op::kGeomPlane || creator == op::kGeom3dLine;
}

int find_direction(Co& co, const Vec3& point, Vec3& direction) {
  if (keeps_direction(CurFeat.comm_opt_num) && given(co, 6) && !without_controller()) {
    if (MeasurePtsTaken == 1) {
      for (int i = 3; i < 6; ++i) co.ar[i].ArgError = kErrFirstDirection;
      MeasurePtsTaken = 0;
      return kErrArgumentsNeeded;
    }
    direction = MeasureVector;
    return kOk;
  }
  Vec3 position;
  if (const int error = read_machine_position(position)) return error;
  direction = point;
  return line_2points(position.v, direction.v);
}

int hit_under_control(Co& co) {
  if (const int error = WriteNSetPoint(1)) return error;
  if (const int error = Check2StartScanCommand(co)) return error;
  if (const int answer = OkayToDoDCC(kHitQuestion, co, 0, 0)) return answer;
  const KeepMoveSettings settings;

  Vec3 point, direction;
  Distances distances;
  if (const int error = GetNewUnits(co, 0, kLength, point.v)) return error;
  a_part2mach(point.v, true, cv()->part_alignment, point.v);
  if (read_direction(co, direction)) {
    if (MeasurePtsTaken == 1) MeasureVector = direction;
    point = SurfaceToCenter(co, point, direction);
    direction.copy_to(vtalk.ijk);
    if (const int error = approach(point, direction, distances)) return error;
  } else {
    if (const int error = find_direction(co, point, direction)) return error;
    point = SurfaceToCenter(co, point, direction);
    direction.copy_to(vtalk.ijk);
  }
  const auto touch = [&point] {
    point.copy_to(vtalk.xyz);
    vtalk.retmode = 1;
    return request(CCMEASMOVE);
  };
  const bool usual = distances.approach == vtalk.prehit && distances.retract == vtalk.retract;
  if (const int error =
          usual ? touch() : run_with_distances(distances.approach, distances.retract, touch))
    return error;
  ++PointsRequested;
  return kOk;
}

// The operator takes these hits and those of the commands that follow, which are passed over.
int hits_by_hand(const Co& co, int hits) {
  const int further = CountCommands(op::kMeasure, false);
  return further < 0 ? further : DoMANUALs(co, hits + further);
}

// MANUAL/HITS
int N_36001(Co& co, int) {
  PrintCo(co);
  const int hits = co.ar[0].u.i;
  return DoAManualCmd() ? hits_by_hand(co, hits) : DoMANUALs(co, hits);
}

// MEASURE/
int N_36002(Co& co, int) {
  PrintCo(co);
  return take_hit(co);
}

// MEASURE/VALUES
int N_36003(Co& co, int) {
  PrintCo(co);
  // The command may stand among the hits of another feature.
  struct KeepFeature {
    const FeatureRec feature = CurFeat;
    const FixedText<25> label = CurLabel;
    const int32_t minimum_hits = Misc.minpts;
    const int taken = MeasurePtsTaken;
    ~KeepFeature() {
      CurFeat = feature;
      CurLabel = label;
      Misc.minpts = minimum_hits;
      MeasurePtsTaken = taken;
    }
  } const keep;
  if (const int error = StartCurFeat(co, false, 0)) return error;
  Vec3 point, direction;
  int compensated = 0;
  if (const int error = GetNewUnits(co, 0, kLength, point.v)) return error;
  if (const int error = GetNewUnits(co, 3, kNoUnit, direction.v)) return error;
  if (const int error = GetIntNull(co, 6, 1, compensated)) return error;
  if (const int error = normalise(direction)) return error;
  a_part2mach(point.v, true, cv()->part_alignment, CurFeat.xyz);
  a_part2mach(direction.v, false, cv()->part_alignment, CurFeat.ijk);
  SetProbeCompInfo(CurFeat, cv()->tip.data.rbyteoffset, 0, compensated != 0, cv()->table_angle);
  CurFeat.id = kPoint;
  return UpdateFeatureFile(CurFeat);
}

// COUNTER/READ
int N_36012(Co& co, int) {
  PrintCo(co);
  int delay = 0;
  if (const int error = GetIntNull(co, 0, 0, delay)) return error;
  if (const int error = StartCurFeat(co, false, 0)) return error;
  vtalk.delay = delay;
  if (const int error = request(CCRDCNTRDELAY)) return error;
  std::copy_n(vtalk.xyz, 3, CurFeat.xyz);
  // Reports take the first two values of this kind for lengths.
  for (int i = 0; i < 2; ++i) CurFeat.scn[i] = vtalk.AB[i] * (cv()->inch ? kMmPerInch : 1);
  CurFeat.scn[2] = cv()->table_angle * CCDEGTORAD;
  CurFeat.id = kMachinePosition;
  return UpdateFeatureFile(CurFeat);
}

}  // namespace

Vec3 centre_of_our_ball(const Vec3& centre, const Vec3& direction, double diameter) {
  const double excess = cv()->tip.data.prbdia - diameter;
  return std::fabs(excess) < 0.001 ? centre : centre - excess / 2 * direction;
}

int DoMANUALs(const Co& co, int hits) {
  if (const int error = WriteNSetPoint(hits)) return error;
  if (const int error = Check2StartScanCommand(co)) return error;
  if (const int error = the_measure_display().UpdateManual(hits)) return error;
  operator_has_driven();
  return kOk;
}

int take_hit(Co& co) {
  ++MeasurePtsTaken;
  const bool scan_runs = IsSCANNominalActive() && !(GuiInterFlag & kUseController);
  return DoAManualCmd() && !scan_runs ? hits_by_hand(co, 1) : hit_under_control(co);
}

void register_manual_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kManualHits, N_36001},
                                         {op::kMeasure, N_36002},
                                         {op::kMeasureValues, N_36003},
                                         {op::kCounterRead, N_36012}};
  add_handlers(kRows);
}

}  // namespace qt7
