// A run goes straight from place to place, but the hand that has learned them went around.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/ways/place_in_run.h"

namespace qt7 {

// The operator's way to the feature that has just been measured. Between its touches, moves around
// a boss, shaft or ball, or over other faces, wherever the straight way leads through what was
// touched. Where he has learned moves, they are left to him. all_known: false when nothing tells
// how to get past.
[[nodiscard]] int learn_ways_between_touches(bool& all_known);

// Likewise from the feature beside which a run stands to where the operator has brought the probe
// by a moment of way_by_hand. In machine coordinates, of the ball; none where no way is known.
std::optional<std::vector<Vec3>> way_out(const PlaceInRun& start, const Vec3& to, int64_t when,
                                         bool is_move);

// Nobody knows from where a run comes: from the last one's end, or from where another operator has
// touched. So it goes up by a distance, then to the highest place on the operator's way. Afterwards
// start is that place, if there is one.
struct FirstMoves {
  std::optional<Vec3> lift, above;
};
FirstMoves begin_above(PlaceInRun& start, int64_t until);

// way: out of the last feature, at the program's end. Whether the next run goes through that
// feature on its way from there to its first place.
bool begins_through_last_feature(const std::vector<Vec3>& way);

LearnedValues place_of_move(Vec3 ball);
LearnedValues distance_of_move(Vec3 way);
bool read_move(const Co& stored, Vec3& ball);  // in machine coordinates; false: it isn't one

}  // namespace qt7
