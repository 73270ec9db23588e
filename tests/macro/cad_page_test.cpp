// The shipped macros of the CAD page, with the real model and an operator who clicks as he is told.
#include "qt7/cad/cad_roles.h"
#include "qt7/cad/macros/model_calculations.h"
#include "qt7/foundation/wiring.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "qt7/plot/engine/plot_screen.h"
#include "qt7/store/features/feature_db.h"
#include "tests/macro/running_macros.h"
#include "tests/support/stand_ins.h"

namespace qt7 {
namespace {

struct Clicks : NoPlotPicking {
  std::string feature;
  std::vector<Vec3> places;

  int plotMENUgetclick(std::string_view, double* point) override {
    if (places.empty()) return kErrNotOffered;  // as without a window
    places.front().copy_to(point);
    places.erase(places.begin());
    return kOk;
  }
  int plotMENUgetfeatclick(std::string_view name, std::string_view, std::string_view,
                           int) override {
    FeatureRec click;
    BuildFeature(name, click);
    click.id = kCadPickRecord;
    click.refplane = feature;
    put_text_field(click, 96, "'" + feature);
    const int result = plotMENUgetclick("", click.xyz);
    return result ? result : UpdateFeatureFile(click);
  }
};

struct Agreeing : cad::MoveQuestions {
  int movement(std::string_view, std::string_view) override { return 0; }
  int reverse(std::string_view) override { return 0; }
  int probe_is_placed(std::string_view) override { return 0; }
};

}  // namespace

PlotPicking& the_plot_picking() { return only<Clicks>(); }
CadModel& the_cad_model() { return cad::model(); }
plot::ShownModel& plot::the_shown_model() { return cad::shown_model(); }
plot::PlotScreen& plot::the_plot_screen() { return only<NoPlotScreen>(); }
CadCalculations& the_cad_calculations() {
  static cad::ModelCalculations calculations(only<Agreeing>());
  return calculations;
}

namespace test {
namespace {

using CadPage = RunningMacros;

TEST_F(CadPage, ItsMacrosTurnClicksIntoCommands) {
  std::filesystem::create_directories(tree("/u/qt7/def_data/macro"));
  std::filesystem::copy(
      source_path("data/defaults/macro"), tree("/u/qt7/def_data/macro"),
      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
  struct Case {
    const char *macro, *feature;
    std::vector<Vec3> places;
    const char* learned;
    std::string angles = "DEGREES";
  };
  const Case cases[] = {
      {"CAD_BORE", "B", {{61, 41, 0}}, "GEOM/CIRCLE;XY_PLANE,INNER_ARC,6,60,40,-8,36,10,170"},
      {"CAD_BORE", "B", {{61, 41, 0}}, "36,0.1745,2.9671", "RADIANS"},
      {"CAD_BORE", "B", {{61, 41, 0}}, "36,10,170", "DMS"},
      {"CAD_BORE", "FULL", {{61, 41, 0}}, "-8,36,0", "RADIANS"},
      {"CAD_BORE", "SIDE", {{}}, nullptr},
      {"CAD_EDGE", "E", {{30, -2, 0}}, "GEOM/2D_LINE;XY_PLANE,25,12,0,-6,0,1,0,108,0,-6"},
      {"CAD_EDGE", "POST", {{}}, nullptr},
      {"CAD_FACE",
       "F",
       {{}, {1, 1, 0}, {9, 1, 0}, {9, 9, 0}, {1, 9, 0}},
       "GEOM/PLANE;25,25,+Z,1,1,2,9,1,2,9,9,2,1,9,2"},
      {"CAD_HIDE", "B", {{}}, ""},
      {"CAD_PAN", "", {{5, 5, 0}, {1, 7, 0}}, "CADMAN/PAN;4,-2,0"},
      {"CAD_SLANT", "", {}, "CADVIEW/ROTATE;25,Z,50,X"},
      {"CAD_OUT", "", {}, "CADVIEW/ZOOM;1/1.5"}};
  for (const Case& each : cases) {
    begin();
    only<Clicks>().feature = each.feature;
    only<Clicks>().places = each.places;
    run("UNITS/ANGLE; " + each.angles +
        ", DEGREES\n"
        "B = CAD/ARCV; , , , , 60, 40, -5, 36, 0, 0, 1, 0, 180\n"
        "FULL = CAD/ARCV; , , , , 60, 40, -5, 36, 0, 0, 1\n"
        "SIDE = CAD/ARCV; , , , , 60, 0, -9, 6, 0, -1, 0\n"
        "E = CAD/LINE2PTS; , , , , 0, 0, -3, 120, 0, -3\n"
        "POST = CAD/LINE2PTS; , , , , 0, 0, -3, 0, 0, -20\n"
        "F = CAD/PLANEV; , , , , 0, 0, 2, 0, 0, 1\n");
    run_macro(each.macro, true, true, true);
    go_on();
    if (!opened.empty() && opened[0] == "input") opened.clear(), press_ok();
    if (!each.learned) {
      EXPECT_THAT(std::exchange(errors, {}), testing::ElementsAre(kErrAborted));
      continue;
    }
    EXPECT_THAT(errors, testing::IsEmpty()) << each.macro << " line " << error_line;
    // A measurement goes to the argument screen, where the operator confirms it.
    EXPECT_THAT(opened.empty() ? learned() : opened[0], testing::HasSubstr(each.learned));
    EXPECT_TRUE(only<Clicks>().places.empty()) << each.macro;
  }
}

}  // namespace
}  // namespace test
}  // namespace qt7
