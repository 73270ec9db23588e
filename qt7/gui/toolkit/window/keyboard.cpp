#include "qt7/gui/toolkit/window/keyboard.h"

#include <X11/Intrinsic.h>
#include <X11/Shell.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <chrono>
#include <string_view>
#include <utility>
#include <vector>

#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/window/screen_stack.h"

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds kSettling{1};  // of a new window among those of the window manager

struct Pointer {
  int x = -1, y = -1;
  Window top = None;  // that it is in; None: the background
  bool is_in_ours = false, is_pressed = false;
};

struct {
  Window typed_into = None;  // another program's, when our latest window came up
  Clock::time_point settled;
  Pointer pointer;
  bool asks_for_attention = false;
} keyboard;

Display* display() { return toolkit().display; }
Window background() { return DefaultRootWindow(display()); }
bool is_ours(Window window) { return XtWindowToWidget(display(), window) != nullptr; }

Pointer look_at_pointer() {
  constexpr unsigned kButtons = Button1Mask | Button2Mask | Button3Mask;
  Pointer pointer;
  Window root, child = None;
  int x, y;
  unsigned state = 0;
  for (Window window = background();
       XQueryPointer(display(), window, &root, &child, &pointer.x, &pointer.y, &x, &y, &state) &&
       child;
       window = child) {
    if (!pointer.top) pointer.top = child;
    pointer.is_in_ours |= is_ours(child);
  }
  pointer.is_pressed = state & kButtons;
  return pointer;
}

// Where keys go by the pointer alone, unless we see to it.
bool has_window_manager() {
  XWindowAttributes root;
  return XGetWindowAttributes(display(), background(), &root) &&
         (root.all_event_masks & SubstructureRedirectMask);
}

struct Area {
  int left = 0, top = 0, right = 0, bottom = 0;
  bool is_empty() const { return left >= right || top >= bottom; }
  bool covers(const Area& other) const {
    return left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
  }
};

Area seen_part(Window window) {
  XWindowAttributes is;
  if (!XGetWindowAttributes(display(), window, &is) || is.map_state != IsViewable ||
      is.c_class == InputOnly)
    return {};
  int x, y;
  Window child;
  XTranslateCoordinates(display(), window, is.root, 0, 0, &x, &y, &child);
  return {std::max(x, 0), std::max(y, 0), std::min(x + is.width, WidthOfScreen(is.screen)),
          std::min(y + is.height, HeightOfScreen(is.screen))};
}

std::vector<Window> parts_of(Window window, Window* parent = nullptr) {
  Window root, above = None, *children = nullptr;
  unsigned count = 0;
  std::vector<Window> parts;
  if (XQueryTree(display(), window, &root, &above, &children, &count))
    parts.assign(children, children + count);
  if (children) XFree(children);
  if (parent) *parent = above;
  return parts;
}

Window frame_of(Window window) {
  for (Window parent = window; parent && parent != background();)
    parts_of(window = parent, &parent);
  return window;
}

// The frames of those that hide all of it.
std::vector<Window> covers_of(Window window) {
  const Area area = seen_part(window);
  const Window frame = frame_of(window);
  std::vector<Window> frames = parts_of(background());
  frames.erase(frames.begin(), std::ranges::find(frames, frame));
  std::erase_if(frames,
                [&](Window above) { return above == frame || !seen_part(above).covers(area); });
  return frames;
}

// Such as the operator shell, behind the measuring program.
bool is_of_the_system(Window window) {
  const Atom role = XInternAtom(display(), "WM_WINDOW_ROLE", False);
  XTextProperty text = {};
  for (Window parent; window && !XGetTextProperty(display(), window, &text, role); window = parent)
    parts_of(window, &parent);
  const bool same =
      text.value && reinterpret_cast<const char*>(text.value) == std::string_view("QT7");
  if (text.value) XFree(text.value);
  return same;
}

// None: nobody types, or into this program.
Window typed_into_elsewhere() {
  Window focus = None;
  int revert;
  XGetInputFocus(display(), &focus, &revert);
  if (focus == PointerRoot) {
    const Pointer pointer = look_at_pointer();
    focus = pointer.is_in_ours ? None : pointer.top;
  }
  if (focus == None || focus == background() || is_ours(focus)) return None;
  if (focus == keyboard.typed_into && Clock::now() < keyboard.settled) return focus;
  // Window managers let a tiny window outside the screen hold the keyboard when nobody has it.
  if (seen_part(focus).is_empty()) return None;
  return is_of_the_system(focus) && !covers_of(focus).empty() ? None : focus;
}

void give_keyboard(Window window) {
  XSetInputFocus(display(), window, RevertToPointerRoot, CurrentTime);
}

void ask_for_attention(bool on) {
  Widget shell = toolkit().toplevel;
  if (std::exchange(keyboard.asks_for_attention, on) == on || !shell || !XtWindow(shell)) return;
  if (on) XBell(display(), 0);
  XWMHints* hints = XGetWMHints(display(), XtWindow(shell));
  if (!hints) return;
  hints->flags = on ? hints->flags | XUrgencyHint : hints->flags & ~XUrgencyHint;
  XSetWMHints(display(), XtWindow(shell), hints);
  XFree(hints);
}

Widget shell_of(Window window) {
  Widget widget = XtWindowToWidget(display(), window);
  while (widget && !XtIsShell(widget)) widget = XtParent(widget);
  return widget;
}

// The top screen keeps input from the windows below it, so keys that are typed there are for it.
Widget taker_of_keys(Widget shell) {
  Widget top = top_screen();
  for (Widget parent = shell; top && parent; parent = XtParent(parent))
    if (parent == top) return shell;
  return top && !XtIsOverrideShell(shell) ? top : shell;
}

void hand_on(Widget shell) {
  Widget taker = taker_of_keys(shell);
  if (!WindowIsViewable(taker)) return;
  if (taker != shell) XRaiseWindow(display(), XtWindow(taker));
  give_keyboard(XtWindow(taker));
}

void came_to(Widget shell) {
  if (keyboard.typed_into && Clock::now() < keyboard.settled &&
      !seen_part(keyboard.typed_into).is_empty())
    return give_keyboard(keyboard.typed_into);
  ask_for_attention(false);
  if (taker_of_keys(shell) != shell) hand_on(shell);
}

bool moved(const XCrossingEvent& event) {
  return event.x_root != keyboard.pointer.x || event.y_root != keyboard.pointer.y;
}

}  // namespace

bool take_keyboard(Widget shell) {
  if (!display() || !WindowIsViewable(shell)) return false;
  if (typed_into_elsewhere()) return ask_for_attention(true), false;
  give_keyboard(XtWindow(shell));
  return true;
}

void leave_keyboard() {
  if (display() && !has_window_manager() && !typed_into_elsewhere()) give_keyboard(PointerRoot);
}

void move_pointer_to(Widget widget, int x, int y) {
  const Pointer pointer = look_at_pointer();
  if (pointer.is_pressed || (pointer.top && !pointer.is_in_ours) || typed_into_elsewhere()) return;
  XWarpPointer(display(), None, XtWindow(widget), 0, 0, 0, 0, x, y);
}

bool is_covered_by_the_system(Widget shell) {
  return std::ranges::any_of(covers_of(XtWindow(shell)), [](Window frame) {
    return is_of_the_system(frame) || std::ranges::any_of(parts_of(frame), is_of_the_system);
  });
}

bool keep_keyboard() {
  if (!display()) return false;
  keyboard.typed_into = typed_into_elsewhere();
  keyboard.settled = Clock::now() + kSettling;
  keyboard.pointer = look_at_pointer();
  if (keyboard.typed_into && !has_window_manager()) give_keyboard(keyboard.typed_into);
  return keyboard.typed_into;
}

void follow_keyboard(const XEvent& event) {
  if (event.xany.send_event) return;
  switch (event.type) {
    case FocusIn:
      if (event.xfocus.mode == NotifyNormal && event.xfocus.detail < NotifyPointer)
        if (Widget shell = XtWindowToWidget(event.xany.display, event.xany.window);
            shell && XtIsShell(shell))
          came_to(shell);
      return;
    case ButtonPress:
      keyboard.typed_into = None;
      if (Widget shell = shell_of(event.xany.window);
          shell && typed_into_elsewhere() && !XtIsOverrideShell(shell))
        hand_on(shell);
      return;
    case EnterNotify:
    case LeaveNotify: {
      const XCrossingEvent& crossing = event.xcrossing;
      Widget shell = XtWindowToWidget(crossing.display, crossing.window);
      if (!shell || !XtIsShell(shell) || XtIsOverrideShell(shell) ||
          crossing.mode != NotifyNormal || crossing.detail == NotifyInferior || !moved(crossing) ||
          has_window_manager())
        return;
      keyboard.typed_into = None;
      if (event.type == EnterNotify) return hand_on(shell);
      if (const Pointer pointer = look_at_pointer(); pointer.top && !pointer.is_in_ours)
        give_keyboard(PointerRoot);
    }
  }
}

}  // namespace qt7
