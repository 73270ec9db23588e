#include "qt7/gui/toolkit/events/second_press.h"

#include <X11/Intrinsic.h>
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/keysym.h>
#include <Xm/Text.h>
#include <Xm/TextF.h>

#include <chrono>
#include <cstdint>
#include <optional>
#include <utility>

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;
constexpr int32_t kReading_ms = 600;
constexpr std::chrono::milliseconds kLookingUp{1500};
constexpr std::chrono::seconds kPauseInTyping{3};

struct Presses {
  Time latest = 0;                   // of the click or key that was served last
  Time answered = 0;                 // 0: no answer lies behind the next press
  std::optional<Time> came_up = {};  // a question, and nothing was pressed since that counts
  bool drops_release = false;
} presses;
std::optional<Clock::time_point> unseen_since;  // by the hand at the jog box
std::optional<Clock::time_point> typed;         // the latest key that presses no button
bool typed_ahead = false;
bool has_chosen_field = false;  // by a click or a key, and has answered nothing since

// The display's clock has 32 bits and wraps round.
int32_t between(Time earlier, Time later) { return static_cast<int32_t>(later - earlier); }

// Asked of the display, since the latest event may be old.
Time time_of_display() {
  static Display* display = nullptr;
  static Window window = None;
  if (std::exchange(display, toolkit().display) != toolkit().display) {
    XSetWindowAttributes attributes = {};
    attributes.event_mask = PropertyChangeMask;
    window = XCreateWindow(display, DefaultRootWindow(display), -1, -1, 1, 1, 0, 0, InputOnly,
                           nullptr, CWEventMask, &attributes);
  }
  XChangeProperty(display, window, XA_WM_NAME, XA_STRING, 8, PropModeAppend, nullptr, 0);
  XEvent event;
  XWindowEvent(display, window, PropertyChangeMask, &event);
  return event.xproperty.time;
}

bool follows_answer(Time time) {
  return presses.answered &&
         between(presses.answered, time) <= XtGetMultiClickTime(toolkit().display);
}

bool is_unread(Time time) {
  return presses.came_up && between(*presses.came_up, time) < kReading_ms;
}

KeySym symbol_of(const XKeyEvent& key) {
  return XkbKeycodeToKeysym(key.display, static_cast<KeyCode>(key.keycode), 0, 0);
}

bool presses_buttons(const XKeyEvent& key) {
  const KeySym symbol = symbol_of(key);
  return symbol == XK_Return || symbol == XK_KP_Enter || symbol == XK_space;
}

bool writes(const XKeyEvent& key) {
  const KeySym symbol = symbol_of(key);
  return symbol >= XK_exclam && symbol <= XK_ydiaeresis;
}

bool chooses_field(const XButtonEvent& click) {
  Widget widget = XtWindowToWidget(click.display, click.window);
  return widget && (XmIsText(widget) || XmIsTextField(widget));
}

}  // namespace

void question_answered(bool takes_typing) {
  if (takes_typing) typed_ahead = false;
  presses.answered = presses.latest;
  has_chosen_field = false;
}

void question_came_up() {
  has_chosen_field = false;
  if (toolkit().display) presses.came_up = time_of_display();
  unseen_since = Clock::now();
}

bool somebody_types() {
  return has_chosen_field || (typed && Clock::now() - *typed < kPauseInTyping);
}

void question_is_known() { unseen_since.reset(); }

bool is_typed_ahead() { return typed_ahead; }
void forget_typing() { typed_ahead = false; }

bool is_second_press(const XEvent& event) {
  if (event.type == KeyPress) typed_ahead |= writes(event.xkey);
  if (event.xany.send_event) return false;  // no hand has made it
  switch (event.type) {
    case ButtonPress:
      presses.drops_release = follows_answer(event.xbutton.time) || is_unread(event.xbutton.time);
      if (!presses.drops_release) {
        presses = {event.xbutton.time};
        has_chosen_field = chooses_field(event.xbutton);
      }
      return presses.drops_release;
    case ButtonRelease:
      presses.latest = event.xbutton.time;
      return std::exchange(presses.drops_release, false);
    case KeyPress:
      if (is_unread(event.xkey.time)) {
        // Who types a line that was meant for something else types on, until he looks up.
        presses.came_up = event.xkey.time;
        typed_ahead |= presses_buttons(event.xkey);
        return true;
      }
      if (presses_buttons(event.xkey) && follows_answer(event.xkey.time)) return true;
      presses = {event.xkey.time};
      if (!presses_buttons(event.xkey)) {
        typed = Clock::now();
        has_chosen_field = true;
      }
      return false;
    case KeyRelease:  // a key that is held is released and pressed again and again
      if (presses.answered && presses_buttons(event.xkey)) presses.answered = event.xkey.time;
  }
  return false;
}

bool jog_key_is_too_early() { return unseen_since && Clock::now() - *unseen_since < kLookingUp; }

}  // namespace qt7
