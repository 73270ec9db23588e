// A small program with a window, on the toolkit alone.
#include "qt7/gui/toolkit/plain_program.h"

#include <gtest/gtest.h>

#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/vocabulary.h"
// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7 {
namespace {

void press_soon(const char* name) {
  const auto press = [](XtPointer path, XtIntervalId*) {
    Widget button = XtNameToWidget(toolkit().toplevel, static_cast<const char*>(path));
    ASSERT_TRUE(WindowIsViewable(button));
    XtCallCallbacks(button, XmNactivateCallback, nullptr);
  };
  XtAppAddTimeOut(toolkit().context, 50, press, const_cast<char*>(name));
}

TEST(PlainProgram, ShowsItsWindowAsksAndEnds) {
  test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  const sim::VirtualDisplay display;
  ASSERT_TRUE(display.is_ready());
  char name[] = "small";
  char* arguments[] = {name, nullptr};
  int count = 1;

  Widget form = start_plain_program(count, arguments, {.name = "SMALL", .title = "Small"});
  on_press(XtVaCreateManagedWidget("Leave", xmPushButtonWidgetClass, form, nullptr), [] {
    press_soon("*msgeOK");
    end_plain_program(MsgeConfirm("", "Leave the program?") ? 7 : 1);
  });
  press_soon("*Leave");
  EXPECT_EQ(run_plain_program(), 7);
}

}  // namespace
}  // namespace qt7
