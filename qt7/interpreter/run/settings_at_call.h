// What a subroutine begins with. It is put back when it begins again, and at the end of one that
// was learned, since its program only calls it later.
#pragma once
#include <string>

#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/store/features/tolerance.h"

namespace qt7 {

struct SettingsAtCall {
  PartCoordinates coordinates;
  AxisTable tolerance;
  FeatureRec work_plane;
  std::string plane_name;  // with its sign, which a turned alignment doesn't show later
  int32_t msystem = 0;
  TipBlock tip;
  bool is_learned = false;  // from its start on
};
void keep_settings_of_caller(bool learns);  // a subroutine is about to begin
const SettingsAtCall* settings_at_call();   // nullptr: the current level is no subroutine

bool is_same_tip(const TipBlock& tip);  // as the present one, perhaps with another diameter
void put_back_tip(const TipBlock& tip);
// A tip that was chosen since stays: the machine has it.
void put_back(const SettingsAtCall& settings);

}  // namespace qt7
