// Rows of the module table that this folder fills itself.
#pragma once
#include <cstdint>

namespace qt7 {

int sys_hook(int32_t command, int result, int32_t& subscription);
int exec_hook(int32_t command, int result, int32_t& subscription);
int misc_hook(int32_t command, int result, int32_t& subscription);

// For the toolkit.
int xkey_hook(int32_t command, int result, int32_t& subscription);
int HP_hook(int32_t command, int result, int32_t& subscription);
int WT_hook(int32_t command, int result, int32_t& subscription);
int xqt7_hook(int32_t command, int result, int32_t& subscription);

}  // namespace qt7
