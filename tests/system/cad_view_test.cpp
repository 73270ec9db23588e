// The CAD model in the real plot window.
#include <gmock/gmock.h>

#include <fstream>

#include "qt7/foundation/text/format_text.h"
#include "tests/support/pictures.h"
#include "tests/support/source_text.h"
#include "tests/system/machine_in_window.h"

namespace qt7::test {
namespace {

class CadView : public OperatorAtWindow {
 protected:
  CadView() { start_window(0x2); }  // at the desk

  // In hundredths of the picture, from its upper left corner.
  static void point_at(int across, int down, const char* then = "") {
    const std::string command = format_text(
        "eval $(xdotool search --name '^DrawingArea$' getwindowgeometry --shell) && xdotool "
        "mousemove --window $WINDOW $((WIDTH * %d / 100)) $((HEIGHT * %d / 100)) %s",
        across, down, then);
    ASSERT_EQ(std::system(command.c_str()), 0);
  }
};

TEST_F(CadView, ThePlateIsMeasuredFromItsModelAndItsBoreIsPickedScreenshot) {
  const std::string example = source_text("examples/cad_plate.txt");
  execute(example.substr(0, example.find("PROGRAM/PAUSE")) + R"(
R = CADMAN/PICK; "Nothing yet", , 4, NONE
FILE/WRITE; SCREEN, "not here"
NONE = CADVIEW/ORTH; XY
CADMAN/LAYER; NOMINAL
R = CADMAN/PICK; "Click a bore", , 4
FILE/WRITE; SCREEN, "picked %s, found %.1f", R.CADSEL, `B.X
)");
  question("PlotReadHook");
  picture("cad-oblique");
  EXPECT_TRUE(hands.press("plotOK"));
  question("PlotReadHook");
  point_at(50, 50);
  picture("cad-pick");
  read_it();
  point_at(51, 50, "click 1");
  EXPECT_EQ(next_state(), kIsIdle);
  await_text("picked 'B, found 60.0");
  EXPECT_THAT(written, testing::Not(testing::HasSubstr("not here")));
}

class CadAtMachine : public MachineInWindow {};

TEST_F(CadAtMachine, TheExampleIsMeasuredWithTheMarkerOnTheProbeScreenshot) {
  start_with_part(source_text("examples/cad_plate.part"));
  const std::string example = source_text("examples/cad_plate.txt");
  execute(example.substr(0, example.find("PROGRAM/PAUSE")) + R"(
CADVIEW/ORTH; XY
MOVE/PROBE; 30, 40, 10
CADMAN/PROMPT; NO, "Off by %.3f", `B.X-'B.X
PROGRAM/PAUSE; "Done"
)");
  question("PauseScreen");
  EXPECT_THAT(written, testing::HasSubstr("The bore is 0.011 larger than drawn"));
  picture("cad-marker");
  EXPECT_TRUE(hands.press("xpauseOK"));
  EXPECT_EQ(next_state(), kIsIdle);
}

}  // namespace
}  // namespace qt7::test
