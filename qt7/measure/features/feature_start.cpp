#include "qt7/measure/features/feature_start.h"

#include <algorithm>
#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/link/controller/move_check.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/machine_state.h"
#include "qt7/measure/patterns/plane_grid.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/roles/argument_defaults.h"

namespace qt7 {

int ProbeCompState = 1;
FeatureRec point_reference;
double slot_normal[3] = {};
ModalHitCounts ModalHits;

namespace {

constexpr int kPatternQuestion = 148;
constexpr int kBusy = 1001, kNoLongerBusy = 1002;
constexpr int kDirectedByFeature = 2;  // of ProbeCompState

const MeasuringCommand& row_of(const Co& co) { return *measuring_command(co.comm_opt_num); }

bool left_empty(const Co& co, int slot) { return co.ar[slot].ArgError != 0; }

int open_feature(Co& co, bool reset = true) {
  const int result = StartCurFeat(co, reset, row_of(co).minimum_hits);
  Misc.seed = {};
  if (result == 0) note_open_feature(CurFeat);
  return result;
}

// Round features: inner or outer, and how many points.
struct RoundCommand {
  int side = 0, count = 0;
  Vec3 centre;
  double diameter = 0;
};

int read_side_and_centre(const Co& co, RoundCommand& round) {
  const MeasuringCommand& row = row_of(co);
  if (const int error = GetIntNull(co, row.selector, kInner, round.side)) return error;
  return machine_point(co, row.position, round.centre.v);
}

// The centre tells from which side the first hit comes.
int round_by_hand(const Co& co, int hits) {
  RoundCommand round;
  if (const int error = read_side_and_centre(co, round)) return error;
  SaveMDP(round.side, round.centre.v);
  return take_hits_by_hand(co, hits);
}

void seed_radius(double diameter) {
  Misc.seed.scn[0] = diameter / 2;
  Misc.seed.scn[1] = diameter;
  Misc.seed.id = kSeedGiven;
}

// Circle, cylinder and cone: side, count and arc, then the pattern with what it needs further.
using RoundPattern = int (*)(Co& co, const RoundCommand& round, ArcAngles angles);

int start_round(Co& co, int32_t& modal_count, RoundPattern pattern) {
  const MeasuringCommand& row = row_of(co);
  const bool by_hand = left_empty(co, row.selector);
  const bool keeps_hits = by_hand && row.code == op::kGeomCircle && !Misc.resetpb;
  if (const int error = open_feature(co, !keeps_hits)) return error;
  if (by_hand) return 0;

  RoundCommand round;
  if (const int error = read_count(co, row.count, round.count)) return error;
  if (ModalHits.on) modal_count = round.count;
  const SimulatedMoves moves;
  if (moves.by_hand()) return round_by_hand(co, round.count);
  if (const int error = read_side_and_centre(co, round)) return error;
  if (const int error = read_length(co, row.diameter, round.diameter)) return error;
  ArcAngles angles;
  if (const int error =
          BuildEndAngleCo(co, row.angles, round.count, D_2PI, angles.start, angles.end))
    return error;
  PointsRequested = round.count;
  return pattern(co, round, angles);
}

int circle_pattern(Co& co, const RoundCommand& round, ArcAngles angles) {
  const int result = run_confirmed(co, row_of(co).position, [&] {
    return auto_circ(round.centre.v, round.side, round.diameter, angles);
  });
  if (result) return result;
  round.centre.copy_to(Misc.seed.xyz);
  seed_radius(round.diameter);
  return 0;
}

int cylinder_pattern(Co& co, const RoundCommand& round, ArcAngles angles) {
  const MeasuringCommand& row = row_of(co);
  Vec3 second;
  if (const int error = machine_point(co, row.second_position, second.v)) return error;
  const int result = run_confirmed(co, row.position, [&] {
    return auto_cyl(round.centre.v, second.v, round.side, round.diameter, angles);
  });
  if (result) return result;
  sym_point(round.centre.v, second.v, Misc.seed.xyz);
  second.copy_to(Misc.seed.ijk);
  seed_radius(round.diameter);
  return line_2points(round.centre.v, Misc.seed.ijk);
}

// The tip of the cone, and the axis towards it.
void seed_cone(Vec3 wide, Vec3 narrow, double wide_diameter, double narrow_diameter) {
  if (wide_diameter < narrow_diameter) {
    std::swap(wide, narrow);
    std::swap(wide_diameter, narrow_diameter);
  }
  const double distance = length(narrow - wide), difference = wide_diameter - narrow_diameter;
  const Vec3 axis = 1 / distance * (narrow - wide);
  (wide + distance * wide_diameter / difference * axis).copy_to(Misc.seed.xyz);
  axis.copy_to(Misc.seed.ijk);
  Misc.seed.scn[0] = std::atan(difference / 2 / distance);
  Misc.seed.id = kSeedGiven;
}

int cone_pattern(Co& co, const RoundCommand& round, ArcAngles angles) {
  constexpr double kLeastDifference = 0.001;
  const MeasuringCommand& row = row_of(co);
  Vec3 second;
  double second_diameter = 0;
  if (const int error = machine_point(co, row.second_position, second.v)) return error;
  if (const int error = read_length(co, row.second_diameter, second_diameter)) return error;
  if (length(second - round.centre) < kLeastDifference ||
      std::abs(second_diameter - round.diameter) < kLeastDifference)
    return kErrDegenerate;
  const int result = run_confirmed(co, row.position, [&] {
    return auto_cone(round.centre.v, second.v, round.side, round.diameter, second_diameter, angles);
  });
  if (result == 0) seed_cone(round.centre, second, round.diameter, second_diameter);
  return result;
}

int refuse_counts(Co& co, int levels_slot) {
  co.ar[levels_slot].ArgError = co.ar[levels_slot + 1].ArgError = kErrTooManyHits;
  return kErrTooManyHits;
}

}  // namespace

SimulatedMoves::SimulatedMoves() : by_hand_(!FakeDCCInLearnFunc(true) && DoAManualCmd()) {}
SimulatedMoves::~SimulatedMoves() { FakeDCCInLearnFunc(false); }

int SimulatedMoves::refuse_by_hand() const {
  if (!by_hand_) return 0;
  const int error = CanDoDCC('X');
  return error ? error : CanDoDCC('P');
}

int read_reference_plane(Co& co, int slot) {
  if (left_empty(co, slot) || co.ar[slot].arg.empty()) return 0;
  FeatureRec plane;
  int result = GetFeatData(co.ar[slot].arg, 0, kPlane, plane);
  if (result == 0 && !is_plane(plane.id)) result = kErrFeatureKind;
  if (result == 0)
    Misc.refpl = plane;
  else
    co.ar[slot].ArgError = static_cast<int16_t>(result);
  return result;
}

int machine_point(const Co& co, int slot, double point[3]) {
  const int result = GetNewUnits(co, slot, kLength, {point, 3});
  a_part2mach(point, true, cv()->part_alignment, point);
  return result;
}

int machine_direction(const Co& co, int slot, double direction[3]) {
  if (const int error = GetNewUnits(co, slot, kNoUnit, {direction, 3})) return error;
  a_part2mach(direction, false, cv()->part_alignment, direction);
  return m_normvect(direction, direction) == 0 ? 0 : kErrDegenerate;
}

int read_length(const Co& co, int slot, double& value) {
  return GetNewUnits(co, slot, kLength, {&value, 1});
}

int read_count(Co& co, int slot, int& count) {
  if (left_empty(co, slot)) return co.ar[slot].ArgError;
  count = co.ar[slot].u.i;
  if (count <= kMaxHits) return 0;
  co.ar[slot].ArgError = kErrTooManyHits;
  return kErrTooManyHits;
}

int take_hits_by_hand(const Co& co, int hits) {
  const int further = CountCommands(op::kMeasure, false);
  return further < 0 ? further : DoMANUALs(co, hits + further);
}

int run_confirmed(const Co& co, int first_shown, const std::function<int()>& pattern) {
  if (const int answer = OkayToDoDCC(kPatternQuestion, co, first_shown, 0)) return answer;
  AutoWatchCursor(co, kBusy);
  const int result = pattern();
  AutoWatchCursor(co, kNoLongerBusy);
  return result;
}

int take_point_reference(std::string_view name) {
  constexpr int kAlongOriginInPlane = 4, kDirected = 4;
  FeatureRec reference;
  const int kinds = ProbeCompState == kAlongOriginInPlane ? int{kPlane} : kDirected;
  if (const int error = GetFeatData(name, 0, kinds, reference)) return error;
  point_reference = reference;
  if (is_plane(reference.id)) Misc.refpl = reference;
  return 0;
}

int start_point(Co& co) {
  int mode = 1;
  if (const int error = GetIntNull(co, 0, 1, mode)) return error;
  ProbeCompState = mode;
  point_reference = Misc.refpl;
  if (co.num_args_act >= 2 && !left_empty(co, 1)) {
    if (const int error = take_point_reference(co.ar[1].arg)) {
      co.ar[1].ArgError = static_cast<int16_t>(error);
      return error;
    }
  } else if (mode == kDirectedByFeature && learning()) {
    point_reference = {};  // the measure screen may still name it
  }
  return open_feature(co, Misc.resetpb);
}

int start_line(Co& co) {
  constexpr int kSpacing = 1, kDirection = 5, kProgrammedHits = 2;
  const MeasuringCommand& row = row_of(co);
  if (row.plane >= 0) {
    if (const int error = read_reference_plane(co, row.plane)) return error;
  } else if (const int error = GetIntNull(co, 0, 1, ProbeCompState)) {
    return error;
  }
  if (const int error = open_feature(co)) return error;
  if (co.num_args_act <= 1) return 0;
  const SimulatedMoves moves;
  if (moves.by_hand()) return take_hits_by_hand(co, kProgrammedHits);

  double spacing = 0, start[3], direction[3], end[3];
  if (const int error = read_length(co, kSpacing, spacing)) return error;
  if (const int error = machine_point(co, row.position, start)) return error;
  if (const int error = machine_direction(co, kDirection, direction)) return error;
  if (const int error = machine_point(co, row.second_position, end)) return error;
  the_argument_defaults().SaveArgDefD(spacing, kLength, kRememberedPointSpacing);
  return run_confirmed(co, row.position, [&] {
    return auto_line(spacing, start, direction, end, true, Misc.refpl.ijk);
  });
}

int start_circle(Co& co) {
  if (const int error = read_reference_plane(co, row_of(co).plane)) return error;
  return start_round(co, ModalHits.circle, circle_pattern);
}

int start_cylinder(Co& co) { return start_round(co, ModalHits.cylinder, cylinder_pattern); }
int start_cone(Co& co) { return start_round(co, ModalHits.cone, cone_pattern); }

int start_plane(Co& co) {
  constexpr int kProgrammedHits = 3;
  if (const int error = open_feature(co)) return error;
  if (co.num_args_act == 0) return 0;
  const SimulatedMoves moves;
  if (moves.by_hand()) return take_hits_by_hand(co, kProgrammedHits);
  return measure_plane_grid(co);
}

int take_sphere_hits(Co& co, SphereStart& start) {
  const MeasuringCommand& row = row_of(co);
  const int levels_slot = row.selector + 1, points_slot = row.selector + 2;
  start.by_hand = left_empty(co, row.selector);
  if (start.by_hand) return 0;
  int levels = 0, points = 0;
  if (const int error = read_count(co, levels_slot, levels)) return error;
  if (const int error = read_count(co, points_slot, points)) return error;
  if (levels * points + 1 > kMaxHits) return refuse_counts(co, levels_slot);
  if (ModalHits.on) {
    ModalHits.sphere = points;
    ModalHits.sphere_levels = levels;
  }
  const SimulatedMoves moves;
  start.by_hand = moves.by_hand();
  if (start.by_hand) return round_by_hand(co, levels * points);

  RoundCommand round;
  Vec3 pole;
  ArcAngles polar;
  if (const int error = read_side_and_centre(co, round)) return error;
  if (const int error = read_length(co, row.diameter, round.diameter)) return error;
  if (const int error = machine_direction(co, row.direction, pole.v)) return error;
  if (const int error = BuildEndAngleCo(co, row.angles, points, D_PI, polar.start, polar.end))
    return error;
  const int result = run_confirmed(co, row.position, [&] {
    return auto_sph(start.keep_frame, round.centre.v, pole.v, levels, points, round.side,
                    round.diameter, polar);
  });
  if (result) return result;
  round.centre.copy_to(Misc.seed.xyz);
  if (start.keep_frame) pole.copy_to(Misc.seed.ijk);
  seed_radius(round.diameter);
  return 0;
}

int start_sphere(Co& co) {
  if (const int error = open_feature(co)) return error;
  SphereStart start;
  return take_sphere_hits(co, start);
}

int start_slot(Co& co) {
  constexpr int kPointOrder = 9;
  const MeasuringCommand& row = row_of(co);
  if (co.num_args_act < 2) return kErrSlotArguments;
  if (const int error = read_reference_plane(co, row.plane)) return error;
  if (m_normvect(Misc.refpl.ijk, slot_normal) != 0) return kErrDegenerate;
  SlotShape slot;
  slot.normal = slot_normal;
  int order = 0;
  if (const int error = machine_point(co, row.position, slot.centre.v)) return error;
  if (const int error = machine_direction(co, row.direction, slot.along.v)) return error;
  if (const int error = read_length(co, row.width, slot.width)) return error;
  if (const int error = read_length(co, row.length, slot.length)) return error;
  if (const int error = GetIntNull(co, kPointOrder, 0, order)) return error;
  slot.six = order != 0;
  if (const int error = open_feature(co)) return error;
  const SimulatedMoves moves;
  if (const int error = moves.refuse_by_hand()) return error;
  return run_confirmed(co, row.position, [&] { return auto_slot(false, slot); });
}

int start_located(Co& co) {
  if (CanDoDCC('P') != 0) return kErrHitNeedsTouchProbe;
  if (const int error = read_reference_plane(co, row_of(co).plane)) return error;
  return open_feature(co);
}

int start_set_point(Co& co) {
  constexpr int kReplaceQuestion = 102, kSetPointFile = 16;
  if (const int error = open_feature(co)) return error;
  const int question = learning() ? kReplaceQuestion : 0;
  const int result = OpenSetPoint(co.Label, question, kSetPointFile);
  if (result == kErrRefused) co.LabelStatus = kErrRefused;
  return result;
}

int start_empty(Co& co) { return open_feature(co); }

int BuildEndAngleCo(const Co& co, int first, int points, double full_range, double& start,
                    double& end) {
  constexpr double kSameAngle = 1e-9;
  if (const int error = GetDoubleNull(co, first, kAngle, 0, start)) return error;
  const int32_t code = co.comm_opt_num;
  const bool polar = code == op::kGeomSphere || code == op::kQualifyNewTip ||
                     code == op::kQualifyOneTip || code == op::kTipqualSphere;
  if (!left_empty(co, first + 1)) {
    if (const int error = GetDoubleNull(co, first + 1, kAngle, 0, end)) return error;
    if (polar) {  // from pole to pole is half a turn, so its end isn't the start again
      if (end > full_range + kSameAngle) end -= full_range;
      return 0;
    }
    // Once around: the last point mustn't be the first.
    const double turns = (end - start) / full_range;
    if (std::abs(turns - std::round(turns)) * full_range > kSameAngle) {
      if (end >= full_range) end -= full_range;
      return 0;
    }
  }
  if (polar) {
    end = start + D_PI2;
    if (end > full_range + kSameAngle) end -= full_range;
    return 0;
  }
  if (points < 1) return kErrTooFewHits;
  if (code == op::kGeomCylinder || code == op::kGeomCone || code == op::kSheetMetalStud)
    points = static_cast<int>(std::ceil(points / std::floor(std::sqrt(points))));
  end = start + full_range * (points - 1) / points;
  if (end >= full_range) end -= full_range;
  return 0;
}

int FakeDCCInLearnFunc(bool on) {
  struct Saved {
    bool active = false;
    int32_t options = 0;
  };
  static Saved saved;
  if (on && FakeDCCInLearn && !saved.active) {
    saved = {true, XdvName};
    XdvName |= kNoController;
    return 1;
  }
  if (!on && saved.active) {
    XdvName = saved.options;
    saved.active = false;
  }
  return 0;
}

void AutoWatchCursor(const Co&, int code) {
  const bool simulated = without_controller() || CanDoDCC('X') != 0 || CanDoDCC('P') != 0;
  if (learning() && simulated) the_operator().BusyCursor(code == kBusy);
}

void GEOMAdjustProbeCompState(int mode) { ProbeCompState = mode; }

}  // namespace qt7
