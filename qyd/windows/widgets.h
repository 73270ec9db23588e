// What the shell's windows are made of. Positions are pixels of a screen of 800 x 600.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/toolkit/motif/fonts.h"

namespace qt7::qyd {

struct Rectangle {
  int x, y, width, height;
};
enum class Align { kLeft, kCentre, kRight };
inline constexpr int kButtonSize = 66;

void colour(Widget, std::string_view color_class);
void move_to(Widget, Rectangle);

Widget make_form(Widget parent, const char* name, Rectangle, std::string_view color_class);
Widget MakeLabel(Widget parent, Rectangle, std::string_view text, std::string_view color_class,
                 WindowFont largest = kFont14, Align = Align::kCentre);
void MakeSeparator(Widget parent, int y, int width, std::string_view color_class);
// The class is its name too. hint: the text that the hint line shows under the pointer.
Widget MakeButtonUI(Widget parent, int x, int y, const char* color_class, int hint,
                    const char* icon = "OK.QYD");
Widget make_ok_button(Widget parent, int x, int y);
Widget make_cancel_button(Widget parent, int x, int y);
// A button with a text, for its caller to place and to label. It is lit while it is switched on.
Widget CreateToggleButtonGadget(Widget parent, const std::string& name);
void show_toggle(Widget toggle, bool on);
// One line; at most `length` characters, 0 for any number.
Widget make_field(Widget parent, const char* name, Rectangle, int length,
                  std::function<void()> on_return);

void on_callback(Widget, const char* list, std::function<void()> action);

}  // namespace qt7::qyd
