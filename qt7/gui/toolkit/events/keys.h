// Keys that the program takes itself, and mouse buttons that are refused while it is busy.
#pragma once
#include <functional>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// Answers nonzero to have the key press dispatched to the window too.
using KeyHandler = std::function<int(KeySym)>;

void xkey_startup();
void XKEY_set(KeySym, KeyHandler);
// While the shell is the top screen, `takes` sees the keys of the table first. True: that is all.
void divert_keys(Widget shell, std::function<bool(KeySym)> takes);
int xkeysym_find(KeySym);  // 0, or -1 when the key is not in the table
int xkeycode_find(unsigned keycode, bool shifted);

// Filters of the main loop: 1 dispatch the event, 0 drop it.
int KeyPressEvent(XEvent* event);
int ButtonPressEvent(XEvent* event);
void SetButtonPressEvent(bool on);
bool GetButtonEventState();

}  // namespace qt7
