#include "qt7/measure/scan/grid_scan.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/measure/scan/scan_touch.h"

namespace qt7 {
namespace {

// How far the ball's centre was found above where it was expected, along a row of points.
class Depths {
 public:
  void add(double depth) {
    before_ = count_++ ? last_ : depth;
    last_ = depth;
  }
  double next() const { return 2 * last_ - before_; }

 private:
  int count_ = 0;
  double last_ = 0, before_ = 0;
};

// One of the two sides of the area on which the lines end.
struct Edge {
  Vec3 corner, step;
  Depths depths;  // of the lines that are complete

  Vec3 at(int line) const { return corner + line * step; }
};

struct CTGRID {
  GridOrder order;
  Vec3 down;           // the probing direction
  Edge edges[2];       // from p1 to p4, from p2 to p3
  int N = 0, M = 0;    // lines, and points of each
  int ln = 0, pn = 0;  // of the next point
  Vec3 from, to;       // the current line, at the depths that its ends are expected at
  Depths depths;       // of its points
};
CTGRID gs;

// The points on a length, with both ends. 0: they can't be counted.
int points_along(double length, double spacing) {
  constexpr double kMost = 1e6;
  const double count = length / spacing + 1.5 + D_EN06;
  return count < kMost ? std::max(static_cast<int>(count), 2) : 0;
}

double get_delta(const Vec3& measured, const Vec3& expected) {
  return dot(expected - measured, gs.down);
}

Edge& first_edge() { return gs.edges[gs.ln % 2]; }
Edge& last_edge() { return gs.edges[1 - gs.ln % 2]; }

void begin_line() {
  gs.from = first_edge().at(gs.ln) - first_edge().depths.next() * gs.down;
  gs.to = last_edge().at(gs.ln) - last_edge().depths.next() * gs.down;
  gs.depths = {};
}

// Each depth counts from the line or edge at that very place, whose own slope is known already.
void note_point(const Vec3& measured, const Vec3& on_line) {
  gs.depths.add(get_delta(measured, on_line));
  if (gs.pn == 0) first_edge().depths.add(get_delta(measured, first_edge().at(gs.ln)));
  if (++gs.pn < gs.M) return;
  last_edge().depths.add(get_delta(measured, last_edge().at(gs.ln)));
  gs.pn = 0;
  ++gs.ln;
  begin_line();
}

void trace_grid() {
  const GridOrder& order = gs.order;
  for (const Vec3& corner : {order.p1, order.p2, order.p3, order.p4})
    trace_in_scan("corner", corner);
  trace_in_scan("probe", order.probe);
  lprintf(kScanTrace, "ls = %lf, gs = %lf, M = %d, N = %d, ln = %d, pn = %d\n", order.ls, order.gs,
          gs.M, gs.N, gs.ln, gs.pn);
}

}  // namespace

int setupgrid(const GridOrder& order) {
  const Vec3 along = order.p2 - order.p1;
  const Vec3 start_edge = order.p4 - order.p1, end_edge = order.p3 - order.p2;
  if (dot(along, order.p4 - order.p3) > 0) return kErrCornerOrder;
  CTGRID grid;
  grid.order = order;
  grid.down = cross(along, 0.5 * (order.p3 + order.p4) - order.p1);
  if (const int error = normalise(grid.down)) return error;
  if (dot(order.probe - order.p1, grid.down) > 0) grid.down = -grid.down;
  for (Vec3 edge : {start_edge, end_edge})
    if (const int error = normalise(edge)) return error;

  grid.N = points_along(length(end_edge), order.gs);
  grid.M = points_along(length(along), order.ls);
  if (grid.N == 0 || grid.M == 0) return kErrSpacing;
  grid.edges[0] = {order.p1, 1.0 / (grid.N - 1) * start_edge, {}};
  grid.edges[1] = {order.p2, 1.0 / (grid.N - 1) * end_edge, {}};
  gs = grid;
  begin_line();
  return 0;
}

int dogrid() {
  trace_grid();
  ScanProbe probe;
  while (gs.ln < gs.N) {
    lprintf(kScanTrace, "GRID ln,pn = %3d,%3d\n", gs.ln, gs.pn);
    const Vec3 on_line = gs.from + static_cast<double>(gs.pn) / (gs.M - 1) * (gs.to - gs.from);
    const bool predicted = gs.ln > 0 || gs.pn > 0;
    SetPoint hit;
    if (const int error =
            probe.TakeContourPoint(on_line - gs.depths.next() * gs.down, gs.down,
                                   predicted ? Target::kBallCentre : Target::kMaybeSurface, hit))
      return error;
    if (const int error = probe.WriteContourPoint(hit, "dogrid")) return error;
    note_point(hit.xyz, on_line);
    if (probe.pending_error()) return probe.pending_error();
  }
  return 0;
}

}  // namespace qt7
