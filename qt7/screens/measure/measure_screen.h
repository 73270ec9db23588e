// The screen on which the operator takes the hits of the command that is being learned (D1), and
// completes it. The counts and what macros set for it stand in EE (gui/learn/learn_screen.h).
#pragma once
#include <span>
#include <string>
#include <string_view>

#include "qt7/gui/frame/counter_stack.h"

namespace qt7 {

void register_measure_screen();

// caller: "arg_ok" and "arg_acq" have the datum point checked.
int meas_entry(std::string_view caller);   // both of the following
int meas_before(std::string_view caller);  // fills the screen from D1: 0 or an error
int meas_after(std::string_view caller);   // it comes up and takes hits: 1 or an error
void meas_pause();                         // it takes no more: macros may begin the next feature
void meas_down();                          // the same, and it goes
// After a question or a list that an action has left open: it catches up with the hits.
void meas_resume();

bool is_measuring();  // it takes hits, and none of its actions is at work
bool is_own_frame();  // no macro of one of its buttons runs

// The fields go into D1. finish: its name is checked, and the command buffer gets it.
[[nodiscard]] int EEpcd_get(bool finish);
// The operator's text, if he typed one, is learned behind the last node with that attribute.
[[nodiscard]] int learn_screen_text(int mark);

// The work area follows a command that has begun, and its hits.
void prepare_work_area();
int show_work_area_hits();

int meascmds_hit();
int meas_recall_features(std::span<const std::string> names);  // as hits
int geom_NEWCOUNT(CounterLevel& level);  // shows the position; 0 while the screen is down

}  // namespace qt7
