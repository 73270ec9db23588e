#include "qt7/screens/execute/display_screens.h"

#include "qt7/foundation/upcalls.h"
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

void connect_display_screens() {
  DisplayScreens& screens = display_screens();
  screens.TextScreen = [](std::string_view text) { return journal_text(text), TextScreen(text); };
  screens.append_text = [](std::string_view text) { return journal_text(text), append_text(text); };
  screens.PauseScreen = PauseScreen;
  screens.PromptScreenReply = PromptScreenReply;
  screens.PPVScreen = PPVScreen;
  screens.MeasureScreen = MeasureScreen;
  screens.MeasureScreenClear = MeasureScreenClear;
  screens.FormErrScreen = FormErrScreen;
  screens.ask_large = [](std::string_view text) { return PromptLargeText(text, true) == 0; };
  connect_display_services();
  connect_argument_defaults();
  upcalls().GetDefNameItem = GetDefNameItem;
}

void create_display_screens() {
  xprompt_create();
  xstatwin_create();
  PPV_create();
  xmeas_create();
}

}  // namespace qt7
