// A small program with a window, on the toolkit alone.
#include "qt7/gui/toolkit/plain_program.h"

#include <X11/keysym.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/colours.h"
#include "qt7/gui/toolkit/motif/fitted_text.h"
#include "qt7/gui/toolkit/motif/icon_cache.h"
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

std::string text_of(Widget label) {
  XmString string = nullptr;
  XtVaGetValues(label, XmNlabelString, &string, nullptr);
  char* text = static_cast<char*>(
      XmStringUnparse(string, nullptr, XmCHARSET_TEXT, XmCHARSET_TEXT, nullptr, 0, XmOUTPUT_ALL));
  const std::string result = text ? text : "";
  XtFree(text);
  XmStringFree(string);
  return result;
}

TEST(PlainProgram, KeepsItsColourClassAndHasAStandInForAMissingLogo) {
  test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  std::filesystem::remove(tree("/u/qt7/def_data/icon/LOGO.ICN"));
  std::filesystem::remove(tree("/u/qt7/def_data/icon/fine/LOGO.ICN"));
  const sim::VirtualDisplay display;
  char name[] = "small";
  char* arguments[] = {name, nullptr};
  int count = 1;
  Widget form = start_plain_program(count, arguments, {.name = "SMALL", .title = "Small"});
  Widget logo = XtVaCreateManagedWidget("logo", xmLabelWidgetClass, form, nullptr);
  SetPixmapFGBG(logo, "TKLogo", "LOGO.ICN", kIconButton, kWhite, kBlue);
  EXPECT_EQ(text_of(logo), "QT7");

  SetLabelFGBG(form, "TKLogo", kReplaceLabel, kWhite, kBlue);
  use_colour_file("colors.QT7");
  Pixel of_form, of_logo;
  XtVaGetValues(form, XmNbackground, &of_form, nullptr);
  XtVaGetValues(logo, XmNbackground, &of_logo, nullptr);
  EXPECT_EQ(of_form, of_logo);
}

// Such a letter comes as a key event without a key code.
TEST(PlainProgram, TheLetterOfADeadKeyArrives) {
  test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  const sim::VirtualDisplay display;
  char name[] = "small";
  char* arguments[] = {name, nullptr};
  int count = 1;
  Widget form = start_plain_program(count, arguments, {.name = "SMALL", .title = "Small"});
  Widget field = XtVaCreateManagedWidget("field", xmTextFieldWidgetClass, form, nullptr);
  XtRealizeWidget(toolkit().toplevel);
  Display* const screen = toolkit().display;
  while (!WindowIsViewable(field)) FlushAllEvents();
  XSetInputFocus(screen, XtWindow(toolkit().toplevel), RevertToParent, CurrentTime);
  constexpr int kSpareKey = 254;
  KeySym accent = XK_dead_acute;
  XChangeKeyboardMapping(screen, kSpareKey, 1, &accent, 1);
  XSync(screen, False);
  FlushAllEvents();

  XEvent press = {};
  press.type = KeyPress;
  press.xkey.same_screen = True;
  press.xkey.window = XtWindow(field);
  for (const int key : {kSpareKey, int{XKeysymToKeycode(screen, XK_e)}}) {
    press.xkey.keycode = key;
    XSendEvent(screen, XtWindow(field), True, NoEventMask, &press);
  }
  XSync(screen, False);
  FlushAllEvents();
  char* const text = XmTextFieldGetString(field);
  EXPECT_STREQ(text, "\xe9");
  XtFree(text);

  // Not what stands in front of the table of keys.
  Modifiers looked_at = 0;
  KeySym symbol = XK_e;
  XtTranslateKeycode(screen, 0, 0, &looked_at, &symbol);
  EXPECT_EQ(looked_at, Modifiers{ShiftMask | LockMask});
  EXPECT_EQ(symbol, KeySym{NoSymbol});
}

TEST(PlainProgram, ATextTooLongForItsLabelHasPagesAlsoInACoreFontWithScreenshot) {
  test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  std::string fonts;
  for (int entry = 0; entry < 15; ++entry) fonts += "9x15\n";
  tree.write("/u/qt7/def_data/misc/efontlist", fonts);
  const sim::VirtualDisplay display;
  char name[] = "small";
  char* arguments[] = {name, nullptr};
  int count = 1;
  Widget form = start_plain_program(count, arguments, {.name = "SMALL", .title = "Small"});
  ASSERT_EQ(text_width(window_font(kFont14), "iiii"), 4 * 9);

  Widget label =
      XtVaCreateManagedWidget("long", xmLabelWidgetClass, form, XmNrecomputeSize, False, nullptr);
  place(label, 10, 10, 400, 200);
  std::string text;
  for (int word = 1; word <= 600; ++word) text += "<" + std::to_string(word) + "> ";
  show_fitted(label, text, kFont24);
  XtRealizeWidget(toolkit().toplevel);
  test::picture("core_font_pages", FlushAllEvents);

  XmString lines = nullptr;
  XtVaGetValues(label, XmNlabelString, &lines, nullptr);
  EXPECT_LE(XmStringHeight(window_font(kFont10), lines), scaled(200));
  XmStringFree(lines);
  const std::string first = text_of(label);
  std::string seen;
  do {
    seen += text_of(label);
    XEvent click = {};
    click.type = ButtonPress;
    click.xany.display = XtDisplay(label);
    click.xany.window = XtWindow(label);
    XtDispatchEvent(&click);
  } while (text_of(label) != first && seen.size() < 2 * text.size());
  EXPECT_EQ(std::ranges::count(seen, '<'), 600);
}

}  // namespace
}  // namespace qt7
