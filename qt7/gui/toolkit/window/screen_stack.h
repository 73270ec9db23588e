// Popups above the main window. Of this program's windows only the top one takes input, and the one
// below again when it goes. Other programs keep keyboard and pointer (keyboard.h). Positions and
// sizes are those of a screen of 800 x 600.
#pragma once
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

struct ButtonGroup;

struct ScreenEntry {
  Widget widget = nullptr;  // the popup's shell
  unsigned long cursor = 0;
  // Called before it takes or gives up input; the flag: it comes up or goes down for good.
  std::function<void(ScreenEntry&, bool)> up, down;
  const ButtonGroup* buttons = nullptr;  // while none of them may act, clicks are refused
};

int Wt_push(const ScreenEntry& entry, int x, int y, int width, int height);  // -1: as it is
void widget_push(Widget shell, unsigned long cursor, int x, int y);
void widget_pop(Widget shell);  // nothing unless it is on top
inline void Wt_pop(const ScreenEntry& entry) { widget_pop(entry.widget); }
void widget_pop_with_those_above(Widget shell);  // such as the help that was opened from it
void widget_pop_but_stay_up(Widget shell);
void widget_clear(int level);  // pops down to that many screens
void forget_screens();         // without touching their widgets
int Wt_num();
bool IsWidgetTop(Widget shell);
Widget top_screen();  // null: none
bool IsInputBlock();  // the top screen takes no click now

void widget_grab_top(const char* name);
void widget_ungrab_top(const char* name);

// Without the stack.
void widget_popup(Widget shell, int grab, int x, int y);  // grab: the toolkit's XtGrabKind
// For windows to look at, such as the history. One that is open closes when a question comes up
// below it, and the jog box's DONE key closes it before it answers anything.
void let_close(Widget shell, std::function<void()> close);
bool close_windows_above();  // whether one was open
// A window manager takes its time. What isn't seen can't have the keyboard, and nobody can read it.
bool await_sight(Widget shell);
int widget_warppointer(Widget widget, int x, int y);

// One operation on several widgets. The text is its letter, any character, and what `resolve` turns
// into the widgets; the letter says what a, b and c are. Answers how many widgets there were.
//   C call the callbacks a with b     a add callback b with data c to list a     r empty list a
//   S sensitivity a     s set the b resources at a     m manage     u unmanage
// and on the first widget only:
//   P push with cursor a at b, c     O pop     U pop up with grab a at b, c     D pop down
//   W move the pointer to a, b
using WidgetResolver = std::function<std::vector<Widget>(std::string_view names)>;
int widget_entry(std::string_view text, const WidgetResolver& resolve, intptr_t a = 0,
                 intptr_t b = 0, intptr_t c = 0);

}  // namespace qt7
