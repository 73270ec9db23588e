// How fast macros run and their screens come up, and that asking leaves nothing behind.
#include <malloc.h>

#include <ctime>

#include "bench/timed.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/interpreter/run/request.h"
#include "tests/macro_windows/learn_window.h"

namespace qt7::test {
namespace {

using bench::timed;

void drawn() { XSync(toolkit().display, False); }

TEST_F(LearnWindow, Speed) {
  timed("QT7.MAC", 0.2, [] { run_macro("QT7.MAC", true, true, true); });
  begin();
  timed("a page", 0.1, [] { press("menu_B2"), drawn(); });
  const std::clock_t start = std::clock();
  timed("a million statements", 3, [] {
    run("#DOUBLE ~N = 0\n#AGAIN\n#SET %A , X + Y\n#DOUBLE ~N = ~N + 1\n#IF ~N < 250000 & %A = XY\n"
        "#GOTO AGAIN\n#ENDIF");
  });
  std::printf("  of the processor's time: %.0f ms\n",
              1000.0 * (std::clock() - start) / CLOCKS_PER_SEC);

  const char* asking =
      "#INPUT\n#KEYIN %A , A\n#SELECT %B , B , X , Y\n#RECALL %C , C , ALL\n#ENDINPUT";
  timed("an input screen", 0.1, [&] { run(asking), drawn(); });
  press("aOK");
  for (int asked = 1; asked <= 1000; ++asked) {
    run(asking), press("aOK");
    if (asked == 10 || asked == 500 || asked == 1000)
      std::printf("after %4d macros that ask: %zu kB in use\n", asked, mallinfo2().uordblks / 1024);
  }

  for (int i = 0; i < 10000; ++i) {
    gm->line = format_text("P%d = DEFINE/POINT; 1, 2, 3", i);
    ASSERT_EQ(GuiInter(kParseLine | kExecute | kCallHandler), 0);
  }
  timed("a list of 10,000 names", 0.3, [&] { run(asking), drawn(); });
  EXPECT_EQ(p_ListItemCount(part("aRECALL")), 10000);
  EXPECT_TRUE(popups.empty());
}

TEST_F(LearnWindow, SpeedOfResults) {
  run("B = DEFINE/CIRCLE; 1, 2, 3, 0, 0, 1, 8\nREPORT/GLOBAL; ,,,, XYZD,, TOLERANCE");
  timed("the results screen", 0.1, [] { run("MACRO/REPORT; B"), drawn(); });
  timed("the preview after a change", 0.05, [] { press("resFILENAME1"), drawn(); });
  timed("the tolerance screen", 0.1, [] { press("resNOMINAL"), drawn(); });
  timed("the preview after new tolerances", 0.05, [] { press("tolOK"), drawn(); });
  press("resOUTPUT0"), press("resOUTPUT1"), press("resOK");
  for (int opened = 1; opened <= 1000; ++opened) {
    run("MACRO/REPORT; B");
    for (const char* button : {"resNOMINAL", "tolOK", "resAXES0", "menuOK", "resOK"}) press(button);
    if (opened == 10 || opened == 500 || opened == 1000)
      std::printf("after %4d results screens: %zu kB in use\n", opened,
                  mallinfo2().uordblks / 1024);
  }
  EXPECT_TRUE(popups.empty());
}

TEST_F(AllLearnScreens, SpeedOfArguments) {
  const auto open = [](int32_t option) { open_arguments(cmd::kGeom, option, "manage"); };
  timed("the argument screen", 0.05, [&] { open(op::kGeomPlane), drawn(); });
  timed("the argument screen of another option", 0.05, [&] { open(op::kGeomCone), drawn(); });
  const std::clock_t start = std::clock();
  for (int opened = 1; opened <= 1000; ++opened) {
    open(opened % 2 ? op::kGeomCircle : op::kGeomPlane), press("argESC");
    if (opened == 10 || opened == 500 || opened == 1000)
      std::printf("after %4d argument screens: %zu kB in use\n", opened,
                  mallinfo2().uordblks / 1024);
  }
  std::printf("  of the processor's time, each: %.1f ms\n",
              1.0 * (std::clock() - start) / CLOCKS_PER_SEC);
}

}  // namespace
}  // namespace qt7::test
