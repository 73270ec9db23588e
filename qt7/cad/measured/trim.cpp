#include "qt7/cad/measured/trim.h"

#include "qt7/cad/model/shapes.h"
#include "qt7/cad/view/drawing.h"

namespace qt7::cad {
namespace {

bool has_ends(int32_t id) {
  return id == kCadLine || id == kCadArc || id == kCadCone || id == kCadCylinder;
}

bool can_meet(int32_t first, int32_t second) {
  if (first == kCadPlane) return has_ends(second) || second == kCadSphere;
  return has_ends(first) && (has_ends(second) || second == kCadPlane);
}

double degrees_apart(double a, double b) { return std::abs(std::remainder(a - b, 360)); }

// False when the ring ends there already.
bool move_nearer_angle(const Vec3& point, CadFeatureRec& record) {
  const double angle = Ring(record).angle_deg(point);
  CadShape& shape = record.shape;
  double& end =
      degrees_apart(shape.SA, angle) <= degrees_apart(shape.EA, angle) ? shape.SA : shape.EA;
  if (degrees_apart(end, angle) < D_EN09) return false;
  end = angle;
  return true;
}

void move_nearer_end(const Vec3& point, CadFeatureRec& record) {
  Tables tables;
  const Vec3 first = block(record, kFirst), second = second_point(record, tables);
  const Vec3 axis = axis_of(record);
  const Vec3 foot = first + dot(point - first, axis) * axis;
  const bool moves_first = length(foot - first) < length(foot - second);
  CadShape& shape = record.shape;
  if (const double height = dot(second - first, axis); record.id == kCadCone && height != 0)
    (moves_first ? shape.D1 : shape.D2) =
        std::abs(shape.D1 + (shape.D2 - shape.D1) * dot(foot - first, axis) / height);
  set_point(record, kFirst, moves_first ? foot : first);
  set_point(record, kSecond, moves_first ? second : foot);
  follow_ends(record);
  if (record.id == kCadLine) record.comm_opt_num = op::kCadLine2pts;
}

void trim_one(const Vec3& point, bool against_plane, CadFeatureRec& record) {
  const bool turns = record.id == kCadArc || (record.id != kCadLine && !against_plane);
  if (turns && !CadMapDegOfArc(record).is_full() && !move_nearer_angle(point, record)) return;
  if (record.id == kCadLine || second_ring(record)) move_nearer_end(point, record);
}

}  // namespace

int trim(std::span<CadFeatureRec> records, const FeatureRec& measured) {
  if (records.size() == 2 && !can_meet(records[0].id, records[1].id)) return kOk;
  const bool against_plane = std::ranges::count(records, kCadPlane, &CadFeatureRec::id) > 0;
  const Vec3 point = machine_to_stored(measured.xyz, kAsPoint);
  for (CadFeatureRec& record : records) {
    if (record.id != kCadPolyline && !kind_of(record.id).has(Kind::kHasShape))
      return kErrFeatureKind;
    if (!has_ends(record.id)) continue;
    erase(record);
    trim_one(point, against_plane, record);
    CadDisplayFeature(record);
    if (const int error = store(record)) return error;
  }
  return kOk;
}

}  // namespace qt7::cad
