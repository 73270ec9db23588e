#include "qt7/measure/align321/computation.h"

#include <vector>

#include "qt7/foundation/log.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/measure/align321/state.h"
#include "qt7/measure/align_commands.h"

namespace qt7 {
namespace {

// Features are shifted along axes of the alignment that is being sought, so it is repeated.
constexpr int kFirstRounds = 6, kLaterRounds = 2;

// Gives the origin in an alignment whose axes go through the first feature of each group.
Vec3 NomVariations(Nom321& data) {
  lprintf(trace::k321, "%s: Major/Minor/Third = %d %d %d\n", "NomVariations",
          data.axis(kOriginGroup), data.axis(kAxisGroup), data.axis(kLevelGroup));
  Vec3 first;
  for (int group = 0; group < kNominalGroups; ++group) {
    const int axis = data.axis(group);
    first[axis] = data.groups[group].front().nominal[axis];
    for (Nom321Feat& feature : data.groups[group]) {
      feature.variation = {};
      feature.variation[axis] = first[axis] - feature.nominal[axis];
    }
  }
  return -first;
}

std::vector<SetPoint> shifted_points(const std::vector<Nom321Feat>& group) {
  std::vector<SetPoint> points;
  for (const Nom321Feat& feature : group) {
    Vec3 shift;
    a_part2mach(feature.variation.v, false, cv()->part_alignment, shift.v);
    SetPoint& point = points.emplace_back();
    (feature.actual + shift).copy_to(point.xyz);
    feature.actual_direction.copy_to(point.ijk);
    point.tip_address = -1;
  }
  return points;
}

int fit_level(const Nom321& data, FeatureRec& plane) {
  std::vector<SetPoint> points = shifted_points(data.groups[kLevelGroup]);
  BuildFeature("LEVEL321", plane);
  if (const int error = plane_meas(false, false, points, plane)) return error;
  Vec3 foot, normal = Misc321.clearance;
  if (const int error = proj_pointplane(normal.v, plane.ijk, plane.scn[1], foot.v)) return error;
  if (const int error = line_2points(foot.v, normal.v)) return error;
  normal.copy_to(plane.ijk);
  plane.scn[0] = plane.scn[1] = dot(foot, normal);
  return kOk;
}

int align_once(const Nom321& data, bool in_space, const Vec3& DTran, AlignedBy& made_of) {
  auto& [ThePlane, TheLine, TheOrigin] = made_of;
  if (const int error = fit_level(data, ThePlane)) return error;

  std::vector<SetPoint> points = shifted_points(data.groups[kAxisGroup]);
  BuildFeature("AXIS321", TheLine);
  if (const int error = line_meas(false, ThePlane, in_space, points, TheLine)) return error;

  Vec3 on_line;
  BuildFeature("ORIGIN321", TheOrigin);
  TheOrigin.id = kPoint;
  const Vec3& measured = data.groups[kOriginGroup].front().actual;
  if (const int error = proj_pointline(measured.v, TheLine.xyz, TheLine.ijk, on_line.v))
    return error;
  if (const int error = proj_pointplane(on_line.v, ThePlane.ijk, ThePlane.scn[1], TheOrigin.xyz))
    return error;

  std::string AlignSys;
  for (const int group : {kOriginGroup, kAxisGroup, kLevelGroup})
    AlignSys += data.items[kAxisItem + group];
  if (const int error = align_part(ThePlane, TheLine, TheOrigin, AlignSys)) return error;
  AlignRec& part = cv()->part_alignment;
  a_part2mach(DTran.v, true, part, TheOrigin.xyz);
  Vec3(TheOrigin.xyz).copy_to(part.origin);
  return kOk;
}

// Each group's points can fit although the whole part is turned round or mirrored: then the
// features lie along an axis in the opposite order to the drawing's. Beside its own group's an axis
// needs no nominal values: who never aims at them leaves them 0.
int check_directions(Nom321& data) {
  constexpr double kLeastSpread = 1;  // mm squared, for each feature
  for (auto& group : data.groups)
    for (Nom321Feat& feature : group)
      a_mach2part(feature.actual.v, true, cv()->part_alignment, feature.in_part.v);
  for (int group = 0; group < kNominalGroups; ++group) {
    const int axis = data.axis(group);
    double count = 0, nominals = 0, actuals = 0, squares = 0, products = 0;
    for (int other = 0; other < kNominalGroups; ++other) {
      for (const Nom321Feat& feature : data.groups[other]) {
        const double nominal = feature.nominal[axis], actual = feature.in_part[axis];
        if (nominal == 0 && other != group) continue;
        ++count;
        nominals += nominal;
        actuals += actual;
        squares += nominal * nominal;
        products += nominal * actual;
      }
    }
    const double spread = squares - nominals * nominals / count;
    const double together = products - nominals * actuals / count;
    if (spread > kLeastSpread * count && together < -spread / 2) return reversed_axis(data, group);
  }
  return kOk;
}

}  // namespace

int Align321(Nom321& data, bool in_space) {
  const AlignRec before = cv()->part_alignment;
  const AlignmentSource source = AlignInfo;
  const Vec3 DTran = NomVariations(data);
  AlignedBy made_of;
  int error = kOk;
  for (int rounds = Misc321.passes == 0 ? kFirstRounds : kLaterRounds; rounds > 0 && !error;
       --rounds)
    error = align_once(data, in_space, DTran, made_of);
  if (!error) error = check_directions(data);
  if (error) {
    cv()->part_alignment = before;
    AlignInfo = source;
    return error;
  }
  ++Misc321.passes;
  return take_new_alignment(made_of);
}

}  // namespace qt7
