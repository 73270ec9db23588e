// Walking through the widgets of a window, and small questions about them.
#pragma once
#include <functional>
#include <span>
#include <string>

#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7 {

std::span<Widget> p_GetChildren(Widget);
// An index beyond the last child, or below 0, means the last one.
Widget p_GetIndexChild(Widget, int index);
int p_FindWidgetIndex(Widget parent, Widget child);  // -1: not its child
void p_menuHistory(Widget option_menu, int index);
std::span<Widget> p_GetOptionChildren(Widget option_menu);
void p_RemoveTabGroup(Widget);
bool IsPopup(Widget shell);
bool WindowIsViewable(Widget);
void GrabTheFocus(Widget);
std::string p_Name(Widget);
void p_TreeNames(Widget);  // printed on standard output

void WidgetSetUserData(Widget, void* data);
void* WidgetGetUserData(Widget);

int p_RadioBoxGetIndex(Widget box);
Widget p_RadioBoxGetSel(Widget box);
void p_RadioBoxSetIndex(Widget box, int index);  // without calling its callbacks

void on_press(Widget button, std::function<void()> action);  // kept as long as the button lives
void manage(Widget, bool on);

}  // namespace qt7
