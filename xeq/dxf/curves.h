// Lines, arcs, circles and polylines as rows of straight and round pieces.
#pragma once
#include <vector>

#include "xeq/dxf/drawing.h"

namespace qt7::dxf {

// Straight: origin + u * t. Round: origin + u cos(sweep t) + v sin(sweep t). t runs from 0 to 1.
struct Piece {
  Vec3 origin, u, v;
  double sweep_rad = 0;  // 0: straight

  double length() const;
  Vec3 at(double t) const;
  Vec3 direction(double t) const;            // of any length
  double nearest(const Vec3& point) const;   // its t
  Piece part(double from, double to) const;  // 1 to 0: backwards
  std::vector<Vec3> extremes() const;        // points whose box is that of the piece
};

// Of a circle or an arc. An arc that ends where it starts is a full one.
Piece round_piece(const Entity& entity);
bool is_full_circle(const Entity& entity);
// An angle of a file with one turn taken off, where it has one.
double reduced_deg(double angle_deg);

using Curve = std::vector<Piece>;
Curve curve_of(const Entity& entity);  // empty for what is no curve
double length_of(const Curve& curve);
// A polyline's vertices, and points along its round sides: so near that they are within 4 µm of an
// arc of 100 mm. A closed one ends where it begins.
std::vector<Vec3> points_along(const Entity& polyline);
// Appends points at equal distances along the curve: its start, but not its end.
void sample(const Curve& curve, int count, std::vector<Vec3>& points);

}  // namespace qt7::dxf
