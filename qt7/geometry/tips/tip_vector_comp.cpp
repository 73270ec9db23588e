#include "qt7/geometry/tips/tip_vector_comp.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/log.h"
#include "qt7/geometry/construct/projection.h"
#include "qt7/geometry/fits/fit_common.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"

namespace qt7 {
namespace {

constexpr double kRingStep = D_PI6, kSectorStep = D_PI4;

int find_tip(int32_t address, TipRecord& tip) {
  const TipRecord& current = cv()->tip.data;
  if (address == 1 || address == current.rbyteoffset) {
    tip = current;
    return kOk;
  }
  FileHead head;
  const int result = f_ReadRecByte(kTempTip, address, kTipFile, head, &tip);
  return result == kErrHeadUnreadable ? kErrTipRecord : result;
}

// Effective over nominal diameter for a direction in the tip's own frame.
double ratio_for(const TipRecord& tip, const Vec3& u) {
  const double across = std::hypot(u[0], u[1]);
  if (across < D_EN06) return tip.vcpole;
  const double colatitude = D_PI2 - std::atan(std::fabs(u[2]) / across);
  double azimuth = std::fabs(u[0]) < D_EN06 ? D_PI2 : std::atan(std::fabs(u[1] / u[0]));
  if (u[0] < 0) azimuth = D_PI - azimuth;
  if (u[1] < 0) azimuth = D_2PI - azimuth;

  const int ring = std::min(static_cast<int>(colatitude / kRingStep), 2);
  const int sector = static_cast<int>(azimuth / kSectorStep);
  const auto on_ring = [&](int i) {
    if (i == 0) return tip.vcpole;
    const double* values = tip.vctable[i - 1];
    return interpolate(sector * kSectorStep, (sector + 1) * kSectorStep, values[sector % 8],
                       values[(sector + 1) % 8], azimuth);
  };
  return interpolate(ring * kRingStep, (ring + 1) * kRingStep, on_ring(ring), on_ring(ring + 1),
                     colatitude);
}

// The table's rotation when the hit was taken.
void rotation_of_hit(double table_angle, double rotation[3][3]) {
  double turned = std::fabs(table_angle - cv()->table_angle);
  if (turned > D_180) turned -= D_180;
  if (turned > 0.5)
    m_getrotmat(table_angle, 2, rotation);
  else
    std::copy_n(&cv()->table_matrix[0][0], 9, &rotation[0][0]);
}

// Where an ellipse with the slot's sizes would be touched.
Vec3 slot_normal(const Vec3& hit, const FeatureRec& slot) {
  Vec3 w = Vec3(slot.xyz) - hit;
  Rotate2D(slot.scn[2], w.v);
  const double t = std::atan2(w[1], w[0]);
  w[0] = std::cos(t) * slot.scn[0];
  w[1] = std::sin(t) * slot.scn[1];
  Rotate2D(-slot.scn[2], w.v);
  return w;
}

int surface_normal(const SetPoint& hit, const FeatureRec& feature, const FeatureRec& workplane,
                   Vec3& normal) {
  const Vec3 place = hit.xyz, axis = feature.ijk;
  double foot[3];
  switch (kind_of(feature)) {
    case kPoint:
      normal = hit.ijk;
      return kOk;
    case kLine:
      normal = feature.id & kTouchedAlong ? Vec3(hit.ijk) : cross(axis, workplane.ijk);
      return kOk;
    case kSphere:
      normal = place - Vec3(feature.xyz);
      return kOk;
    case kPlane:
      normal = axis;
      return kOk;
    case kSlot:
    case kOldSlot:
      normal = slot_normal(place, feature);
      return kOk;
    case kCircle:
    case kCylinder:
    case kCone:
      break;
    default:
      return kErrBadRequest;
  }
  if (const int result = proj_pointline(hit.xyz, feature.xyz, feature.ijk, foot); result < 0)
    return result;
  normal = place - Vec3(foot);
  if (kind_of(feature) == kCone) normal = normal + length(normal) * std::tan(feature.scn[2]) * axis;
  return kOk;
}

// A line or circle on a face that was touched from above: the ball stood over it, not beside it.
bool touched_from_above(const FeatureRec& feature, const Vec3& normal, const Vec3& probing) {
  constexpr double kAcross = 0.01;
  const int kind = kind_of(feature);
  return (kind == kLine || kind == kCircle) &&
         std::fabs(dot(normal, probing)) < kAcross * length(normal) * length(probing);
}

}  // namespace

int VqualState = 1;

double interpolate(double x0, double x1, double y0, double y1, double x) {
  return std::fabs(x1 - x0) < D_EN06 ? y0 : y1 + (y1 - y0) * (x - x1) / (x1 - x0);
}

int tip_diameter_of(const SetPoint& hit, double& diameter) {
  diameter = 0;
  if (hit.tip_address == -1) return kOk;
  TipRecord tip;
  if (const int result = find_tip(hit.tip_address, tip); result < 0) return result;
  diameter = hit.diameter_selector == 1 ? tip.shaftdiam : tip.prbdia;
  return kOk;
}

int tip_UseVCpt(int32_t tip_address, int diameter_selector, double table_angle,
                const double normal[3], double position[3], double& diameter) {
  if (tip_address == -1) {
    diameter = 0;
    return kOk;
  }
  TipRecord tip;
  if (const int result = find_tip(tip_address, tip); result < 0) return result;
  diameter = diameter_selector == 1 ? tip.shaftdiam : tip.prbdia;
  if (tip.vectcomp && diameter_selector == 0 && VqualState == 1) {
    double rotation[3][3];
    rotation_of_hit(table_angle, rotation);
    Vec3 raw = normal;
    a_trans2raw(false, cv()->table_alignment, rotation, raw.v);
    a_part2mach(raw.v, false, cv()->head_alignment, raw.v);
    const double ratio = ratio_for(tip, spin_back(tip.spmat, raw));
    if (ratio != 0) diameter *= ratio;
  }
  (Vec3(position) - diameter / 2 * Vec3(normal)).copy_to(position);
  lprintf(trace::kTip, ">> tip_UseVCpt: xyz = %lf %lf %lf\n", position[0], position[1],
          position[2]);
  return kOk;
}

int tip_UseVCptbuff(std::span<SetPoint> hits, const FeatureRec& feature,
                    const FeatureRec& workplane) {
  Vec3 normal, from_above;
  bool reversed = false;
  if (const SetPoint* deciding = first_compensable(hits)) {
    if (const int result = surface_normal(*deciding, feature, workplane, normal); result < 0)
      return result;
    reversed = dot(normal, deciding->ijk) > 0;
    if (touched_from_above(feature, normal, deciding->ijk)) from_above = -Vec3(deciding->ijk);
  }
  for (SetPoint& hit : hits) {
    if (hit.tip_address == -1) continue;
    if (const int result = surface_normal(hit, feature, workplane, normal); result < 0)
      return result;
    if (reversed) normal = -normal;
    if (length(from_above) > 0) normal = from_above;
    if (const int result = normalise(normal); result < 0) return result;
    double diameter;
    if (const int result = tip_UseVCpt(hit.tip_address, hit.diameter_selector, hit.table_angle,
                                       normal.v, hit.xyz, diameter);
        result < 0)
      return result;
    hit.tip_address = -1;
  }
  return kOk;
}

}  // namespace qt7
