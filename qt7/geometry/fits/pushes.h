// How the probe was pushed at a surface tells which of several surfaces it was.
#pragma once
#include <span>

#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

// Pushes that are all alike say little about the surface's normals.
bool pushes_differ(std::span<const SetPoint> hits);

// Sum of the cosines between normals and pushes: below 0 the surface was touched from outside.
double along_pushes(std::span<const SetPoint> hits, std::span<const Vec3> normals);

// How far the pushes are from what a hand can do on a surface with these normals, in radians. 0
// when the hits don't know where the probe came from.
double turned_from_pushes(std::span<const SetPoint> hits, std::span<const Vec3> normals);

}  // namespace qt7
