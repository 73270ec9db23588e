#include "qt7/screens/execute/display_screens.h"

#include "qt7/foundation/upcalls.h"
#include "qt7/gui/window/popups.h"
#include "qt7/screens/arguments/defaults.h"
#include "qt7/screens/display/display_services.h"
#include "qt7/screens/execute/measure_screen.h"
#include "qt7/screens/execute/pause_screen.h"
#include "qt7/screens/execute/preview_screen.h"
#include "qt7/screens/execute/prompt_screen.h"
#include "qt7/screens/execute/window.h"
#include "qt7/screens/lists/name_lists.h"

namespace qt7 {

void connect_display_screens() {
  DisplayScreens& screens = display_screens();
  screens.TextScreen = TextScreen;
  screens.append_text = append_text;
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

void create_display_screens(Widget execute_form) {
  xprompt_create(execute_form);
  xstatwin_create(execute_form);
  PPV_create(execute_form);
  xmeas_create(execute_form);
}

}  // namespace qt7
