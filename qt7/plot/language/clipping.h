// Cuts shapes down to what can show. Devices take small numbers only (X: 16 bits), and a zoomed
// view reaches far beyond them.
#pragma once
#include <vector>

#include "qt7/plot/language/transform.h"

namespace qt7::plot {

// Moves the ends onto the area's edges. False: nothing of the line is inside.
bool clip_line(const DotBox& area, Dot& from, Dot& to);
std::vector<Dot> clip_polygon(const DotBox& area, std::vector<Dot> corners);

// Points along an arc of the ellipse in the box, counter-clockwise with y growing downwards. Inside
// the area the chords stay within a quarter of a dot of it; outside they are few.
std::vector<Dot> arc_chords(const DotBox& area, const DotBox& box, double start_deg,
                            double extent_deg);

}  // namespace qt7::plot
