#include "sim/machine/part.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <sstream>

namespace qt7::sim {
namespace {

constexpr double kTouches = 1e-9;
constexpr int kLongestMarch = 100'000;

Vec3 unit(Vec3 v) {
  normalise(v);
  return v;
}

double waves(const Vec3& p) {
  return std::sin(p[0] / 7) * std::sin(p[1] / 9 + 1) * std::sin(p[2] / 8 + 2);
}

// Three lobes around the axis or pole.
double lobes(double x, double y) { return std::cos(3 * std::atan2(y, x)); }

}  // namespace

void Part::add_plane(Vec3 point, Vec3 normal, double form_error) {
  planes_.push_back({point, unit(normal), form_error});
}

void Part::add_sphere(Vec3 centre, double radius, double form_error) {
  spheres_.push_back({centre, radius, form_error});
}

void Part::add_bore(Vec3 opening, Vec3 axis, double radius, double depth, double form_error) {
  bores_.push_back({opening, unit(axis), radius, depth, form_error});
}

std::string Part::read(std::string_view text) {
  std::istringstream lines{std::string(text)};
  std::string line;
  for (int number = 1; std::getline(lines, line); ++number) {
    std::istringstream words(line.substr(0, line.find('#')));
    std::string kind;
    if (!(words >> kind)) continue;
    std::vector<double> v;
    for (double value; words >> value;) v.push_back(value);
    const std::size_t count = v.size();
    v.resize(9);
    if (kind == "plane" && count >= 6 && count <= 7)
      add_plane({v[0], v[1], v[2]}, {v[3], v[4], v[5]}, v[6]);
    else if (kind == "sphere" && count >= 4 && count <= 5)
      add_sphere({v[0], v[1], v[2]}, v[3], v[4]);
    else if (kind == "bore" && count >= 7 && count <= 9)
      add_bore({v[0], v[1], v[2]}, {v[3], v[4], v[5]}, v[6], v[7], v[8]);
    else
      return "line " + std::to_string(number) + " is no surface: " + line;
  }
  return {};
}

// To the surface of (planes' block - bores) + spheres. Away from edges it is exact.
double Part::distance(const Vec3& p) const {
  constexpr double kFar = std::numeric_limits<double>::max();
  double block = planes_.empty() ? kFar : -kFar;
  for (const Plane& plane : planes_)
    block = std::max(block, dot(p - plane.point, plane.normal) - plane.form_error * waves(p));
  for (const Bore& bore : bores_) {
    const Vec3 from_opening = p - bore.opening;
    const double along = dot(from_opening, bore.axis);
    const Vec3 across = from_opening - along * bore.axis;
    const Vec3 side =
        unit(cross(bore.axis, std::abs(bore.axis[0]) < 0.9 ? Vec3(1, 0, 0) : Vec3(0, 1, 0)));
    double into_wall =
        length(across) - bore.radius -
        bore.form_error * lobes(dot(across, side), dot(across, cross(bore.axis, side)));
    if (bore.depth > 0) into_wall = std::max(into_wall, along - bore.depth);
    block = std::max(block, -into_wall);
  }
  for (const Sphere& sphere : spheres_) {
    const Vec3 out = p - sphere.centre;
    block =
        std::min(block, length(out) - sphere.radius - sphere.form_error * lobes(out[0], out[1]));
  }
  return block;
}

double Part::clearance(const Vec3& centre, double ball_radius) const {
  return distance(centre) - ball_radius;
}

double Part::way_to_touch(const Vec3& from, const Vec3& direction, double longest,
                          double ball_radius) const {
  double way = 0;
  for (int i = 0; i < kLongestMarch && way <= longest; ++i) {
    const double free = clearance(from + way * direction, ball_radius);
    if (free < kTouches) return way;
    way += std::max(free * 0.9, kTouches);  // form errors make the surface a little steeper
  }
  return -1;
}

Vec3 Part::normal_at(const Vec3& centre) const {
  constexpr double kStep = 1e-4;
  Vec3 normal;
  for (int i = 0; i < 3; ++i) {
    Vec3 ahead = centre, behind = centre;
    ahead[i] += kStep;
    behind[i] -= kStep;
    normal[i] = distance(ahead) - distance(behind);
  }
  return unit((0.5 / kStep) * normal);
}

}  // namespace qt7::sim
