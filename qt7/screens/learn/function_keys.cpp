#include "qt7/screens/learn/function_keys.h"

#include <X11/Xlib.h>
#include <X11/keysym.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/gui/frame/counter_stack.h"
#include "qt7/gui/frame/modes.h"
#include "qt7/gui/learn/hook_commands.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/link/controller.h"
#include "qt7/screens/execute/history_window.h"
#include "qt7/screens/measure/counter_window.h"
#include "qt7/screens/measure/desk.h"

namespace qt7 {
namespace {

// The installation's own script, which may want the pointer and the keyboard.
void F12_key() {
  const std::string script = real_path("/u/qt7/xeq/F12KEY");
  if (access(script.c_str(), R_OK) != 0) return;
  XUngrabPointer(toolkit().display, CurrentTime);
  XUngrabKeyboard(toolkit().display, CurrentTime);
  XFlush(toolkit().display);
  mp(3, "F12_key: %d\n", std::system(("'" + script + "'").c_str()));
}

void bind_key(KeySym key, void (*action)()) {
  XKEY_set(key, [action](KeySym) { return action(), 0; });
}

}  // namespace

int key_hook(int32_t command, int result, int32_t& subscription) {
  if (command == QT_STARTUP) subscription = QT_INIT;
  if (command != QT_INIT) return result;
  bind_key(XK_Pause, TogglePauseScreen);
  bind_key(XK_Escape, escape_doneresp);
  bind_key(XK_F1, CN_toggle);
  bind_key(XK_F3, [] {});
  bind_key(XK_F4, [] { HIST_toggle("F4_key"); });
  if (without_controller()) bind_key(XK_F9, F9_key);
  bind_key(XK_F12, F12_key);
  return result;
}

}  // namespace qt7
