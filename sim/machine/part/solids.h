// The shapes that parts are made of. Each tells how far a point is from it, and that one function
// serves touches, collisions and scans alike.
#pragma once
#include <functional>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::sim {

inline constexpr double kFar = 1e9;  // mm; stands for "without end"

struct Nearest {
  double distance = kFar;  // negative in the material
  Vec3 normal{0, 0, 1};    // away from it
};
Nearest either(const Nearest& a, const Nearest& b);  // material where one of them has it
Nearest both(const Nearest& a, const Nearest& b);    // only where both have it
Nearest inverted(const Nearest& a);

Vec3 unit(const Vec3& v);
Vec3 turned(const Vec3& v, const Vec3& unit_axis, double angle_deg);  // anticlockwise

// A surface, closed by flat faces at `low` and `high`; all in the solid's own axes.
struct Solid {
  Nearest nearest(const Vec3& point) const;
  bool surely_beyond(const Vec3& point, double distance) const;  // quick, and often doesn't know
  Vec3 outer_direction(const Vec3& own) const { return own[0] * x + own[1] * y + own[2] * z; }

  std::function<Nearest(const Vec3&)> surface;  // a block has none
  Vec3 low{-kFar, -kFar, -kFar}, high{kFar, kFar, kFar};
  double reach = 0;     // of the surface from the solid's own Z axis
  double waviness = 0;  // form error of all faces
  Vec3 origin{}, x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
};

// Form errors are amplitudes: waves on flat faces, three lobes on round ones.
Solid half_space(const Vec3& point, const Vec3& outward, double form);
Solid block(const Vec3& corner, const Vec3& opposite, double form);
Solid sphere(const Vec3& centre, double radius, double form);
// Equal radii make a cylinder.
Solid cone(const Vec3& base, const Vec3& axis, double base_radius, double end_radius, double height,
           double form);
// Two round ends with straight flanks between them. Equal radii make a slot.
Solid cam(const Vec3& first, const Vec3& second, const Vec3& axis, double first_radius,
          double second_radius, double height);
// A block whose top falls away from its middle with these radii; negative: rises, 0: straight.
Solid curved_block(const Vec3& corner, const Vec3& opposite, double radius_x, double radius_y,
                   double form);
// A flat block that is bent down at `bend_x` (a negative angle: up), with that inner radius.
Solid bent_sheet(const Vec3& corner, const Vec3& opposite, double bend_x, double angle_deg,
                 double radius, double form);

}  // namespace qt7::sim
