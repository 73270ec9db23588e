// A disc as large as the probe's ball follows the probe in the CAD view.
#pragma once
#include "qt7/geometry/vector_matrix.h"

namespace qt7::cad {

// from_machine: not in part coordinates yet; in_mm: not in the program's unit yet. At a desk it
// pauses, so that the eye can follow: then the result may be the operator's stop.
[[nodiscard]] int FlyingProbe(const Vec3& position, bool from_machine, bool in_mm);
// It is drawn by exclusive or, and so must be away while others draw.
void FlyingProbeToggle(bool on);

}  // namespace qt7::cad
