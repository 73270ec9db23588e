// What the learn-mode measure screen and learned commands share.
#pragma once
#include <cstdint>
#include <string>

#include "qt7/foundation/fixed_text.h"

namespace qt7 {

struct pcd;

struct LearnMeasureScreen {
  int16_t taken = 0, required = 0;  // hits
  std::string title;
  FixedText<15> name;
  bool up_for_feature = false;
};
extern LearnMeasureScreen EE;
extern pcd* D1;  // the command that the screen edits; may be null

// Whose points the screen shows, for the command that is pending.
enum class ShownPoints { kNone, kGeometry, kAutomatic, kAcquisition };
extern ShownPoints IP;

}  // namespace qt7
