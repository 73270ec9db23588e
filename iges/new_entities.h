// Entities for geometry that comes from a program, with the default fields.
#pragma once
#include "iges/geometry.h"

namespace qt7::iges {

IgesEntity point_entity(const Vec3& point);
IgesEntity line_entity(const Vec3& start, const Vec3& end);
IgesEntity plane_entity(const Vec3& point, const Vec3& normal);
IgesEntity note_entity(const Vec3& start, const std::string& text);

IgesEntity sphere_entity(const Vec3& centre, double radius);

struct Face {
  Vec3 centre;
  double diameter;
};
IgesEntity cylinder_entity(const Face& first, const Vec3& second_centre);
IgesEntity cone_entity(Face first, Face second);

// The arc lies around the origin of the matrix, to which the caller lets it point.
struct PlacedArc {
  IgesEntity matrix, arc;
};
PlacedArc arc_entities(const Arc& arc);

}  // namespace qt7::iges
