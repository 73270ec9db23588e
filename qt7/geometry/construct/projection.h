// Feet of points, lines and circles on lines and planes. A plane is its unit normal n and its
// distance d from the origin along n. Outputs are zeroed on failure.
#pragma once
#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int proj_pointline(const double point[3], const double line_point[3],
                                 const double direction[3], double foot[3]);
[[nodiscard]] int proj_pointplane(const double point[3], const double n[3], double d,
                                  double foot[3]);
// Both halves of the line are replaced; the direction becomes a unit vector.
[[nodiscard]] int proj_lineplane(double line_point[3], double direction[3], const double n[3],
                                 double d);

// Features onto a plane feature; a point also onto a line feature.
[[nodiscard]] int proj_point(const FeatureRec& point, const FeatureRec& target, FeatureRec& out);
[[nodiscard]] int proj_line(const FeatureRec& line, const FeatureRec& plane, FeatureRec& out);
[[nodiscard]] int proj_circle(const FeatureRec& circle, const FeatureRec& plane, FeatureRec& out);

// Two points: the second becomes the unit direction from the first to it. -52 when they coincide.
[[nodiscard]] int line_2points(const double from[3], double to[3]);

inline int kind_of(const FeatureRec& feature) { return feature.id & 0x7f; }

}  // namespace qt7
