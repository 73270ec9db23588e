// Accepted commands that lead from learning into a run: the end of a subroutine, the call of one,
// and the commands that edit or run the program.
#pragma once
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

// Both give 1, or an error for the argument screen.
int arg_eos();
int arg_execute(pcd& record);

}  // namespace qt7
