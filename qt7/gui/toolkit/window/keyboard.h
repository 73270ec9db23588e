// Keyboard and pointer, which all programs of a display share. A window that comes up takes them
// from other windows of this program, or when nobody uses them. Somebody may be typing into the
// window of another program: there they stay, and ours asks for attention until he comes.
#pragma once
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

bool take_keyboard(Widget shell);  // false: it is in use elsewhere
void leave_keyboard();  // to a program that is being started, if no window manager sees to it
void move_pointer_to(Widget, int x, int y);  // in pixels; unless it is in use elsewhere

// Before a window comes up, which a window manager may give the keyboard, or the pointer below it.
// Whether it is in use elsewhere.
bool keep_keyboard();
// All of it, such as by the measuring program's window. Asks the display about every window.
bool is_covered_by_the_system(Widget shell);
// Sees every event before the widgets do.
void follow_keyboard(const XEvent&);

}  // namespace qt7
