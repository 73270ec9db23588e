// What the step switch and the step screen's offers follow from, without a window.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/store/records.h"

namespace qt7 {

enum StepToggle { kRearmStop = 0, kStepSwitch = 1 };  // others change nothing
// The switch turns stepping off only while the program waits at a stop.
void switch_stepping(int how, bool at_stop);
bool is_stepping();
bool stops_at_next_command();

struct StepOffers {
  bool append = false;  // the run leads back to learning
  bool change = false;  // Delete and Insert
  bool modify = false;  // the command has something to ask for
};
StepOffers step_offers(const Co& co);

// The commands of the file "_stepinsert", or without it the usual ones.
std::vector<std::string> step_insert_list();
// 0, or why the line can't be inserted here. Nothing is stored.
int check_step_insertion(std::string_view line);
[[nodiscard]] int prepare_step_insertion(std::string_view line);  // for the choice to insert

}  // namespace qt7
