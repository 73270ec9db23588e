// Which characters the name of a label or feature may have.
#pragma once
#include <string_view>

namespace qt7 {

// 0, -32 for an empty name or -6. The bad character is kept in error_details().label_letter.
int IsLabelValid(std::string_view name);

}  // namespace qt7
