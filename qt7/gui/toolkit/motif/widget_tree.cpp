#include "qt7/gui/toolkit/motif/widget_tree.h"

#include <X11/IntrinsicP.h>
#include <X11/ShellP.h>
#include <Xm/XmAll.h>

#include <algorithm>
#include <cstdio>

#include "qt7/gui/toolkit/motif/callbacks.h"
#include "qt7/gui/toolkit/window/keyboard.h"

namespace qt7 {
namespace {

void print_below(Widget widget, int depth) {
  int index = 0;
  for (Widget child : p_GetChildren(widget)) {
    std::printf("%*s[%2d] %s\n", 4 * depth, "", index++, XtName(child));
    print_below(child, depth + 1);
  }
}

}  // namespace

std::span<Widget> p_GetChildren(Widget widget) {
  if (!widget || !XtIsComposite(widget)) return {};
  WidgetList children = nullptr;
  Cardinal count = 0;
  XtVaGetValues(widget, XmNchildren, &children, XmNnumChildren, &count, nullptr);
  return {children, count};
}

Widget p_GetIndexChild(Widget widget, int index) {
  const std::span<Widget> children = p_GetChildren(widget);
  if (children.empty()) return nullptr;
  const std::size_t last = children.size() - 1;
  return children[index < 0 ? last : std::min<std::size_t>(index, last)];
}

int p_FindWidgetIndex(Widget parent, Widget child) {
  const std::span<Widget> children = p_GetChildren(parent);
  const auto found = std::find(children.begin(), children.end(), child);
  return found == children.end() ? -1 : static_cast<int>(found - children.begin());
}

std::span<Widget> p_GetOptionChildren(Widget option_menu) {
  Widget menu = nullptr;
  XtVaGetValues(option_menu, XmNsubMenuId, &menu, nullptr);
  return p_GetChildren(menu);
}

void p_menuHistory(Widget option_menu, int index) {
  Widget menu = nullptr;
  XtVaGetValues(option_menu, XmNsubMenuId, &menu, nullptr);
  XtVaSetValues(option_menu, XmNmenuHistory, p_GetIndexChild(menu, index), nullptr);
}

void p_RemoveTabGroup(Widget widget) {
  for (Widget child : p_GetChildren(widget)) XmRemoveTabGroup(child);
}

bool IsPopup(Widget shell) {
  return shell && XtIsShell(shell) && reinterpret_cast<ShellWidget>(shell)->shell.popped_up;
}

bool WindowIsViewable(Widget widget) {
  if (!widget || !XtIsRealized(widget)) return false;
  XWindowAttributes attributes;
  return XGetWindowAttributes(XtDisplay(widget), XtWindow(widget), &attributes) &&
         attributes.map_state == IsViewable;
}

void GrabTheFocus(Widget widget) {
  if (!WindowIsViewable(widget)) return;
  // To the shell, which stays when the widget goes, and which hands the keys on.
  Widget shell = widget;
  while (!XtIsShell(shell)) shell = XtParent(shell);
  take_keyboard(shell);
  XmProcessTraversal(widget, XmTRAVERSE_CURRENT);
}

std::string p_Name(Widget widget) { return XtName(widget); }

void p_TreeNames(Widget widget) {
  std::printf("\n\n%s--\n", XtName(widget));
  print_below(widget, 1);
}

void WidgetSetUserData(Widget widget, void* data) {
  XtVaSetValues(widget, XmNuserData, data, nullptr);
}

void* WidgetGetUserData(Widget widget) {
  XtPointer data = nullptr;
  XtVaGetValues(widget, XmNuserData, &data, nullptr);
  return data;
}

int p_RadioBoxGetIndex(Widget box) {
  const std::span<Widget> toggles = p_GetChildren(box);
  for (std::size_t i = 0; i < toggles.size(); ++i)
    if (XmToggleButtonGetState(toggles[i])) return static_cast<int>(i);
  return -1;
}

Widget p_RadioBoxGetSel(Widget box) {
  const int index = p_RadioBoxGetIndex(box);
  return index < 0 ? nullptr : p_GetChildren(box)[index];
}

void p_RadioBoxSetIndex(Widget box, int index) {
  const Widget chosen = p_GetIndexChild(box, index);
  for (Widget toggle : p_GetChildren(box)) XmToggleButtonSetState(toggle, toggle == chosen, False);
}

void on_press(Widget button, std::function<void()> action) {
  on_callback(button, XmNactivateCallback, [action = std::move(action)](void*) { action(); });
}

void manage(Widget widget, bool on) {
  if (!widget) return;
  if (on)
    XtManageChild(widget);
  else
    XtUnmanageChild(widget);
}

}  // namespace qt7
