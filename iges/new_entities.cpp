#include "iges/new_entities.h"

#include "iges/library/writer.h"

namespace qt7::iges {
namespace {

void push(IgesEntity& entity, int32_t value) { entity.params.emplace_back(IgesInt(value)); }
void push(IgesEntity& entity, double value) { entity.params.emplace_back(IgesReal(value)); }
void push(IgesEntity& entity, const std::string& text) {
  entity.params.emplace_back(IgesText(text));
}
void push(IgesEntity& entity, const Vec3& v) {
  for (const double component : v.v) push(entity, component);
}

template <typename... Values>
IgesEntity entity_of(EntityType type, const Values&... values) {
  IgesEntity entity = dflt_de(type);
  (push(entity, values), ...);
  return entity;
}

constexpr int32_t kNoPointer = 0;

// The first axis of an arc's matrix: square to the normal, and made from a machine axis that is far
// from it.
Vec3 first_axis(const Vec3& normal) {
  Vec3 far;
  far[(largest_component(normal) + 1) % 3] = 1;
  return unit(cross(normal, unit(cross(normal, far))));
}

}  // namespace

IgesEntity point_entity(const Vec3& point) { return entity_of(kPoint, point, kNoPointer); }

IgesEntity line_entity(const Vec3& start, const Vec3& end) { return entity_of(kLine, start, end); }

IgesEntity plane_entity(const Vec3& point, const Vec3& normal) {
  constexpr double kNoSymbol = 0;
  return entity_of(kPlane, unit(normal), dot(unit(normal), point), kNoPointer, point, kNoSymbol);
}

IgesEntity note_entity(const Vec3& start, const std::string& text) {
  constexpr int32_t kStrings = 1, kStandardFont = 1, kNotMirrored = 0, kHorizontal = 0;
  constexpr double kNoSize = 0, kNotTurned = 0;
  return entity_of(kGeneralNote, kStrings, static_cast<int32_t>(text.size()), kNoSize, kNoSize,
                   kStandardFont, D_PI2, kNotTurned, kNotMirrored, kHorizontal, start, text);
}

IgesEntity sphere_entity(const Vec3& centre, double radius) {
  return entity_of(kSphere, radius, centre);
}

IgesEntity cylinder_entity(const Face& first, const Vec3& second_centre) {
  const Vec3 axis = second_centre - first.centre;
  return entity_of(kCylinder, length(axis), first.diameter / 2, first.centre, unit(axis));
}

IgesEntity cone_entity(Face first, Face second) {
  if (second.diameter > first.diameter) std::swap(first, second);
  const Vec3 axis = second.centre - first.centre;
  return entity_of(kConeFrustum, length(axis), first.diameter / 2, second.diameter / 2,
                   first.centre, unit(axis));
}

PlacedArc arc_entities(const Arc& arc) {
  constexpr double kLeastSweepRad = 0.0001;
  const Vec3 z = arc.frame.normal(), x = first_axis(z), y = cross(z, x);
  PlacedArc placed{dflt_de(kMatrix), entity_of(kCircularArc, 0.0, 0.0, 0.0)};
  for (int row = 0; row < 3; ++row) {
    push(placed.matrix, Vec3(x[row], y[row], z[row]));
    push(placed.matrix, arc.centre[row]);
  }
  // The ends of a circle must be equal to the last digit, or it may be read as a tiny arc.
  const double difference = arc.end_rad - arc.start_rad;
  const bool circle = std::abs(std::remainder(difference, D_2PI)) < kLeastSweepRad;
  const double start = std::abs(difference) < kLeastSweepRad ? D_PI2 : arc.start_rad;
  for (const double angle : {start, circle ? start : arc.end_rad}) {
    push(placed.arc, dot(arc.from_centre(angle), x));
    push(placed.arc, dot(arc.from_centre(angle), y));
  }
  return placed;
}

}  // namespace qt7::iges
