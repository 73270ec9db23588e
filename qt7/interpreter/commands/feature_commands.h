// Commands that give features and variables their values without measuring, and vector arithmetic.
#pragma once
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

void register_feature_handlers();

// To the variable that the command's label names.
[[nodiscard]] int assign_expression(Co& co, const std::string& expression);

}  // namespace qt7
