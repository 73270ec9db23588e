#include "qt7/cad/measured/copies.h"

#include "qt7/cad/measured/trim.h"
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/view/drawing.h"
#include "qt7/cad/view/labels.h"
#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/measure/construct.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/set_points.h"

namespace qt7::cad {
namespace {

using Hits = std::span<const SetPoint>;

constexpr double kLargestPartialSweepDeg = 355;

bool is_measured(int32_t code) {
  return (code >= op::kGeomPoint && code <= op::kGeom3dLine) || code == op::kGeomCenter;
}

bool is_constructed(int32_t code) {
  return (code >= op::kIntersectPoint && code <= op::kIntersectAxes) ||
         (code >= op::kProjectPoint && code <= op::kProjectCircle) || code == op::kSymmetryPoint ||
         code == op::kSymmetryLine || code == op::kSymmetryPlane;
}

std::optional<int> end_angle_slot(int32_t code) {
  if (code == op::kGeomCircle) return 8;
  if (code == op::kGeomCylinder) return 10;
  if (code == op::kGeomCone || code == op::kGeomSphere) return 11;
  return std::nullopt;
}

// Planes and cylinders that are learned from the model have a word before the model's name.
bool find_nominal(const FeatureRec& feature, CadFeatureRec& nominal) {
  const std::string_view name = feature.name;
  if (FindCadFeature(name, kAnyKind, nominal) == kOk) return true;
  const std::string_view word = feature.comm_opt_num == op::kGeomPlane      ? "PLANE"
                                : feature.comm_opt_num == op::kGeomCylinder ? "CYL"
                                                                            : "";
  return !word.empty() && name.starts_with(word) &&
         FindCadFeature(name.substr(word.size()), kAnyKind, nominal) == kOk;
}

int mark_as_measured(const FeatureRec& feature) {
  CadFeatureRec nominal;
  if (WhichCadPrefix() == kMeasuredPrefix || !find_nominal(feature, nominal)) return kOk;
  nominal.colour = static_cast<int16_t>(defaults_of(kNominalPrefix).measured);
  CadDisplayFeature(nominal);
  return store(nominal);
}

Vec3 position_of(const SetPoint& hit) { return machine_to_stored(hit.xyz, kAsPoint); }

// How far along the record's axis a hit lies.
double height_of(const SetPoint& hit, const CadFeatureRec& record) {
  return dot(position_of(hit) - block(record, kFirst), axis_of(record));
}

void set_ends(double first, double second, CadFeatureRec& record) {
  const Vec3 point = block(record, kFirst);
  set_point(record, kFirst, point + first * axis_of(record));
  set_point(record, kSecond, point + second * axis_of(record));
}

// A cylinder reaches as far as its hits to either side. A cone's point is its apex; its diameters
// come from its angle, because the hits are ball centres.
void Find2Centers(Hits hits, const FeatureRec& feature, CadFeatureRec& record) {
  std::vector<double> heights;
  for (const SetPoint& hit : hits) heights.push_back(height_of(hit, record));
  if (record.id == kCadCylinder) {
    const auto [low, high] = std::ranges::minmax(heights);
    return set_ends(std::min(low, 0.0), std::max(high, 0.0), record);
  }
  const auto [near, far] = std::ranges::minmax(heights, {}, [](double h) { return std::abs(h); });
  set_ends(near, far, record);
  record.shape.D1 = 2 * std::abs(near * std::tan(feature.scn[2] / 2));
  record.shape.D2 = 2 * std::abs(far * std::tan(feature.scn[2] / 2));
  record.comm_opt_num = op::kCadCone2pts;
}

// An arc ends at its last hit, a cone or cylinder at the one that lies farthest around.
void CadFindSaEa(Hits hits, CadFeatureRec& record) {
  const Ring ring(record);
  CadShape& shape = record.shape;
  const bool clockwise = displayed_is_mirrored();
  shape.SA = shape.EA = ring.angle_deg(position_of(hits.front()));
  if (activity().EndingAngleFlag) return;
  double widest = 0;
  for (const SetPoint& hit : hits.subspan(1)) {
    const double angle = ring.angle_deg(position_of(hit));
    const double sweep =
        (clockwise ? Span::between(angle, shape.SA) : Span::between(shape.SA, angle)).sweep_deg;
    if (record.id != kCadArc && (sweep <= widest || sweep > kLargestPartialSweepDeg)) continue;
    widest = sweep;
    shape.EA = angle;
  }
  if (clockwise) std::swap(shape.SA, shape.EA);
}

void take_round(const FeatureRec& feature, Hits hits, CadFeatureRec& record) {
  CadShape& shape = record.shape;
  shape.D1 = record.id == kCadCone ? feature.scn[2] * RADI : feature.scn[1];
  shape.EA = 360;
  shape.fill = -1;
  if (record.id == kCadArc) {
    record.comm_opt_num = op::kCadArcrp;
    set_reference(record, 2, feature.refplane);
  } else if (record.id == kCadCylinder) {
    record.comm_opt_num = op::kCadCyl2pts;
    set_ends(0, 0, record);
  } else {
    record.comm_opt_num = op::kCadConev;
  }
  if (hits.empty()) return;
  if (record.id != kCadArc) Find2Centers(hits, feature, record);
  CadFindSaEa(hits, record);
}

void take_geometry(const FeatureRec& feature, Hits hits, CadFeatureRec& record) {
  const Vec3 direction = unit(machine_to_stored(feature.ijk, kAsDirection));
  set_point(record, kFirst, machine_to_stored(feature.xyz, kAsPoint));
  if (record.id == kCadPoint) {
    const bool directed = (feature.id & kKindBits) == kPoint && length(direction) > 0;
    record.comm_opt_num = directed ? op::kCadPointv : op::kCadPoint;
    if (directed) set_direction(record, Vec3() - direction);
    return CadUpdatePlaneSymbol(record);
  }
  set_direction(record, direction);
  if (record.id == kCadPlane) {
    record.comm_opt_num = op::kCadPlanev;
    return CadUpdatePlaneSymbol(record);
  }
  if (record.id != kCadLine) return take_round(feature, hits, record);
  record.comm_opt_num = hits.empty() ? op::kCadLinev : op::kCadLine2pts;
  set_reference(record, 3, feature.refplane);
  if (!hits.empty())
    set_ends(height_of(hits.front(), record), height_of(hits.back(), record), record);
}

// A feature that is stored again, as by an assignment, has nothing to do with the last command.
bool was_just_made(const FeatureRec& feature) { return &feature == &CurFeat; }

int copy(const FeatureRec& feature) {
  const auto& wanted = state().CadDefaultCreate;
  const bool measured = is_measured(feature.comm_opt_num);
  const int32_t id = cad_kind_of(feature);
  if (id == 0 ||
      !(measured ? wanted.measured : wanted.constructed && is_constructed(feature.comm_opt_num)))
    return kOk;
  const char prefix = measured ? char{kMeasuredPrefix} : prefix_of_copies();
  const int hits =
      measured && was_just_made(feature) ? std::clamp(PointsRequested, 0, kMaxHits) : 0;
  lprintf(trace::kFeat, "%s: qt7id = %d PointsRequested = %d HavePtBuff = %d\n", "QT7FeatToCad",
          feature.id & kKindBits, PointsRequested, hits > 0);
  CadFeatureRec record;
  int refused = 0;
  const NewFeature copied = {
      feature.name.str(), prefix, id, 0, defaults_of(prefix).appearance, prefix == kMeasuredPrefix};
  if (const int error = InitCadFeature(copied, record, refused)) return error;
  return finish_copy(feature, Hits(GetPointAddr(), hits), record);
}

int trim_at_intersection(const FeatureRec& feature) {
  const int32_t code = feature.comm_opt_num;
  if (!state().CadDefaultCreate.trim || !was_just_made(feature) ||
      (code != op::kIntersectPoint && code != op::kIntersectAxes))
    return kOk;
  CadFeatureRec records[2];
  for (const int i : {0, 1})
    if (const int error = FindCadFeature(ConstrFeats[i].name, kAnyKind, records[i]))
      return error == kErrNoFeature ? kOk : error;
  return trim(records, feature);
}

}  // namespace

void CadNominalColor(const Co& co, const FeatureRec& feature) {
  if (!state().CadIsActive) return;
  const std::optional<int> slot = end_angle_slot(co.comm_opt_num);
  activity().EndingAngleFlag = slot && !given(co, *slot);
  CadFeatureRec nominal;
  if (!is_measured(co.comm_opt_num) || !find_nominal(feature, nominal)) return;
  const auto window_only = unrecorded();
  draw_in_colour(nominal, defaults_of(WhichCadPrefix()).measuring, kWhenDisplayed);
}

int QT7FeatToCad(const FeatureRec& feature) {
  if (!state().CadIsActive || activity().InQT7FeatToCad || !is_feature(feature.id)) return kOk;
  for (const auto step : {mark_as_measured, copy, trim_at_intersection}) {
    const int error = step(feature);
    if (error == kErrFeatureWrite || error == kErrWrite || error == kErrSeek) return error;
    if (error) lprintf(0, "The CAD model can't follow %s: %d\n", feature.name.c_str(), error);
  }
  return kOk;
}

int32_t cad_kind_of(const FeatureRec& feature) {
  constexpr std::pair<int32_t, int32_t> kCadKinds[] = {
      {kPoint, kCadPoint}, {kClosestApproach, kCadPoint}, {kLine, kCadLine}, {kCircle, kCadArc},
      {kPlane, kCadPlane}, {kCylinder, kCadCylinder},     {kCone, kCadCone}};
  for (const auto& [kind, cad_kind] : kCadKinds)
    if (kind == (feature.id & ~(kOutside | kTouchedAlong | kSheetMetalFeature))) return cad_kind;
  return 0;
}

char prefix_of_copies() {
  return WhichCadPrefix() == kNominalPrefix ? kNominalPrefix : kMeasuredPrefix;
}

int finish_copy(const FeatureRec& feature, Hits hits, CadFeatureRec& record) {
  take_geometry(feature, hits, record);
  if (state().CadDefaultCreate.labels) {
    CadFeatureRec label = InitPlotFeatureName(record);
    if (const int error = store(label)) return error;
    if (!Tables().IsCadFeatureDisplayed(record)) CadDisplayFeature(label);
  }
  CadDisplayFeature(record);
  return store(record);
}

}  // namespace qt7::cad
