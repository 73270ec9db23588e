// Commands that give features and variables their values without measuring, and vector arithmetic.
#pragma once

namespace qt7 {

void register_feature_handlers();

}  // namespace qt7
