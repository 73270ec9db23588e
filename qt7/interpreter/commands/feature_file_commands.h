// Commands for many features at once: saved, read back, listed, deleted by kind and name.
#pragma once
#include <string_view>

namespace qt7 {

// '?' stands for one character, the first '*' for one or more.
bool name_matches(std::string_view pattern, std::string_view name);

void register_feature_file_handlers();

}  // namespace qt7
