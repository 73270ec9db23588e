// The plot engine: what reaches the file and the window, replays, picks and the window's place.
#include <gmock/gmock.h>

#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/plot/engine/picking.h"
#include "qt7/plot/engine/window_place.h"
#include "tests/plot/paper_screen.h"
#include "tests/support/private_tree.h"

namespace qt7::plot {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

constexpr Window kInPixels = {kPixels, 0, 0, 400, 300};
constexpr const char *kFile = "/temp/plot", *kOther = "/temp/other";

class PlotEngine : public testing::Test {
 protected:
  void open(int device = kScreenDevice) { ASSERT_EQ(plot.open({kInPixels, device, kFile}), kOk); }
  std::string file() const { return tree.read(kFile); }
  const std::string& drawn() const { return screen.window->picture.drawn; }

  test::PrivateTree tree;
  test::PaperScreen screen;
  int32_t writing = 1;
  Engine plot{screen, writing};
};

TEST_F(PlotEngine, ARefusedOpeningLeavesTheFileAsItWas) {
  tree.write(kFile, "kept");
  for (const Window& window : {Window{kPixels, 0, 0, 0, 10}, Window{kPixels, 0, 0, 40000, 10},
                               Window{kInches, 0, 0, 10, 1000}, Window{kPixels, NAN, 0, 10, 10}})
    EXPECT_EQ(plot.open({window, kScreenDevice, kFile}), kErrArgumentsNeeded);
  EXPECT_EQ(plot.open({kInPixels, kScreenDevice, "/temp/none/plot"}), kErrOpen);
  EXPECT_FALSE(screen.window);
  ASSERT_EQ(plot.open({kInPixels}), kOk);
  EXPECT_EQ(plot.open({kInPixels, kFirstPrinterDevice, kFile}), kErrOpenAlready);
  EXPECT_EQ(plot.close(false), kOk);
  screen.size.reset();
  EXPECT_EQ(plot.open({kInPixels, kScreenDevice, kFile}), kErrNotOpen);
  EXPECT_EQ(file(), "kept");
}

TEST_F(PlotEngine, AFullDiskIsToldWhenClosingAndBeforePrinting) {
  ASSERT_EQ(plot.open({kInPixels, kFirstPrinterDevice, "/dev/full"}), kOk);
  EXPECT_TRUE(plot.lost_lines_of("/dev/full"));
  EXPECT_EQ(plot.close(false), kErrWrite);
  EXPECT_TRUE(plot.lost_lines_of("/dev/full"));
  open(kFirstPrinterDevice);
  EXPECT_EQ(plot.close(false), kOk);
}

TEST_F(PlotEngine, APenChosenWhileWritingIsOffIsWrittenBeforeItIsUsed) {
  open();
  writing = 0;
  plot.SetColor(99);
  plot.SetLineWidth(3);
  plot.LineTo(1, 1);
  writing = 1;
  plot.SetColor(8);  // the last colour without a colour file, and so no change
  plot.LineTo(2, 2);
  EXPECT_THAT(file(), EndsWith("C(1)\nC(8)\nSETLINEWIDTH(3)\nL(2.0,2.0)\n"));
}

TEST_F(PlotEngine, ANumberThatTheLanguageCannotHoldChangesNothing) {
  open();
  EXPECT_EQ(plot.draw(Scale{1e13, 1}), kErrArgumentsNeeded);
  EXPECT_EQ(plot.ViewPort({0, 0, 10, 10}, {0, 1e-12, 0, 1}, 1, 1), kErrArgumentsNeeded);
  EXPECT_THAT(file(), EndsWith("C(1)\n"));
  EXPECT_EQ(plot.state().transform.scale, (Point{1, 1}));
}

TEST_F(PlotEngine, AFaultyFileIsDrawnUpToItsBadLineAndTheStateIsPutBack) {
  tree.write(kOther, "SCALE(5.0,5.0)\nL(1.0,1.0)\nM(1,2)\nL(9.0,9.0)\n");
  open();
  plot.ScalePlot(2, 2);
  plot.SetOffsets(10, 20);
  EXPECT_EQ(plot.PlotFile(kOther, false, false, KeepState::kAlways), kErrSyntax);
  EXPECT_EQ(plot.bad_line(), 3);
  plot.LineTo(1, 1);
  EXPECT_EQ(drawn(), "line 10 20 15 25\nclip 0 0 401 301\nline 10 20 12 22\n");
  EXPECT_THAT(file(), testing::Not(HasSubstr("5.0")));
}

TEST_F(PlotEngine, TheFileBeingWrittenIsNotAddedToItselfUnderAnyName) {
  open();
  std::filesystem::create_hard_link(tree(kFile), tree(kOther));
  EXPECT_EQ(plot.PlotFile(kOther, true, false, KeepState::kNever), kErrPlotBeingWritten);
  EXPECT_EQ(plot.PlotFileAdd(kOther, true, false, false, {}), kErrPlotBeingWritten);
  EXPECT_EQ(plot.PlotFileAdd("/temp", true, false, false, {}), kErrRead);
}

TEST_F(PlotEngine, AReplayOpensItsWindowAndCanBeContinued) {
  tree.write(kFile, "WINDOW(2,5.0,6.0,100.0,50.0)\n\nC(-4)\nL(1.0,1.0)");
  EXPECT_EQ(plot.PlotFile(kFile, true, true, KeepState::kWithFile), kOk);
  EXPECT_FALSE(plot.is_open());
  EXPECT_EQ(plot.PlotFile(kFile, true, false, KeepState::kWithFile), kOk);
  EXPECT_EQ(screen.window->place, (DotBox{5, 6, 101, 51}));
  plot.LineTo(2, 2);
  EXPECT_THAT(file(), EndsWith("L(1.0,1.0)\nC(0)\nSETLINESTYLE(0)\nSETLINEWIDTH(1)\nL(2.0,2.0)\n"));
}

TEST_F(PlotEngine, AnAddedFileIsShiftedAndTheShiftIsTakenBack) {
  tree.write(kOther, "M(0.0,0.0)\nL(1.0,1.0)\n");
  open();
  EXPECT_EQ(plot.PlotFileAdd(kOther, true, false, false, {10, 20}), kOk);
  EXPECT_THAT(drawn(), testing::StartsWith("line 10 20 11 21\n"));
  EXPECT_EQ(plot.state().transform.offset, Point());
}

TEST_F(PlotEngine, PaperShowsWhatTheWindowShows) {
  tree.write(kOther, "SCALE(0.5,0.5)\nL(1.0,1.0)\n");
  for (const int device : {kScreenDevice, kFirstPrinterDevice}) {
    open(device);
    EXPECT_EQ(plot.PlotFileAdd(kOther, false, true, true, {10, 20}), kOk);
    plot.LineTo(2, 2);
    EXPECT_THAT(file(), EndsWith("SETOFFSET(10.0,20.0)\nSCALE(0.5,0.5)\nL(1.0,1.0)\nL(2.0,2.0)\n"));
    EXPECT_EQ(plot.close(true), kOk);
  }
  // Not added, but what is drawn later has its scale.
  open();
  EXPECT_EQ(plot.PlotFile(kOther, false, false, KeepState::kNever), kOk);
  plot.LineTo(2, 2);
  EXPECT_THAT(file(), HasSubstr("\nSCALE(0.5,0.5)\n"));
  EXPECT_THAT(file(), testing::Not(HasSubstr("L(1.0,1.0)")));
}

TEST_F(PlotEngine, TheFileFollowsAnAddedPlotIntoItsUnitAndBack) {
  tree.write(kOther, "WINDOW(1,0.0,0.0,2.0,2.0)\nL(1.0,1.0)\n");
  open(kFirstPrinterDevice);
  EXPECT_EQ(plot.PlotFile(kOther, true, false, KeepState::kWithFile), kOk);
  EXPECT_THAT(file(), HasSubstr("WINDOW(1,0.0,0.0,400.0,300.0)\nL(1.0,1.0)\n"
                                "WINDOW(2,0.0,0.0,400.0,300.0)\nSCALE(1.0,1.0)\n"));
}

TEST_F(PlotEngine, TheCursorGoesWhereItWasDrawnAndNeverReachesTheFile) {
  open();
  plot.DrawCursor({kDot, 5, 5, 0, -1, -1});
  plot.SetOffsets(100, 100);
  plot.DrawCursor({-kDisc, 0, 0, 0, -1, -1});
  plot.DrawCursor({0, 0, 0, 0, -1, -1});
  EXPECT_EQ(drawn(), "line 5 5 5 5\nline 5 5 5 5\n");
  EXPECT_THAT(file(), EndsWith("C(1)\nSETOFFSET(100.0,100.0)\n"));
}

TEST_F(PlotEngine, PicksShowWhereThePointerIs) {
  const ViewMapping as_it_is = [](const Triple& point) { return point; };
  const FeatureFinder find = [](const Triple& at, bool) { return at[0] < 50 ? "fLEFT" : "fRIGHT"; };
  Triple position;
  EXPECT_EQ(GetButtonEvent(plot, {}, as_it_is, position), kErrNotOpen);
  open();
  plot.ScalePlot(4, 0);
  EXPECT_EQ(GetButtonEvent(plot, {}, as_it_is, position), kErrDivision);
  plot.ScalePlot(4, 4);
  test::NotedWindow& window = *screen.window;
  window.answer = kErrAborted;
  window.pointer_path = {{{6, 292}, false}, {{8, 292}, false}, {{310, 105}, true}};

  EXPECT_EQ(GetButtonEvent(plot, {ReadOut::kInPlot, {}, 2}, as_it_is, position), kOk);
  EXPECT_THAT(std::exchange(window.shown, ""), testing::StartsWith("[1.50, 2.25, 0.00 ]"));
  EXPECT_EQ(position, (Triple{77.5, 49, 0}));

  EXPECT_EQ(BWGetButtonFeature(plot, false, as_it_is, find), kOk);
  EXPECT_EQ(std::exchange(window.shown, ""), "<LEFT ><RIGHT >");

  EXPECT_EQ(GetButtonList(plot, {0, 0}, -1, "Pick", as_it_is, find), kErrAborted);
  EXPECT_THAT(window.shown, EndsWith("[Pick][Current: fRIGHT][77, 49 ]"));
  EXPECT_EQ(GetButtonList(plot, {75, 25}, 0, "Pick", as_it_is, find), kOk);  // on the read-out
}

TEST(PlotWindowPlace, ItIsParkedAndComesBack) {
  WindowPlace place({100, 80, 300, 200}, {800, 600}, 1);
  EXPECT_EQ(place.MoveDraw({100, 80}), (Dot{775, 0}));
  EXPECT_EQ(place.MoveDraw({775, 0}), (Dot{775, 0}));
  EXPECT_EQ(place.MoveDrawBack({775, 0}), (Dot{100, 80}));
  EXPECT_EQ(place.MovePlotWindow({1000, 1000}), (Dot{750, 550}));
  EXPECT_EQ(place.whole_on_screen({750, 550}), (Dot{100, 80}));
  EXPECT_EQ(place.MoveDrawToggle({775, 0}), (Dot{0, 0}));
  EXPECT_EQ(place.MoveDrawToggle({4, 22}), (Dot{775, 0}));
}

}  // namespace
}  // namespace qt7::plot
