#include "qt7/gui/toolkit/window/screen_stack.h"

#include <gtest/gtest.h>

#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/frame/macro_frames.h"
#include "qt7/gui/toolkit/window/busy_cursor.h"
#include "sim/operator/virtual_display.h"
// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7 {
namespace {

class ScreenStack : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    static sim::VirtualDisplay display;
    ASSERT_TRUE(display.is_ready());
    Toolkit& kit = toolkit() = {};  // other fixtures have windows on their own displays
    static char name[] = "test_gui";
    static char* arguments[] = {name, nullptr};
    int count = 1;
    kit.toplevel =
        XtAppInitialize(&kit.context, name, nullptr, 0, &count, arguments, nullptr, nullptr, 0);
    kit.display = XtDisplay(kit.toplevel);
    XtVaSetValues(kit.toplevel, XmNwidth, 300, XmNheight, 200, nullptr);
    XtRealizeWidget(kit.toplevel);
  }
  ScreenStack() {
    reset_life_cycle();
    set_hook("WT_hook", WT_hook);
    QT_startup(0);
    for (Widget& shell : shells) {
      shell = XtVaCreatePopupShell("shell", transientShellWidgetClass, toolkit().toplevel, nullptr);
      XtVaCreateManagedWidget("Text", xmLabelWidgetClass, shell, nullptr);
    }
  }
  ~ScreenStack() override {
    widget_clear(0);
    for (Widget shell : shells) XtDestroyWidget(shell);
    reset_life_cycle();
  }
  static bool is_shown(Widget shell) {
    XWindowAttributes attributes;
    return XtWindow(shell) &&
           XGetWindowAttributes(XtDisplay(shell), XtWindow(shell), &attributes) &&
           attributes.map_state == IsViewable;
  }
  static bool has_keyboard(Widget shell) {
    Window focus;
    int revert;
    XGetInputFocus(toolkit().display, &focus, &revert);
    return focus == XtWindow(shell);
  }
  // While a program holds the pointer, no other one can take it.
  static bool pointer_is_free() {
    Display* other = XOpenDisplay(nullptr);
    const int result = XGrabPointer(other, DefaultRootWindow(other), False, 0, GrabModeAsync,
                                    GrabModeAsync, 0, 0, CurrentTime);
    XCloseDisplay(other);
    return result == GrabSuccess;
  }
  Widget shells[20] = {};
};

TEST_F(ScreenStack, OnlyTheTopScreenTakesInputAndTheOneBelowGetsItBack) {
  widget_push(shells[0], 0, 10, 10);
  widget_push(shells[0], 0, 20, 20);  // the same screen, elsewhere
  EXPECT_EQ(Wt_num(), 1);
  widget_push(shells[1], 0, 30, 30);
  widget_pop(shells[0]);  // not on top
  EXPECT_EQ(Wt_num(), 2);
  EXPECT_TRUE(has_keyboard(shells[1]));
  EXPECT_TRUE(pointer_is_free());
  widget_pop(shells[1]);
  EXPECT_FALSE(is_shown(shells[1]));
  EXPECT_TRUE(is_shown(shells[0]));
  EXPECT_TRUE(has_keyboard(shells[0]));
  widget_pop(shells[0]);
  EXPECT_TRUE(has_keyboard(toolkit().toplevel));
  widget_pop(shells[0]);  // one too many
  EXPECT_EQ(Wt_num(), 0);
}

TEST_F(ScreenStack, ALevelThatEndsTakesItsScreensWithIt) {
  widget_push(shells[0], 0, 0, 0);
  QT_enter({}, false);
  QT_new({}, false);
  for (int i = 1; i < 4; ++i) widget_push(shells[i], 0, 0, 0);
  QT_del(0);
  EXPECT_EQ(Wt_num(), 1);
  QT_del(0);
  EXPECT_EQ(Wt_num(), 0);
}

TEST_F(ScreenStack, ALetterSaysWhatIsDoneWithNamedWidgets) {
  const auto by_number = [&](std::string_view digits) {
    std::vector<Widget> widgets;
    for (const char digit : digits) widgets.push_back(shells[digit - '0']);
    return widgets;
  };
  EXPECT_EQ(widget_entry("S 01", by_number, 0), 2);
  EXPECT_FALSE(XtIsSensitive(shells[0]) || XtIsSensitive(shells[1]));
  widget_entry("P 23", by_number, 0, 10, 10);
  EXPECT_TRUE(IsWidgetTop(shells[2]));
  EXPECT_FALSE(is_shown(shells[3]));
  widget_entry("O 23", by_number);
  EXPECT_EQ(Wt_num(), 0);

  std::vector<Widget> called;
  const XtCallbackProc note = [](Widget widget, XtPointer list, XtPointer) {
    static_cast<std::vector<Widget>*>(list)->push_back(widget);
  };
  const auto list = reinterpret_cast<intptr_t>(XmNpopupCallback);
  widget_entry("a 456", by_number, list, reinterpret_cast<intptr_t>(note),
               reinterpret_cast<intptr_t>(&called));
  widget_entry("r 5", by_number, list);
  widget_entry("C 456", by_number, list);
  EXPECT_EQ(called, (std::vector{shells[6], shells[4]}));
  EXPECT_EQ(widget_entry("? ", by_number), 0);
}

TEST_F(ScreenStack, TheBusyCursorStaysUntilTheOuterWorkEnds) {
  WaitOff("too early");
  WaitOn("outer");
  { const BusyScope inner("inner"); }
  EXPECT_TRUE(IsWaitOn());
  WaitOff("outer");
  EXPECT_FALSE(IsWaitOn());
}

}  // namespace
}  // namespace qt7
