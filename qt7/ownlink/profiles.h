// Motion profiles. The controller keeps them in registers, and a move names the one it uses.
#pragma once
#include <cstdint>

#include "qt7/ownlink/node.h"

namespace qt7::own {

enum Profile : int {  // their places in vtalk.motion
  kMoveProfile = 0,
  kTouchProfile = 1,
  kRetractProfile = 2,
  kArcProfile = 3,
  kTableProfile = 4,
  kLongArcProfile = 6,
};

int32_t register_id(Profile profile);
void add_motion(Node& node, int32_t acceleration, int32_t speed,
                int profile);  // Q, V, and its R, P
[[nodiscard]] int send_defaults();

}  // namespace qt7::own
