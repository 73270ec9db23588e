// Scans on the simulated machine, started as ./run starts them, against the truth of the part.
#include <gmock/gmock.h>

#include <regex>

#include "qt7/geometry/vector_matrix.h"
#include "tests/support/source_text.h"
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

// The lines of a guide's example, which are those that are indented around the given one.
std::string example_with(const std::string& line, const std::string& guide) {
  const std::string text = source_text(guide);
  const std::size_t at = text.find(line), begin = text.rfind("\n\n", at) + 2;
  return text.substr(begin, text.find("\n\n", at) + 1 - begin);
}

class ScannedDrawing : public Scanning {
 protected:
  struct Point {
    Vec3 place, way;
  };
  std::vector<Point> points(const std::string& name) const {
    std::vector<Point> points;
    std::istringstream lines(tree.read("/u/qt7/part/P/contour/" + name));
    for (std::string line; std::getline(lines, line);) {
      std::ranges::replace(line, ',', ' ');
      std::istringstream words(line);
      std::string word;
      if (!(words >> word) || word != "MEAS/;") continue;
      Point& point = points.emplace_back();
      for (Vec3* v : {&point.place, &point.way}) words >> v->v[0] >> v->v[1] >> v->v[2];
    }
    return points;
  }
};

TEST_F(ScannedDrawing, ItsWallsAreTouchedSquareFromTheProbesSide) {
  const std::string cam =
      "0 ARC|40 20|50 66.42182|51 293.57818|0 LINE|10 8|20 18.3303|11 33.2|21 7.33212|"
      "0 ARC|10 30|40 8|50 293.57818|51 66.42182|0 LINE|10 33.2|20 -7.33212|11 8|21 -18.3303";
  const std::string hub =
      "0 ARC|40 15|50 105.466|51 74.534|0 LINE|10 4|20 14.4568|11 4|21 18.3|"
      "0 LINE|10 4|20 18.3|11 -4|21 18.3|0 LINE|10 -4|20 18.3|11 -4|21 14.4568";
  const auto scan_from = [](const std::string& place, const std::string& spacing) {
    return "MOVE/PROBE; " + place + ", 20\nMOVE/PROBE; " + place +
           ", -5\nDXF/CURVESTOSCAN; PLATE.DXF, EDGE, 4, CLOSED, DCC, XY_PLANE, " + place +
           ", -5, 0.1, -0.1, 0, " + spacing +
           "\nALIGN/MOVE; 0, 0, -5\nSCAN/PROFILE; EDGE, XY_PLANE, CLOSED\n";
  };
  const struct {
    std::string drawing, part, program;
    int corners = 0;  // outer ones of a cut: the simulated part is a little too small there
  } cases[] = {{"0 CIRCLE|10 50|20 40|40 6", "plane 0 0 0  0 0 1\nbore 50 40 0  0 0 -1  6",
                scan_from("50, 40", "3")},
               {cam, "cam 0 0 -20  30 0 -20  0 0 1  20 8  20", scan_from("-40, 0", "25")},
               {hub, "plane 0 0 0  0 0 1\nbore 0 0 0  0 0 -1  15\ncut block -4 0 -25  4 18.3 1",
                scan_from("0, 0", "2"), 2},
               {"0 LWPOLYLINE|70 1|10 0|20 0|10 80|20 0|10 80|20 30|10 30|20 30|10 30|20 70"
                "|10 0|20 70",
                "block 0 0 -20  80 30 0\nblock 0 0 -20  30 70 0", scan_from("-12, 25", "3")},
               {"0 LWPOLYLINE|70 1|10 0|20 0|10 100|20 0|10 100|20 60|10 0|20 60",
                "block 0 0 -20  100 60 0", example_with("DXF/CURVESTOSCAN; ", "docs/drawings.md")}};
  for (const auto& [drawing, part, program, corners] : cases) {
    std::filesystem::remove_all(tree("/u/qt7/part/P"));
    tree.write("/temp/p.part", part + "\nprobe 4\n");
    tree.write("/temp/p.files/cad/PLATE.DXF", drawing_of(drawing));
    tree.write(
        "/temp/p.txt",
        "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; TIP1, 4\n" + program);
    EXPECT_THAT(outcome(at_machine + "p.txt"), EndsWith("status 0\n")) << program;
    const std::vector<Point> nominal = points("EDGE.NOM"), actual = points("EDGE.001");
    ASSERT_EQ(nominal.size(), actual.size());
    EXPECT_GT(nominal.size(), 10u);
    int beside = 0;
    for (std::size_t i = 0; i < nominal.size(); ++i) {
      const Vec3 off = actual[i].place + 2 * nominal[i].way - nominal[i].place;
      beside += std::abs(dot(off, nominal[i].way)) > 0.003;
    }
    EXPECT_EQ(beside, corners) << program;
  }
}

}  // namespace
}  // namespace qt7::test
