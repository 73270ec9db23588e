// Commands that store a feature from its nominal values instead of measuring it.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

// What nominal features of older programs have beside the usual values. A slot: the direction of
// its length and its kind; a circle: where its arc starts and ends (radians).
inline double (&nominal_length_direction(FeatureRec& slot))[3] { return slot.group216; }
inline double& nominal_slot_kind(FeatureRec& slot) { return slot.group240[2]; }
inline double& nominal_start_angle(FeatureRec& circle) { return circle.group240[0]; }
inline double& nominal_end_angle(FeatureRec& circle) { return circle.group240[1]; }

// By the record's code. Codes of older programs (80417 to 80419) are expected with their arguments
// in this system's order.
int N_7101(Co& co, int done);

void register_nominal_handlers();

}  // namespace qt7
