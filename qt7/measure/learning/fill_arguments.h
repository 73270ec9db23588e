// An automatic command or a move is learned with some arguments left empty. They are filled from
// the hits that the operator takes, or from where he has brought the machine.
#pragma once
#include <span>

#include "qt7/store/records.h"

namespace qt7 {

// kErrArgumentEmpty while arguments remain to be learned, 0 when none does, or an error.
int CheckAutoCo(Co& co, int& still_empty);

// position: as the counters show it; X, Y, Z, I, J, K, wrist A and B, table angle. What has been
// filled before an error stays filled.
[[nodiscard]] int BuildAutoCo(Co& co, std::span<const double, 9> position);

}  // namespace qt7
