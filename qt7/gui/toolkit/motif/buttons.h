// What makes a picture button speak: its caption or tool tip, and the keyboard's focus.
#pragma once
#include <string_view>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

void set_caption(Widget button, std::string_view text);  // beside its picture
bool has_caption(Widget);
void set_tool_tip(Widget, std::string_view text);
// As the caption where the layout has room for one, else as the tool tip.
void say_what_it_does(Widget button, std::string_view text);
// The number among the short texts for the pictures that all screens share; 0 for others.
int usual_button_text(std::string_view icon);

void let_return_press(Widget button);  // while it has the focus
// For the button that goes on: it gets pointer and focus, so that a click or Return presses it.
void offer_button(Widget button);
// For a question whose answer moves the machine or deletes something: Return presses nothing until
// somebody has chosen a button.
void offer_no_button(Widget form);

// A captioned button of the usual height, for windows that are built by code.
Widget make_button(Widget parent, const char* name, std::string_view color_class,
                   std::string_view icon, std::string_view caption);

}  // namespace qt7
