// A part that exists only as surfaces: a block's planes with bores in them, and spheres. A probe
// ball touches it where a real one would.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/vector_matrix.h"

namespace qt7::sim {

class Part {
 public:
  // The material lies behind the plane, seen from where the normal points to.
  void add_plane(Vec3 point, Vec3 normal, double form_error = 0);
  void add_sphere(Vec3 centre, double radius, double form_error = 0);
  // axis points into the material; depth 0: right through.
  void add_bore(Vec3 opening, Vec3 axis, double radius, double depth = 0, double form_error = 0);

  // One surface a line: "plane X Y Z I J K [FORM]", "sphere X Y Z R [FORM]",
  // "bore X Y Z I J K R [DEPTH [FORM]]"; '#' begins a comment. Empty, or what is wrong.
  std::string read(std::string_view text);

  // How far a ball is from touching; negative where it would be in the material.
  double clearance(const Vec3& centre, double ball_radius) const;
  // How far the ball goes until it touches; -1 when it gets to the end of the way.
  double way_to_touch(const Vec3& from, const Vec3& direction, double longest,
                      double ball_radius) const;
  Vec3 normal_at(const Vec3& centre) const;  // away from the nearest surface

 private:
  struct Plane {
    Vec3 point, normal;
    double form_error;
  };
  struct Sphere {
    Vec3 centre;
    double radius, form_error;
  };
  struct Bore {
    Vec3 opening, axis;
    double radius, depth, form_error;
  };
  double distance(const Vec3& point) const;

  std::vector<Plane> planes_;
  std::vector<Sphere> spheres_;
  std::vector<Bore> bores_;
};

}  // namespace qt7::sim
