// The measuring commands' way to the machine: requests that the controller link serves with the
// values in vtalk.
#pragma once
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"

namespace qt7 {

[[nodiscard]] inline int request(ControllerCode code) { return fpxvaltalk(code); }

inline double probe_radius() { return cv()->tip.data.prbdia / 2; }

}  // namespace qt7
