// The outlines that the curves of a drawing make, and points along them for the probe.
#pragma once
#include <vector>

#include "xeq/dxf/curves.h"

namespace qt7::dxf {

// A part of an outline with points at equal distances: one at its start, none at its end.
struct Stretch {
  Curve curve;
  double count;  // of its points
};
using Outline = std::vector<Stretch>;

// Curves whose ends lie within `tolerance` follow each other in one sense, and what is drawn twice
// is there once. An outline shorter than one and a half spacings is left out.
std::vector<Outline> outlines_of(const std::vector<Curve>& curves, double spacing,
                                 double tolerance);

// Along each outline in turn, and from its end on to the nearest that is left.
std::vector<Vec3> points_along(const std::vector<Outline>& outlines, double tolerance);

}  // namespace qt7::dxf
