// What the editors' pages are made of. Positions are pixels of a screen of 800 x 600.
#pragma once
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/fonts.h"

namespace qt7::editor {

struct Area {
  int x, y, width, height;
};
using Action = std::function<void()>;

Widget add_form(Widget parent, const char* name, Area, std::string_view color_class);
Widget add_label(Widget parent, Area, std::string_view text, WindowFont = kFont14,
                 bool centred = false, const char* color_class = "SysconfedArgScreenPrompt");
Widget add_text_button(Widget parent, const std::string& name, Area, std::string_view text, Action);
Widget add_picture_button(Widget parent, const char* name, Area, std::string_view color_class,
                          std::string_view icon, std::string_view tip, Action);

// A line of text that is kept equal to `text`, which outlives it. A longer one than `longest` that
// it starts with is shown whole.
Widget add_field(Widget parent, const std::string& name, Area, std::string& text, int longest);
void on_leaving(Widget field, Action action);  // of a field that lives as long as the program
void show_in_field(Widget field, const std::string& text);
// Shows a star for each character. It is empty while it has the focus: what is typed takes the
// place of the old text, which nobody sees and could add to; else the old one stays.
Widget add_hidden_field(Widget parent, const std::string& name, Area, std::string& text,
                        int longest);

// Buttons of which at most one is lit, row by row; `first` is the place of the first, with its gap
// to the next. They are named NAME-0, NAME-1...
// A text that is empty is left out; when the first one is, all are small boxes to cross.
void add_choices(Widget parent, const std::string& name, Area first, int columns,
                 std::span<const std::string> texts, int current, std::function<void(int)> chosen);

}  // namespace qt7::editor
