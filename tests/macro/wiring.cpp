// The macro language, without a display.

#include "qt7/foundation/wiring.h"
#include "qt7/gui/frame/measuring_host.h"
#include "qt7/gui/learn/learning_role.h"
#include "qt7/gui/macro/language/execute_run.h"
#include "qt7/gui/macro/macros_role.h"
#include "tests/gui/no_screens.h"
#include "tests/macro/stand_ins.h"

namespace qt7 {
namespace {

class MacrosAlone : public MacroLanguage {
  bool has_pages() override { return false; }
  std::string_view CpyPageName() override { return {}; }
  void MI_down() override {}
  void SetPageOn(bool) override {}
  void menuab_switch(bool) override {}
  void keyboard_switch(bool) override {}
};

class ExecuteRuns : public NoScreens {
  bool execute_run_active() override { return IsExecRun(); }
  int ExecRun(int result) override { return qt7::ExecRun(result); }
};

}  // namespace

ToolkitHost& the_toolkit_host() { return only<MeasuringHost>(); }
Learning& the_learning() { return only<CommandBufferLearning>(); }
Screens& the_screens() { return only<ExecuteRuns>(); }
Macros& the_macros() { return only<MacrosAlone>(); }
MacroScreens& the_macro_screens() { return only<test::NotedScreens>(); }
LearnScreens& the_learn_screens() { return only<test::NotedArguments>(); }

}  // namespace qt7
