// The option palettes: for each command that was chosen from the menus, a small window with its
// options. A click opens the argument screen, a double click learns the option with its defaults.
#pragma once
#include <cstdint>

namespace qt7 {

void var_trans_init();

int pal_activate(int command, int32_t option);  // option 0: the whole command. 1 or an error
void pal_down();                                // all of them hide, while a screen needs the room
void pal_up();
void pal_destroy();

}  // namespace qt7
