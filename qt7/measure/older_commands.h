// Commands of the older language that work on hits and tips, and have no native twin.
#pragma once
#include <string>

#include "qt7/store/records.h"

namespace qt7 {

// The tip that the first argument names. A variable stands for the number that it holds.
[[nodiscard]] int tip_name(const Co& co, std::string& name);

void register_older_measuring_handlers();

}  // namespace qt7
