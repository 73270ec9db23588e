#include "qt7/measure/learning/recognition.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/fits/pushes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_done.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/touches.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr const char* AFRpointfile = "afr";

using Hits = std::span<const SetPoint>;

bool is_round_in_space(int32_t code) {
  return code == op::kGeomSphere || code == op::kGeomCylinder || code == op::kGeomCone;
}

struct Recognition {
  // By their codes, until they are ranked.
  std::array<RecognisedKind, 7> AFR = {{{op::kGeomPoint, "XYZIJKF"},
                                        {op::kGeom2dLine, "XYZIJKF"},
                                        {op::kGeomCircle, "XYZIJKRDF"},
                                        {op::kGeomPlane, "XYZIJKF"},
                                        {op::kGeomCylinder, "XYZIJKRDF"},
                                        {op::kGeomCone, "XYZIJKAF"},
                                        {op::kGeomSphere, "XYZRDF"}}};
  std::vector<SetPoint> hits;  // that were ranked
  std::optional<int> choice;
  std::string device;
} state;

// Spreads

// How far the ways reach to the side of the first one and to the other side, together.
template <typename Way>
double extent(Hits hits, Way way_of) {
  const Vec3 first = way_of(hits.front());
  double farthest[2] = {};
  for (const SetPoint& hit : hits) {
    const Vec3 way = way_of(hit);
    double& side = farthest[dot(way, first) < 0];
    side = std::max(side, length(way));
  }
  return farthest[0] + farthest[1];
}

Vec3 along(const Vec3& axis, const Vec3& way) { return dot(way, axis) * axis; }

double axial_spread(Hits hits, const Vec3& from, const Vec3& axis) {
  return extent(hits, [&](const SetPoint& hit) { return along(axis, Vec3(hit.xyz) - from); });
}

// Across the line that fits the hits best.
double plane_spread(const FeatureHits& taken, Hits hits) {
  FeatureHits copy = taken;
  FeatureRec line = CurFeat;
  if (line3d_meas(ProbeCompState, copy, line)) return 0;
  return extent(hits, [&](const SetPoint& hit) {
    const Vec3 way = Vec3(hit.xyz) - Vec3(line.xyz);
    return along(line.ijk, way) - way;
  });
}

bool probed_alike(Hits hits) {
  constexpr double kLeastCosine = 0.35;
  for (std::size_t i = 0; i < hits.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      if (std::abs(dot(Vec3(hits[i].ijk), Vec3(hits[k].ijk))) < kLeastCosine) return false;
  return true;
}

Vec3 centroid(Hits hits) {
  Vec3 sum;
  for (const SetPoint& hit : hits) sum = sum + Vec3(hit.xyz);
  return 1.0 / static_cast<double>(hits.size()) * sum;
}

// hits: as the fit has left them, on the surface.
double spread_of(const RecognisedKind& row, const FeatureHits& taken, Hits hits) {
  const FeatureRec& feature = row.feature;
  switch (row.code) {
    case op::kGeomCircle:
      return probed_alike({taken.at, hits.size()});
    case op::kGeomPlane:
      return plane_spread(taken, hits);
    case op::kGeomCylinder:
      return axial_spread(hits, feature.xyz, feature.ijk);
    case op::kGeomCone:  // its own position is the apex
      return axial_spread(hits, centroid(hits), feature.ijk);
    case op::kGeomSphere:
      return axial_spread(hits, feature.xyz, Misc.refpl.ijk);
    default:
      return 0;
  }
}

// A bore that was touched on one level lies on a plane, too, and one that was touched on two levels
// on a ball: only the pushes tell.
double turned_from_pushes(const FeatureRec& feature, Hits hits) {
  std::vector<Vec3> normals;
  for (const SetPoint& hit : hits) {
    const Vec3 from = Vec3(hit.xyz) - Vec3(feature.xyz);
    Vec3 normal = from;
    if (kind_of(feature) == kPlane) normal = feature.ijk;
    if (kind_of(feature) == kCylinder || kind_of(feature) == kCone)
      normal = normal - along(feature.ijk, from);
    if (kind_of(feature) == kCone)
      normal = normal + length(normal) * std::tan(feature.scn[2] / 2) * Vec3(feature.ijk);
    normals.push_back(1 / length(normal) * normal);
  }
  return turned_from_pushes(hits, normals);
}

// Fits

int CalcOneAFR(RecognisedKind& row, const FeatureHits& taken) {
  row.feature = CurFeat;
  row.spread = 0;
  if (taken.count < measuring_command(row.code)->minimum_hits) return kErrDegenerate;
  FeatureHits hits = taken;
  {
    const Trial trial;
    Misc.seed = {};
    (void)follow_touches(row.code, std::span<SetPoint>(hits));
    Co co;
    co.comm_opt_num = row.code;
    if (const int error = fit_feature(co, hits)) return error;
    row.feature = CurFeat;
  }
  if (!std::isfinite(row.feature.form)) return kErrDegenerate;
  row.spread = spread_of(row, taken, std::span<SetPoint>(hits));
  if (row.code == op::kGeomPlane || is_round_in_space(row.code))
    row.turned = turned_from_pushes(row.feature, std::span<SetPoint>(hits));
  std::string name;
  if (const int error = GetNewName(row.code, name); error < 0) return error;
  row.feature.name = name;
  return kOk;
}

// Ranking

// A kind with more unknowns always leaves less, so the deviations only say which kinds fit.
constexpr int32_t kSimplestFirst[] = {op::kGeomPoint,  op::kGeom2dLine, op::kGeomPlane,
                                      op::kGeomCircle, op::kGeomSphere, op::kGeomCylinder,
                                      op::kGeomCone};
constexpr double kLeastSpread = 10;  // mm; below it a plane is a line, and a bore a circle

void mark_what_fits() {
  constexpr double kOrdinaryForm = 0.01;
  double least = std::numeric_limits<double>::infinity();
  for (const RecognisedKind& row : state.AFR)
    if (row.result >= 0) least = std::min(least, row.feature.form);
  for (RecognisedKind& row : state.AFR)
    row.fits = row.result >= 0 && row.feature.form <= std::max(kOrdinaryForm, 2 * least);
}

bool is_simpler(const RecognisedKind& a, const RecognisedKind& b) {
  return std::ranges::find(kSimplestFirst, a.code) < std::ranges::find(kSimplestFirst, b.code);
}

// Whether `a` comes before `b`, where a rule names them in this order.
std::optional<bool> by_rule(const RecognisedKind& a, const RecognisedKind& b) {
  // A narrow strip is a line however wide it is for one.
  if (a.code == op::kGeomPlane && b.code == op::kGeom2dLine && a.fits)
    return a.spread > kLeastSpread;
  if (!a.fits || !b.fits) return {};
  if (a.code == op::kGeomPlane && b.code == op::kGeomCircle)
    return b.spread > 0 && a.turned < D_PI4;
  if (is_round_in_space(a.code) && b.code == op::kGeomCircle) return a.spread > kLeastSpread;
  if (a.code == op::kGeomSphere && is_round_in_space(b.code)) return a.turned < b.turned;
  return {};
}

// The rules contradict each other, so the result depends on how it is sorted, and from where.
void rank_rows() {
  auto& rows = state.AFR;
  std::ranges::sort(rows, {}, &RecognisedKind::code);
  for (std::size_t next = 1; next < rows.size(); ++next)
    for (std::size_t i = next; i > 0 && SORTAFR(rows[i - 1], rows[i]) > 0; --i)
      std::swap(rows[i - 1], rows[i]);
}

// Completion

bool has_ranked_these_hits() {
  FeatureHits hits;
  return take_hits(hits) == kOk && hits.count == std::ssize(state.hits) &&
         std::memcmp(hits.at, state.hits.data(), state.hits.size() * sizeof(SetPoint)) == 0;
}

int append_report(const RecognisedKind& row) {
  Co report;
  InitQT7Co(report, cmd::kReport, op::kReportFeature, 4);
  report.ar[0].arg = CurFeat.name.view();
  report.ar[1].arg = row.axes;
  report.ar[2].ArgError = kErrArgumentEmpty;
  report.ar[3].arg = state.device;
  int error = OpenAppendBuffer("AFR");
  if (!error) error = WriteAppendBuffer("AFR", report);
  if (!error) error = CloseAppendBuffer();
  if (error) (void)DeleteAppendBuffer();
  return error;
}

int complete_recognised(const Co& co) {
  if (!state.choice || !has_ranked_these_hits()) return kErrTooFewHits;
  const RecognisedKind& row = state.AFR[*std::exchange(state.choice, {})];
  Co chosen = co;
  CurFeat.comm_opt_num = chosen.comm_opt_num = row.code;
  if (const int error = complete_feature(chosen)) return error;
  return state.device.empty() ? kOk : append_report(row);
}

}  // namespace

int SORTAFR(const RecognisedKind& left, const RecognisedKind& right) {
  if (left.result < 0 || right.result < 0) return (left.result < 0) - (right.result < 0);
  if (const auto first = by_rule(left, right)) return *first ? -1 : 1;
  if (const auto first = by_rule(right, left)) return *first ? 1 : -1;
  if (left.fits != right.fits) return left.fits ? -1 : 1;
  if (!left.fits) return right.feature.form < left.feature.form ? 1 : -1;
  return is_simpler(right, left) ? 1 : -1;
}

int AFR_CalculateResults(int& valid) {
  valid = 0;
  state.choice.reset();
  if (PointsRequested <= 0) return kOk;
  if (const int error = AdjustMDP("AFR", nullptr)) return error;
  if (const int error = WriteSetPoint(AFRpointfile, 0)) return error;
  FeatureHits hits;
  if (const int error = take_hits(hits)) return error;
  state.hits.assign(hits.at, hits.at + hits.count);
  for (RecognisedKind& row : state.AFR) row.result = CalcOneAFR(row, hits);
  mark_what_fits();
  rank_rows();
  while (valid < std::ssize(state.AFR) && state.AFR[valid].result >= 0) ++valid;
  return kOk;
}

RecognisedKind& AFR_row(int rank) { return state.AFR.at(rank); }

int32_t AFR_GetOptId(int rank) {
  state.choice = rank;
  return AFR_row(rank).code;
}

void AFR_SetFileDesc(std::string_view device) { state.device = device; }

int N_38112(Co& co, int done) {
  if (done) return complete_recognised(co);
  state.choice.reset();
  return start_point(co);  // it has the same arguments
}

}  // namespace qt7
