// A drawing is added to the plot window, and the operator picks its features there.
#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "tests/support/pictures.h"
#include "tests/system/operator_at_window.h"
#include "tests/translate/translator_run.h"

namespace qt7::test {
namespace {

// With its margins the drawing is 200 wide and 100 high, so it is plotted at half its size.
class DrawingInWindow : public OperatorAtWindow {
 protected:
  DrawingInWindow() {
    install("dxfxlate", "/u/qt7/xeq/dxfxlate");
    for (const std::string folder : {"cad", "plot", "info"})
      std::filesystem::create_directories(tree("/u/qt7/part/PLATE/" + folder));
    tree.write("/u/qt7/part/PLATE/cad/A.DXF",
               drawing_of("0 LINE|10 -46.825|11 146.825|0 CIRCLE|10 20|20 50|40 20|"
                          "0 ARC|10 100|20 40|40 30|50 0|51 180|0 TEXT|10 -40|20 80|1 Plate"));
    start_window(0x2);  // at the desk
  }

  // At a point of the drawing, with the display's own pointer. The window is 150 by 90 mm.
  static void click(double x, double y) {
    const double across_mm = (x + 50) / 2 + 20, up_mm = (y + 3.175) / 2 + 10;
    const std::string command = format_text(
        "eval $(xdotool search --name '^DrawingArea$' getwindowgeometry --shell) && xdotool "
        "mousemove --window $WINDOW $((WIDTH * %.0f / 1500)) $((HEIGHT * %.0f / 900)) click 1",
        10 * across_mm, 10 * (90 - up_mm));
    ASSERT_EQ(std::system(command.c_str()), 0);
  }
};

constexpr const char* kAddAndPick =
    "DXF/TOPLOT; A.DXF, PIC, YES, 20, 10, 100, 60, , F9X15, BLUE\n"
    "GOT = DXF/PICK; -50, 95, 1, \"Click here to end\", 3, 0, PIC\n";

TEST_F(DrawingInWindow, FeaturesArePickedWhereTheyAreDrawnScreenshot) {
  execute("PLOT/OPEN; MM, 5, 5, 150, 90, PAPER, SCREEN, YES\n" + std::string(kAddAndPick) +
          "PLOT/MARKER; 20, 50, STAR\nFILE/WRITE; SCREEN, \"got %.0f %s %s\", GOT[0], GOT[1], "
          "GOT[2]\nPLOT/CLOSE;\n");
  question("PlotReadHook");
  read_it();
  click(20, 50);
  click(100, 70);
  click(100, 10);  // where the arc's other half would be
  click(0, 1);
  click(40, 50);  // the circle again
  picture("drawing-pick");
  click(-45, 100);
  question("CloseDraw");
  EXPECT_THAT(written, testing::HasSubstr("got 2 ARC1 CLIN1"));
  EXPECT_THAT(
      tree.read("/u/qt7/part/PLATE/plot/PAPER"),
      testing::ContainsRegex("SCALE\\(0.5,0.5\\)\n(.*\n)*L\\(146.825,0.0\\)\n(.*\n)*MARKER"));
  EXPECT_TRUE(hands.press("plotOK"));
  EXPECT_EQ(next_state(), kIsIdle);

  // Without an open plot the drawing brings its own window.
  execute(std::string(kAddAndPick) + "FILE/WRITE; SCREEN, \"then %.0f\", GOT[0]\n");
  question("PlotReadHook");
  EXPECT_TRUE(hands.press("DrawingArea"));  // in its corner, on the read-out
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("then 0");
}

}  // namespace
}  // namespace qt7::test
