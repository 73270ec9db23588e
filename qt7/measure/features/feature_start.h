// A measuring command is reached: its feature is opened, and its hits are taken by hand or in a
// pattern.
#pragma once
#include <functional>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

[[nodiscard]] int start_point(Co& co);
[[nodiscard]] int start_line(Co& co);  // in the work plane or in space
[[nodiscard]] int start_circle(Co& co);
[[nodiscard]] int start_plane(Co& co);
[[nodiscard]] int start_cylinder(Co& co);
[[nodiscard]] int start_cone(Co& co);
[[nodiscard]] int start_sphere(Co& co);
[[nodiscard]] int start_slot(Co& co);
[[nodiscard]] int start_located(Co& co);  // a hole that the probe centres itself in
[[nodiscard]] int start_set_point(Co& co);
[[nodiscard]] int start_empty(Co& co);

// Direction mode of points and 3-D lines, and the feature that points take their direction from.
extern int ProbeCompState;
extern FeatureRec point_reference;
[[nodiscard]] int take_point_reference(std::string_view name);  // a plane becomes the work plane
extern double slot_normal[3];  // of the reference plane that the slot was started in

// For the commands that are made of these.

// The plane that an argument names becomes the reference plane; an empty one leaves it.
[[nodiscard]] int read_reference_plane(Co& co, int slot);
[[nodiscard]] int machine_point(const Co& co, int slot, double point[3]);
[[nodiscard]] int machine_direction(const Co& co, int slot, double direction[3]);  // unit length
[[nodiscard]] int read_length(const Co& co, int slot, double& value);
[[nodiscard]] int read_count(Co& co, int slot, int& count);  // of hits

// What the sphere commands have in common once the feature is open.
struct SphereStart {
  bool keep_frame = false;  // of the pattern, with the current tip
  bool by_hand = false;     // result: the operator takes the hits
};
[[nodiscard]] int take_sphere_hits(Co& co, SphereStart& start);

// The operator takes the hits that a machine without motors can't.
[[nodiscard]] int take_hits_by_hand(const Co& co, int hits);

// While a learned command's moves are simulated.
class SimulatedMoves {
 public:
  SimulatedMoves();
  ~SimulatedMoves();
  SimulatedMoves(const SimulatedMoves&) = delete;
  SimulatedMoves& operator=(const SimulatedMoves&) = delete;
  bool by_hand() const { return by_hand_; }  // neither simulated nor possible
  // For commands that take no hits by hand: a probe that doesn't trigger would run into the part.
  [[nodiscard]] int refuse_by_hand() const;

 private:
  bool by_hand_;
};

// Asks for the moves, showing the arguments from first_shown on, and makes them.
[[nodiscard]] int run_confirmed(const Co& co, int first_shown, const std::function<int()>& pattern);

}  // namespace qt7
