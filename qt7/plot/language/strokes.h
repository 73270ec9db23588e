// Shapes that are drawn as straight strokes: markers, and arcs that lie askew in space.
#pragma once
#include <vector>

#include "qt7/plot/language/entity_axes.h"
#include "qt7/plot/language/transform.h"

namespace qt7::plot {

using Stroke = std::vector<Point>;  // a move to the first point, lines through the others

// From a marker's centre to its upper right corner, in the plot's numbers.
Point marker_half_size(const Marker& marker, const Transform& transform);
// None for the disc, which is a filled arc, and for unknown types.
std::vector<Stroke> marker_strokes(int type, Point centre, Point half_size);

Point RemapPlot(const Triple& world_point, int view);  // an unknown view is that on x and y
// One chord for each degree, and at least one.
Stroke entity_arc_stroke(const EntityArc& arc);

}  // namespace qt7::plot
