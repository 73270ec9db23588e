// The popup with a block strip. As the view it follows the program while the screens below stay
// usable; as the jump screen it lets the operator choose the block at which the program goes on.
#pragma once
#include <string_view>

namespace qt7 {

void jump_create();
int view_func_entry();  // both give 1 or an error
int jump_func_entry();
void popup_command(std::string_view command);
void close_block_popup();

// A screen that needs the room takes the view down, and brings it back when it goes.
void view_down(const char* name);
void view_up();
void VIEW_toggle(const char* tag);

}  // namespace qt7
