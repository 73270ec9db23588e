// Hits under computer control: nominal points on round features and lines, each approached, touched
// and left. Points are machine coordinates in mm, angles radians.
//
// The approach and retract distances in vtalk are those of a pattern only while it runs. The hits
// arrive in the hit buffer.
#pragma once
#include "qt7/foundation/error_codes.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/measure/command_table.h"

namespace qt7 {

inline constexpr double kShortestLine = 0.001;

extern int autolevelforcecircular;  // the next level's first point is approached on an arc

struct ArcAngles {
  double start, end;
};

// PointsRequested says how many hits circle, cylinder and cone get.
// Around the reference plane's normal.
[[nodiscard]] int auto_circ(const double centre[3], int side, double diameter, ArcAngles angles);
// Levels from the first axis point to the second, in turns forwards and backwards.
[[nodiscard]] int auto_cyl(const double first[3], const double second[3], int side, double diameter,
                           ArcAngles angles);
[[nodiscard]] int auto_cone(const double first[3], const double second[3], int side,
                            double first_diameter, double second_diameter, ArcAngles angles);
// polar: angles from the axis. keep_frame: the current tip remembers the frame (qualification).
[[nodiscard]] int auto_sph(bool keep_frame, const double centre[3], const double axis[3],
                           int levels, int points_per_level, int side, double diameter,
                           ArcAngles polar);
// spacing above 0: at most that far apart; below 0: at least; 0: two points. The hits add to
// PointsRequested.
[[nodiscard]] int auto_line(double spacing, const double start[3], const double direction[3],
                            const double end[3], bool free_move, const double axis[3]);
// along: the slot's length. six: three points on each round end, else two on a side and one on the
// other and on each end.
struct SlotShape {
  Vec3 centre, along, normal;
  double width = 0, length = 0;
  bool six = false;
};
// In sheet metal the shaft may touch, and the ends are sought on the middle line as it was found.
[[nodiscard]] int auto_slot(bool sheet_metal, const SlotShape& slot);
[[nodiscard]] int place_slot(const SlotShape& slot);  // featalign, if the probe fits into it
double slot_approach(const SlotShape& slot);

// What the patterns are made of.

// One level on a circle in featalign.
struct LevelPattern {
  bool clockwise = false;
  bool with_shaft = false;  // where sheet metal is touched with it
  bool outer = false;
  bool straight_retract = false;  // to the next point's approach point
  bool circular = false;          // from point to point on arcs
  double slope = 0;               // how far the surface normal leans along the axis, per radius
  double radius = 0;
  double approach = 0, retract = 0;
  int count = 0;
  ArcAngles angles = {};
};
[[nodiscard]] int autolevel(const LevelPattern& level);

struct Clearance {
  int side;
  double distance;  // for approach and retract
  bool circular;    // there is room to go from point to point on arcs
};
Clearance getradii(double feature_radius, double retract, int side);
void search_far_enough();  // a search that would end before the surface gets the usual length

[[nodiscard]] int free_z(double& height);  // of the probe in featalign
[[nodiscard]] int MEASIT(bool circular);   // touches the point in vtalk

// The distances and the way of retracting in vtalk, put back at the end of the scope.
class KeepMoveSettings {
 public:
  KeepMoveSettings();
  ~KeepMoveSettings();
  KeepMoveSettings(const KeepMoveSettings&) = delete;
  KeepMoveSettings& operator=(const KeepMoveSettings&) = delete;

 private:
  double prehit_, retract_;
  int retmode_;
};

// On a line, its ends included. A tiny spacing gives more than an int holds.
double points_on_line(double length, double spacing);
// length / spacing; what only rounding keeps from being a whole number is that number.
double spacings_in(double length, double spacing);

}  // namespace qt7
