// Where an entity lies in the model: transformation matrices, and circular arcs in space.
#pragma once
#include "iges/library/entity.h"
#include "xeq/translate/entity_frame.h"

namespace qt7::iges {

// Three reals in a row.
Vec3 vector_at(const IgesEntity& entity, std::size_t first);
Vec3 unit(const Vec3& v);  // a vector without length stays as it is

// Takes an entity from the system in which it is defined into the model's.
struct Placement {
  double tform[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  Vec3 trans;

  Vec3 turn(const Vec3& direction) const { return spin(tform, direction); }
  Vec3 RotTrans(const Vec3& point) const { return turn(point) + trans; }
  Placement followed_by(const Placement& next) const;
};
Placement placement_of_matrix(const IgesEntity& matrix);  // without the matrix's own matrix

// As CAD/ARCV has it: the angles count around the normal, from the x axis that belongs to it.
struct Arc {
  Arc(const Vec3& centre, double radius, const Vec3& normal);
  Arc(const IgesEntity& circular_arc, const Placement& placement);

  Vec3 from_centre(double angle_rad) const { return radius * frame.towards(angle_rad); }
  double sweep_rad() const;  // from 0 up to a whole turn; about 0 or a whole turn for a circle

  EntityFrame frame;
  Vec3 centre;
  double radius;
  double start_rad = 0, end_rad = 0;
};

}  // namespace qt7::iges
