// What stands in the machine's working space: the part on its table, the reference sphere, and the
// probe on its wrist. It tells how near they are to each other.
#pragma once
#include <optional>
#include <vector>

#include "sim/machine/part/part.h"

namespace qt7::sim {

// What the machine's scales read.
struct Pose {
  Vec3 at{};  // the reference point, from which tips are offset
  double table_deg = 0, a_deg = 0, b_deg = 0;
};

struct Probe {
  double ball_diameter = 0;
  Vec3 offset{};  // from the reference point to the ball's centre, with the wrist at 0, 0
  double shaft_diameter = 0, shaft_length = 0;
  Vec3 shaft_direction{0, 0, 1};  // from the ball to the head
};

struct Scene {
  struct Axis {
    Vec3 point, direction;
  };
  struct Slot {
    Vec3 at;  // where the reference point goes to fetch the probe
    Probe probe;
  };

  bool has_part() const { return !part.empty() || !fixtures.empty(); }

  // Between machine and part coordinates, as the part lies now.
  Vec3 to_machine(const Vec3& point, double table_deg) const;
  Vec3 direction_to_machine(const Vec3& direction, double table_deg) const;

  Vec3 ball(const Pose& pose) const;  // its centre
  Vec3 reading_for(const Vec3& ball_centre, const Pose& pose) const;
  // How far ball and shaft are from touching; negative where they would be in the material.
  double clearance(const Pose& pose) const;
  Vec3 normal(const Pose& pose) const;  // of the surface next to the ball
  // No point of the probe goes further than this against the part while table and wrist turn.
  double swing(const Pose& from, const Pose& to) const;

  Part part;
  Vec3 shift{}, turn_deg{};   // the part is turned about X, Y and Z, then shifted
  double growth = 1;          // by warmth
  std::optional<Axis> table;  // without it the part stands still
  double dead_zone_deg[2] = {};
  std::vector<Solid> fixtures;  // on the machine's bed
  Probe probe;
  Vec3 pivot{};  // of the wrist, from the reference point
  std::vector<Slot> rack;
  Vec3 scale_error{};             // the scales read this fraction too much
  bool scales_corrected = false;  // by the controller

 private:
  Vec3 tip_offset(const Pose& pose) const;
  Nearest nearest(const Vec3& point, double table_deg) const;
  double shaft_clearance(const Pose& pose) const;
};

}  // namespace qt7::sim
