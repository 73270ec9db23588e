// Scans on the simulated machine, started as ./run starts them, against the truth of the part.
#include <gmock/gmock.h>

#include <regex>

#include "tests/system/running_machine.h"
#include "tests/translate/translator_run.h"

namespace qt7::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class Scanning : public RunningMachine {
 protected:
  Scanning() {
    install("VRXQT7", "/u/qt7/xeq/VRXQT7.exe");
    for (const std::string name : {"msgserver", "dxfxlate", "vdaxlate", "igesxlate"})
      install(name.c_str(), "/u/qt7/xeq/" + name);
    std::filesystem::create_directories(tree("/temp"));
    for (const std::string ending : {".txt", ".part", ".files"})
      std::filesystem::copy(source_path("examples/scan_cam" + ending), tree("/temp/cam" + ending),
                            std::filesystem::copy_options::recursive);
  }
  std::string outcome(const std::string& command) {
    return output_of("cd " + tree("/temp").string() + "; env -u DISPLAY timeout 120 " + command +
                     " < /dev/null 2>&1; echo status $?");
  }
  void replace(const std::string& file, const char* from, const std::string& to) {
    tree.write(file, std::regex_replace(tree.read(file), std::regex(from), to));
  }

  const std::string at_machine =
      source_path("sim/runners/at_machine.sh") + " " + built_program("") + runner_option;
};

constexpr const char* kTruth =
    "base circle at X 100.000 Y 100.000, diameter 40.000\n45 points on the face\nstatus 0\n";

TEST_F(Scanning, NoBallRunsIntoTheCamOrTheFace) {
  for (const std::string ball : {"2", "8"}) {
    replace("/temp/cam.part", "probe \\d", "probe " + ball);
    replace("/temp/cam.txt", "TIP1, \\d", "TIP1, " + ball);
    EXPECT_THAT(outcome(at_machine + "cam.txt"), EndsWith(kTruth)) << ball;
  }
}

TEST_F(Scanning, AMissedTouchIsTakenAgain) {
  tree.write("/temp/cam.events", "touch 100: miss\ntouch 190: miss\n");
  const std::string said = outcome(built_program("run_in_window") + runner_option + "cam.txt");
  EXPECT_THAT(said, HasSubstr("The probe found no surface"));
  EXPECT_THAT(said, HasSubstr("45 points on the face\nstatus 0\n"));
  const auto points = [&](const char* name) {
    return std::ranges::count(tree.read(std::string("/u/qt7/part/CAM/contour/") + name), '\n');
  };
  EXPECT_EQ(points("AGAIN.001"), points("CAM.001"));
}

TEST_F(Scanning, TheCamIsScannedByTheController) {
  replace("/temp/cam.files/contour/CAM.NOM", "LINE; 2, 0.5,", "LINE2; 2, 20, 2,");
  replace("/temp/cam.files/contour/CAM.NOM", "DONE/;", "DONE/;\n MOVE/RELATIVE; 0, 20, 0");
  EXPECT_THAT(outcome(at_machine + "cam.txt"), EndsWith(kTruth));
  EXPECT_THAT(tree.read("/u/tmp/traffic"), HasSubstr("> MOVABS 108.1358,143.1521,6.0000"))
      << "from where the scan ended";
}

// A drawing of a bore of 20 mm, which was made with 20.1.
TEST_F(Scanning, TranslatedScansRunAndGoBackIntoDrawings) {
  tree.write("/temp/p.part", "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  10.05  25\nprobe 4\n");
  tree.write("/temp/p.files/cad/A.DXF", drawing_of("0 CIRCLE|10 50|20 40|30 -5|40 10"));
  tree.write("/temp/p.files/cad/TOP.DXF", drawing_of("0 POINT|10 10|20 10|0 POINT|10 20|20 10"));
  tree.write("/temp/p.txt", R"(MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER
QUALIFY/DIAMETER; TIP1, 4
DXF/CURVESTOSCAN; A.DXF, D, 4, CLOSED, DCC, XY_PLANE, 50,40,-5, 0.1, -0.1, 0, 6
VDA/FROMSCAN; D, B.VDA, 4
VDA/POINTSTOSCAN; B.VDA, V, 4, CLOSED, DCC, XY_PLANE, 50,40,-5, 0.1, -0.1, 0
DXF/POINTSTOSCAN; TOP.DXF, T, 4, OPEN, DCC, XY_PLANE, 0,0,9, 0.1, -0.1, 0
IGES/FROMSCAN; T, T.IGS, 4
IGES/POINTSTOSCAN; T.IGS, I, 4, OPEN, DCC, XY_PLANE, 0,0,-1, 0.1, -0.1, 0
MOVE/PROBE; 50, 40, 20
SCAN/PROFILE; I, XY_PLANE
MOVE/PROBE; 50, 40, 20
MOVE/PROBE; 50, 40, -5
SCAN/PROFILE; D, XY_PLANE, CLOSED
SCAN/PROFILE; V, XY_PLANE, CLOSED
VDA/FROMSCAN; V.001, C.VDA, 4
BD = GEOM/CIRCLE; XY_PLANE
RECALL/CONTOUR; D
DONE/;
BV = GEOM/CIRCLE; XY_PLANE
RECALL/CONTOUR; V
DONE/;
FILE/WRITE; SCREEN, "%.3f %.3f ", BD.D, BV.D
)");
  EXPECT_THAT(outcome(at_machine + "p.txt"), EndsWith("20.100 20.100 \nstatus 0\n"));
  EXPECT_THAT(tree.read("/u/qt7/part/P/contour/I.001"), HasSubstr(" MEAS/; 20, 10, 2, 0, 0, -1\n"));
  const auto lines = [&](const char* name) {
    return std::ranges::count(tree.read(std::string("/u/qt7/part/P/cad/") + name), '\n');
  };
  EXPECT_EQ(lines("C.VDA"), lines("B.VDA")) << "head and elements come through the measured scan";
}

}  // namespace
}  // namespace qt7::test
