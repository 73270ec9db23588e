#include "qt7/gui/frame/frame_start.h"

#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"

namespace qt7 {

FrameStart frame_start(int64_t position) {
  FrameStart start{
      .position = position, .counted = what_counts(), .settings = {}, .last_stored = last_stored()};
  SaveNewState(&start.settings);
  return start;
}

void go_back_to(const FrameStart& start) {
  delete_features_since(start.last_stored);
  put_back(start.counted);
  restore_settings(start.settings);
}

}  // namespace qt7
