// Learning without a machine: where the hits come from, and errors of a controller that isn't
// there.
#pragma once

namespace qt7 {

void Offline_init();
void Offline_updatepb();
void ConfigMEAS_HIT();  // what the hit button does, at a desk or with this probe
void F9_key();          // the operator chooses an error of the machine

}  // namespace qt7
