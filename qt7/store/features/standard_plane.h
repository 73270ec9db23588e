// The plane in which positions are reported and judged, and values that depend on it.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// Axes (0 X, 1 Y, 2 Z) of the standard plane, its normal last.
extern int stdplXYZ[3];
int UpdateStdPlane(int plane);  // 0 XY, 1 YZ, 2 ZX; others -110

// Polar radius and angle of (x, y), then spherical radius, azimuth and elevation. Radians.
void calc_coords(double x, double y, double z, double& polar_radius, double& polar_angle,
                 double& radius, double& azimuth, double& elevation);

// Distance of a plane, given in machine coordinates, from the origin of the part alignment; the
// record's own offset when no alignment is active or the record is no plane.
int CalcPlaneDist(const FeatureRec& feature, double& distance);

}  // namespace qt7
