// The keys that work on every screen of the measuring program: Pause, Escape and function keys.
#pragma once
#include <cstdint>

namespace qt7 {

int key_hook(int32_t command, int result, int32_t& subscription);

}  // namespace qt7
