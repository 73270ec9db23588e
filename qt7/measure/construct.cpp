#include "qt7/measure/construct.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/construct/distance.h"
#include "qt7/geometry/construct/intersection.h"
#include "qt7/geometry/construct/orientation.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/construct/symmetry.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/trace_command.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/features/feature_hits.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/roles/argument_defaults.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {

FeatureRec ConstrFeats[4];

namespace {

// What the arguments of a construction must have.
enum InputKind : int {
  kNoInput = -1,
  kAnyFeature = 0,
  kPlaced = 1,
  kDirected = 4,
  kAxisOrPlane = 5,
  kAxis = 12,
  kRound = 13,
  kPlaneInput = 14,
  kReferencePlane = 0x100 | kPlaneInput,  // becomes the reference plane
  kOptionalPlane = 0x200 | kPlaneInput,
  kStoredFeature = 0x400,  // none of the standard features
  kPlacedOrPlane = 0x800 | kPlaced
};

struct Inputs {
  Co& co;
  int32_t code;
  const FeatureRec &first, &second, &third;
  double angle = 0, length = 0;
};

struct Construction {
  int32_t code;
  InputKind features[3];
  int angle_slot, length_slot;  // -1: none
  bool reference_length;        // the length is the default of later commands
  int (*make)(const Inputs& in, FeatureRec& out);
};

int option(const Co& co, int slot) { return given(co, slot) ? co.ar[slot].u.i : 0; }

int distance(const Inputs& in, FeatureRec& out) {
  return dist_calc(cv()->tip.data.prbdia, false, in.first, in.second, Misc.refpl, out);
}

int distance_in_plane(const Inputs& in, FeatureRec& out) {
  return dist_calc(cv()->tip.data.prbdia, true, in.first, in.second, Misc.refpl, out);
}

int true_position(const Inputs& in, FeatureRec& out) {
  return dist_truepos(false, option(in.co, 3), option(in.co, 5), in.length, cv()->part_alignment,
                      in.first, in.second, in.third, out);
}

int plane_position(const Inputs& in, FeatureRec& out) {
  return dist_truepos(true, option(in.co, 3), option(in.co, 4), 0, cv()->part_alignment, in.first,
                      in.second, in.third, out);
}

int gauge_distance(const Inputs& in, FeatureRec& out) {
  return dist_gage(in.length, in.first, in.second, out);
}

int into_plane(FeatureRec& feature, const FeatureRec& plane) {
  const int error = proj_lineplane(feature.xyz, feature.ijk, plane.ijk, plane.scn[1]);
  if (error == kOk && is_plane(feature.id))
    feature.scn[0] = feature.scn[1] = dot(feature.xyz, feature.ijk);
  return error;
}

int angle_between(const Inputs& in, FeatureRec& out) {
  FeatureRec axes[2] = {in.first, in.second};
  if (given(in.co, 2))
    for (int i = 0; i < 2; ++i)
      if (const int error = into_plane(axes[i], in.third)) return set_status(in.co, i, error);
  return t_angle_between(axes[0], axes[1], out);
}

int intersection_point(const Inputs& in, FeatureRec& out) {
  return int_point(in.first, in.second, out);
}

int intersection_line(const Inputs& in, FeatureRec& out) {
  const Vec3 part_origin = cv()->part_alignment.state == 1 ? cv()->part_alignment.origin : Vec3();
  if (const int error = int_line(part_origin.v, in.first, in.second, out)) return error;
  enum { kFirstPlane = 1, kSecondPlane, kMiddle };
  const int near = option(in.co, 2);
  if (near < kFirstPlane || near > kMiddle) return kOk;
  const FeatureRec* planes[2] = {&in.first, &in.second};
  double feet[2][3];
  for (int i = 0; i < 2; ++i) {
    if (near != kMiddle && near != i + kFirstPlane) continue;
    if (const int error = proj_pointline(planes[i]->xyz, out.xyz, out.ijk, feet[i])) {
      set_status(in.co, 2, error);
      return set_status(in.co, i, error);
    }
  }
  if (near == kMiddle)
    sym_point(feet[0], feet[1], out.xyz);
  else
    std::copy_n(feet[near - kFirstPlane], 3, out.xyz);
  return kOk;
}

int intersection_circle(const Inputs& in, FeatureRec& out) {
  const int error = int_circle(in.first, in.second, out);
  if (error == kOk) out.id |= in.second.id & kOutside;
  return error;
}

int crossing_axes(const Inputs& in, FeatureRec& out) {
  return int_cylinder(in.first, in.second, out);
}

int projected_point(const Inputs& in, FeatureRec& out) {
  return proj_point(in.first, in.second, out);
}

int projected_line(const Inputs& in, FeatureRec& out) {
  return proj_line(in.first, in.second, out);
}

int projected_circle(const Inputs& in, FeatureRec& out) {
  return proj_circle(in.first, in.second, out);
}

int perpendicular_line(const Inputs& in, FeatureRec& out) {
  return perp_line(in.first, in.second, out);
}

int perpendicular_plane(const Inputs& in, FeatureRec& out) {
  return perp_plane(in.first, in.second, out);
}

int orientation(const Inputs& in, bool in_plane, double nominal_angle, FeatureRec& out) {
  std::vector<SetPoint> hits;
  if (in.length == 0) {
    if (const int error = surface_hits(in.first, hits)) return error;
    // How deep a line's hits lie below its plane says nothing about the line.
    FeatureRec plane;
    if (kind_of(in.first) == kLine && GetFeatData(in.first.refplane, 0, kPlane, plane) == kOk)
      for (SetPoint& hit : hits)
        if (const int error = proj_pointplane(hit.xyz, plane.ijk, plane.scn[1], hit.xyz))
          return error;
  }
  return form_compute(in_plane, in.code, nominal_angle, in.length, hits, Misc.refpl, in.first,
                      in.second, out);
}

template <bool in_plane>
int angularity(const Inputs& in, FeatureRec& out) {
  return orientation(in, in_plane, in.angle, out);
}

template <bool in_plane>
int parallelism(const Inputs& in, FeatureRec& out) {
  return orientation(in, in_plane, 0, out);
}

template <bool in_plane>
int perpendicularity(const Inputs& in, FeatureRec& out) {
  return orientation(in, in_plane, D_PI2, out);
}

int middle_point(const Inputs& in, FeatureRec& out) {
  sym_point(in.first.xyz, in.second.xyz, out.xyz);
  std::fill_n(out.ijk, 3, 0.0);
  out.id = kPoint;
  SetProbeCompInfo(out, -1, 0, 1, out.scn[1]);
  return kOk;
}

int middle_line(const Inputs& in, FeatureRec& out) { return sym_line(in.first, in.second, out); }

int middle_plane(const Inputs& in, FeatureRec& out) {
  return sym_plane(in.first, in.second, out, option(in.co, 2));
}

int concentricity(const Inputs& in, FeatureRec& out) {
  return form_conc(in.first, in.second, in.third, out);
}

int coaxiality(const Inputs& in, FeatureRec& out) {
  return form_coax(in.length, in.first, in.second, out);
}

int coaxiality_to_both(const Inputs& in, FeatureRec& out) {
  FeatureRec datum = in.second;
  sym_point(in.second.xyz, in.third.xyz, datum.xyz);
  // Two seats are often measured from opposite ends.
  const Vec3 other = in.third.ijk;
  sym_point(in.second.ijk, (dot(in.second.ijk, other) < 0 ? -other : other).v, datum.ijk);
  if (m_normvect(datum.ijk, datum.ijk)) return kErrDegenerate;
  return form_coax(in.length, in.first, datum, out);
}

int runout(const Inputs& in, FeatureRec& out) {
  std::vector<SetPoint> hits;
  if (const int error = surface_hits(in.first, hits)) return error;
  return form_runout(hits, in.first, in.second, out);
}

constexpr Construction kConstructions[] = {
    {36601, {kAnyFeature, kAnyFeature, kNoInput}, -1, -1, false, distance},
    {36602, {kAnyFeature, kAnyFeature, kReferencePlane}, -1, -1, false, distance_in_plane},
    {36603, {kAnyFeature, kAnyFeature, kPlaneInput}, -1, 4, true, true_position},
    {36604, {kAnyFeature, kAnyFeature, kPlaneInput}, -1, -1, false, plane_position},
    {36605, {kPlaneInput, kAnyFeature, kNoInput}, -1, 2, false, gauge_distance},
    {36610, {kDirected, kDirected, kOptionalPlane}, -1, -1, false, angle_between},
    {36701, {kAnyFeature, kAnyFeature, kNoInput}, -1, -1, false, intersection_point},
    {36702, {kPlaneInput, kPlaneInput, kNoInput}, -1, -1, false, intersection_line},
    {36703, {kPlaneInput, kAnyFeature, kNoInput}, -1, -1, false, intersection_circle},
    {36704, {kAxis, kAnyFeature, kNoInput}, -1, -1, false, crossing_axes},
    {36801, {kPlaced, kAnyFeature, kNoInput}, -1, -1, false, projected_point},
    {36802, {kAxisOrPlane, kPlaneInput, kNoInput}, -1, -1, false, projected_line},
    {36803, {kRound, kPlaneInput, kNoInput}, -1, -1, false, projected_circle},
    {36812, {kPlaced, kAnyFeature, kNoInput}, -1, -1, false, perpendicular_line},
    {36814, {kAxisOrPlane, kAnyFeature, kNoInput}, -1, -1, false, perpendicular_plane},
    {36815, {kAnyFeature, kAnyFeature, kReferencePlane}, 3, 4, true, angularity<true>},
    {36816, {kAnyFeature, kAnyFeature, kNoInput}, 2, 3, true, angularity<false>},
    {36817, {kAnyFeature, kAnyFeature, kReferencePlane}, -1, 3, true, parallelism<true>},
    {36818, {kAnyFeature, kAnyFeature, kNoInput}, -1, 2, true, parallelism<false>},
    {36819, {kAnyFeature, kAnyFeature, kReferencePlane}, -1, 3, true, perpendicularity<true>},
    {36820, {kAnyFeature, kAnyFeature, kNoInput}, -1, 2, true, perpendicularity<false>},
    {36821, {kPlaced, kPlaced, kNoInput}, -1, -1, false, middle_point},
    {36822, {kAxisOrPlane, kAxisOrPlane, kNoInput}, -1, -1, false, middle_line},
    {36824, {kPlacedOrPlane, kPlacedOrPlane, kNoInput}, -1, -1, false, middle_plane},
    {36825, {kPlaced, kAnyFeature, kDirected}, -1, -1, false, concentricity},
    {36826, {kAxisOrPlane, kAnyFeature, kNoInput}, -1, 2, true, coaxiality},
    {36827, {kAxisOrPlane, kAnyFeature, kAnyFeature}, -1, 3, true, coaxiality_to_both},
    {36860, {kStoredFeature, kAnyFeature, kNoInput}, -1, -1, false, runout},
    {36861, {kStoredFeature, kAnyFeature, kNoInput}, -1, -1, false, runout},
};

// A point belongs to the plane in which its lines or holes were measured, else to the one that it
// was made with, as the end of a bore does. An edge's end belongs to each face of its corner.
void keep_plane(const Inputs& in, FeatureRec& point) {
  const bool ends_line = kind_of(in.first) == kLine || kind_of(in.second) == kLine;
  const std::string_view names[] = {in.first.refplane.view(), in.second.refplane.view(),
                                    in.first.name.view(), in.second.name.view()};
  FeatureRec plane;
  for (const std::string_view name : std::span(names).first(ends_line ? 2 : 4))
    if (GetFeatData(name, 0, kPlane, plane) == kOk) return void(point.refplane = name);
}

int read_feature(const CoArg& argument, InputKind kind, FeatureRec& feature) {
  const int mode = kind == kStoredFeature ? 2 : 1;
  const int result = GetFeatData(argument.arg, mode, kind & 0xff, feature);
  if (result && kind == kPlacedOrPlane)
    return GetFeatData(argument.arg, mode, kPlaneInput, feature);
  return result;
}

int read_features(Co& co, const Construction& row) {
  int result = kOk;
  for (int i = 0; i < 3; ++i) {
    const InputKind kind = row.features[i];
    if (kind == kNoInput || (kind == kOptionalPlane && !given(co, i))) continue;
    const int error = read_feature(co.ar[i], kind, ConstrFeats[i]);
    set_status(co, i, error);
    if (result == kOk) result = error;
  }
  return result;
}

int read_value(const Co& co, int slot, UnitKind unit, double& value) {
  return slot < 0 ? kOk : GetDoubleNull(co, slot, unit, 0, value);
}

int construct(Co& co, const Construction& row) {
  PrintCo(co);
  if (const int error = read_features(co, row)) return error;
  const bool new_plane = row.features[2] == kReferencePlane;
  if (new_plane) Misc.refpl = ConstrFeats[2];
  Inputs in{co, row.code, ConstrFeats[0], ConstrFeats[1], ConstrFeats[2]};
  if (const int error = read_value(co, row.angle_slot, kAngle, in.angle)) return error;
  if (const int error = read_value(co, row.length_slot, kLength, in.length)) return error;
  // The hits of the last feature stay in the buffer: run-out and orientation are found from them.
  if (const int error = StartCurFeat(co, false, 0)) return error;
  if (const int error = row.make(in, CurFeat)) return error;
  if (kind_of(CurFeat) == kPoint) keep_plane(in, CurFeat);
  if (const int error = UpdateFeatureFile(CurFeat)) return error;
  if (row.reference_length)
    the_argument_defaults().SaveArgDefD(in.length, kLength, kRememberedReferenceLength);
  if (new_plane) the_measuring().UpdatePlane();
  return kOk;
}

int construction_handler(Co& co, int) {
  const auto* row = std::ranges::find(kConstructions, co.comm_opt_num, &Construction::code);
  return row == std::end(kConstructions) ? kErrBadRequest : construct(co, *row);
}

}  // namespace

void register_construction_handlers() {
  std::vector<HandlerRow> rows;
  for (const Construction& row : kConstructions) rows.push_back({row.code, construction_handler});
  add_handlers(rows);
}

}  // namespace qt7
