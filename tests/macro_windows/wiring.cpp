// The measuring program with its macros, but for its other processes.

#include "qt7/foundation/wiring.h"
#include "qt7/gui/frame/frame_roles.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/learn/learning_role.h"
#include "qt7/screens/display/display_roles.h"
#include "qt7/screens/execute/execute_roles.h"
#include "qt7/screens/learn/learn_roles.h"
#include "qt7/screens/macro/macro_roles.h"
#include "tests/macro_windows/learn_window.h"
#include "tests/support/fake_roles.h"

namespace qt7 {

ToolkitHost& the_toolkit_host() { return only<MeasuringHost>(); }
Frame& the_frame() { return only<test::FakeFrame<MainFrame>>(); }
Learning& the_learning() { return only<CommandBufferLearning>(); }
Screens& the_screens() { return only<ModeScreens>(); }
RunWindow& run_window() { return only<ExecuteRunWindow>(); }
DisplayScreens& display_screens() { return only<ExecuteScreens>(); }
ArgumentDefaults& the_argument_defaults() { return only<RememberedDefaults>(); }
Macros& the_macros() { return only<MacrosInWindow>(); }
MacroScreens& the_macro_screens() { return only<MacroWindows>(); }
LearnScreens& the_learn_screens() {
  if (test::AllLearnScreens::in_use) return only<LearnWindows>();
  return only<test::NotedPalettes>();
}

}  // namespace qt7
