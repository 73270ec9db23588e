// Where a contour that nobody described goes on, judged by the last three points measured on it.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7 {

// All that a line scan knows. Machine coordinates in mm; directions have unit length.
struct CTAPPRX {
  int num = 0;        // points so far, with the one being predicted
  Vec3 ep, sp;        // end and start, in the scan plane
  Vec3 lv;            // in which the line sets out
  Vec3 pv;            // normal of the scan plane
  double pdist = 0;   // its constant
  double length = 0;  // from the start to the direction point
  double max_increment = 0, min_increment = 0;
  // The last points in the scan plane, and from which side each was probed. The first point of the
  // line is in slot 0, the fourth again.
  Vec3 pts[3], lastvec[3];
  Vec3 svect;            // probing direction of the first two points
  Vec3 guess, approach;  // the next target and its probing direction
  bool onemore = false;  // the end point is next
  bool linedone = false;
};

[[nodiscard]] int getapprox(CTAPPRX& line);  // guess and approach of point number num

}  // namespace qt7
