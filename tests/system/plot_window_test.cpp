// Part programs draw into the plot window, and the operator answers it.
#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "tests/support/build_tree.h"
#include "tests/support/pictures.h"
#include "tests/system/operator_at_window.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int32_t kAtDesk = 0x2;
constexpr const char* kOpen = "PLOT/OPEN; PIXEL, 20, 30, 400, 300, , SCREEN, YES\n";

class PlotWindow : public OperatorAtWindow {
 protected:
  // Whether each dot of a saved picture is set, row by row.
  std::vector<std::string> saved_picture(const std::string& name, std::size_t width) const {
    const std::string text = tree.read("/u/qt7/usr_data/icon/" + name);
    std::vector<std::string> rows;
    for (auto at = text.find("0x"); at != text.npos; at = text.find("0x", at + 1)) {
      if (rows.empty() || rows.back().size() >= width) rows.emplace_back();
      const int byte = std::stoi(text.substr(at, 4), nullptr, 16);
      for (int bit = 0; bit < 8; ++bit) rows.back() += byte >> bit & 1 ? '#' : '.';
    }
    return rows;
  }
};

TEST_F(PlotWindow, ShapesShowInsideTheirViewPortOnlyHoweverFarTheyReach) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/icon"));
  start_window(kAtDesk);
  execute(std::string(kOpen) +
          "PLOT/VIEWPORT; 100, 50, 200, 100, 0, 200, 0, 100\n"
          "PLOT/MOVETO; -1000000, 20\nPLOT/LINETO; 1000000, 20\n"
          "PLOT/CIRCLE; 100, 1000090, 1000000, YES\n"
          "PLOT/SAVEBITMAP; SEEN, -100, -50, 400, 300\nPLOT/CLOSE;\n");
  answer("CloseDraw", "plotOK");
  EXPECT_EQ(next_state(), kIsIdle);
  const std::vector<std::string> rows = saved_picture("SEEN", 400);
  ASSERT_EQ(rows.size(), 300u);
  const std::string empty(400, '.'), across = std::string(empty).replace(100, 201, 201, '#');
  for (int y = 0; y < 300; ++y)
    EXPECT_EQ(rows[y], y == 70 || (y >= 140 && y <= 150) ? across : empty) << "row " << y;
}

TEST_F(PlotWindow, APictureIsDrawnAsItWasSavedAndTheCursorLeavesNoTrace) {
  std::filesystem::create_directories(tree("/u/qt7/usr_data/icon"));
  start_window(kAtDesk);
  execute(
      "PLOT/OPEN; PIXEL, 0, 0, 100, 100\nPLOT/COLOR; RED\nPLOT/BOX; 1, 0, 3, 2, YES\n"
      "PLOT/CIRCLE; 6, 1, 0.2, YES\nPLOT/CIRCLE; 7, 1, 0.4, YES\n"
      "PLOT/CURSOR; 2, 1, X\nPLOT/CURSOR; 50, 50, PLUS\nPLOT/SAVEBITMAP; FIRST, 0, 0, 8, 3\n"
      "PLOT/VIEWPORT; 0, 0, 10, 10, 0, 10, 0, 10\nPLOT/BITMAP; FIRST, 22, 71, BLUE, WHITE\n"
      "PLOT/SAVEBITMAP; SECOND, 20, 70, 8, 3\nPLOT/SAVEBITMAP; NONE, 200, 0\n");
  expect_to_stop_with(kErrWrite);
  EXPECT_THAT(saved_picture("FIRST", 8), ElementsAre(".###....", ".###..##", "........"));
  EXPECT_THAT(saved_picture("SECOND", 8), ElementsAre("........", "...###..", "...###.."));
}

TEST_F(PlotWindow, AClickIsStoredAndEscapeEndsTheProgramScreenshot) {
  start_window(kAtDesk);
  execute(
      std::string(kOpen) +
      "PLOT/COLOR; BLUE\nPLOT/CIRCLE; 200, 150, 100\nPLOT/STRING; 10, 20, \"Click the centre\"\n"
      "PLOT/WARP; 180, 140, 0\nAT = PLOT/CLICK; 10, 270, 1\n"
      "FILE/WRITE; SCREEN, \"at %.0f %.0f\", AT.X, AT.Y\nAT = PLOT/CLICK;\n"
      "FILE/WRITE; SCREEN, \"done at %.0f %.0f\", AT.X, AT.Y\n"
      "PLOT/CLOSE;\nFILE/WRITE; SCREEN, \"went on\"\n");
  question("PlotReadHook");
  picture("plot-click");
  EXPECT_TRUE(hands.press("DrawingArea"));
  question("PlotReadHook");
  EXPECT_THAT(written, HasSubstr("at 10 291"));  // 10, 10 from the top; y is mirrored
  // It is the jog box's DONE, and takes the place where the pointer rests.
  EXPECT_TRUE(hands.strike_key("plotESC", "Escape"));
  question("CloseDraw");
  EXPECT_THAT(written, HasSubstr("done at 180 161"));
  picture("plot-wait");
  EXPECT_TRUE(hands.press("plotESC"));
  expect_to_stop_with(kErrAborted);
  EXPECT_FALSE(hands.sees("DrawingArea"));
  EXPECT_FALSE(asks_again());
  EXPECT_THAT(written, testing::Not(HasSubstr("went on")));
}

TEST_F(PlotWindow, AProgramThatIsStoppedWhileThePlotWaitsTakesItsWindowAlong) {
  start_window(kAtDesk);
  for (const auto& [line, wait] :
       {std::pair{"AT = PLOT/CLICK;\n", "PlotReadHook"}, std::pair{"PLOT/CLOSE;\n", "CloseDraw"},
        std::pair{"ENDOF/PROGRAM;\n", "CloseDraw"}}) {
    execute(kOpen + std::string(line));
    question(wait);
    send(pass_through(program, kTerminateProgram));
    while (next_state() != kIsIdle && !HasFailure()) {
    }
    EXPECT_TRUE(wait_for([&] { return !hands.sees("DrawingArea"); })) << line;
  }
}

TEST_F(PlotWindow, TheExampleShowsThreeFormPlotsScreenshot) {
  const auto example = [](const char* extension) {
    std::ostringstream text;
    text << std::ifstream(source_path("examples/form_plots") + extension).rdbuf();
    return text.str();
  };
  start_machine(example(".part"));
  start_window(0);
  execute(example(".txt"));
  for (const char* name : {"roundness", "flatness", "straightness"}) {
    question("CloseDraw");
    picture(std::string("plot-") + name);
    EXPECT_TRUE(hands.press("plotOK"));
  }
  EXPECT_EQ(next_state(), kIsIdle);
}

TEST_F(PlotWindow, AManualMeasurementPromptsInTheBarOfAPlotWithAMenuScreenshot) {
  start_machine("");
  start_window(0);
  execute(
      "PLOT/OPEN; PIXEL, 300, 30, 480, 100, , SCREEN, NO, YES, PAGE\nPLOT/MARKER; 50, 50, STAR\n"
      "HOLE = GEOM/CIRCLE; XY_PLANE\nMANUAL/HITS; 4\nDONE/;\n");
  question("MeasureScreen");
  picture("plot-bar");
  EXPECT_TRUE(hands.sees("Prompt"));
  EXPECT_TRUE(hands.sees("plotWARP"));
  EXPECT_FALSE(hands.sees("plotOK"));
}

}  // namespace
}  // namespace qt7::test
