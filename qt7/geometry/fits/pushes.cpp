#include "qt7/geometry/fits/pushes.h"

#include <algorithm>

namespace qt7 {
namespace {

bool knows_its_push(const SetPoint& hit) { return m_vectleng(hit.ijk) > D_PT5; }

// A joystick moves the probe along the machine's axes, and then the nearest of them is as good as a
// push can be.
double turned(const Vec3& normal, const Vec3& push) {
  constexpr double kAlongAnAxis = 0.9999, kSlightly = 0.2;
  const double angle = std::atan2(length(cross(normal, push)), dot(normal, push));
  if (std::fabs(push[largest_component(push)]) <= kAlongAnAxis) return angle;
  const double nearest = std::acos(std::min(std::fabs(normal[largest_component(normal)]), 1.0));
  return kSlightly * angle + std::max(angle - nearest, 0.0);
}

}  // namespace

bool pushes_differ(std::span<const SetPoint> hits) {
  constexpr double kCosineOfTenDegrees = 0.985;
  const Vec3 first = hits[0].ijk;
  return std::ranges::any_of(hits, [&](const SetPoint& hit) {
    return dot(first, hit.ijk) < kCosineOfTenDegrees * length(first) * length(hit.ijk);
  });
}

double along_pushes(std::span<const SetPoint> hits, std::span<const Vec3> normals) {
  double sum = 0;
  for (size_t i = 0; i < hits.size(); ++i)
    if (knows_its_push(hits[i])) sum += dot(normals[i], hits[i].ijk) / m_vectleng(hits[i].ijk);
  return sum;
}

double turned_from_pushes(std::span<const SetPoint> hits, std::span<const Vec3> normals) {
  // Never hit by hit: a surface that one hit touched from inside and the next from outside is
  // wrong.
  const double side = along_pushes(hits, normals) < 0 ? -1 : 1;
  double squares = 0;
  int known = 0;
  for (size_t i = 0; i < hits.size(); ++i) {
    if (!knows_its_push(hits[i])) continue;
    const double angle = turned(side * normals[i], 1 / m_vectleng(hits[i].ijk) * Vec3(hits[i].ijk));
    squares += angle * angle;
    ++known;
  }
  return known ? std::sqrt(squares / known) : 0;
}

}  // namespace qt7
