// From OK on the measure screen to the feature that is fitted, stored and learned.
#pragma once

namespace qt7 {

void meas_ok();

}  // namespace qt7
