// While a program is learned, the icons beside a plot run macros, which pick in the plot.
#include <gmock/gmock.h>

#include "tests/support/pictures.h"
#include "tests/system/operator_at_window.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

constexpr int32_t kAtDesk = 0x2;
enum ShippedSlot { kLine, kBox, kCircle, kMarker, kString, kPen, kGap, kClose };

class PlotMenu : public OperatorAtWindow {
 protected:
  void write_macro(const std::string& file, const std::string& text) {
    tree.write("/u/qt7/usr_data/macro/english/" + file, text);
  }
  // `menu`: whether it shows, and its page.
  void learn_with_plot(const std::string& menu,
                       const std::string& place = "PIXEL, 20, 60, 560, 320") {
    write_macro("QT7.MAC", "#SET %LEARN , FIRST\n");
    write_macro("FIRST.MAC", "PLOT/OPEN; " + place + ", DRAWN, SCREEN, NO, " + menu + "\n" + then);
    ASSERT_EQ(sim::store_program("PLATE", ""), 0);
    start_window(kAtDesk);
    send(pass_through(program, kLearnPart));
    EXPECT_EQ(next_state(), kIsLearning);
    if (then.empty()) question("learn_entry");  // else the picks of the macro come first
  }

  void press_icon(int slot) {
    const char* screen = std::getenv("QT7_SCREEN");
    const int percent = screen && std::string_view(screen).starts_with("1920") ? 180 : 100;
    hands.press_at("plotICONS", (18 + 38 * (slot % 2)) * percent / 100,
                   (21 + 38 * (slot / 2)) * percent / 100);
  }
  // A press is dropped while the last macro is still at work.
  void insist(const std::function<void()>& press, const std::function<bool()>& done) {
    int turn = 0;
    EXPECT_TRUE(wait_for([&] { return done() || (turn++ % 100 == 0 && (press(), false)); }));
  }
  void press_until_seen(int slot, const char* name, bool seen = true) {
    insist([&] { press_icon(slot); }, [&] { return hands.sees(name) == seen; });
  }
  void press_until_drawn(int slot, const std::string& lines) {
    insist([&] { press_icon(slot); }, [&] { return drawn().ends_with(lines); });
  }
  void start_picking(int slot) { press_until_seen(slot, "plotESC"); }
  void click(int x, int y) {
    question("PlotReadHook");
    EXPECT_TRUE(hands.press_at("DrawingArea", x, y));
  }
  void await_drawn(const std::string& lines) {
    EXPECT_TRUE(wait_for([&] { return drawn().ends_with(lines); })) << drawn();
  }
  void await_sight(const char* name, bool seen = true) {
    EXPECT_TRUE(wait_for([&] { return hands.sees(name) == seen; })) << name;
  }
  void read_error(const char* about) {
    EXPECT_THAT(question("msge_manage"), HasSubstr(about));
    hands.press("msgeOK");
    await_sight("msgeOK", false);
  }
  std::string drawn() const { return tree.read("/u/qt7/part/PLATE/plot/DRAWN"); }

  std::string then;  // further lines of the macro that opens the plot
};

TEST_F(PlotMenu, TheShippedPageDrawsWhereTheOperatorClicksScreenshot) {
  learn_with_plot("YES, PLOTMENU");
  press_until_seen(kPen, "plotPREV");
  press_until_drawn(1, "C(4)\n");
  picture("plot-menu-pen");
  insist([&] { hands.press("plotPREV"); }, [&] { return !hands.sees("plotPREV"); });

  for (const auto& [slot, lines] : {std::pair{kLine, "M(150.0,200.0)\nL(120.0,160.0)\n"},
                                    std::pair{kBox, "B(120.0,160.0,30.0,40.0,0)\n"},
                                    std::pair{kCircle, "A(150.0,200.0,50.0,0.0,360.0,0)\n"}}) {
    start_picking(slot);
    click(150, 200);
    click(120, 160);
    await_drawn(lines);
  }

  start_picking(kString);
  click(210, 205);
  EXPECT_EQ(question("arg_popup"), "PLOT/STRING;");
  picture("plot-menu-text");
  EXPECT_TRUE(hands.fill("fdquote-0", "Bore 1"));
  hands.press("argOK");
  await_drawn("S(210.0,205.0,\"Bore 1\")\n");

  start_picking(kMarker);
  question("PlotReadHook");
  picture("plot-menu-pick");
  press_icon(kClose);  // not during a pick
  hands.press_at("DrawingArea", 400, 50);
  const std::string marker = "MARKER(4,400.0,50.0,0,-1.0,-1.0)\n";
  await_drawn(marker);
  start_picking(kLine);
  answer("PlotReadHook", "plotESC");
  press_until_seen(kClose, "DrawingArea", false);  // takes its own button away
  EXPECT_THAT(drawn(), testing::EndsWith(marker));
}

TEST_F(PlotMenu, AFailedPageLeavesTheOneThatIsShown) {
  write_macro("TOP.PAG", "MISSING; PW_PEN; A\nBLIND; PW_PEN; A\nPW_RED.MAC; PW_INK; C\n");
  write_macro("BLIND.PAG", "X; PW_INK; A\nX; NO_PICTURE; A\nPW_BLUE.MAC; PW_INK; A\n");
  learn_with_plot("YES, TOP");
  for (int slot = 0; const char* about : {"MISSING.PAG", "NO_PICTURE"}) {
    press_until_seen(slot++, "msgeOK");
    read_error(about);
  }
  press_until_drawn(2, "C(4)\n");
  EXPECT_FALSE(hands.sees("plotPREV"));
}

TEST_F(PlotMenu, MacrosPickFeaturesOfTheModel) {
  then =
      "WEST = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 0, 80, 0\n"
      "#GETFEATCLICK %F , %CAD , %X , %Y , %Z , \"Pick one\" , RED , CADLINE\n"
      "#GETFEATCLICKMANY PICKS , \"Pick several\" , RED , BLUE , CADLINE\n"
      "PLOT/CLOSE;\nPLOT/OPEN; MM, 0, 0, 9, 9, DRAWN, P1\n"
      "PLOT/STRING; 1, 1, %%CAD\nPLOT/MOVETO; PICKS, 7\n";
  learn_with_plot("YES, PLOTMENU", "MM, 5, 20, 150, 80");
  click(0, 30);
  click(0, 30);
  answer("PlotReadHook", "plotOK");
  await_drawn("M(1.0,7.0)\n");
  EXPECT_THAT(drawn(), HasSubstr("WEST\")"));
}

TEST_F(PlotMenu, PagesOpenSixLevelsDeep) {
  for (int level = 0; level <= 6; ++level)
    write_macro("L" + std::to_string(level) + ".PAG",
                "L" + std::to_string(level + 1) + "; PW_PEN; A\n" +
                    (level == 6 ? "PW_RED.MAC; PW_INK; C\nPW_BLUE.MAC; PW_INK; A\n" : ""));
  learn_with_plot("YES, L0");
  EXPECT_TRUE(wait_for([&] { return press_icon(0), press_icon(1), drawn().ends_with("C(4)\n"); }));
  insist([&] { press_icon(0), press_icon(2); }, [&] { return drawn().ends_with("C(6)\n"); });
  EXPECT_FALSE(asks_again()) << "nobody looks for a seventh page";
}

TEST_F(PlotMenu, TheProgramCanBeEndedDuringAPick) {
  learn_with_plot("YES, PLOTMENU");
  start_picking(kLine);
  question("PlotReadHook");
  send(pass_through(program, kGentleKill));
  EXPECT_TRUE(wait_for([&] { return ended(program); }));
  EXPECT_THAT(drawn(), testing::EndsWith("C(1)\n"));
}

TEST_F(PlotMenu, TheProgramEndsInOrderWhenItsDisplayGoes) {
  const std::string options = std::getenv("ASAN_OPTIONS") ? std::getenv("ASAN_OPTIONS") : "";
  setenv("ASAN_OPTIONS", (options + ":log_path=" + tree("/temp/crash").string()).c_str(), 1);
  learn_with_plot("YES, PLOTMENU");
  setenv("ASAN_OPTIONS", options.c_str(), 1);
  const int ending = std::exchange(program, 0);
  output_of("xdotool search --name '^DrawingArea$' windowkill");
  EXPECT_TRUE(wait_for([&] { return ended(ending); }));
  EXPECT_EQ(tree.read("/temp/crash." + std::to_string(ending)), "");
  run("xstop");
}

TEST_F(PlotMenu, AMissingFirstPageIsToldAndThePlotStays) {
  learn_with_plot("YES, MISSING");
  read_error("MISSING.PAG");
  EXPECT_TRUE(hands.sees("plotWARP"));
}

TEST_F(PlotMenu, HiddenIconsAreShownByTheSetUpAndTheirBarForAPick) {
  then = "#GETCLICK %X , %Y , %Z , \"Click\"\nPLOT/SETUP; , , , , , , YES\n";
  learn_with_plot("NO, PLOTMENU", "MM, 5, 20, 150, 80");
  question("PlotReadHook");
  EXPECT_TRUE(hands.sees("plotESC"));
  EXPECT_FALSE(hands.sees("plotpageICON"));
  hands.press("DrawingArea");
  question("learn_entry");
  await_sight("plotpageICON");
  start_picking(kMarker);
  click(0, 0);
  await_drawn(",0,-1.0,-1.0)\n");
  EXPECT_THAT(drawn(), HasSubstr("MARKER(4,0.0,80.")) << "the top left corner";
}

}  // namespace
}  // namespace qt7::test
