// What is drawn, and what is picked.
#include <random>

#include "qt7/cad/model/records.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/plot/report/print_requests.h"
#include "tests/cad/model_fixture.h"

namespace qt7::test {
namespace {

class View : public ModelTest {
 protected:
  NotedWindow& window = open_window();

  int count(const std::string& start) {
    const std::string text = drawn();
    return std::ranges::count_if(split_lines(text),
                                 [&](auto line) { return line.starts_with(start); });
  }
  // Of the window, in mm from its lower left corner.
  static plot::Point place_of(double x, double y) {
    const plot::Transform& transform = plot::current_plot().state().transform;
    return {(x - transform.data_offset.x) * transform.scale.x,
            (y - transform.data_offset.y) * transform.scale.y};
  }
  void clicks(std::vector<plot::Point> points) {
    window.pointer_path.clear();
    for (const plot::Point point : points)
      window.pointer_path.push_back({plot::current_plot().state().transform.dot(point), true});
  }
};

TEST_F(View, TheModelIsFittedIntoTheWindow) {
  const std::string fitted = "SETDATAOFFSET(-12.7,-12.7)\nSCALE(0.181818,0.181818)\n";
  lines("L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 1000, 500, 0\nCADMAN/REDRAW;");
  EXPECT_THAT(drawn(), HasSubstr(fitted + "M(0.0,0.0)\nC(1)\nL(1000.0,500.0)\n"));
  EXPECT_EQ(plot::current_plot().state().pen.colour, 1);  // not the background's
  lines("L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 0, 1000, 500\nCADVIEW/ORTH; YZ");
  EXPECT_THAT(drawn(), HasSubstr(fitted + "M(0.0,0.0)\nC(1)\nL(1000.0,500.0)\n"));
  lines("CADVIEW/ORTH; XY\nA = CAD/ARCV; SHOWN, , , , 500, 250, 0, 200, 0, 0, -1, 30, 120");
  EXPECT_THAT(drawn(), HasSubstr("A(500.0,250.0,100.0,60.0,90.0,0)"));

  lines("CADMAN/DELETE; *, BOTH\nL = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 10, 0, 0");
  EXPECT_THAT(redrawn(), HasSubstr("SETDATAOFFSET(-0.5,-2.75)\nSCALE(18.181818,18.181818)"));
  lines("L = CAD/POINT; SHOWN, , , , 5, 5, 0");
  EXPECT_THAT(redrawn(), HasSubstr("SETDATAOFFSET(-7.7,-7.7)\nSCALE(1.0,1.0)"));
}

TEST_F(View, InAll24ViewsTheFirstAxisRunsRightAndTheSecondUp) {
  lines("L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 1, 2, 3");
  for (const int right : {1, 2, 3, -1, -2, -3})
    for (const int up : {1, 2, 3, -1, -2, -3}) {
      if (std::abs(right) == std::abs(up)) continue;
      const auto axis = [](int n) {
        return format_text("%c%c", n < 0 ? '-' : '+', 'W' + std::abs(n));
      };
      lines("CADVIEW/ORTH; " + axis(right) + axis(up));
      EXPECT_THAT(drawn(), HasSubstr(format_text("L(%d.0,%d.0)", right, up)));
    }
  lines("CADVIEW/ORTH; XY\nCADVIEW/ROTATE; 90, X");
  EXPECT_THAT(drawn(), HasSubstr("L(1.0,3.0)"));
}

TEST_F(View, ViewCommandsFitFirstAndHiddenLayersFitLater) {
  ASSERT_EQ(read("LA = CADTABLE/LAYER; , , RED\nL = CAD/LINE2PTS; , LA, , , 0, 0, 0, 1000, 500, 0"),
            0);
  lines("CADVIEW/ZOOM; 3\nCADVIEW/ORIGIN; 1, 1, 1");
  EXPECT_EQ(count("L("), 0);
  lines("CADMAN/LAYER; ALL\nCADVIEW/ZOOM; 2\nCADMAN/PAN; 100, 0");
  EXPECT_THAT(drawn(), HasSubstr("SETDATAOFFSET(362.3,124.8)\nSCALE(0.363636,0.363636)"));
  lines("CADMAN/PAN;\nCADVIEW/ORIGIN; 1000, 500, 0");
  const plot::Point end = plot::current_plot().state().position, place = place_of(end.x, end.y);
  EXPECT_NEAR(place.x, 100, 1e-6);
  EXPECT_NEAR(place.y, 50, 1e-6);
}

TEST_F(View, TheOriginStaysInTheMiddleAndAPanMovesByWhatIsGiven) {
  lines(R"(F = CAD/PLANEV; HIDDEN, , , , 0, 0, 0, 0, 0, 1
           E = CAD/LINE2PTS; HIDDEN, , , , 7, 9, 11, 8, 9, 11
           L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 100, 50, 20
           CADVIEW/ORIGIN; 100, 50, 20)");
  const auto end_of_line = [] {
    const plot::Point end = plot::current_plot().state().position;
    return place_of(end.x, end.y);
  };
  const std::pair<const char*, bool> steps[] = {{"CADVIEW/ROTATE; 30, Z", false},
                                                {"CADVIEW/ROTATE; 50, X", false},
                                                {"CADVIEW/ZOOM; 2", false},
                                                {"CADVIEW/ROTATE; -70, Y", false},
                                                {"CADMAN/REDRAW;", true},
                                                {"CADMAN/ALIGN; F, E, E, YX-Z", true},
                                                {"CADVIEW/ORIGIN; 41, 93, -9", false}};
  for (const auto& [step, inch] : steps) {
    cv()->inch = inch;
    lines(step);
    EXPECT_NEAR(end_of_line().x, 100, 1e-6) << step;
    EXPECT_NEAR(end_of_line().y, 50, 1e-6) << step;
  }
  const double scale = plot::current_plot().state().transform.scale.x;
  lines("CADMAN/PAN; 3, 0, 4");
  const plot::Point moved = end_of_line();
  const Vec3 seen = cad::MapToView({3, 0, 4}, cad::kAsDirection);
  EXPECT_NEAR(moved.x, 100 - scale * seen[0], 1e-6);
  EXPECT_NEAR(moved.y, 50 - scale * seen[1], 1e-6);
}

TEST_F(View, AWindowThatIsOpenedAgainShowsTheFeaturesThatExist) {
  // A drawing may define its layers nowhere.
  ASSERT_EQ(read("L = CAD/LINE2PTS; , LA, , , 0, 0, 0, 10, 5, 0"), 0);
  lines("CADMAN/LAYER; ALL");
  EXPECT_EQ(count("L("), 1);
  for (const char* command :
       {"CADMAN/REDRAW;", "CADMAN/PAN;", "CADMAN/LAYER; ALL", "CADVIEW/ORTH; XY"}) {
    ASSERT_EQ(plot::CloseDraw(true), 0);
    tree.write("/u/tmp/cadplot", "");
    EXPECT_EQ(plot::current_plot().open({{plot::kMillimetres, 0, 0, 200, 100}}), 0);
    lines(command);
    EXPECT_EQ(count("L("), 1) << command;
  }
}

TEST_F(View, TheModelStaysAlignedWhenTheWindowCloses) {
  lines(R"(F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 1
           L = CAD/LINEV; , , , , 0, 0, 0, 0, 1, 0
           O = CAD/POINT; , , , , 10, 20, 5
           P = CAD/POINT; , , , , 60, 40, 0
           CADMAN/ALIGN; F, L, O, XYZ)");
  expect_values("'P.X=20 'P.Y=-50 'P.Z=-5");
  ASSERT_EQ(plot::CloseDraw(true), 0);
  expect_values("'P.X=20 'P.Y=-50 'P.Z=-5");
  const double origin[] = {1, 2, 3};
  ASSERT_EQ(cad::model().CadAlignTranslate(origin), 0);  // with the part's alignment
  expect_values("'P.X=19 'P.Y=-52 'P.Z=-8");
}

TEST_F(View, EachKindHasItsLines) {
  tree.write(kFolder + "W", "0 0 0\n1 0 0\n1 2 0\nend\n5 5 5\n");
  lines("DASH = CADTABLE/LINE; DASHED, 1, CIRCLE, NO, 4\nCADMAN/AXES;");
  const std::tuple<const char*, int, int> cases[] = {
      {"ARCV; SHOWN, , , , 0, 0, 0, 9, 0, 0.642788, 0.766044", 1, 60},
      {"ARCV; SHOWN, , DASH, , 0, 0, 0, 9, 0, 0.642788, 0.766044", 31, 30},
      {"ARCV; SHOWN, , , , 0, 0, 0, 9, 0, 1, 0, 359, 1", 1, 1},
      {"CYL2PTS; SHOWN, , , , 0, 0, 0, 9, 5, 0, 0", 6, 76},
      {"CONE2PTS; SHOWN, , , , 0, 0, 0, 9, 0, 0, 5, 4", 6, 364},
      {"CONEV; SHOWN, , , , 0, 0, 0, 60, 1, 0, 0", 1, 36},
      {"PLANEV; SHOWN, , , , 0, 0, 0, 0, 0, 0", 3, 13},
      {"POINTV; SHOWN, , DASH, , 0, 0, 0, 1, 0, 0", 8, 7},
      {"POLYLINE; SHOWN, , , , W", 1, 2},
      {"POLYLINE; SHOWN, , , , MISSING", 0, 0},
      {"SPHERE; SHOWN, , , , 0, 0, 0, 9", 0, 0}};
  for (const auto& [statement, moves, strokes] : cases) {
    lines(std::string("CADMAN/DELETE; *, BOTH\nX = CAD/") + statement);
    EXPECT_THAT(redrawn(), Not(HasSubstr("nan")));
    EXPECT_EQ(count("M("), moves) << statement;
    EXPECT_EQ(count("L("), strokes) << statement;
  }
}

TEST_F(View, ASymbolThatDoesNotFollowTheZoomKeepsTheSizeOfItsRing) {
  lines(R"(S = CADTABLE/LINE; SOLID, 1, CIRCLE, NO, 4
           L = CAD/LINE2PTS; SHOWN, , , , -50, 0, 0, -40, 0, 0
           P = CAD/POINT; SHOWN, , S, , 0, 0, 0)");
  const auto radius_on_screen = [&] {
    const std::string text = drawn();
    double right = 0;
    for (const std::string_view line : split_lines(text))
      if (line.starts_with("L(")) right = std::max(right, std::stod(std::string(line.substr(2))));
    return right * plot::current_plot().state().transform.scale.x;
  };
  (void)redrawn();
  const double before = radius_on_screen();
  EXPECT_GT(before, 0.5);
  lines("CADVIEW/ZOOM; 3");
  EXPECT_NEAR(radius_on_screen(), before, 1e-3);
}

TEST_F(View, LayersModesAndLabelsDecideWhatShows) {
  lines(R"(LA = CADTABLE/LAYER; , , RED
           N = CAD/LINE2PTS; , LA, , , 0, 0, 0, 10, 10, 0
           `M = CAD/LINE2PTS; , LA, , , 0, 0, 0, 20, 20, 0)");
  const std::pair<const char*, int> steps[] = {
      {"CADMAN/REDRAW;", 1},
      {"CADMAN/LAYER; LEAVE, LA, ALL", 2},
      {"CADMAN/FEATURE; LEAVE, YES, M, HIDDEN", 1},
      {"CADCH/DISPLAY; SHOWN, M\nCADMAN/AXES; , , 0, 0, 0, 5, RED, GREEN, BLUE", 5},
      {"CADMAN/AXES;\nCADCH/LAYER; NONE, N", 1},
      {"CADCH/LAYER; LA, N\nCADMAN/LAYER; NOMINAL\nCADMAN/FEATURE; LEAVE, YES", 2}};
  for (const auto& [step, shown] : steps) {
    lines(step);
    redrawn();
    EXPECT_EQ(count("L("), shown) << step;
  }
  EXPECT_EQ(run("CADCH/COLOR; BLUE, M"), kErrNoFeature);  // still only nominals are addressed
  lines("CADCH/COLOR; BLUE, N\nCADCH/RESETALL; COLOR, LA");
  expect_values("'N.COLOR=0");

  lines("CADNAME/SPECIFIC; NO, N, 1, 2, 0\nCADNAME/LAYER; LA, NO");
  EXPECT_THAT(drawn(), Not(HasSubstr("\"N\"")));
  lines("CADNAME/FEATURE; YES, N, INPLACE");
  EXPECT_THAT(drawn(), HasSubstr("(1.0,2.0,\"N\")"));
  lines("CADNAME/FEATURE; YES, N, YES");
  EXPECT_THAT(drawn(), HasSubstr("(5.0,5.0,\"N\")"));
}

TEST_F(View, TheLastPlotOfThisRunIsKeptAfterItsWindow) {
  lines("L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 10, 10, 0\nCADMAN/PRINT; NONE, FIRST");
  EXPECT_THAT(tree.read("/u/qt7/part/P/plot/FIRST"), HasSubstr("L(10.0,10.0)"));
  ASSERT_EQ(plot::CloseDraw(true), 0);
  lines("CADMAN/PRINT; NONE, COPY");
  EXPECT_EQ(tree.read("/u/qt7/part/P/plot/COPY"), drawn());
  std::string sent;
  use_print_service([&](const char*, int32_t code, std::string_view path, int device) {
    sent = format_text("%d %d %s", code, device, std::string(path).c_str());
    return kErrWrite;
  });
  EXPECT_EQ(run("CADMAN/PRINT; P2"), kErrWrite);
  use_print_service(send_to_server);
  EXPECT_EQ(sent, "56 8 /u/tmp/cadplot");
  cad::model().InitCadData();
  EXPECT_EQ(run("CADMAN/PRINT; NONE, COPY"), kErrNotOpen);
}

TEST_F(View, AStopIsNotLost) {
  lines("LA = CADTABLE/LAYER;\nL = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 10, 10, 0");
  const double place[] = {1, 2, 3}, near[] = {1, 2, 3.003};
  const cad::Changed at_desk(XdvName, kNoController);
  fakes().CheckForAction = [](const char*) { return kErrAborted; };
  EXPECT_EQ(run("CADMAN/SETUP; NO, NO, NO, ALL, , 60000"), kErrAborted);
  EXPECT_EQ(cad::model().FlyingProbe(place, false, false), 0);  // no alignment, no marker
  EXPECT_EQ(cad::model().CadAlignState(true), kErrAborted);
  const std::string before = drawn();
  EXPECT_EQ(cad::model().FlyingProbe(place, false, false), kErrAborted);
  EXPECT_EQ(cad::model().FlyingProbe(near, false, false), 0);
  EXPECT_EQ(drawn(), before);
}

TEST_F(View, RecordsMayHoldAnything) {
  lines("LA = CADTABLE/LAYER;");
  std::mt19937 random(7);
  for (int i = 0; i < 200; ++i) {
    std::array<uint8_t, sizeof(FeatureRec)> bytes;
    for (uint8_t& byte : bytes) byte = i % 2 ? random() : random() % 2 * 255;
    auto record = std::bit_cast<CadFeatureRec>(bytes);
    record.name = "pX" + std::to_string(i);
    record.id = cad_feature_id(59 + i % 16);
    record.comm_opt_num = cad::kStatements[random() % std::size(cad::kStatements)].code;
    record.block = "";
    record.display = kCadBoth;
    ASSERT_EQ(cad::store(record), 0);
    std::string listing;
    int listed_lines = 0, items = 0;
    DumpNumericExt(std::bit_cast<FeatureRec>(record), listing, listed_lines, items);
    DumpStringExt(std::bit_cast<FeatureRec>(record), listing, listed_lines, items);
  }
  EXPECT_THAT(redrawn(), Not(HasSubstr("nan")));
  EXPECT_THAT(written(), HasSubstr("X2 = "));
  window.answer = plot::kPickDone;
  clicks({{0, 0}});
  EXPECT_GE(run("R = CADMAN/PICK; \"Which?\""), 0);
}

// The plot's unit is its own, and the program's says nothing about it.
TEST_F(ModelTest, AFeatureIsPickedFromTenMillimetresOnTheScreen) {
  for (const int unit : {plot::kMillimetres, plot::kInches})
    for (const int inch : {0, 1}) {
      const double mm = unit == plot::kInches ? 1 / 25.4 : 1;
      ASSERT_EQ(plot::current_plot().open({{unit, 0, 0, 200 * mm, 100 * mm}}), 0);
      cv()->inch = inch;
      lines("L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 100, 0, 0\nCADMAN/REDRAW;");
      const double scale = plot::current_plot().state().transform.scale.x;
      for (const double distance_mm : {9.0, 12.0}) {
        DelNode("R");
        NotedWindow& window = *only<ModelScreen>().window;
        const plot::Point place = {50, distance_mm * mm / scale};
        window.pointer_path = {{plot::current_plot().state().transform.dot(place), true}};
        window.answer = plot::kPickDone;
        lines("R = CADMAN/PICK; \"Which?\"");
        EXPECT_EQ(text_of("R.QT7SEL"), distance_mm < 10 ? "L" : "error -29") << unit << inch;
      }
      ASSERT_EQ(plot::CloseDraw(true), 0);
    }
}

TEST_F(ModelTest, InAPlotInPixelsAFeatureIsPickedWhereItIsDrawn) {
  ASSERT_EQ(plot::current_plot().open({{plot::kPixels, 0, 0, 400, 300}}), 0);
  lines("L = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 100, 10, 0\nCADMAN/REDRAW;");
  NotedWindow& window = *only<ModelScreen>().window;
  window.pointer_path = {{plot::current_plot().state().transform.dot({50, 5}), true}};
  window.answer = plot::kPickDone;
  lines("R = CADMAN/PICK; \"Which?\"");
  EXPECT_EQ(text_of("R.QT7SEL"), "L");
}

TEST_F(View, InAnObliqueViewAClickLiesAtTheDepthOfItsFeature) {
  lines(R"(BORE = CAD/ARCV; SHOWN, , , , 60, 140, -20, 30, 0, 0, 1
           EDGE = CAD/LINE2PTS; SHOWN, , , , 0, 90, -20, 120, 90, -20
           CADVIEW/ROTATE; 25, Z, 50, X)");
  const auto pick_at = [&](const Vec3& place) {
    const Vec3 seen = cad::MapToView(place, cad::kAsPoint);
    clicks({{seen[0], seen[1]}});
    lines("R = CADMAN/PICK; \"Which?\"");
    return Vec3(std::stod(value_of("R.X")), std::stod(value_of("R.Y")), std::stod(value_of("R.Z")));
  };
  EXPECT_LT(length(pick_at({63, 148, -20}) - Vec3(63, 148, -20)), 0.5);
  EXPECT_NEAR(pick_at({30, 88, -20})[1], 89, 0.9);
  EXPECT_NEAR(pick_at({30, 92, -20})[1], 91, 0.9);
}

TEST_F(View, TheNearestFeatureIsPicked) {
  lines(R"(EDGE = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 170.1, 80.3, 0
           `BORE = CAD/ARCV; SHOWN, , , , 30, 60, 0, 30, 0, 0, 1
           DEEP = CAD/ARCV; SHOWN, , , , 30, 60, -9, 30, 0, 0, 1
           BOW = CAD/ARCV; SHOWN, , , , 130, 20, 0, 30, 0, 0, 1, 350, 10
           PIN = CAD/CYL2PTS; SHOWN, , , , 70, 5, 0, 4, 100, 5, 0
           SECRET = CAD/POINT; HIDDEN, , , , 130, 20, 0
           CADMAN/REDRAW;)");
  const std::string picture = drawn();
  const std::tuple<plot::Point, int, const char*> cases[] = {
      {{100, 48}, 0, "'EDGE"}, {{31, 61}, 0, "`BORE"},  {{146, 19}, 0, "'BOW"},
      {{101, 6}, 0, "'PIN"},   {{116, 20}, 0, nullptr}, {{-3, -3}, 0, nullptr},
      {{100, 48}, 4, nullptr}};
  window.answer = plot::kPickDone;
  for (const auto& [point, filter, name] : cases) {
    DelNode("R");
    clicks({point});
    ASSERT_EQ(run("R = CADMAN/PICK; \"Which?\", , " + std::to_string(filter)), 0);
    EXPECT_EQ(text_of("R.CADSEL"), name ? name : "error -29") << point.x;
    if (name) {
      EXPECT_NEAR(std::stod(value_of("R.X")), point.x, 0.5);
    }
  }
  clicks({{100, 48}, {31, 61}, {100, 48}, {146, 19}});
  lines("MANY = CADMAN/PICKMANY; \"Which?\"");
  EXPECT_EQ(value_of("MANY") + text_of("MANY[1].QT7SEL") + text_of("MANY[2].QT7SEL"), "2BOREBOW");
  window.answer = kErrAborted;
  EXPECT_EQ(run("NONE = CADMAN/PICKMANY; \"Which?\""), kErrAborted);
  EXPECT_EQ(value_of("NONE"), "error -29");
  int told = 0;
  fakes().PrteAskOk = [&](std::string_view, std::string_view text) {
    return told += text == "No features found", true;
  };
  window.answer = plot::kPickDone;
  for (const char* filter : {"17", "3"})  // no name, and a point that is hidden
    EXPECT_EQ(run(std::string("R = CADMAN/PICK; \"Which?\", , ") + filter), kErrAborted);
  EXPECT_EQ(told, 2);
  EXPECT_EQ(drawn(), picture);
}

}  // namespace
}  // namespace qt7::test
