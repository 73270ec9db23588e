#include "tests/system/mouse.h"

#include <X11/Xlib.h>

#include <initializer_list>

namespace qt7::test {

struct Mouse::Connection {
  Display* display = XOpenDisplay(nullptr);
  ~Connection() {
    if (display) XCloseDisplay(display);
  }
};

Mouse::Mouse() : connection_(std::make_unique<Connection>()) {}
Mouse::~Mouse() = default;

void Mouse::click(int x, int y) {
  Display* display = connection_->display;
  if (!display) return;
  const Window root = DefaultRootWindow(display);
  XEvent event = {};
  XButtonEvent& button = event.xbutton;
  for (Window child = root; child;) {  // down to the innermost window there
    button.window = child;
    XTranslateCoordinates(display, root, button.window, x, y, &button.x, &button.y, &child);
  }
  button.root = root;
  button.x_root = x;
  button.y_root = y;
  button.same_screen = True;
  button.button = Button1;
  for (const int type : {ButtonPress, ButtonRelease}) {
    event.type = type;
    button.state = type == ButtonRelease ? Button1Mask : 0;
    XSendEvent(display, button.window, True, NoEventMask, &event);
  }
  XFlush(display);
}

}  // namespace qt7::test
