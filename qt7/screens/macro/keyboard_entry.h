// The page on which a command is typed, or picked from the lists of commands and options.
#pragma once
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

void key_create();
void keyboard_switch(bool to_other);  // else shows again what is on

// Shows the record's line and "OK" or the error. Without a record the line stays for an error and
// is emptied otherwise.
void KeyInSetString(const pcd* record, int error);
// The same for a command that was typed. The next one takes the place of one that was learned.
void show_keyed_command(const pcd& record);
void focus_keyed_line();  // when the page is shown
void key_set();           // units, mode, tip, tool and work plane as they are now

}  // namespace qt7
