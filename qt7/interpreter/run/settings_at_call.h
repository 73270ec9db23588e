// What a subroutine begins with, to be put back when it begins again.
#pragma once
#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

struct SettingsAtCall {
  PartCoordinates coordinates;
  AxisTable tolerance;
  FeatureRec work_plane;
};
const SettingsAtCall* settings_at_call();  // nullptr: the current level is no subroutine
void keep_settings_of_caller();            // a subroutine is about to begin

}  // namespace qt7
