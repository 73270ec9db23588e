// The button that says how the tip's radius is taken off a point or a line in space.
#pragma once

namespace qt7 {

enum ProbeCompensation { kVectorComp = 2, kPolarComp = 4 };  // these name a feature
int ProbeCompv();

void create_probe_compensation();
void geom_UpdateProbeComp(int taken);  // it is offered until the first hit
void geom_ResetProbeComp();            // the default is what it was before the button was pressed

}  // namespace qt7
