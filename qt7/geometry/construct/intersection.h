// Features where others meet, stand at right angles, or come closest; and angles between them.
#pragma once
#include "qt7/foundation/error_codes.h"
#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int int_lineplane(const double point[3], const double direction[3], const double n[3],
                                double out[3], double d);
[[nodiscard]] int int_planeplane(const FeatureRec& a, const FeatureRec& b, FeatureRec& line);
// As int_planeplane, with the line's position at the foot of a point.
[[nodiscard]] int int_line(const double point[3], const FeatureRec& a, const FeatureRec& b,
                           FeatureRec& line);
// Lines, cylinders and cones (as their axes), circles and planes. -106: not for these kinds.
[[nodiscard]] int int_point(const FeatureRec& a, const FeatureRec& b, FeatureRec& point);
// Where a plane cuts a sphere, cylinder or cone.
[[nodiscard]] int int_circle(const FeatureRec& plane, const FeatureRec& solid, FeatureRec& circle);
[[nodiscard]] int int_cylinder(const FeatureRec& a, const FeatureRec& b, FeatureRec& out);

double t_acos(double x);
// Radians; negative for obtuse pairs: the angle less pi.
double t_angle(const double a[3], const double b[3]);
// Between lines and planes, 0 to pi, in scn[2]; with the place where they meet, if they do.
[[nodiscard]] int t_angle_between(const FeatureRec& a, const FeatureRec& b, FeatureRec& out);

// From a point at right angles to a line or plane.
[[nodiscard]] int perp_line(const FeatureRec& point, const FeatureRec& feature, FeatureRec& line);
// Through a feature at right angles to a plane, or through the second at right angles to the
// first's direction.
[[nodiscard]] int perp_plane(const FeatureRec& feature, const FeatureRec& other, FeatureRec& plane);

}  // namespace qt7
