// Tells the probe rack, around a homing, whether a probe sits in the head.
#pragma once

namespace qt7::qyd {

void FixToolChanger(bool before_homing);  // trouble is only printed

}  // namespace qt7::qyd
