// The program runs ahead of the machine. This remembers where the commands stand that the machine
// may still have to perform, so that a stop leads back to the one that it was at, and the way that
// the probe has come through the open feature.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>

#include "qt7/geometry/vector_matrix.h"
#include "qt7/store/records.h"

namespace qt7 {

// Lives while a command's handler runs. What the handler executes on the same program level counts
// as that command's.
class CommandAhead {
 public:
  explicit CommandAhead(const Co& co);
  ~CommandAhead();
  CommandAhead(const CommandAhead&) = delete;

  // Waits until the machine has done what it was told before this command, if that is under way.
  [[nodiscard]] int let_machine_catch_up() const;

 private:
  const int32_t code_;
  const int64_t position_;
  const int32_t outer_number_, outer_line_;
  const int outer_level_;
  const bool is_part_of_outer_;
};

// The current level closes: whatever the machine still has to do of it counts as its call.
void level_closes();
// The current level's commands from the position on have moved.
void follow_commands_ahead(int64_t position, int64_t shift);

void positions_change();       // the program is compiled anew
void forget_commands_ahead();  // another run begins

// An interrupted move by a distance begins where it began the first time, also in the program that
// was compiled anew since.
void interrupted_command_stands_at(int64_t position);

// The operator has chosen where the program goes on. Moves by a distance that follow begin where
// they did when it was there last.
void program_goes_on_at(int64_t position);
// Where the probe goes first for that, as a target in machine coordinates. None: nowhere.
[[nodiscard]] std::optional<Vec3> first_place_at(int64_t position);
[[nodiscard]] std::optional<Vec3> first_place();  // when it goes on where it was stopped

// The operator has taken the probe elsewhere because the program asked for it. The next move by a
// distance begins there.
void operator_has_driven();

// Shows him something until he answers. He may drive the probe meanwhile: because the screen asks
// for it, or aside, to look at the part.
enum class Driving { kAsAsked, kAside };
[[nodiscard]] int wait_for_operator(Driving, const std::function<int()>& screen);
// From there nobody has seen that the way on is free. The next move by a distance ends where it
// would have without that; behind hits by hand it begins there.
bool probe_is_aside();

// Reading goes on at the command that the machine was at, on its level and with its loops as they
// were. False: the machine had done all that it was told, or nobody knows where it was.
[[nodiscard]] bool return_to_machine(Co& co);

// Who has the open feature measured again goes back as the program has come: the straight way may
// lead through the feature. Not once the operator has driven the probe away from there.
[[nodiscard]] bool stands_in_feature();
void go_back_through_feature();  // before the next feature begins
[[nodiscard]] int feature_begins();

// The last command that ends before or at the position.
void read_command_before(int64_t position, Co& co);

}  // namespace qt7
