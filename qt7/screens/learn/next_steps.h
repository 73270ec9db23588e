// The screen or run with which a command goes on once its arguments are accepted.
#pragma once
#include "qt7/gui/learn/learn_screens.h"

namespace qt7 {

int take_next_step(NextStep step, pcd& record);  // 0 done, 1 its screen is up, or an error

}  // namespace qt7
