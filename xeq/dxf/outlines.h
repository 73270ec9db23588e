// The outlines that the curves of a drawing make, and points along them for the probe.
#pragma once
#include <optional>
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

// Where the probe is while it touches a drawing from within its plane.
struct ProbeStand {
  Vec3 place, up;
  double beside;  // a wall so near would be touched, too
};

// A point for the probe, and the direction in which it comes there: 0 where no outline decides it.
struct Touch {
  Vec3 place, way;
};

// Along each outline in turn, and from its end on to the nearest that is left. From within the
// plane each begins where it is nearest to the probe, and closed ones are touched from its side.
std::vector<Touch> touches_along(const std::vector<Outline>& outlines, double tolerance,
                                 const std::optional<ProbeStand>& in_plane);

}  // namespace qt7::dxf
