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
  bool polar = false;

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
    const int* plane = out.plane;
    calc_coords(position[plane[0]], position[plane[1]], position[plane[2]], measured[axis::U],
                measured[axis::V], measured[axis::L], measured[axis::M], measured[axis::N]);
  }

  struct InPlane {
    double x, y;
  };
  InPlane nominal_position() const {
    if (!polar) return {nominal[out.plane[0]], nominal[out.plane[1]]};
    const double angle = nominal[axis::V], radius = nominal[axis::U];
    return {std::cos(angle) * radius, std::sin(angle) * radius};
  }

  void set_plane(int normal) {
    for (int i = 0; i < 3; ++i) out.plane[i] = (normal + 1 + i) % 3;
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
    pair = {options & 0x3,         (options & 0x4) != 0,  (options & 0x8) != 0,
            (options & 0x10) != 0, (options & 0x20) != 0, (options & 0x40) != 0,
            (options & 0x80) != 0};
    set_plane(pair.normal);
    const int a = out.plane[0], b = out.plane[1];
    polar = pair.polar;

    const AlignRec& part = cv()->part_alignment;
    double first[3], second[3];
    a_mach2part(feature.xyz, !(feature.id & kUntranslated), part, first);
    a_mach2part(feature.ijk, true, part, second);
    const auto off_nominal = [&, wanted = nominal_position()](const double(&p)[3]) {
      return std::hypot(p[a] - wanted.x, p[b] - wanted.y);
    };
    const bool second_counts = pair.in_space && off_nominal(second) > off_nominal(first);
    take_position(second_counts ? second : first);
    measured[axis::D] = feature.scn[1];
    measured[axis::R] = feature.scn[0];
    measured[axis::F] = feature.scn[2];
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

  void judge_position(double x, double y, double allowed) {
    deviation[axis::T] = 2 * std::hypot(x, y);
    out.direction = deviation[axis::T] > kSmallestTruePosition ? angle_of(y, x) : 0;
    out_tol[axis::T] = excess(deviation[axis::T], allowed, 0);
  }

  void calc_tp(bool first_bonus, bool first_outer, bool second_bonus, bool second_outer) {
    double bonus = 0;
    if (first_bonus) bonus += calc_bonus(axis::D, first_outer);
    if (second_bonus) bonus += calc_bonus(axis::R, second_outer);
    out.results.bonus = bonus;
    const InPlane wanted = nominal_position();
    judge_position(measured[out.plane[0]] - wanted.x, measured[out.plane[1]] - wanted.y,
                   nominal[axis::T] + bonus);
  }

  // The plus tolerances of the plane's axes are the full axes of the ellipse. One without length
  // allows nothing off the other.
  void calc_ellipse() {
    const int a = out.plane[0], b = out.plane[1];
    const double half_a = std::abs(upper[a]) / 2, half_b = std::abs(upper[b]) / 2;
    const double x = deviation[a], y = deviation[b];
    const double part_a = std::abs(x) < kRounding ? 0 : x / half_a;
    const double part_b = std::abs(y) < kRounding ? 0 : y / half_b;
    const double distance = std::hypot(x, y);
    const double zone = part_a == 0 && part_b == 0 ? std::max(half_a, half_b)
                                                   : distance / std::hypot(part_a, part_b);
    out.results.bonus = 2 * zone;
    judge_position(x, y, 2 * zone);
  }

  // Parallelism and its like have no place, but a zone. It isn't judged as a position, too, where
  // another letter reports it.
  void calc_zone(std::string_view axes) {
    const bool by_other_letter = axes.find('T') == axes.npos && has_any(axes, "RDF");
    out.results.bonus = out.layout == kEllipse ? nominal[axis::T] : 0;
    judge_position(by_other_letter ? 0 : feature.form / 2, 0, nominal[axis::T]);
  }
};

// The part's axis along which a hole, shaft or slot runs, also where a point is its end; -1 without
// one. Not one that leans much, or parts on both sides of 45 degrees would be judged differently.
int own_axis(const FeatureRec& feature, Vec3 direction) {
  constexpr double kNearlyAlong = 0.9;
  const int kind = feature.id & kKindBits;
  if (kind == kSlot || kind == kPoint) {  // a slot's own direction is that of its length
    FeatureRec plane;
    if (GetFeatData(feature.refplane, 0, kPlane, plane)) return -1;
    a_mach2part(plane.ijk, false, cv()->part_alignment, direction.v);
  } else if (kind != kCircle && kind != kCylinder && kind != kCone) {
    return -1;
  }
  const int axis = largest_component(direction);
  return std::abs(direction[axis]) > kNearlyAlong ? axis : -1;
}

int across_standard_plane(const AxisTable& tolerance) {
  return (tolerance.stdplane.number + 2) % 3;
}

}  // namespace

int across_position(const FeatureRec& feature, const Vec3& direction, std::string_view reported,
                    std::string_view counted, const AxisTable& tolerance) {
  const std::string_view axes = has_any(reported, "XYZ") ? reported : counted;
  const auto missing = [axes](int axis) { return axes.find(kReportAxes[axis]) == axes.npos; };
  if (missing(axis::X) + missing(axis::Y) + missing(axis::Z) == 1)
    return missing(axis::X) ? axis::X : missing(axis::Y) ? axis::Y : axis::Z;
  const int own = tolerance.stdplane.is_named ? -1 : own_axis(feature, direction);
  return own < 0 ? across_standard_plane(tolerance) : own;
}

int across_polar_values(const FeatureRec& feature, const Vec3& direction, int layout,
                        std::string_view reported, std::string_view counted,
                        const AxisTable& tolerance) {
  const auto any = [&](std::string_view axes) {
    return has_any(reported, axes) || has_any(counted, axes);
  };
  const bool judges_position = any("UV") && (layout != kByAxis || any("T"));
  return judges_position ? across_position(feature, direction, reported, counted, tolerance)
                         : across_standard_plane(tolerance);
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
    judge.polar = has_any(axes, "UV");
    a_mach2part(feature.ijk, false, cv()->part_alignment, judge.measured + axis::I);
    const Vec3 direction = judge.measured + axis::I;
    judge.set_plane(across_polar_values(feature, direction, layout, reported, counted, tolerance));
    judge.build_standard();
    if (!judge.polar)
      judge.set_plane(across_position(feature, direction, reported, counted, tolerance));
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
