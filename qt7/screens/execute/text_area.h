// The text that the running program writes. Lines that come faster than anybody reads are drawn
// together, so that the display never falls behind and buttons answer at once. While a program is
// learned the area isn't seen, and each step's text comes up in a message when the step ends.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void text_area_create(Widget text);
int TextScreen(std::string_view text);   // the area shows just this
int append_text(std::string_view text);  // behind what it shows
void show_end_of_text();                 // with all that has been appended
int height_of_text();                    // the pixels that would show all of it

}  // namespace qt7
