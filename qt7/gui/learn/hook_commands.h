// Steps in the life of the measuring program and of its command frames, as its modules' hooks get
// them.
#pragma once
#include <cstdint>

namespace qt7 {

enum HookCommand : int32_t {
  QT_STARTUP = 1,    // before the main window is there
  QT_INIT = 2,       // the main window is there
  QT_FIN = 4,        // orderly end
  QT_NEW = 8,        // a frame was pushed
  QT_DEL = 16,       // the top frame goes
  QT_ENTER = 32,     // a root frame was pushed: a mode or macro level begins
  QT_LEAVE = 64,     // the root frame goes
  QT_SESSION = 128,  // executing, learning or appending begins
  QT_ENDSESSION = 256,
  QT_FLUSH = 512,   // buffered macro output must be written
  QT_EXIT = 1024,   // end after a failure
  QT_CLEAR = 2048,  // the frames are about to be cleared
};

}  // namespace qt7
