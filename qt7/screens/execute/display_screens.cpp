#include "qt7/screens/execute/display_screens.h"

#include "qt7/gui/toolkit/popups/popups.h"
#include "qt7/ipc/screen_journal.h"
#include "qt7/screens/arguments/defaults.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/execute/measure_screen.h"
#include "qt7/screens/execute/pause_screen.h"
#include "qt7/screens/execute/preview_screen.h"
#include "qt7/screens/execute/prompt_screen.h"
#include "qt7/screens/execute/text_area.h"
#include "qt7/screens/lists/name_lists.h"

namespace qt7 {

void create_display_screens() {
  xprompt_create();
  xstatwin_create();
  PPV_create();
  xmeas_create();
}

}  // namespace qt7
