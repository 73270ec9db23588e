// The controllers with the maker's own protocol: the servo controller and the counter board.
#pragma once
#include "qt7/link/machine_controller.h"

namespace qt7 {

MachineController& own_controller();

}  // namespace qt7
