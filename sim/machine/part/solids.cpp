#include "sim/machine/part/solids.h"

#include <algorithm>
#include <cmath>

namespace qt7::sim {
namespace {

double waves(const Vec3& p) {
  return std::sin(p[0] / 7) * std::sin(p[1] / 9 + 1) * std::sin(p[2] / 8 + 2);
}

// The cosine of three times the angle of a unit vector.
double lobes(const Vec3& out) { return (4 * out[0] * out[0] - 3) * out[0]; }

// From the Z axis.
Nearest radial(const Vec3& p) {
  const double radius = std::sqrt(p[0] * p[0] + p[1] * p[1]);
  return {radius, radius > 0 ? Vec3(p[0] / radius, p[1] / radius, 0) : Vec3(1, 0, 0)};
}

Nearest within_faces(Nearest nearest, const Vec3& p, const Vec3& low, const Vec3& high) {
  for (int i = 0; i < 3; ++i) {
    if (low[i] <= -kFar && high[i] >= kFar) continue;
    const double below = low[i] - p[i], above = p[i] - high[i];
    Nearest faces{std::max(below, above), {}};
    faces.normal[i] = above > below ? 1 : -1;
    nearest = both(nearest, faces);
  }
  return nearest;
}

Solid along_axis(const Vec3& base, const Vec3& axis, double height) {
  Solid solid;
  solid.origin = base;
  solid.z = unit(axis);
  solid.x = unit(cross(solid.z, std::abs(solid.z[0]) < 0.9 ? Vec3(1, 0, 0) : Vec3(0, 1, 0)));
  solid.y = cross(solid.z, solid.x);
  solid.low[2] = 0;
  solid.high[2] = height;
  return solid;
}

// To z = -(kx x² + ky y²) / 2. The point is its foot plus `lift` times the gradient there.
Nearest paraboloid(const Vec3& p, double kx, double ky) {
  constexpr int kRounds = 8;
  constexpr double kLeastStretch = 0.1;  // beyond a hollow's focus no single foot is the nearest
  Vec3 foot;
  double lift = 0;
  for (int i = 0; i < kRounds; ++i) {
    const double sx = std::max(1 + lift * kx, kLeastStretch);
    const double sy = std::max(1 + lift * ky, kLeastStretch);
    const double x = p[0] / sx, y = p[1] / sy;
    foot = {x, y, -(kx * x * x + ky * y * y) / 2};
    const double step = (p[2] - foot[2] - lift) / (1 + kx * kx * x * x / sx + ky * ky * y * y / sy);
    if (std::abs(step) < D_EN09) break;
    lift += step;
  }
  const Vec3 normal = unit({kx * foot[0], ky * foot[1], 1});
  return {dot(p - foot, normal), normal};
}

}  // namespace

Nearest either(const Nearest& a, const Nearest& b) { return a.distance < b.distance ? a : b; }

Nearest inverted(const Nearest& a) { return {-a.distance, -a.normal}; }

// Where the edge between the two faces is nearer than either of them, a ball rolls around it.
Nearest both(const Nearest& a, const Nearest& b) {
  constexpr double kSharpestEdge = -0.5;
  const double c = dot(a.normal, b.normal);
  const double of_a = a.distance - c * b.distance, of_b = b.distance - c * a.distance;
  if (of_a <= 0 || of_b <= 0 || c < kSharpestEdge || c > 1 - D_EN09)
    return a.distance > b.distance ? a : b;
  const Vec3 from_edge = (1 / (1 - c * c)) * (of_a * a.normal + of_b * b.normal);
  const double distance = length(from_edge);
  return {distance, (1 / distance) * from_edge};
}

Vec3 unit(const Vec3& v) {
  const double size = length(v);
  return size > 0 ? (1 / size) * v : v;
}

Vec3 turned(const Vec3& v, const Vec3& unit_axis, double angle_deg) {
  if (angle_deg == 0) return v;
  const double c = std::cos(angle_deg / RADI), s = std::sin(angle_deg / RADI);
  return c * v + s * cross(unit_axis, v) + ((1 - c) * dot(unit_axis, v)) * unit_axis;
}

Nearest Solid::nearest(const Vec3& point) const {
  const Vec3 from_origin = point - origin;
  const Vec3 p(dot(from_origin, x), dot(from_origin, y), dot(from_origin, z));
  const Nearest own = within_faces(surface ? surface(p) : Nearest{-kFar, {}}, p, low, high);
  return {own.distance - (waviness != 0 ? waviness * waves(point) : 0),
          outer_direction(own.normal)};
}

bool Solid::surely_beyond(const Vec3& point, double distance) const {
  const Vec3 across = cross(point - origin, z);
  const double least = 2 * reach + std::abs(distance);  // with room for form errors
  return reach > 0 && dot(across, across) > least * least;
}

Solid half_space(const Vec3& point, const Vec3& outward, double form) {
  Solid solid = along_axis(point, -outward, kFar);
  solid.waviness = form;
  return solid;
}

Solid block(const Vec3& corner, const Vec3& opposite, double form) {
  Solid solid;
  for (int i = 0; i < 3; ++i) {
    solid.low[i] = std::min(corner[i], opposite[i]);
    solid.high[i] = std::max(corner[i], opposite[i]);
  }
  solid.waviness = form;
  return solid;
}

Solid sphere(const Vec3& centre, double radius, double form) {
  Solid solid;
  solid.origin = centre;
  solid.surface = [=](const Vec3& p) {
    return Nearest{length(p) - radius - form * lobes(radial(p).normal), unit(p)};
  };
  return solid;
}

Solid cone(const Vec3& base, const Vec3& axis, double base_radius, double end_radius, double height,
           double form) {
  Solid solid = along_axis(base, axis, height);
  solid.reach = std::max(base_radius, end_radius);
  const double slope = (end_radius - base_radius) / height, cosine = 1 / std::hypot(1, slope);
  solid.surface = [=](const Vec3& p) {
    const Nearest out = radial(p);
    return Nearest{(out.distance - base_radius - slope * p[2]) * cosine - form * lobes(out.normal),
                   cosine * (out.normal - Vec3(0, 0, slope))};
  };
  return solid;
}

Solid cam(const Vec3& first, const Vec3& second, const Vec3& axis, double first_radius,
          double second_radius, double height) {
  Solid solid = along_axis(first, axis, height);
  solid.y = unit(cross(solid.z, second - first));
  solid.x = cross(solid.y, solid.z);
  const double span = dot(second - first, solid.x);
  solid.reach = span + std::max(first_radius, second_radius);
  const double sine = (first_radius - second_radius) / span, cosine = std::sqrt(1 - sine * sine);
  solid.surface = [=](const Vec3& p) {
    const double along_flank = p[0] * cosine - std::abs(p[1]) * sine;
    if (along_flank >= 0 && along_flank <= span * cosine) {
      const Vec3 normal(sine, std::copysign(cosine, p[1]), 0);
      return Nearest{dot(p, normal) - first_radius, normal};
    }
    const Nearest out = radial(along_flank < 0 ? p : p - Vec3(span, 0, 0));
    return Nearest{out.distance - (along_flank < 0 ? first_radius : second_radius), out.normal};
  };
  return solid;
}

Solid curved_block(const Vec3& corner, const Vec3& opposite, double radius_x, double radius_y,
                   double form) {
  Solid solid = block(corner, opposite, form);
  Vec3 summit = 0.5 * (corner + opposite);
  summit[2] = solid.high[2];
  solid.high[2] = kFar;
  const double kx = radius_x != 0 ? 1 / radius_x : 0, ky = radius_y != 0 ? 1 / radius_y : 0;
  solid.surface = [=](const Vec3& p) { return paraboloid(p - summit, kx, ky); };
  return solid;
}

// The point is carried back to where it would lie beside the flat sheet.
Solid bent_sheet(const Vec3& corner, const Vec3& opposite, double bend_x, double angle_deg,
                 double radius, double form) {
  const Solid flat = block(corner, opposite, 0);
  const double half = (flat.high[2] - flat.low[2]) / 2, middle = radius + half;
  const double angle = std::abs(angle_deg) / RADI, outward = angle_deg < 0 ? -1 : 1;
  Solid solid;
  solid.waviness = form;
  solid.origin = {bend_x, 0, flat.low[2] + half - outward * middle};  // the bend's axis
  solid.z = {0, 0, outward};
  const Vec3 low(flat.low[0] - bend_x, flat.low[1], radius);
  const Vec3 high(flat.high[0] - bend_x, flat.high[1], middle + half);
  solid.surface = [=](const Vec3& p) {
    const double around = std::remainder(std::atan2(p[0], p[2]) - angle / 2, D_2PI) + angle / 2;
    const double bent = std::clamp(around, 0., angle);
    const Vec3 along(std::cos(bent), 0, -std::sin(bent)), out(-along[2], 0, along[0]);
    const Vec3 unbent(bent * middle + dot(p, along), p[1], dot(p, out));
    const Nearest nearest = within_faces({-kFar, {}}, unbent, low, high);
    const Vec3& n = nearest.normal;
    return Nearest{nearest.distance, n[0] * along + Vec3(0, n[1], 0) + n[2] * out};
  };
  return solid;
}

}  // namespace qt7::sim
