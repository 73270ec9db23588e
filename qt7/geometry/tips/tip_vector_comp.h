// The effective diameter of a probe tip in every direction, and hits compensated with it.
#pragma once
#include <span>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {

extern int VqualState;  // 1: the tables of qualified tips are used

// Fills the current tip's table from the hits of its qualification.
[[nodiscard]] int tip_DoVC(std::span<const SetPoint> hits, const FeatureRec& sphere);

// Moves a ball centre to the surface whose outward normal is given.
[[nodiscard]] int tip_UseVCpt(int32_t tip_address, int diameter_selector, double table_angle,
                              const double normal[3], double position[3], double& diameter);

// The nominal one of what touched; 0 for a hit on the surface.
[[nodiscard]] int tip_diameter_of(const SetPoint& hit, double& diameter);

double interpolate(double x0, double x1, double y0, double y1, double x);

// All hits that still need it, with the normals of the feature fitted to them.
[[nodiscard]] int tip_UseVCptbuff(std::span<SetPoint> hits, const FeatureRec& feature,
                                  const FeatureRec& workplane = Misc.refpl);

}  // namespace qt7
