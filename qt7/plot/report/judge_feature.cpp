#include "qt7/plot/report/judge_feature.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/construct/vector_deviation.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/plot/report/report_axes.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/standard_plane.h"

namespace qt7 {

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kSmallestTruePosition = 1e-6;

constexpr double kRounding = 1e-9;  // what the last digits of a subtraction may add

// By how much a deviation lies outside its limits; no number when it is none itself. A value at its
// limit is inside.
double excess(double deviation, double upper, double lower) {
  if (deviation > upper + kRounding) return deviation - upper;
  if (deviation < lower - kRounding) return deviation - lower;
  const bool inside = deviation <= upper + kRounding && deviation >= lower - kRounding;
  return inside ? 0 : std::nan("");
}

bool has_any(std::string_view axes, std::string_view wanted) {
  return axes.find_first_of(wanted) != axes.npos;
}

double angle_of(double y, double x) {
  const double angle = std::atan2(y, x);
  return angle < 0 ? angle + 2 * kPi : angle;
}

constexpr Vec3 kPartAxes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

struct Judge {
  const FeatureRec& feature;
  const AxisTable& tolerance;
  Judgement& out;
  double (&measured)[18] = out.results.values[0];
  double (&deviation)[18] = out.results.values[1];
  double (&out_tol)[18] = out.results.values[2];
  const double (&nominal)[18] = tolerance.values[0];
  const double (&upper)[18] = tolerance.values[1];
  const double (&lower)[18] = tolerance.values[2];
  int normal = 0;  // of the plane of U and V
  bool polar = false;
  Vec3 free = {};  // the direction in which the position doesn't count

  void get_dev(int axis) {
    double& dev = deviation[axis];
    dev = measured[axis] - nominal[axis];
    if (axis_unit(axis) == kAngle) {
      if (dev < -kPi) dev += 2 * kPi;
      if (dev > kPi) dev -= 2 * kPi;
    }
    out_tol[axis] = excess(dev, upper[axis], lower[axis]);
  }

  void take_position(const double (&position)[3]) {
    std::copy(position, position + 3, measured + axis::X);
    calc_coords(position[(normal + 1) % 3], position[(normal + 2) % 3], position[normal],
                measured[axis::U], measured[axis::V], measured[axis::L], measured[axis::M],
                measured[axis::N]);
  }

  Vec3 off_nominal(const double* position) const {
    Vec3 wanted = nominal + axis::X;
    if (polar) {
      wanted[(normal + 1) % 3] = std::cos(nominal[axis::V]) * nominal[axis::U];
      wanted[(normal + 2) % 3] = std::sin(nominal[axis::V]) * nominal[axis::U];
    }
    const Vec3 off = Vec3(position) - wanted;
    return off - dot(off, free) * free;
  }

  void build_standard() {
    double position[3];
    a_mach2part(feature.xyz, !(feature.id & kUntranslated), cv()->part_alignment, position);
    take_position(position);
    measured[axis::R] = feature.scn[0];
    measured[axis::D] = feature.scn[1];
    measured[axis::A] = feature.scn[2];
    if (feature.id == kPlane) {
      CalcPlaneDist(feature, measured[axis::D]);
      measured[axis::R] = measured[axis::D];
    }
    measured[axis::F] = feature.form;
    measured[axis::S] = feature.sdev;
    for (int axis = 0; axis < axis::T; ++axis) get_dev(axis);
  }

  void build_tol_featfeat() {
    const int options =
        feature.dmean > 0 ? static_cast<int>(std::min(feature.dmean + 0.5, 255.0)) : 0;
    FeatureToFeature& pair = out.pair;
    pair = {(options & 0x3) % 3,   (options & 0x4) != 0,  (options & 0x8) != 0,
            (options & 0x10) != 0, (options & 0x20) != 0, (options & 0x40) != 0,
            (options & 0x80) != 0};
    normal = pair.normal;
    free = kPartAxes[normal];
    polar = pair.polar;

    const AlignRec& part = cv()->part_alignment;
    double first[3], second[3];
    a_mach2part(feature.xyz, !(feature.id & kUntranslated), part, first);
    a_mach2part(feature.ijk, true, part, second);
    const bool second_counts =
        pair.in_space && length(off_nominal(second)) > length(off_nominal(first));
    take_position(second_counts ? second : first);
    measured[axis::D] = feature.scn[1];
    measured[axis::R] = feature.scn[0];
    measured[axis::F] = feature.scn[2];
    const int a = (normal + 1) % 3, b = (normal + 2) % 3;
    deviation[axis::F] = std::hypot(first[a] - second[a], first[b] - second[b]);
    for (const int axis : {a, b, +axis::U, +axis::V, +axis::R, +axis::D}) get_dev(axis);
  }

  // What the size has left of its tolerance towards the material limit: position may use it.
  double calc_bonus(int axis, bool outer) const {
    const double high = nominal[axis] + upper[axis], low = nominal[axis] + lower[axis];
    const double size = measured[axis];
    const double left = outer ? high - std::max(size, low) : std::min(size, high) - low;
    return left > 0 && !std::isnan(size) ? left : 0;
  }

  void judge_position(const Vec3& off, double allowed) {
    deviation[axis::T] = 2 * length(off);
    const int across = length(free) > 0 ? largest_component(free) : normal;
    out.direction = deviation[axis::T] > kSmallestTruePosition
                        ? angle_of(off[(across + 2) % 3], off[(across + 1) % 3])
                        : 0;
    out_tol[axis::T] = excess(deviation[axis::T], allowed, 0);
  }

  void calc_tp(bool first_bonus, bool first_outer, bool second_bonus, bool second_outer) {
    double bonus = 0;
    if (first_bonus) bonus += calc_bonus(axis::D, first_outer);
    if (second_bonus) bonus += calc_bonus(axis::R, second_outer);
    out.results.bonus = bonus;
    judge_position(off_nominal(measured), nominal[axis::T] + bonus);
  }

  // The plus tolerances of the axes that count are the full axes of the ellipse. One without length
  // allows nothing off the others.
  void calc_ellipse() {
    const Vec3 off = off_nominal(measured);
    double parts = 0, longest = 0;
    for (int axis = 0; axis < 3; ++axis) {
      if (std::abs(free[axis]) == 1) continue;
      const double half = std::abs(upper[axis]) / 2;
      longest = std::max(longest, half);
      if (!(std::abs(off[axis]) < kRounding)) parts = std::hypot(parts, off[axis] / half);
    }
    const double zone = parts == 0 ? longest : length(off) / parts;
    out.results.bonus = 2 * zone;
    judge_position(off, 2 * zone);
  }

  // Parallelism and its like have no place, but a zone. It isn't judged as a position, too, where
  // another letter reports it.
  void calc_zone(std::string_view axes) {
    const bool by_other_letter = axes.find('T') == axes.npos && has_any(axes, "RDF");
    out.results.bonus = out.layout == kEllipse ? nominal[axis::T] : 0;
    judge_position({by_other_letter ? 0 : feature.form / 2, 0, 0}, nominal[axis::T]);
    out.direction = 0;
  }
};

// Of a hole, shaft or slot, also where a point is made in its plane; without length for others.
Vec3 hole_axis(const FeatureRec& feature, Vec3 direction) {
  const int kind = feature.id & kKindBits;
  if (kind == kSlot || kind == kPoint) {  // a slot's own direction is that of its length
    FeatureRec plane;
    if (GetFeatData(feature.refplane, 0, kPlane, plane)) return {};
    a_mach2part(plane.ijk, false, cv()->part_alignment, direction.v);
  } else if (kind != kCircle && kind != kCylinder && kind != kCone) {
    return {};
  }
  return normalise(direction) == kOk ? direction : Vec3();
}

}  // namespace

Vec3 free_direction(const FeatureRec& feature, const Vec3& direction, std::string_view reported,
                    std::string_view counted, int standard_plane) {
  constexpr double kNearlyAlong = 0.9;  // within 25 degrees
  const int normal = (standard_plane + 2) % 3;
  const std::string_view axes = has_any(reported, "XYZ") ? reported : counted;
  const bool polar = has_any(reported, "UV") || has_any(counted, "UV");
  int told = 0, untold = normal;
  for (int axis = 0; axis < 3; ++axis)
    if (has_any(axes, kReportAxes.substr(axis, 1)) || (polar && axis != normal))
      ++told;
    else
      untold = axis;

  const Vec3 own = hole_axis(feature, direction);
  const int nearest = largest_component(own);
  const int along = std::abs(own[nearest]) < kNearlyAlong ? -1 : nearest;
  if (told == 2) return kPartAxes[along < 0 || along == untold ? untold : normal];
  if (along >= 0) return kPartAxes[along];
  const bool in_space = (feature.id & kKindBits) == kSphere || length(own) > 0;
  return told == 3 && in_space ? own : kPartAxes[normal];
}

Judgement build_tol_table(const FeatureRec& feature, const AxisTable& tolerance, int layout,
                          std::string_view reported, std::string_view counted) {
  Judgement result;
  result.layout = feature.id & kTwoFeatures ? static_cast<int>(kFeatureToFeature) : layout;
  Judge judge{feature, tolerance, result};
  const std::string axes = std::string(reported).append(counted);
  if (feature.id & kTwoFeatures) {
    judge.build_tol_featfeat();
  } else {
    judge.polar = layout != kEllipse && has_any(axes, "UV");
    judge.normal = (tolerance.stdplane + 2) % 3;
    a_mach2part(feature.ijk, false, cv()->part_alignment, judge.measured + axis::I);
    judge.build_standard();
    judge.free =
        free_direction(feature, judge.measured + axis::I, reported, counted, tolerance.stdplane);
  }
  double measured;
  calc_vecttol(feature, tolerance, measured, judge.deviation[axis::P], judge.out_tol[axis::P]);
  judge.measured[axis::P] = judge.deviation[axis::P];

  const FeatureToFeature& pair = result.pair;
  if (result.layout == kFeatureToFeature)
    judge.calc_tp(pair.first_bonus, pair.first_outer, pair.second_bonus, pair.second_outer);
  else if (!(feature.id & kHasAnyPosition))
    judge.calc_zone(axes);
  else if (result.layout == kEllipse)
    judge.calc_ellipse();
  else
    judge.calc_tp(result.layout == kTruePositionMaterial && has_any(axes, "D"),
                  feature.id & kOutside, false, false);
  return result;
}

int calc_vecttol(const FeatureRec& feature, const AxisTable& tolerance, double& measured,
                 double& deviation, double& out_of_tolerance) {
  measured = deviation = out_of_tolerance = 0;
  if (!(feature.id & kSheetMetalFeature)) return kErrNoSuchValue;
  measured = deviation = vector_deviation(feature, tolerance.values[0]);
  out_of_tolerance = excess(deviation, tolerance.values[1][axis::P], tolerance.values[2][axis::P]);
  return 0;
}

bool outside(double out_of_tolerance) { return out_of_tolerance != 0; }

bool check_outtol(const AxisTable& results, int axis) {
  if (outside(results.values[2][axis])) {
    OutTol = kOutOfTolerance;
    return true;
  }
  if (OutTol == kNotJudged) OutTol = kInTolerance;
  return false;
}

}  // namespace qt7
