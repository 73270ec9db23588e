// The compiled interface files: opening them and fetching widgets, texts and icons by name.
#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

// A routine that the interface files call by its name.
struct InterfaceCallback {
  const char* name;
  WidgetCallback routine;
};

std::vector<std::string> uidFullPath(std::span<const char* const> names);

// Starts the toolkit and opens the files. 0 or kErrInterface. Uses up the toolkit's own options in
// argv.
[[nodiscard]] int open_interface(int& argc, char** argv, std::span<const std::string> files,
                                 std::span<const InterfaceCallback> callbacks);
// The same, and the files' widget "mainwin" fills the screen.
[[nodiscard]] int mrm_init(int& argc, char** argv, std::span<const std::string> files,
                           std::span<const InterfaceCallback> callbacks);

void size_main_window(int width, int height);  // scaled; 0: as the screen allows

// Results of the fetches are the toolkit's: 1 fetched; otherwise nothing is stored.
int mrm_FetchWidget(Widget parent, const char* name, Widget& fetched);
int mrm_FetchLiteral(const char* name, std::string& value);
// A literal names the widget that is fetched, or found below the parent.
int mrm_FetchLiteralWidget(Widget parent, const char* literal, Widget& fetched);
int mrm_LiteralToWidget(Widget parent, const char* literal, Widget& found);
int mrm_FetchColor(const char* name, Pixel& color);
int mrm_FetchIcon(const char* name, Pixel foreground, Pixel background, Pixmap& icon);

// Widgets that the program can't do without: a missing one ends it, naming the widget. The path
// runs from child to child: "xMENUframe.xMENU.xSTATUS".
Widget need_widget(Widget parent, const char* path);
Widget fetch_needed(Widget parent, const char* name);
[[noreturn]] void end_for_want_of(std::string_view name, int code);

// A popup shell on the top-level window that refuses the window manager's close request and tells
// the operator to use the program's own buttons.
Widget make_popup_shell(const char* name, std::string_view title);
void refuse_close_request(Widget shell);

void UpdateQT7TitleBar(std::string_view text);

}  // namespace qt7
