#include "qt7/gui/toolkit/events/second_press.h"

#include <X11/Intrinsic.h>
#include <X11/XKBlib.h>
#include <X11/keysym.h>

#include <cstdint>
#include <utility>

namespace qt7 {
namespace {

struct Presses {
  Time latest = 0;    // of the click or key that was served last
  Time answered = 0;  // 0: no answer lies behind the next press
  bool drops_release = false;
} presses;

bool follows_answer(Time time) {
  // The display's clock has 32 bits and wraps round.
  return presses.answered && static_cast<uint32_t>(time - presses.answered) <=
                                 static_cast<uint32_t>(XtGetMultiClickTime(toolkit().display));
}

bool presses_buttons(const XKeyEvent& key) {
  const KeySym symbol = XkbKeycodeToKeysym(key.display, static_cast<KeyCode>(key.keycode), 0, 0);
  return symbol == XK_Return || symbol == XK_KP_Enter || symbol == XK_space;
}

}  // namespace

void question_answered() { presses.answered = presses.latest; }

bool is_second_press(const XEvent& event) {
  if (event.xany.send_event) return false;  // no hand has made it
  switch (event.type) {
    case ButtonPress:
      presses.drops_release = follows_answer(event.xbutton.time);
      if (!presses.drops_release) presses = {event.xbutton.time};
      return presses.drops_release;
    case ButtonRelease:
      presses.latest = event.xbutton.time;
      return std::exchange(presses.drops_release, false);
    case KeyPress:
      if (presses_buttons(event.xkey) && follows_answer(event.xkey.time)) return true;
      presses = {event.xkey.time};
      return false;
    case KeyRelease:  // a key that is held is released and pressed again and again
      if (presses.answered && presses_buttons(event.xkey)) presses.answered = event.xkey.time;
  }
  return false;
}

}  // namespace qt7
