// The toolkit with the installed interface files on a virtual display, once for a test program.
#pragma once
#include <gtest/gtest.h>

#include "qt7/gui/frame/startup.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/interface_files.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/vocabulary.h"
// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7::test {

inline PrivateTree& windows_tree() {
  static PrivateTree tree;
  return tree;
}

inline void start_toolkit(const char* screen = "800x600x24") {
  static sim::VirtualDisplay display(screen);
  static Toolkit started;
  ASSERT_TRUE(display.is_ready());
  if (started.toplevel) return void(toolkit() = started);
  copy_vocabulary(windows_tree());
  copy_settings(windows_tree());
  // A font that is missing does no harm.
  static char program[] = "qt7", option[] = "-xrm", missing[] = "*mainLLF.fontList: nosuch";
  static char* arguments[] = {program, option, missing, nullptr};
  int count = 3;
  const WidgetCallback nothing = [](Widget, void*, void*) {};
  const InterfaceCallback callbacks[] = {
      {"dummy_activate", nothing}, {"HelpCmds", HelpCmds},   {"xCmds", nothing},
      {"KeyCmds", nothing},        {"ResCmds", nothing},     {"BlockCmds", nothing},
      {"STEP_act", nothing},       {"STEP_create", nothing}, {"UID_create", UID_create}};
  ASSERT_EQ(mrm_init(count, arguments, uidFullPath(interface_file_names()), callbacks), 0);
  ResourceCreate();
  XtRealizeWidget(toolkit().toplevel);
  started = toolkit();
}

}  // namespace qt7::test
