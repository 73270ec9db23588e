#include "xeq/dxf/curves.h"

#include <algorithm>
#include <cfloat>

#include "xeq/translate/entity_frame.h"

namespace qt7::dxf {
namespace {

constexpr double kFlatBulge = 1e-8;  // below it the centre is too far away to compute with
constexpr double kStepDeg = 1;       // between points on round sides

double sweep_deg(const Entity& entity) {
  const double sweep = std::fmod(entity.end_deg - entity.start_deg, D_360);
  return sweep > 0 ? sweep : sweep + D_360;
}

Piece side(const Vertex& from, const Vec3& to, const Vec3& normal) {
  const Vec3 chord = to - from.point;
  const double bulge = from.bulge;
  if (std::abs(bulge) < kFlatBulge) return {from.point, chord, {}};
  const Vec3 centre = from.point + 0.5 * chord + (1 / bulge - bulge) / 4 * cross(normal, chord);
  const Vec3 u = from.point - centre;
  return {centre, u, (bulge > 0 ? 1 : -1) * cross(normal, u), 4 * std::atan(std::abs(bulge))};
}

std::vector<Vertex> vertices_around(const Entity& polyline) {
  std::vector<Vertex> vertices = polyline.vertices;
  if (polyline.is_closed() && !vertices.empty()) vertices.push_back(vertices.front());
  return vertices;
}

Curve sides_of(const Entity& polyline) {
  if (polyline.flags & (kMesh | kFaceMesh)) return {};
  const std::vector<Vertex> vertices = vertices_around(polyline);
  const Vec3 normal = EntityFrame(polyline.extrusion).normal();
  Curve sides;
  for (std::size_t i = 1; i < vertices.size(); ++i)
    sides.push_back(side(vertices[i - 1], vertices[i].point, normal));
  return sides;
}

}  // namespace

double Piece::length() const { return qt7::length(u) * (sweep_rad == 0 ? 1 : sweep_rad); }

Vec3 Piece::at(double t) const {
  if (sweep_rad == 0) return origin + t * u;
  return origin + std::cos(sweep_rad * t) * u + std::sin(sweep_rad * t) * v;
}

Vec3 Piece::direction(double t) const {
  if (sweep_rad == 0) return u;
  return std::cos(sweep_rad * t) * v - std::sin(sweep_rad * t) * u;
}

double Piece::nearest(const Vec3& point) const {
  const Vec3 way = point - origin;
  if (sweep_rad == 0) return std::clamp(dot(way, u) / std::max(dot(u, u), DBL_MIN), 0.0, 1.0);
  const double angle = std::atan2(dot(way, v), dot(way, u));
  const double beyond = (angle < 0 ? angle + D_2PI : angle) - sweep_rad;
  if (beyond <= 0) return 1 + beyond / sweep_rad;
  return beyond < (D_2PI - sweep_rad) / 2 ? 1 : 0;
}

Piece Piece::part(double from, double to) const {
  if (sweep_rad == 0) return {at(from), (to - from) * u, {}};
  const double c = std::cos(sweep_rad * from), s = std::sin(sweep_rad * from);
  return {origin, c * u + s * v, (to < from ? -1 : 1) * (c * v - s * u),
          sweep_rad * std::abs(to - from)};
}

std::vector<Vec3> Piece::extremes() const {
  std::vector<Vec3> points = {at(0), at(1)};
  for (int axis = 0; axis < 3; ++axis) {
    const double furthest = std::atan2(v[axis], u[axis]);
    for (const double angle : {furthest, furthest + D_PI, furthest + D_2PI})
      if (angle > 0 && angle < sweep_rad) points.push_back(at(angle / sweep_rad));
  }
  return points;
}

Piece round_piece(const Entity& entity) {
  const EntityFrame frame(entity.extrusion);
  const Vec3 u = entity.radius * frame.towards(reduced_deg(entity.start_deg) * CCDEGTORAD);
  return {entity.point, u, cross(frame.normal(), u), sweep_deg(entity) * CCDEGTORAD};
}

bool is_full_circle(const Entity& entity) { return sweep_deg(entity) == D_360; }

double reduced_deg(double angle_deg) { return angle_deg >= D_360 ? angle_deg - D_360 : angle_deg; }

Curve curve_of(const Entity& entity) {
  switch (entity.type) {
    case Type::kLine:
    case Type::k3dLine:
      return {{entity.point, entity.end - entity.point, {}}};
    case Type::kCircle:
    case Type::kArc:
      return {round_piece(entity)};
    case Type::kPolyline:
      return sides_of(entity);
    default:
      return {};
  }
}

std::vector<Vec3> points_along(const Entity& polyline) {
  const std::vector<Vertex> vertices = vertices_around(polyline);
  const Curve sides = sides_of(polyline);  // none of a mesh
  std::vector<Vec3> points;
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    if (i > 0 && i <= sides.size()) {
      const Piece& side = sides[i - 1];
      const double steps = std::ceil(side.sweep_rad * RADI / kStepDeg - D_EN06);
      for (double step = 1; step < steps; ++step) points.push_back(side.at(step / steps));
    }
    points.push_back(vertices[i].point);
  }
  return points;
}

double length_of(const Curve& curve) {
  double sum = 0;
  for (const Piece& piece : curve) sum += piece.length();
  return sum;
}

void sample(const Curve& curve, int count, std::vector<Vec3>& points) {
  const double step = length_of(curve) / count;
  int next = 0;
  double behind = 0;
  for (const Piece& piece : curve) {
    const double length = piece.length();
    for (; next < count && next * step < behind + length; ++next)
      points.push_back(piece.at((next * step - behind) / length));
    behind += length;
  }
}

}  // namespace qt7::dxf
