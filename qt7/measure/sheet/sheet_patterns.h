// Hits on sheet metal under computer control. Each pattern starts from the nominal values CoXYZ and
// CoIJK, takes the samples that are planned, and leaves there what it has found out.
#pragma once
#include "qt7/measure/patterns/point_pattern.h"

namespace qt7 {

// axis: 0 along the normal, 1 to 3 along the part's X, Y or Z.
[[nodiscard]] int sm_surface(int axis);
// selector: what points out of the edge, on the side of the nominal direction. 0 that direction, 1
// to 3 the part's X, Y or Z, 4 to 6 its Z, X or Y. CoIJK becomes the probing direction.
[[nodiscard]] int sm_edge(int selector);

struct RoundInSheet {
  int side = kInner;
  int count = 0;
  ArcAngles angles = {};
  double diameter = 0;
  double height = 0;  // of a stud
  // Older programs name the top of a stud or boss. It is sampled there, SampleInc from its axis,
  // and the levels go down from it.
  bool from_top = false;
};
[[nodiscard]] int sm_hole(const RoundInSheet& hole);
[[nodiscard]] int sm_stud(const RoundInSheet& stud);
[[nodiscard]] int sm_slot(double width, double length, bool six);  // along CoOrient

}  // namespace qt7
