// The steps that patterns of hits are made of. Local points are those of featalign.
#pragma once
#include <functional>

#include "qt7/link/controller_request.h"
#include "qt7/measure/patterns/point_pattern.h"
#include "qt7/measure/patterns/way_round.h"

namespace qt7 {

[[nodiscard]] int place_frame(const Vec3& origin, const Vec3& axis);
void set_frame(const Vec3& origin, const Vec3& x, const Vec3& y, const Vec3& z);
void move_frame(const Vec3& by);
Vec3 in_machine(const Vec3& local, bool position);
Vec3 cyltorect(double radius, double angle, double height);
Vec3 sphtorect(double radius, double azimuth, double polar);

void target(const Vec3& local);
[[nodiscard]] int request_at(const Vec3& local, ControllerCode code);

// At the present height to above a point, so that nothing is in the way. A program may switch that
// off, unless it is the pattern itself that has left the probe elsewhere.
[[nodiscard]] int free_move_above(Vec3 local, bool always = false);
// Likewise to the beginning of a pattern around something that stands up, which may be in the way.
// That is also gone round when the free move is switched off.
[[nodiscard]] int free_move_around(const StandingRound& feature, double beside,
                                   bool always = false);
// Where the probe stands.
[[nodiscard]] int read_position(Vec3& local);
[[nodiscard]] int move_along(const std::vector<Vec3>& corners);

// The controller knows a pattern's distances while it runs, and those before afterwards.
[[nodiscard]] int run_with_distances(double approach, double retract,
                                     const std::function<int()>& pattern);
[[nodiscard]] int run_with_distance(double distance, const std::function<int()>& pattern);
[[nodiscard]] int use_distances(double approach, double retract);

[[nodiscard]] int check_count(int hits);
[[nodiscard]] int check_probe_fits(const char* feature, int side, double diameter);

double away_from(int side, double distance);  // as a change of the radius
ArcAngles forwards(ArcAngles angles);
ArcAngles turned(const ArcAngles& angles, bool back);
LevelPattern level_of(const Clearance& clearance, double radius, int count, ArcAngles angles);

}  // namespace qt7
