// The plot language: its lines, its files, and where a painter puts things.
#include <gmock/gmock.h>

#include <cmath>

#include "qt7/foundation/error_codes.h"
#include "qt7/plot/language/clipping.h"
#include "qt7/plot/language/painter.h"
#include "qt7/plot/language/plot_file.h"
#include "qt7/plot/language/plot_fonts.h"
#include "qt7/plot/language/strokes.h"
#include "tests/support/private_tree.h"
#include "tests/support/recording_canvas.h"

namespace qt7::plot {
namespace {

using ::testing::ElementsAre;

std::string rewritten(std::string_view line, Dialect dialect = Dialect::kEngine) {
  const std::optional<Command> command = parse_line(line, dialect);
  return command ? line_of(*command).value() : "refused";
}

TEST(PlotLine, EveryCommandIsWrittenAsItWasRead) {
  for (const std::string line : {"VERSION(2)",
                                 "WINDOW(1,0.0,0.5,8.0,6.0)",
                                 "PLOTSETUP(0,1,1)",
                                 "PLOTSETUPSC(-1,0,1)",
                                 "M(1.0,-12.75)",
                                 "L(100.0,0.000001)",
                                 "C(4)",
                                 "SETLINESTYLE(2)",
                                 "SETLINEWIDTH(3)",
                                 "A(1.0,2.0,3.0,4.0,5.0,1)",
                                 "DRAWARC(1.0,2.0,3.0,4,5,0)",
                                 "E(1.0,2.0,3.0,4.0,5.0,6.0,0)",
                                 "P(1.0,2.0,3.0,4.0,5.0,6.0,7.0,8.0,9.0,2)",
                                 "B(1.0,2.0,3.0,4.0,1)",
                                 "VIEWBOX(1.0,2.0,3.0,4.0,0)",
                                 "S(1.0,2.0,\"a, (b)\")",
                                 "F(\"9x15\")",
                                 "MARKER(5,1.0,2.0,0,-1.0,3.0)",
                                 "BITMAP(1.0,2.0,3,4,\"/u/logo\")",
                                 "WARP(1.0,2.0,3)",
                                 "SCALERANGE(1.0,2.0,3.0,4.0)",
                                 "SCALE(1.0,2.0)",
                                 "SCALEPIX(1.0,2.0)",
                                 "SETOFFSET(1.0,2.0)",
                                 "SETDATAOFFSET(1.0,2.0)",
                                 "SETCLIP(1.0,2.0,3.0,4.0)",
                                 ""})
    EXPECT_EQ(rewritten(line + "\n"), line + "\n");
}

TEST(PlotLine, OtherSpellingsAreAccepted) {
  EXPECT_EQ(rewritten(" MOVETO ( .5 ,\t-2. )"), "M(0.5,-2.0)\n");
  EXPECT_EQ(rewritten("FONT(Courier)\r\n"), "F(\"Courier\")\n");
  EXPECT_EQ(rewritten("F(IDENTIFIER)"), "F(\"IDENTIFIER\")\n");
  EXPECT_EQ(rewritten(R"(S(0.0,0.0,"a\b"))"), "S(0.0,0.0,\"a\\b\")\n");
  EXPECT_EQ(rewritten(R"(S(0.0,0.0,"a\b\"c\"))", Dialect::kDriver), "S(0.0,0.0,\"ab'c\\\")\n");
}

TEST(PlotLine, BadLinesAreRefused) {
  for (const char* line :
       {"M(1,2)", "C(1.0)", "M(1.0)", "M(1.0,2.0,3.0)", "M(1.0,2.0) x", "m(1.0,2.0)", "M(1..0,2.0)",
        "M(-,2.0)", "M(1e3,2.0)", "F(9x15)", "F(SCALE)", "F(\"open)\n", "C(99999999999)",
        "M(1000000000000.0,0.0)", "SETFILLTYPE(1)", "SCALERANGE(1.0,1.0,0.0,5.0)", "(1.0,2.0)",
        "WINDOW(3,0.0,0.0,1.0,1.0)", "WINDOW(0,0.0,0.0,0.0,1.0)"})
    EXPECT_EQ(rewritten(line), "refused") << line;
}

TEST(PlotLine, NothingIsWrittenThatAReaderRefuses) {
  EXPECT_EQ(line_of(Text{-1e-9, 2.00000049, "\"a\"\tb\n"}), "S(0.0,2.0,\"'a' b \")\n");
  EXPECT_EQ(line_of(Font{std::string(300, 'x')}), "F(\"" + std::string(199, 'x') + "\")\n");
  for (const Command& command : std::vector<Command>{Move{NAN, 0}, Move{0, 1e12}, Line{-1e11, 0},
                                                     ScaleToRange{0, 1e-8, 0, 1}})
    EXPECT_EQ(line_of(command), std::nullopt);
}

TEST(PlotFile, AReaderSaysWhichLineIsWrong) {
  const test::PrivateTree tree;
  tree.write("/u/tmp/plot", "C(1)\n\nM(1,2)\n");
  Reader reader;
  Command command;
  ASSERT_EQ(reader.open("/u/tmp/plot"), kOk);
  EXPECT_THAT((std::array{reader.next(command), reader.next(command), reader.next(command)}),
              ElementsAre(kOk, kOk, kErrSyntax));
  EXPECT_EQ(reader.line_number(), 3);
  EXPECT_EQ(reader.next(command), kErrEndOfFile);
  ASSERT_EQ(reader.open("/u/tmp"), kOk);
  EXPECT_EQ(reader.next(command), kErrRead);
}

TEST(PlotTransform, PlacesPointsAndFindsThemAgain) {
  Transform transform;
  transform.set_dots_per_mm({3, 3});
  transform.bottom_row = 601;
  EXPECT_EQ(transform.dot({10, 10}), (Dot{30, 571}));
  transform.data_offset = {5, 6}, transform.scale = {2, 4}, transform.offset = {1, 2};
  EXPECT_EQ(transform.dot({10, 10}), (Dot{33, 547}));
  EXPECT_EQ(transform.point({33, 547}), (Point{10, 10}));
  transform.unit = kPixels;
  EXPECT_EQ(transform.dot({10, 10}), (Dot{11, 18}));
  EXPECT_EQ(dround(-2.5), -3);
}

TEST(PlotPainter, CornersAndSizesFollowUnitAndScale) {
  const struct {
    std::vector<const char*> lines;
    const char* drawn;
  } cases[] = {
      {{"B(10.0,20.0,30.0,5.0,1)"}, "filled box 20 50 60 10\n"},
      {{"SETCLIP(10.0,20.0,30.0,5.0)"}, "clip 20 50 61 11\n"},
      {{"WINDOW(2,0.0,0.0,9.0,9.0)", "SETCLIP(100.0,50.0,200.0,100.0)"}, "clip 100 50 201 101\n"},
      {{"A(20.0,20.0,5.0,10.0,90.0,0)"}, "arc 30 50 20 20 from 10 over 90\n"},
      {{"SCALE(-1.0,1.0)", "A(-20.0,20.0,5.0,10.0,90.0,0)"}, "arc 30 50 20 20 from 170 over -90\n"},
      {{"SCALE(2.0,2.0)", "MARKER(6,5.0,5.0,0,-1.0,-1.0)"}, "line 16 80 24 80\nline 20 84 20 76\n"},
      {{"SCALE(2.0,2.0)", "MARKER(2,5.0,5.0,1,4.0,2.0)"}, "line 12 84 20 80\nline 20 80 28 84\n"},
      {{"WINDOW(2,0.0,0.0,9.0,9.0)", "MARKER(2,50.0,50.0,0,8.0,4.0)"},  // a caret there too
       "line 46 52 50 50\nline 50 50 54 52\n"},
  };
  for (const auto& [lines, drawn] : cases) {
    test::RecordingCanvas canvas;
    Painter painter;
    painter.canvas = &canvas;
    painter.transform.set_dots_per_mm({2, 2});
    painter.transform.bottom_row = 100;
    for (const char* line : lines) painter.paint(parse_line(line).value());
    EXPECT_EQ(canvas.drawn, drawn) << lines.back();
  }
}

TEST(PlotStrokes, AnEntityArcFollowsItsNormal) {
  const Stroke through_zero = entity_arc_stroke({0, 0, 0, 10, 350, 10, 0, 0, 1, kViewXY});
  ASSERT_EQ(through_zero.size(), 21u);
  EXPECT_NEAR(through_zero[10].x, 10, 1e-9);
  EXPECT_EQ(entity_arc_stroke({0, 0, 0, 10, 5, 5.5, 0, 0, 1, kViewXY}).size(), 2u);
  // Around the world's x axis, the entity's x is the world's y and its y the world's z.
  const Point end = entity_arc_stroke({1, 2, 3, 10, 0, 90, 1, 0, 0, kViewYZ}).back();
  EXPECT_NEAR(end.x, 1, 1e-9);
  EXPECT_NEAR(end.y, 12, 1e-9);
  EXPECT_EQ(TKdx3_arb_axis({0, 0, -1}).x, (Triple{-1, 0, 0}));
}

TEST(PlotClipping, HugeShapesKeepTheirCourseInsideTheArea) {
  const DotBox area = {0, 0, 100, 100};
  Dot from = {-1e9, -5e8}, to = {1e9, 5e8}, beside = {-5, 1e9};
  EXPECT_FALSE(clip_line(area, from, beside));
  ASSERT_TRUE(clip_line(area, from, to));
  EXPECT_NEAR(to.y, 50, 1e-3);
  // The top of a circle of 10 million dots runs along row 50.
  const std::vector<Dot> chords = arc_chords(area, {50 - 1e7, 50, 2e7, 2e7}, 10, 360);
  EXPECT_LT(chords.size(), 100u);
  const std::vector<Dot> disc = clip_polygon(area, chords);
  ASSERT_GE(disc.size(), 4u);
  EXPECT_NEAR(std::ranges::min(disc, {}, &Dot::y).y, 50, 0.3);
}

TEST(PlotFonts, NamesFindTheirEntries) {
  const test::PrivateTree tree;
  tree.write("/u/qt7/def_data/misc/eplotfonts", "! comment\nfirst\nsecond\n");
  ClosePlotFonts();
  const std::pair<const char*, int> cases[] = {{"F18B", 10},  {"18B", 10},  {"9X15", 4},
                                               {"F9X15", 4},  {"F9x15", 0}, {"-*-a-", 24},
                                               {"-*-b-", 25}, {"-*-a-", 24}};
  for (const auto& [name, entry] : cases) EXPECT_EQ(GetPFIindex(name), entry) << name;
  EXPECT_EQ(x_font_name(1), "second");
  EXPECT_THAT(x_font_name(2), ::testing::HasSubstr("courier"));
  ClosePlotFonts();
}

}  // namespace
}  // namespace qt7::plot
