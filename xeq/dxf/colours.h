// A drawing's colour numbers, and the names that they have in a model.
#pragma once
#include <string_view>

namespace qt7::dxf {

const char* GetColorName(int number);    // of either sign; one without a name counts as 0
int ChangeColor(std::string_view name);  // 0 for another name

}  // namespace qt7::dxf
