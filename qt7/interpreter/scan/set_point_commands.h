// Commands that save the hits of features in buffer files.
#pragma once

#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/records.h"

namespace qt7 {

void register_set_point_handlers();

// For hits that leave the buffer, and for the feature that is made of them.
int compensate_hit(SetPoint& hit);
void remember_compensation(FeatureRec& feature, const SetPoint& hit, bool compensated);

}  // namespace qt7
