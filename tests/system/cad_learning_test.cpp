// Measurements are learned from picks in the CAD view, with the shipped page, at the machine.
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

enum ShippedSlot { kBore, kEdge, kFace, kErase, kZoomIn, kZoomOut, kPan, kFit, kTurn, kOblique };

constexpr const char* kBlock = "block 0 0 -20  120 80 0\nbore 60.012 39.995 0  0 0 -1  18.01\n";
constexpr const char* kModel = R"(MOVE/PROBE; 20, 20, 10
PLOT/OPEN; MM, 60, 35, 210, 150, , SCREEN, NO, YES, CADMENU
TOP = CAD/PLANEV; SHOWN, , , , 60, 40, 0, 0, 0, 1
SOUTH = CAD/LINE2PTS; SHOWN, , , , 0, 0, 0, 120, 0, 0
NORTH = CAD/LINE2PTS; SHOWN, , , , 0, 80, 0, 120, 80, 0
B = CAD/ARCV; SHOWN, , , , 60, 40, 0, 36, 0, 0, 1
CADMAN/ALIGN; TOP, SOUTH, SOUTH, XYZ
)";

class CadLearning : public LearnSitting {
 protected:
  explicit CadLearning(const std::string& model = kModel, const std::string& part = kBlock) {
    write_macro("LEARN.MAC", model);
    learn_at_machine(part);
  }

  // A press is dropped while the last macro is still at work.
  void press_icon(int slot, const std::function<bool()>& done) {
    const char* screen = std::getenv("QT7_SCREEN");
    const int percent = screen && std::string_view(screen).starts_with("1920") ? 180 : 100;
    int turn = 0;
    EXPECT_TRUE(wait_for([&] {
      if (done()) return true;
      if (turn++ % 200 == 0)
        hands.press_at("plotICONS", (18 + 38 * (slot % 2)) * percent / 100,
                       (21 + 38 * (slot / 2)) * percent / 100);
      return false;
    })) << "icon "
        << slot;
  }
  void start_picking(int slot) {
    press_icon(slot, [&] { return hands.sees("plotESC"); });
  }
  std::string drawn() const { return tree.read("/u/tmp/cadplot"); }

  struct Placing {
    double left = 0, bottom = 0, scale = 0;  // scale 0: not drawn yet
  };
  Placing placing() const {
    const std::string plot = drawn();
    Placing found;
    if (const std::size_t at = plot.rfind("SETDATAOFFSET("); at != plot.npos)
      std::sscanf(plot.c_str() + at, "SETDATAOFFSET(%lf,%lf) SCALE(%lf", &found.left, &found.bottom,
                  &found.scale);
    return found;
  }

  // In the coordinates of the view.
  void click(double x, double y) {
    await("PlotReadHook");
    const auto [left, bottom, scale] = placing();
    int width = 0, height = 0;
    std::sscanf(output_of("xdotool search --name '^DrawingArea$' getwindowgeometry | grep Geometry")
                    .c_str(),
                " Geometry: %dx%d", &width, &height);
    EXPECT_TRUE(hands.press_at("DrawingArea", static_cast<int>((x - left) * scale / 210 * width),
                               static_cast<int>((1 - (y - bottom) * scale / 150) * height)));
  }
  void measure() {
    await("arg_popup");
    picture("cad-arguments");
    press("argOK");
    await("exec_manage");
    press("autoEXEC");
    await("measure");
    press("MEAS_OK");
  }
};

TEST_F(CadLearning, ABoreIsPickedInATurnedViewAndItsProgramRunsScreenshot) {
  press_icon(kOblique, [&] { return std::ranges::count(drawn(), 'L') > 40; });  // chords
  const double fitted = placing().scale;
  press_icon(kZoomOut, [&] { return std::abs(placing().scale / fitted - 0.5) < 0.4; });
  start_picking(kBore);
  picture("cad-learn");
  const double turn = 25 * M_PI / 180, tilt = 50 * M_PI / 180;
  click(60 * std::cos(turn) + 45 * std::sin(turn),
        (45 * std::cos(turn) - 60 * std::sin(turn)) * std::cos(tilt));
  await("inputscreen");
  picture("cad-depth");
  press("aOK");
  measure();
  start_picking(kErase);
  picture("cad-measured");
  press("plotESC");
  learn("FILE/WRITE; SCREEN, \"BORE %.3f AT %.3f\", B.D, B.X");
  EXPECT_EQ(read_written_text(), "BORE 36.020 AT 60.012");
  const std::string text = end_learning();
  EXPECT_THAT(text, HasSubstr("CADVIEW/ZOOM; 1/1.5\n"));
  EXPECT_THAT(text, HasSubstr("\nB = GEOM/CIRCLE; XY_PLANE, INNER_ARC, 6, 60, 40, -3, 36"));
  EXPECT_THAT(text, HasSubstr("\nDONE/;\nMOVE/RELATIVE; 0, 0, 13\n"));

  written.clear();
  execute("MOVE/CONFIRM; NEVER, NEVER\n" + tree.read(kText));
  await_text("BORE 36.020 AT 60.012");
}

// Of the bore there is nothing but the arc that the model has.
class ArcInRadians : public CadLearning {
 protected:
  ArcInRadians()
      : CadLearning("UNITS/ANGLE; RADIANS\n" +
                        std::string(kModel).replace(std::string(kModel).rfind(", 0, 0, 1"), 9,
                                                    ", 0, 0, 1, 10, 170"),
                    "block 0 41 -20  120 80 0\nbore 60.012 39.995 0  0 0 -1  18.01\n") {}
};

TEST_F(ArcInRadians, TheProbeStaysOnTheArc) {
  start_picking(kBore);
  click(60, 45);
  await("inputscreen");
  press("aOK");
  measure();
  start_picking(kErase);
  press("plotESC");
  learn("FILE/WRITE; SCREEN, \"BORE %.3f AT %.3f\", B.D, B.X");
  EXPECT_EQ(read_written_text(), "BORE 36.020 AT 60.012");
  const std::string text = end_learning();
  EXPECT_THAT(text,
              HasSubstr("\nB = GEOM/CIRCLE; XY_PLANE, INNER_ARC, 6, 60, 40, -3, 36, 0.3491, 2."));
  written.clear();
  execute("MOVE/CONFIRM; NEVER, NEVER\n" + tree.read(kText));
  await_text("BORE 36.020 AT 60.012");
}

TEST_F(CadLearning, AnEdgeAndAFaceAreMeasuredFromTheSideOfTheProbe) {
  start_picking(kEdge);
  click(30, 2);  // in the material: the operator sees it and gives up
  await("inputscreen");
  press("aOK");
  await("arg_popup");
  press("argESC");
  await("msg_manage", "Throw away");
  press("msgOK");
  start_picking(kEdge);
  click(30, -2);
  await("inputscreen");
  press("aOK");
  measure();

  start_picking(kFace);
  click(60, 40);
  for (const auto& [x, y] : {std::pair{5, 5}, {35, 5}, {35, 35}, {5, 35}}) click(x, y);
  await("msge_manage", "Move the probe");
  press("msgeOK");
  measure();
  start_picking(kErase);
  press("plotESC");
  learn("CHECK = SQRT(0.002 - ABS(SOUTH.Y) - ABS(PLANETOP.Z))");  // refused below 0
  const std::string text = end_learning();
  EXPECT_THAT(text, HasSubstr("PLANETOP = GEOM/PLANE; 25, 25, +Z, "));
  EXPECT_EQ(text.find("MOVE/RELATIVE"), text.rfind("MOVE/RELATIVE"));
}

}  // namespace
}  // namespace qt7::test
