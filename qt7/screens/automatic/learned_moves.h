// Learning a move: to the place that was typed, or to where the operator brings the machine.
#pragma once

namespace qt7 {

struct pcd;

int move_entry();  // for the record of AR. 0 done, 1 a screen is up, or an error

// Around the motion of a command that is being learned: the screen whose ESC stops the machine.
void AutoWait(const pcd& record, bool on);

}  // namespace qt7
