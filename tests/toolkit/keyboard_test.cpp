// Questions on a display where somebody types into another program's window, or goes on typing and
// clicking while a question comes up.
#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <functional>
#include <future>
#include <iterator>
#include <optional>
#include <thread>

#include "qt7/gui/toolkit/events/event_filters.h"
#include "qt7/gui/toolkit/events/second_press.h"
#include "qt7/gui/toolkit/motif/buttons.h"
#include "qt7/gui/toolkit/motif/form.h"
#include "qt7/gui/toolkit/motif/scale.h"
#include "qt7/gui/toolkit/motif/widget_tree.h"
#include "qt7/gui/toolkit/plain_program.h"
#include "qt7/gui/toolkit/popups/popups.h"
#include "sim/operator/virtual_display.h"
#include "tests/support/neighbour.h"
#include "tests/support/vocabulary.h"
// The toolkit's macros come last.
#include <Xm/XmAll.h>

namespace qt7 {
namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

void hand(const std::string& words) {
  ASSERT_EQ(std::system(("xdotool " + words).c_str()), 0) << words;
}

void serve(Clock::duration time) {
  for (const auto end = Clock::now() + time; Clock::now() < end;) {
    FlushAllEvents();
    std::this_thread::sleep_for(5ms);
  }
}

bool serve_until(const std::function<bool()>& reached) {
  for (const auto end = Clock::now() + 20s; !reached(); serve(10ms))
    if (Clock::now() > end) return false;
  return true;
}

// Windows that come up earlier are shown without asking it.
bool has_window_manager() {
  Display* display = XOpenDisplay(nullptr);
  XWindowAttributes root = {};
  XGetWindowAttributes(display, DefaultRootWindow(display), &root);
  XCloseDisplay(display);
  return root.all_event_masks & SubstructureRedirectMask;
}

// Once on a bare display, and once under each window manager.
class Keyboard : public testing::TestWithParam<const char*> {
 protected:
  Keyboard() {
    test::copy_vocabulary(tree_);
    test::copy_settings(tree_);
    if (*GetParam()) {
      tree_.write("/twmrc", "RandomPlacement\n");  // it would ask where the main window goes
      manager_.emplace(GetParam() +
                       (GetParam() == std::string("twm") ? " -f " + tree_("/twmrc").string() : ""));
      EXPECT_TRUE(serve_until(has_window_manager));
    }
    static char name[] = "small";
    static char* arguments[] = {name, nullptr};
    int count = 1;
    Widget form = start_plain_program(count, arguments, {.name = "SMALL", .title = "Small"});
    Widget button = make_button(form, "Below", "OK", "OK.ICN", "Below");
    place(button, 300, 340, 0, 0);
    on_press(button, [this] { ++pressed_below_; });
    show_plain_program();
    EXPECT_TRUE(serve_until([] { return WindowIsViewable(toolkit().mainwin); }));
    serve(300ms);
  }
  ~Keyboard() override {
    msge_popdown();
    XtDestroyWidget(toolkit().toplevel);
    FlushAllEvents();
    XCloseDisplay(toolkit().display);
    toolkit() = {};
  }

  void open_terminal() {
    terminal_.emplace("xterm -geometry 40x12+20+150 -e sh -c 'stty -icanon; exec cat > " +
                      tree_("/typed").string() + "'");
    EXPECT_TRUE(serve_until([&] {
      return std::ifstream(tree_("/typed")).good() &&
             std::system("xdotool search --onlyvisible --class xterm > /dev/null 2>&1") == 0;
    }));
    hand("mousemove 150 220 click 1");
    EXPECT_TRUE(serve_until([&] { return terminal_has_keyboard(); }));
  }
  static bool terminal_has_keyboard() {
    Window focus;
    int after_it;
    XGetInputFocus(toolkit().display, &focus, &after_it);
    const std::string id = std::to_string(focus);
    return focus == PointerRoot ||
           std::system(("test \"$(xdotool search --class xterm)\" = " + id).c_str()) == 0;
  }
  void expect_typed(const std::string& text) {
    std::string typed;
    EXPECT_TRUE(serve_until([&] {
      std::ifstream file(tree_("/typed"));
      typed = {std::istreambuf_iterator<char>(file), {}};
      return typed == text;
    })) << typed;
  }
  void ask(int ok = 2) {
    answer_ = 0;
    msgb_esc_aux_ok("", "Has the part been cleaned?", 1, 0, ok,
                    [this](int letter) { answer_ = letter; });
  }
  void expect_answer(int letter) {
    EXPECT_TRUE(serve_until([&] { return answer_ == letter; })) << answer_;
  }
  void click(const char* name) {
    hand(std::string("search --onlyvisible --name '^") + name +
         "$' mousemove --window %1 10 10 click 1");
    serve(100ms);
  }

  test::PrivateTree tree_;
  sim::VirtualDisplay display_;
  std::optional<test::Neighbour> manager_, terminal_;
  int answer_ = 0, pressed_below_ = 0;
};

TEST_P(Keyboard, WhoTypesInATerminalGoesOnTypingThereWhenAQuestionComesUp) {
  open_terminal();
  hand("type --delay 30 'the pa'");
  serve(50ms);
  ask();
  hand("type --delay 30 'rt is'");
  serve(50ms);
  expect_typed("the part is");
  serve(1s);
  hand("type --delay 30 ' 711'");
  hand("key Return");
  expect_typed("the part is 711\n");
  EXPECT_EQ(answer_, 0);
  click("msgeOK");
  expect_answer(kAnswerOk);
}

TEST_P(Keyboard, WhatIsPressedBeforeTheQuestionCanBeReadDoesNotAnswerIt) {
  hand("mousemove 400 500");
  const auto typist = std::async(std::launch::async, [] {
    hand("type --delay 60 --args 1 'a line that was begun before it' key Return");
  });
  EXPECT_TRUE(serve_until(somebody_types));
  ask();
  EXPECT_TRUE(serve_until([&] { return typist.wait_for(0s) == std::future_status::ready; }));
  serve(100ms);
  EXPECT_EQ(answer_, 0);
  serve(1s);
  hand("key Return");
  expect_answer(kAnswerOk);

  // On a busy computer the click may come so late that it counts.
  for (bool at_once = false; !at_once && !HasFailure();) {
    ask();
    const auto asked = Clock::now();
    click("msgeOK");
    at_once = Clock::now() - asked < 600ms;
    EXPECT_TRUE(!at_once || answer_ == 0);
  }
  serve(1s);
  click("msgeOK");
  expect_answer(kAnswerOk);
}

TEST_P(Keyboard, ReturnNeverStartsTheMachine) {
  constexpr int kFaceOfYes = 6;
  ask(kFaceOfYes);
  serve(1s);
  hand("key Return space KP_Enter");
  serve(200ms);
  EXPECT_EQ(answer_, 0);
  hand("key Tab");
  hand("key Shift+Tab");
  EXPECT_EQ(answer_, 0);
  click("msgeOK");
  expect_answer(kAnswerOk);
}

// A window manager gives the keyboard to the window that is clicked, or that the pointer enters.
TEST_P(Keyboard, KeysThatTheWindowBelowGetsAreForTheQuestion) {
  ask();
  serve(1s);
  hand("mousemove 400 580");
  XSetInputFocus(toolkit().display, XtWindow(toolkit().toplevel), RevertToParent, CurrentTime);
  serve(200ms);
  hand("key Return");
  expect_answer(kAnswerOk);
  EXPECT_EQ(pressed_below_, 0);
  hand("key Return");  // the window below has it back
  serve(1s);
}

INSTANTIATE_TEST_SUITE_P(UnderWindowManagers, Keyboard, testing::Values("", "openbox", "twm"),
                         [](const auto& manager) {
                           return std::string(*manager.param ? manager.param : "none");
                         });

}  // namespace
}  // namespace qt7
