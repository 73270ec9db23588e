// A small program with a window, on the toolkit alone.
#include "qt7/gui/toolkit/plain_program.h"

#include <gtest/gtest.h>

#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/pictures.h"
#include "tests/support/vocabulary.h"
// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7 {
namespace {

// Again and again: a press that comes while its window comes up doesn't count.
void keep_pressing(XtPointer path, XtIntervalId* = nullptr) {
  XtAppAddTimeOut(toolkit().context, 20, keep_pressing, path);
  Widget button = XtNameToWidget(toolkit().toplevel, static_cast<const char*>(path));
  if (WindowIsViewable(button)) XtCallCallbacks(button, XmNactivateCallback, nullptr);
}

TEST(PlainProgram, ShowsItsWindowAsksAndEndsWithScreenshot) {
  test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  const sim::VirtualDisplay display;
  ASSERT_TRUE(display.is_ready());
  char name[] = "small";
  char* arguments[] = {name, nullptr};
  int count = 1;

  Widget form = start_plain_program(count, arguments, {.name = "SMALL", .title = "Small"});
  Widget leave = make_button(form, "Leave", "OK", "OK.ICN", "Leave");
  place(leave, 660, 540, 0, 0);
  on_press(leave, [] {
    test::picture("plain_program", FlushAllEvents);
    keep_pressing(const_cast<char*>("*msgeOK"));
    end_plain_program(MsgeConfirm("", "Leave the program?") ? 7 : 1);
  });
  const auto press = [](XtPointer button, XtIntervalId*) {
    XtCallCallbacks(static_cast<Widget>(button), XmNactivateCallback, nullptr);
  };
  XtAppAddTimeOut(toolkit().context, 20, press, leave);
  EXPECT_EQ(run_plain_program(), 7);
}

}  // namespace
}  // namespace qt7
