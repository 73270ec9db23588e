#include "sim/operator/hands.h"

#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <X11/keysym.h>

#include <utility>
#include <vector>

namespace qt7::sim {
namespace {

struct Family {
  Window parent = 0;
  std::vector<Window> children;
};

Family family_of(Display* display, Window window) {
  Family family;
  Window root, *children = nullptr;
  unsigned count = 0;
  if (XQueryTree(display, window, &root, &family.parent, &children, &count))
    family.children.assign(children, children + count);
  XFree(children);
  return family;
}

bool has_name(Display* display, Window window, std::string_view name) {
  char* own = nullptr;
  const bool same = XFetchName(display, window, &own) && name == own;
  XFree(own);
  return same;
}

bool is_viewable(Display* display, Window window) {
  XWindowAttributes attributes;
  return XGetWindowAttributes(display, window, &attributes) && attributes.map_state == IsViewable;
}

// Programs and window managers keep windows for themselves beside the screen.
bool is_in_sight(Display* display, Window window) {
  XWindowAttributes place;
  return XGetWindowAttributes(display, window, &place) && place.map_state == IsViewable &&
         place.c_class == InputOutput && place.x + place.width > 0 && place.y + place.height > 0;
}

Window find_below(Display* display, Window window, std::string_view name) {
  if (!is_viewable(display, window)) return 0;
  if (has_name(display, window, name)) return window;
  for (const Window child : family_of(display, window).children)
    if (const Window found = find_below(display, child, name)) return found;
  return 0;
}

Window find(Display* display, std::string_view name) {
  if (!display) return 0;
  const std::size_t slash = name.rfind('/');
  const bool is_whole = slash == name.npos || name.starts_with('/');  // such as a file's path
  if (is_whole) return find_below(display, DefaultRootWindow(display), name);
  const Window around = find(display, name.substr(0, slash));
  return around ? find_below(display, around, name.substr(slash + 1)) : 0;
}

// A letter that the keyboard lacks gets a key that has none. Without a key it would be lost.
KeyCode key_with(Display* display, KeySym letter) {
  if (const KeyCode usual = XKeysymToKeycode(display, letter)) return usual;
  int first, last, width;
  XDisplayKeycodes(display, &first, &last);
  KeySym* keys =
      XGetKeyboardMapping(display, static_cast<KeyCode>(first), last - first + 1, &width);
  int free_key = 0, found = 0;
  for (int code = first; code <= last && !found; ++code) {
    const KeySym on_key = keys[(code - first) * width];
    if (on_key == letter) found = code;
    if (on_key == NoSymbol) free_key = code;
  }
  XFree(keys);
  KeySym plain_and_shifted[] = {letter, letter};
  if (!found && free_key) XChangeKeyboardMapping(display, free_key, 2, plain_and_shifted, 1);
  return static_cast<KeyCode>(found ? found : free_key);
}

void strike(Display* display, Window window, KeySym key, unsigned modifiers = 0) {
  XEvent event = {};
  XKeyEvent& stroke = event.xkey;
  stroke.window = window;
  stroke.root = DefaultRootWindow(display);
  stroke.same_screen = True;
  stroke.keycode = key_with(display, key);
  const bool shifted = XkbKeycodeToKeysym(display, stroke.keycode, 0, 0) != key;
  stroke.state = modifiers | (shifted ? ShiftMask : 0);
  for (const int type : {KeyPress, KeyRelease}) {
    event.type = type;
    XSendEvent(display, window, True, NoEventMask, &event);
  }
}

}  // namespace

Hands::Hands() : display_(XOpenDisplay(nullptr)) {
  // Windows go while they are looked at.
  XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
  // So may the display. Whoever had windows on it will say so.
  XSetIOErrorHandler([](Display*) { return 0; });
  if (display_)
    XSetIOErrorExitHandler(
        display_, [](Display*, void*) {}, nullptr);
}

Hands::~Hands() {
  if (display_) XCloseDisplay(display_);
}

bool Hands::sees(std::string_view name) const { return find(display_, name) != 0; }

bool Hands::is_on_top(std::string_view name) const {
  if (!display_) return false;
  const Family top = family_of(display_, DefaultRootWindow(display_));
  for (auto window = top.children.rbegin(); window != top.children.rend(); ++window)
    if (is_in_sight(display_, *window)) return find_below(display_, *window, name) != 0;
  return false;
}

int Hands::height_of(std::string_view name) const {
  XWindowAttributes window = {};
  const Window found = find(display_, name);
  return found && XGetWindowAttributes(display_, found, &window) ? window.height : 0;
}

bool Hands::press_at(std::string_view name, int x, int y) {
  XEvent event = {};
  XButtonEvent& button = event.xbutton;
  button.window = find(display_, name);
  if (!button.window) return false;
  button.root = DefaultRootWindow(display_);
  Window child;
  XTranslateCoordinates(display_, button.window, button.window, x, y, &button.x, &button.y, &child);
  if (child) {
    const Window parent = std::exchange(button.window, child);
    XTranslateCoordinates(display_, parent, button.window, x, y, &button.x, &button.y, &child);
  }
  XTranslateCoordinates(display_, button.window, button.root, button.x, button.y, &button.x_root,
                        &button.y_root, &child);
  button.same_screen = True;
  button.button = Button1;
  for (const int type : {ButtonPress, ButtonRelease}) {
    event.type = type;
    button.state = type == ButtonRelease ? Button1Mask : 0;
    XSendEvent(display_, button.window, True, NoEventMask, &event);
  }
  XFlush(display_);
  return true;
}

bool Hands::type(std::string_view field, std::string_view line) {
  return fill(field, line) && strike_key(field, "Return");
}

bool Hands::fill(std::string_view field, std::string_view line) {
  const Window window = find(display_, field);
  if (!window) return false;
  strike(display_, window, XK_slash, ControlMask);  // selects all
  strike(display_, window, XK_BackSpace);
  for (const unsigned char letter : line) strike(display_, window, letter);
  XFlush(display_);
  return true;
}

bool Hands::strike_key(std::string_view name, const char* key) {
  const Window window = find(display_, name);
  if (!window) return false;
  strike(display_, window, XStringToKeysym(key));
  XFlush(display_);
  return true;
}

bool Hands::ask_to_close(std::string_view part) {
  Window window = find(display_, part);
  if (!window) return false;
  // Up to the window that takes messages of the window manager.
  for (;; window = family_of(display_, window).parent) {
    if (!window) return false;
    Atom* protocols = nullptr;
    int count = 0;
    const bool takes_messages = XGetWMProtocols(display_, window, &protocols, &count);
    XFree(protocols);
    if (takes_messages) break;
  }
  XEvent event = {};
  event.xclient.type = ClientMessage;
  event.xclient.window = window;
  event.xclient.message_type = XInternAtom(display_, "WM_PROTOCOLS", False);
  event.xclient.format = 32;
  event.xclient.data.l[0] = static_cast<long>(XInternAtom(display_, "WM_DELETE_WINDOW", False));
  XSendEvent(display_, window, False, NoEventMask, &event);
  XFlush(display_);
  return true;
}

}  // namespace qt7::sim
