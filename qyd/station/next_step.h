// What the operator would do next: the button, and the hint that names it.
#pragma once
#include "qyd/station/measuring_slot.h"
#include "qyd/station/state.h"

namespace qt7::qyd {

struct NextStep {
  MainButton button;
  int hint;
};
NextStep next_step(const MeasuringSlot& slot);

}  // namespace qt7::qyd
