#include "qt7/measure/generate.h"

#include <cmath>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/command_table.h"
#include "qt7/measure/features/manual_hits.h"
#include "qt7/measure/machine_state.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_number.h"

namespace qt7 {
namespace {

constexpr double kPlaneRadius_mm = 100, kLevelDistance_mm = 10;

// In the operator's unit, like all values here.
double in_own_unit(double mm) { return cv()->inch ? mm / kMmPerInch : mm; }

enum CommandNumber : int { kManualWord = 22, kMeasureWord = 23, kMoveWord = 26 };

enum TextSwitch : int { kLeftOut = 0, kValues = 1 };  // others: a surface point without values

enum Probing : int { kOutward = 0, kInward = 1, kAlongAxis = 2, kAgainstAxis = 3 };

// The commands that a learned one is followed by.
class GeneratedCommands {
 public:
  GeneratedCommands() : error_(OpenAppendBuffer("GEN")) {}
  ~GeneratedCommands() { (void)CloseAppendBuffer(); }
  GeneratedCommands(const GeneratedCommands&) = delete;
  GeneratedCommands& operator=(const GeneratedCommands&) = delete;
  int error() const { return error_; }

 private:
  int error_;
};

int read_values(const Co& co, int first, Vec3& values) {
  return GetNewUnits(co, first, kNoUnit, values.v);
}

// The command's own way of writing its hits.
struct Writing {
  const Co& co;
  int moves_slot;
  int point = kValues, vector = kValues;
};

Co hit_command(int point_switch) {
  Co hit;
  InitQT7Co(hit, kMeasureWord, op::kMeasure, point_switch ? 7 : 6);
  if (point_switch) hit.ar[6].arg = "0";  // a point of the surface
  return hit;
}

int write_number(CoArg& argument, double value) {
  std::string text;
  const int error = touched_number(text, value, 26);
  argument.arg = text;
  argument.u.d = value;
  return error;
}

int write_commands(const Writing& writing, const Co& hit) {
  if (WriteManual()) {
    Co manual;
    InitQT7Co(manual, kManualWord, op::kManualHits, 1);
    manual.ar[0].arg = "1";
    manual.ar[0].u.i = 1;
    return WriteAppendBuffer("GenMANUAL", manual);
  }
  int moves = 0;
  if (const int error = GetIntNull(writing.co, writing.moves_slot, 0, moves)) return error;
  Co move;
  InitQT7Co(move, kMoveWord, op::kMoveProbe, 0);
  while (moves-- > 0)
    if (const int error = WriteAppendBuffer("GenMOVE_TO", move)) return error;
  return WriteAppendBuffer("GenMEASURE", hit);
}

int measure(const Vec3& point, const Vec3& vector) {
  Co hit;
  InitQT7Co(hit, kMeasureWord, op::kMeasure, 7);
  for (int i = 0; i < 3; ++i) {
    hit.ar[i].u.d = point[i];
    hit.ar[i + 3].u.d = vector[i];
  }
  return take_hit(hit);
}

int generate(const Writing& writing, const Vec3& point, const Vec3& vector) {
  Co hit = hit_command(writing.point);
  for (int i = 0; i < 3; ++i) {
    if (writing.point == kValues)
      if (const int error = write_number(hit.ar[i], point[i])) return error;
    if (writing.vector == kValues)
      if (const int error = write_number(hit.ar[i + 3], vector[i])) return error;
  }
  if (const int error = write_commands(writing, hit)) return error;
  return measure(point, vector);
}

// Normal of the open feature's work plane, in part coordinates.
int work_plane_normal(Vec3& normal) {
  if (Misc.refpl.name.empty()) return kErrPlaneNeeded;
  a_mach2part(Misc.refpl.ijk, false, cv()->part_alignment, normal.v);
  return kOk;
}

// For hits that name no direction: from the side to which the work plane's normal points.
Vec3 usual_probing_vector() {
  Vec3 normal;
  a_mach2part(Misc.refpl.ijk, false, cv()->part_alignment, normal.v);
  return -normal;
}

// GENERATE/POINT
int N_36101(Co& co, int) {
  PrintCo(co);
  const GeneratedCommands generated;
  if (generated.error()) return generated.error();
  Vec3 vector;
  bool has_vector = false;
  switch (co.ar[0].u.i) {
    case op::kGeomPoint:
      has_vector = read_values(co, 4, vector) == kOk && normalise(vector) == kOk;
      break;
    case op::kGeomCenter:
    case op::kQualifyLocate:
      break;
    default:
      return co.ar[0].ArgError = kErrNotGenerated;
  }
  Vec3 point;
  if (const int error = read_values(co, 1, point)) return error;
  if (!has_vector) vector = usual_probing_vector();
  Writing writing{co, 7};
  if (const int error = GetIntNull(co, 8, kValues, writing.point)) return error;
  if (const int error = GetIntNull(co, 9, kValues, writing.vector)) return error;
  Co hit = hit_command(writing.point);
  for (int i = 0; i < 6; ++i) {
    if ((i < 3 ? writing.point : writing.vector) != kValues) continue;
    if (i >= 3 && !has_vector) {
      if (const int error = write_number(hit.ar[i], vector[i - 3])) return error;
      continue;
    }
    hit.ar[i].arg = co.ar[i + 1].arg;
    hit.ar[i].u = co.ar[i + 1].u;
  }
  if (const int error = write_commands(writing, hit)) return error;
  return measure(point, vector);
}

// GENERATE/LINE
int N_36102(Co& co, int) {
  PrintCo(co);
  const GeneratedCommands generated;
  if (generated.error()) return generated.error();
  Vec3 first, last;
  if (const int error = read_values(co, 1, first)) return error;
  if (const int error = read_values(co, 4, last)) return error;
  const int count = co.ar[7].u.i;
  Writing writing{co, 8};
  if (const int error = GetIntNull(co, 9, kValues, writing.point)) return error;
  const Vec3 step = count > 1 ? 1.0 / (count - 1) * (last - first) : Vec3();
  const Vec3 vector = usual_probing_vector();
  for (int i = 0; i < count; ++i)
    if (const int error = generate(writing, first + i * step, vector)) return error;
  return kOk;
}

struct Level {
  Vec3 centre, axis;
  int count;
  double radius;
  int probing;     // Probing
  Vec3 reference;  // outward and inward count from here
};

int probing_vector(const Level& level, const Vec3& point, Vec3& vector) {
  switch (level.probing) {
    case kOutward:
      vector = point;
      return line_2points(level.reference.v, vector.v);
    case kInward:
      vector = level.reference;
      return line_2points(point.v, vector.v);
    default:
      vector = level.probing == kAlongAxis ? level.axis : -level.axis;
      return kOk;
  }
}

int generate_level(const Writing& writing, const Level& level) {
  featalign.state = 1;
  level.centre.copy_to(featalign.origin);
  if (const int error = build_rotmat(level.axis.v)) return error;
  const AlignRec frame = featalign;  // taking the hits may lay out patterns of its own
  for (int i = 0; i < level.count; ++i) {
    const double angle = D_2PI * i / level.count;
    Vec3 point(level.radius * std::cos(angle), level.radius * std::sin(angle), 0), vector;
    a_part2mach(point.v, true, frame, point.v);
    if (const int error = probing_vector(level, point, vector)) return error;
    if (const int error = generate(writing, point, vector)) return error;
  }
  return kOk;
}

// GENERATE/PLANE
int N_36103(Co& co, int) {
  PrintCo(co);
  const GeneratedCommands generated;
  if (generated.error()) return generated.error();
  Vec3 centre, normal;
  if (const int error = read_values(co, 1, centre)) return error;
  if (const int error = read_values(co, 4, normal)) return error;
  if (normalise(normal)) return kErrDegenerate;
  Writing writing{co, 8};
  if (const int error = GetIntNull(co, 9, kValues, writing.vector)) return error;
  return generate_level(
      writing, {centre, normal, co.ar[7].u.i, in_own_unit(kPlaneRadius_mm), kAgainstAxis, centre});
}

int read_size(Co& co, int slot, UnitKind unit, double& size) {
  int error = GetNewUnits(co, slot, unit, {&size, 1});
  if (error == kErrArgumentEmpty) error = kErrAutoArgumentEmpty;
  if (error) co.ar[slot].ArgError = static_cast<int16_t>(error);
  return error;
}

// GENERATE/ROUND
int N_36104(Co& co, int) {
  PrintCo(co);
  const GeneratedCommands generated;
  if (generated.error()) return generated.error();
  Vec3 centre, axis;
  if (const int error = read_values(co, 1, centre)) return error;
  const int kind = co.ar[0].u.i, probing = co.ar[9].u.i, count = co.ar[10].u.i;
  if (probing < kOutward || probing > kAgainstAxis)
    return co.ar[9].ArgError = probing < kOutward ? kErrBelowRange : kErrAboveRange;

  const bool sphere =
      kind == op::kGeomSphere || kind == op::kQualifyNewTip || kind == op::kQualifyOneTip;
  const bool cone = kind == op::kGeomCone, circle = kind == op::kGeomCircle;
  if (!sphere && !cone && !circle && kind != op::kGeomCylinder)
    return co.ar[0].ArgError = kErrNotGenerated;
  double size;
  if (const int error = cone ? read_size(co, 8, kAngle, size) : read_size(co, 7, kNoUnit, size))
    return error;
  if (circle) {
    if (const int error = work_plane_normal(axis)) return error;
  } else if (!sphere) {
    if (const int error = read_values(co, 4, axis)) return error;
    if (normalise(axis)) return kErrDegenerate;
  }

  const Writing writing{co, 11};
  const double level_distance = in_own_unit(kLevelDistance_mm);
  if (circle) return generate_level(writing, {centre, axis, count, size / 2, probing, centre});
  const int first_count = sphere && count == 4 ? 3 : count / 2;
  for (int i = 0; i < 2; ++i) {
    Level level{centre, axis, i ? count - first_count : first_count, size / 2, probing, centre};
    if (sphere) {
      constexpr double kDiagonal = 0.577350269;
      level.axis = i ? Vec3(kDiagonal, kDiagonal, kDiagonal) : Vec3(0, 0, 1);
    } else if (cone) {
      // The surface normals of a level meet on the axis.
      const double depth = (i + 1) * level_distance, slope = std::tan(size / 2);
      level.centre = centre - depth * axis;
      level.radius = depth * slope;
      level.reference = level.centre - depth * slope * slope * axis;
    } else {
      level.centre = level.reference = centre + (i ? level_distance : -level_distance) * axis;
    }
    if (const int error = generate_level(writing, level)) return error;
  }
  return kOk;
}

}  // namespace

void register_generating_handlers() {
  static constexpr HandlerRow kRows[] = {{op::kGeneratePoint, N_36101},
                                         {op::kGenerateLine, N_36102},
                                         {op::kGeneratePlane, N_36103},
                                         {op::kGenerateRound, N_36104}};
  add_handlers(kRows);
}

}  // namespace qt7
