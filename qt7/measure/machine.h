// The measuring commands' way to the machine: requests that the controller link serves with the
// values in vtalk.
#pragma once
#include "qt7/foundation/log.h"
#include "qt7/foundation/upcalls.h"
#include "qt7/ipc/hit_buffer.h"
#include "qt7/ipc/status_segment.h"
#include "qt7/link/controller_request.h"

namespace qt7 {

[[nodiscard]] inline int request(ControllerCode code) { return upcalls().fpxvaltalk(code); }

inline constexpr int32_t kNoController = 0x2;  // in XdvName
inline bool without_controller() { return XdvName & kNoController; }
inline double probe_radius() { return cv()->tip.data.prbdia / 2; }

inline int CanDoDCC(char) { return 0; }
inline int CheckPoints(int count, int) { return NumberToBeReadPB() >= count ? 0 : -388; }

}  // namespace qt7
