// One level of points on a circle, and the distances that keep the probe clear of the part.
#include <cmath>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/feature_frame.h"
#include "qt7/geometry/fits/feature_fits.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/link/controller/command_line.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/patterns/pattern_steps.h"
#include "qt7/measure/sheet/sheet_state.h"
#include "qt7/store/measuring_context.h"

namespace qt7 {

int autolevelforcecircular = 0;

namespace {

constexpr double kArcMinute = CCDEGTORAD / 60;

// Two points on half a circle leave open which way the probe goes around.
double angular_step(const LevelPattern& level) {
  double end = level.angles.end;
  if (level.count >= 3) return (end - level.angles.start) / (level.count - 1);
  double sweep = end - level.angles.start;
  if (sweep < 0) sweep += D_2PI;
  if (std::abs(sweep - D_PI) <= kArcMinute) {
    end += level.clockwise ? kArcMinute : -kArcMinute;
    if (end < 0) end += D_2PI;
    if (level.clockwise && end >= D_2PI) end -= D_2PI;
  }
  return end - level.angles.start;
}

// The arc from one point to the next may be the long one. No other arc may find that flag.
class ArcLength {
 public:
  explicit ArcLength(double step) : long_way_(std::abs(step) > D_PI) {}
  ~ArcLength() { CircLongDriver = 0; }
  void announce() const { CircLongDriver = long_way_; }

 private:
  bool long_way_;
};

struct Touch {
  Vec3 point, direction;
};

int touch_at(const LevelPattern& level, double angle, Touch& touch) {
  const double x = level.radius * std::cos(angle), y = level.radius * std::sin(angle);
  Vec3 into_part{x, y, -level.slope};
  if (level.outer) into_part = -into_part;
  if (normalise(into_part) != 0) return kErrDegenerate;
  touch.point = in_machine({x, y, 0}, true);
  touch.direction = in_machine(into_part, false);
  return 0;
}

// Where the circle of the approach points has its centre.
void set_arc_centre(const LevelPattern& level) {
  Vec3 centre;
  if (std::abs(level.slope) > D_EN06)
    centre[2] = (level.outer ? -level.slope : level.slope) * level.approach /
                std::hypot(level.radius, level.slope);
  in_machine(centre, true).copy_to(vtalk.center);
}

}  // namespace

KeepMoveSettings::KeepMoveSettings()
    : prehit_(vtalk.prehit), retract_(vtalk.retract), retmode_(vtalk.retmode) {}

KeepMoveSettings::~KeepMoveSettings() {
  vtalk.prehit = prehit_;
  vtalk.retract = retract_;
  vtalk.retmode = retmode_;
}

Clearance getradii(double feature_radius, double retract, int side) {
  constexpr double kLeastRetract = 0.001, kUsualRetract = 3, kLeastTravel = 1;
  const double distance = (retract < kLeastRetract ? kUsualRetract : retract) + probe_radius();
  if (side != kOuter && distance + kLeastTravel > feature_radius)
    return {kInner, feature_radius, false};  // each point is approached from the centre
  return {side, distance, side != kInner};
}

void search_far_enough() {
  constexpr double kLeastSearch = 1, kUsualSearch = 3;
  if (vtalk.searchfactor < kLeastSearch) vtalk.searchfactor = kUsualSearch;
}

int free_z(double& height) {
  Vec3 local;
  const int error = read_position(local);
  if (!error) height = local[2];
  return error;
}

int MEASIT(bool circular) {
  const ControllerCode code = circular ? CCMEASMOVECIRC : CCMEASMOVE;
  const Vec3 surface = vtalk.xyz;
  // At a desk a hit is stored as it is asked for: where the ball's centre would be.
  const double radius = WhichDiam ? contact_radius() : probe_radius();
  if (without_controller()) (surface - radius * Vec3(vtalk.ijk)).copy_to(vtalk.xyz);
  aims_at_surface = true;
  const int error = request(code);
  aims_at_surface = false;
  surface.copy_to(vtalk.xyz);
  return error;
}

int autolevel(const LevelPattern& level) {
  const bool arrives_on_arc = std::exchange(autolevelforcecircular, 0) != 0;
  if (level.count < 1) return kErrTooFewHits;
  const double step = angular_step(level);

  const KeepMoveSettings keep;
  const ArcLength arc(step);
  if (level.circular) set_arc_centre(level);
  vtalk.prehit = level.approach;
  vtalk.retract = level.retract;
  search_far_enough();
  vtalk.retmode = level.straight_retract && vtalk.retmode != 0 ? 2 : 1;

  Touch next;
  if (const int error = touch_at(level, level.angles.start, next)) return error;
  for (int i = 0; i < level.count; ++i) {
    const bool last = i == level.count - 1;
    next.point.copy_to(vtalk.xyz);
    next.direction.copy_to(vtalk.ijk);
    if (last) {
      vtalk.retmode = 1;
    } else {
      if (const int error = touch_at(level, level.angles.start + (i + 1) * step, next))
        return error;
      (next.point - level.approach * next.direction).copy_to(vtalk.nextpre);
    }
    if (level.with_shaft) SetBallShaft();
    if (const int error = MEASIT(level.circular && (i > 0 || arrives_on_arc))) return error;
    if (level.circular && !last) {
      Vec3(vtalk.nextpre).copy_to(vtalk.xyz);
      arc.announce();
      if (const int error = request(CCCIRCMOVE)) return error;
    }
  }
  return 0;
}

}  // namespace qt7
