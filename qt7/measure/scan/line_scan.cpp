#include "qt7/measure/scan/line_scan.h"

#include <algorithm>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/scan/next_point.h"
#include "qt7/measure/scan/scan_touch.h"

namespace qt7 {
namespace {

constexpr double kAtTheEnd = 0.05;  // of the greatest increment

CTAPPRX apline;  // as it was after the last point that was written

Vec3 in_plane(const CTAPPRX& line, const Vec3& point) {
  return point - (dot(line.pv, point) - line.pdist) * line.pv;
}

void trace_line(const CTAPPRX& line) {
  lprintf(kScanTrace, "num = %d, pdist = %lf, length = %lf\n", line.num, line.pdist, line.length);
  trace_in_scan("ep", line.ep);
  trace_in_scan("sp", line.sp);
  trace_in_scan("lv", line.lv);
  trace_in_scan("pv", line.pv);
  for (const Vec3& point : line.pts) trace_in_scan("pts", point);
}

// Predictions are centres of the ball; the end may be one too, or a point of the surface.
double distance_to_end(const CTAPPRX& line) {
  const Vec3 ball_at_end = line.ep - probe_radius() * line.approach;
  return std::min(length(line.guess - line.ep), length(line.guess - ball_at_end));
}

// At a desk no part bends the line, which would pass the end by and go on for ever.
bool passes_end_at_desk(const CTAPPRX& line) {
  return without_controller() && line.num > 1 && dot(line.ep - line.guess, line.lv) < 0;
}

int choose_target(CTAPPRX& line) {
  if (!line.onemore) {
    if (const int error = getapprox(line)) return error;
    const double distance = distance_to_end(line);
    line.onemore = distance < line.max_increment;
    if (distance >= kAtTheEnd * line.max_increment && !passes_end_at_desk(line)) return 0;
  }
  line.onemore = false;
  line.linedone = true;
  line.guess = line.ep;
  return 0;
}

// A closed contour whose end point lies beside it would be followed for ever.
class Rounds {
 public:
  bool too_many(const CTAPPRX& line, const Vec3& point) {
    constexpr int kMost = 2;
    if (points_++ == 0) first_ = point, direction_ = line.approach;
    const double steps = length(point - first_) / line.max_increment;
    if (steps > 2) away_ = true;
    if (away_ && steps < 1 && dot(line.approach, direction_) > 0) away_ = false, ++rounds_;
    return rounds_ == kMost && !line.onemore && !line.linedone;
  }

 private:
  Vec3 first_, direction_;
  int points_ = 0, rounds_ = 0;
  bool away_ = false;
};

int missed_its_end() {
  constexpr int kMissedEndText = 258;
  error_details().error_text = GetTextPtr(kText20, kMissedEndText);
  return kErrWithOwnText;
}

}  // namespace

int setupline(const LineOrder& order, const FeatureRec& plane) {
  CTAPPRX line;
  line.sp = order.start;
  line.max_increment = order.max_increment;
  line.min_increment = order.min_increment;
  if (const int error = m_normvect(plane.ijk, line.pv.v)) return error;
  line.pdist = dot(line.pv, line.sp);
  line.ep = in_plane(line, order.end);
  const Vec3 way = in_plane(line, order.towards) - line.sp;
  if (const int error = m_normvect(way.v, line.lv.v, &line.length)) return error;
  line.svect = cross(line.pv, line.lv);
  if (dot(line.sp - in_plane(line, order.probe), line.svect) < 0) line.svect = -line.svect;
  apline = line;
  return 0;
}

int doline() {
  ScanProbe probe;
  Rounds rounds;
  while (!apline.linedone) {
    trace_line(apline);
    CTAPPRX line = apline;
    const int slot = line.num++ % 3;
    if (const int error = choose_target(line)) return error;
    const bool predicted = line.num > 2 && !line.linedone;
    SetPoint hit;
    if (const int error =
            probe.TakeContourPoint(line.guess, line.approach,
                                   predicted ? Target::kBallCentre : Target::kMaybeSurface, hit))
      return error;
    line.pts[slot] = in_plane(line, hit.xyz);
    if (const int error = probe.WriteContourPoint(hit, "doline")) return error;
    apline = line;
    if (probe.pending_error()) return probe.pending_error();
    if (rounds.too_many(line, line.pts[slot])) return missed_its_end();
  }
  return 0;
}

}  // namespace qt7
