// The toolkit's keys, help, screens and pictures follow the measuring program's life cycle.
#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/toolkit/events/keys.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/window/screen_stack.h"
#include "qt7/gui/toolkit/window/standard_icons.h"

namespace qt7 {

int xkey_hook(int32_t command, int result, int32_t& subscription) {
  if (command != QT_STARTUP) return result;
  subscription = 0;
  xkey_startup();
  return result;
}

int HP_hook(int32_t command, int result, int32_t& subscription) {
  MacroFrame* frame = top_frame();
  switch (command) {
    case QT_STARTUP:
      subscription = QT_NEW | QT_DEL | QT_LEAVE | QT_SESSION;
      break;
    case QT_NEW:
      // A level without a macro keeps the topic that its screen has set.
      if (!frame) break;
      frame->help = frame->isMacro() ? *frame->filename : current_help();
      set_help(frame->help);
      break;
    case QT_DEL:
      set_help(frame && frame->parent ? frame->parent->help : "");
      break;
    case QT_LEAVE:
    case QT_SESSION:
      set_help("");
      break;
  }
  return result;
}

int WT_hook(int32_t command, int result, int32_t& subscription) {
  switch (command) {
    case QT_STARTUP:
      subscription = QT_NEW | QT_DEL | QT_LEAVE | QT_ENDSESSION;
      forget_screens();
      break;
    case QT_NEW:
      if (top_frame()) top_frame()->wt = Wt_num();
      break;
    case QT_DEL:
      if (top_frame()) widget_clear(top_frame()->wt);
      break;
    default:
      widget_clear(0);
  }
  return result;
}

int xqt7_hook(int32_t command, int result, int32_t& subscription) {
  if (command != QT_STARTUP) return result;
  subscription = 0;
  xqt7_init();
  return result;
}

}  // namespace qt7
