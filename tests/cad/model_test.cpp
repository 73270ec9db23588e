// Statements, the model text, values, and the ways between model and measured features.
#include <set>

#include "qt7/cad/measured/calculations.h"
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/translate/current_drawing_plot.h"
#include "qt7/cad/translate/translate_commands.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/run_flags.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/measure/align_commands.h"
#include "qt7/measure/construct.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/proposed_values.h"
#include "tests/cad/model_fixture.h"
#include "tests/iges/sample_files.h"
#include "tests/support/full_disk.h"
#include "tests/translate/translator_run.h"

namespace qt7::test {
namespace {

using Model = ModelTest;
using testing::EndsWith;
using testing::StartsWith;

// Records of one second stand by name, and a second may end at any time.
std::multiset<std::string> statements(const std::string& text) {
  std::multiset<std::string> found;
  for (const std::string_view line : split_lines(text))
    if (!line.empty()) found.emplace(line);
  return found;
}

constexpr char kEveryKind[] = R"(CADMAN/COMMENT; "thin"
LT = CADTABLE/LINE; DOTTED, 1, CROSS, YES, 2.54
TT = CADTABLE/TEXT; "9x15"
LA = CADTABLE/LAYER; LT, TT, BLUE
BARE = CADTABLE/LAYER;
CADMAN/COMMENT; "the 'first' point"
P1 = CAD/POINT; SHOWN, LA, LT, RED, 1, 2, 3
`P1 = CAD/POINTV; HIDDEN, , , , 1, 2, 3, 0, 0, 2
L1 = CAD/LINEV; BYLAYER, LA, , , 1, 2, 3, 0, 0, 0
L2 = CAD/LINE2PTS; BYLAYER, LA, , , 0, 0, 0, 25.4, 0, 0
A1 = CAD/ARCV; BYLAYER, , , , 0, 0, 0, 8, 0, 0, 1, 0, 0, YES
C1 = CAD/CONEV; BYLAYER, , , , 0, 0, 0, 60, 0, 0, 1, 10
C2 = CAD/CONE2PTS; BYLAYER, , , , 0, 0, 0, 4, 0, 0, 9, 8, 10, 90, NO
Y1 = CAD/CYL2PTS; BYLAYER, , , , 0, 0, 0, 4, 0, 0, 9, 0
F1 = CAD/PLANEV; BYLAYER, , , , 0, 0, 5, 0, 1, 0
S1 = CAD/SPHERE; BYLAYER, , , , 0, 0, 5, 12, 0
T1 = CAD/TEXT; BYLAYER, , TT, , 1, 1, 0, "50% done, \n"
W1 = CAD/POLYLINE; BYLAYER, , , , W1.QT7
B = CADTABLE/BLOCK; LA, 1, 0, 0
IN = CAD/POINT; BYLAYER, , , , 7, 7, 7
CAD/LINK; B, IN
)";

TEST_F(Model, ItsTextHasFixedGroupsAndComesBackTheSame) {
  const std::string
      line = "LT1 = CADTABLE/LINE; DASHED, 2, POINT, NO, 5.125\n",
      layer = "LA1 = CADTABLE/LAYER; LT1, , RED\n",
      arc = "A1 = CAD/ARCV; BYLAYER, LA1, , , 10.5, 20.25, 0.125, 8.5, 0, 0, 1, 30, 120\n";
  lines(line + layer + arc);
  const std::string unit = "CADMAN/UNITS; METRIC, DEGREES\n";
  EXPECT_EQ(written(), unit + "\n" + line + "\n\n" + layer + "\n" + arc + "\n");

  // Over half a metre the fifth decimal of a direction counts.
  lines("F1 = CAD/PLANEV; , , , , 0, 0, 0, 0, 0.123456789, 0.992349984");
  EXPECT_THAT(written(), HasSubstr("0, 0.123456789, 0.992349984\n"));

  lines("CADMAN/DELETE; *, BOTH, *");
  tree.write(kFolder + "W1.QT7", "1 2 3\n");
  ASSERT_EQ(read(kEveryKind, "METRIC, DEGREES, STOP, YES"), 0) << error_details().error_text;
  const std::string text = written();
  EXPECT_EQ(statements(text),
            statements(unit + kEveryKind + "CADMAN/COMMENT; \"the 'first' point\""));
  EXPECT_THAT(text, HasSubstr("B = CADTABLE/BLOCK; LA, 1, 0, 0\nIN = CAD/POINT"));
  EXPECT_EQ(statements(written("METRIC, DEGREES, MEASURED, 1, NO, YES"))
                .count("P1 = CAD/POINT; HIDDEN, , , , 1, 2, 3"),
            1u);
  EXPECT_THAT(written("METRIC, DEGREES, NOMINAL, , YES"), Not(HasSubstr("L2 =")));  // hidden layer
}

TEST_F(Model, AFileHasItsOwnUnitAndTheDisplayedCoordinates) {
  ASSERT_EQ(read("L = CAD/LINE2PTS; , , , , 0, 0, 0, 1, 2, 0\r\nCADMAN/UNITS; METRIC, DEGREES\r\n"
                 "P = CAD/POINT; , , , , 5, 0, 0",
                 "ENGLISH, DEGREES"),
            0);
  EXPECT_EQ(cv()->inch, 0);
  expect_values("'L.Y[2]=50.8 'P.X=5");
  const double origin[] = {25.4, 0, 0};
  ASSERT_EQ(cad::model().CadAlignTranslate(origin), 0);
  EXPECT_THAT(written("ENGLISH, DEGREES, NOMINAL"), HasSubstr(", -1, 0, 0, 0, 2, 0\n"));
}

TEST_F(Model, WhatItsTextSaysOfUnitsHoldsForEachCurveToo) {
  tree.write(kFolder + "MM", "25.4 0 0\n50.8 0 0\n");
  tree.write(kFolder + "IN", "1 0 0\n2 0 0\n");
  ASSERT_EQ(read("A = CAD/POLYLINE; , , , , MM", "METRIC, DEGREES"), 0);
  ASSERT_EQ(
      read("B = CAD/POLYLINE; , , , , IN\nP = CAD/POINT; , , , , 3, 0, 0", "ENGLISH, DEGREES"), 0);
  cv()->inch = 1;
  lines(
      "C = CAD/POLYLINE; , , , , IN\nCADMAN/UNITS; METRIC, DEGREES\nD = CAD/POLYLINE; , , , , MM");
  cv()->inch = 0;
  cad::model().InitCadData();
  const char* places = "'A.X=25.4 'A.X[2]=50.8 'B.X=25.4 'C.X[2]=50.8 'D.X=25.4 'P.X=76.2";
  expect_values(places);
  for (const std::string unit : {"METRIC", "ENGLISH"}) {
    const std::string text = written(unit + ", DEGREES, BOTH");
    InitTnode();
    ASSERT_EQ(read(text, unit == "METRIC" ? "ENGLISH, DEGREES" : "METRIC, DEGREES"), 0);
    expect_values(places);
  }
}

TEST_F(Model, ACurveLiesBesideItsLineHoweverTheModelIsAligned) {
  tree.write(kFolder + "W.001", "25.4 0 0\n25.4 12.7 0\n\n");
  ASSERT_EQ(read("F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 1\nW = CAD/POLYLINE; , , , , W.001\n"
                 "L = CAD/LINE2PTS; , , , , 25.4, 0, 0, 25.4, 12.7, 0"),
            0);
  ASSERT_EQ(run("CADMAN/ALIGN; F, L, L, XY-Z"), 0);
  ASSERT_EQ(read("V = CAD/POLYLINE; , , , , W.001"), 0);  // the next drawing
  const char* places =
      "'L.X=0 'L.X[2]=12.7 'W.X=0 'W.X[2]=12.7 'W.Y[2]=0 'V.X=25.4 'V.X[2]=25.4 'V.Y[2]=12.7";
  expect_values(places);
  const std::string metric = written(), inches = written("ENGLISH, DEGREES, BOTH");
  EXPECT_EQ(written(), metric);
  EXPECT_THAT(metric, HasSubstr("V = CAD/POLYLINE; BYLAYER, , , , W.001\n"));
  for (const std::string& text : {metric, inches}) {
    InitTnode();
    cad::model().InitCadData();
    ASSERT_EQ(read(text), 0);
    expect_values(places);
  }
}

TEST_F(Model, FaultyLinesEndTheReadingAsTheErrorModeSays) {
  const std::string point = " = CAD/POINT; , , , , 1, 2, 3";
  struct Case {
    std::string line, mode;
    int result;
  };
  const Case cases[] = {
      {"X = CAD/POINT; , , , , 1, 2", "STOP", -357},
      {"X = CAD/POINT; , , , , 1, 2", "ASK", 0},
      {"X = CAD/PIONT; 1", "IGNORE", 0},
      {"X = GEOM/POINT;", "ASK", -357},
      {"X = CAD/POLYLINE; , , , , GONE", "STOP", -357},
      {"CAD/READ; M, NO, METRIC, DEGREES", "IGNORE", -357},
      {"X23456789012345678901234" + point, "STOP", -357},
      {"X" + point + std::string(280, ' '), "STOP", -357},
      {"X = CAD/TEXT; , , , , 1, 2, 3, \"" + std::string(250, 'x') + '"', "STOP", 0}};
  for (const Case& each : cases) {
    InitTnode();
    error_details().error_text.clear();
    EXPECT_EQ(read("! remark\nA" + point + "\n" + each.line + "\nB" + point,
                   "ENGLISH, DEGREES, " + each.mode),
              each.result)
        << each.line;
    EXPECT_EQ(cv()->inch, 0);
    EXPECT_EQ(value_of("'A.X"), "25.4");
    EXPECT_EQ(value_of("'B.X") == "25.4", each.result == 0) << each.line;
    if (each.result) {
      EXPECT_THAT(error_details().error_text, StartsWith("M 3: "));
    }
  }
  EXPECT_EQ(read("X = CAD/POLYLINE; , , , , GONE"), -357);
  EXPECT_THAT(error_details().error_text, HasSubstr("GONE"));
  tree.write(kFolder + "W.001", "0 0 0\n1 0 0\n2 0");  // it was cut
  EXPECT_EQ(read("!\nX = CAD/POLYLINE; , , , , W.001"), -357);
  EXPECT_THAT(error_details().error_text,
              testing::AllOf(StartsWith("M 2: "), EndsWith("/W.001, line 3")));
  tree.write(kFolder + "W.001", "0 0 0\n1 0 0\n\n");
  EXPECT_EQ(read("X = CAD/POLYLINE; , , , , W.001"), 0);
  EXPECT_EQ(run("CAD/READ; NONE, NO, METRIC, DEGREES"), kErrOpen);
}

TEST_F(Model, WhatIsLearnedKeepsItsUnitAndTheOperatorIsAskedAboutFaults) {
  cv()->LearnMode = kLearnMode;
  tree.write(kFolder + "M",
             "CADMAN/UNITS; ENGLISH, DEGREES\nT = CAD/TEXT; , , , , 1, 2, 3, \"50% \\ "
             "done\"\nnonsense\n");
  bool keeps = true;
  fakes().PrteAskOk = [&](std::string_view, std::string_view question) {
    EXPECT_THAT(std::string(question), HasSubstr("line 3:"));
    return keeps;
  };
  ASSERT_EQ(run("CAD/READ; M, YES, METRIC, DEGREES, ASK"), 0);
  std::vector<int> codes;
  std::string line, text;
  for (int command; GetAdditionalCo(co, line, command);) {
    codes.push_back(co.comm_opt_num);
    if (co.comm_opt_num == op::kCadText) text = line;
  }
  EXPECT_THAT(codes, testing::ElementsAre(1101, 1732, 1100));
  cv()->LearnMode = 0;
  InitTnode();
  lines(text);
  EXPECT_EQ(text_of("'T.TEXT"), "50% \\ done");
  cv()->LearnMode = kLearnMode;
  keeps = false;
  EXPECT_EQ(run("CAD/READ; M, YES, ENGLISH, DEGREES, ASK"), -357);
  int command;
  EXPECT_EQ(GetAdditionalCo(co, line, command), 0);
}

TEST_F(Model, ItIsNotWrittenOverThePointsOfItsOwnCurve) {
  const std::string points = "0 0 0\n1 0 0\n";
  tree.write(kFolder + "OUT", points);
  lines("W = CAD/POLYLINE; , , , , OUT");
  EXPECT_EQ(run("CADMAN/WRITE; OUT, METRIC, DEGREES, MEASURED"), kErrWithOwnText);
  EXPECT_EQ(tree.read(kFolder + "OUT"), points);
}

TEST_F(Model, AStoppedWriteLeavesTheOldFile) {
  lines("P = CAD/POINT; , , , , 1, 2, 3");
  tree.write(kFolder + "OUT", "old");
  fakes().CheckForAction = [](const char*) { return kErrAborted; };
  EXPECT_EQ(run("CADMAN/WRITE; OUT, METRIC, DEGREES, BOTH"), kErrAborted);
  EXPECT_EQ(tree.read(kFolder + "OUT"), "old");
}

TEST_F(Model, FeaturesAreBuiltOnOthers) {
  lines(R"(A = CAD/ARCV; , , , , 0, 0, 0, 4, 0, 0, 2
           B = CAD/ARCV; , , , , 0, 0, 9, 8, 0, 0, 1
           V = CAD/POINTV; , , , , 1, 2, 3, 0, 1, 0
           P = CAD/POINT; , , , , 5, 0, 0
           L = CAD/LINE2PTS; , , , , 0, 0, 0, 0, 3, 0
           CONE = CAD/CONE2F; , , , , A, B
           Y1 = CAD/CYLDELTA; , , , , -A, 5
           Y2 = CAD/CYLV; , , , , 0, 0, 0, 4, 0, 0, 2, 5
           Y3 = CAD/CYL2F; , , , , A, B, 10, 20
           F1 = CAD/PLANEF; , , , , V
           F2 = CAD/PLANEF; , , , , A, P, L
           F3 = CAD/PLANE4PTS; , , , , -Z, 0, 0, 1, 4, 0, 1, 4, 4, 1, 0, 4, 1
           F4 = CAD/PLANE4PTS; , , , , +Z, 0, 0, 1, 4, 0, 1, 4, 4, 1, 0, 4, 1
           F5 = CAD/PLANEF; , , , , P, P, P, P, P, P, P, P, P, P, P, P, P, P, L, B
           R = CAD/ARCRP; , , , , F1, 0, 0, 0, 6
           S = CAD/SLOT2F; , , , , L, L, 2
           T = CAD/TEXT; , , , , 0, 0, 0, "%.1f mm", 'B.D)");
  expect_values(
      "'CONE.K=-1 'CONE.D[2]=8 'Y1.Z[2]=-5 'Y2.Z[2]=5 'Y2.K=2 'Y3.Z[2]=9 'Y3.EA=20 "
      "'F1.J=1 'F1.Z=3 'F2.K=1 'F3.K=-1 'F4.K=1 'F3.X=2 'R.J=1 'R.FILL=-1 'P.D=0.125");
  EXPECT_GT(std::stod(value_of("'F5.Z")), 0.5);
  EXPECT_EQ(text_of("'CONE.REF[2]"), "pB");
  EXPECT_EQ(text_of("'T.TEXT"), "8.0 mm");
  const std::pair<const char*, int> refused[] = {
      {"X = CAD/PLANEF; , , , , P", -401},
      {"X = CAD/PLANEF; , , , , T", -106},
      {"X = CAD/CONE2F; , , , , A, L", -106},
      {"X = CAD/CYLDELTA; , , , , NONE, 1", -29},
      {"X = CADTABLE/BLOCK; NONE, 0, 0, 0", 29},
      {"X = CAD/DIMENSION; , , NONE", -29},
      {"CADCH/TEXT; TT, T, A", -106},
      {"CADMAN/AXES; , , 1", -48},
      {"CADVIEW/ZOOM; 0", kErrBelowRange},
      {"CADMAN/DELETE; A", -48},
      {"CADMAN/CADTOFEAT; XY_PLANE, A", -45},
      {"CADMAN/PRINT; NONE, COPY", -160},
      {"CADMAN/ALIGN; P, L, A, XYZ", -106},
      {"X23456789012345678901234 = CAD/POINT; , , , , 0, 0, 0", -44}};
  for (const auto& [line, error] : refused) EXPECT_EQ(run(line), error) << line;
  EXPECT_EQ(value_of("'X.X"), "error -29");
  EXPECT_EQ(text_of("'T.TTEXT"), "");
}

TEST_F(Model, ValuesAreReadAndWrittenAsDisplayed) {
  tree.write(kFolder + "W", "0 0 0\n1 0 0\n1 2 0\n\n");
  lines(R"(SHORT = CADTABLE/LINE; SOLID, 1, CROSS, NO, 25.4
           LONG = CADTABLE/LINE; DASHED, 3, CROSS, NO, 254
           FONT = CADTABLE/TEXT; "9x15"
           LA = CADTABLE/LAYER; SHORT, FONT, RED
           L = CAD/LINEV; , LA, , , 0, 0, 0, 2, 0, 0
           A = CAD/ARCV; , , LONG, , 0, 0, 0, 50.8, 0, 0, -1, 30, 120
           P = CAD/POINT; , , , , 0, 0, 0
           T = CAD/TEXT; , LA, , , 0, 0, 0, "abcd"
           W = CAD/POLYLINE; , , , , W)");
  cv()->inch = 1;
  expect_values("'L.X[2]=1 'L.LISIZE=1 'A.LIWIDTH=3 'A.D=2 'A.SA=60 'A.EA=150 'W.J[2]=1");
  lines(R"('L.Y[2] = 1
           'A.D = 3
           'P.J = 1
           'A.FILL = 2.7
           'L.LALINE = "LONG"
           'T.LATEXT = "tFONT"
           'T.TEXT[2][2] = "XY"
           'L.LITYPE = "DOTTED"
           'A.COLOR = "SOMETHING"
           'P.TLAYER = "LATER")");
  cv()->inch = 0;
  expect_values("'L.Y[2]=25.4 'L.I=0.707107 'A.D=76.2 'A.FILL=2 'A.COLOR=16 'L.LIWIDTH=3");
  const std::pair<const char*, const char*> texts[] = {
      {"'L.LALINE", "nLONG"}, {"'L.TLINE", "LONG"},    {"'A.LITYPE", "DOTTED"},
      {"'T.TEXLFD", "9x15"},  {"'T.TEXT", "aXYd"},     {"'L.COLOR", "RED"},
      {"'P.TLAYER", "LATER"}, {"'L.REF", "error -30"}, {"'W.POLYP", "/u/qt7/part/P/cad/W"}};
  for (const auto& [name, text] : texts) EXPECT_EQ(text_of(name), text) << name;
  EXPECT_THAT(written(), HasSubstr("P = CAD/POINTV; BYLAYER, LATER, , , 0, 0, 0, 0, 1, 0"));
  for (const char* name : {"'L.D", "'A.X[2]", "'P.SA", "'T.I"})
    EXPECT_EQ(value_of(name), "error -130") << name;
  EXPECT_EQ(value_of("'W.X[4]"), "error -390");
}

// Seen from the centre, in stored coordinates.
Vec3 middle_of(const char* name) {
  CadFeatureRec record;
  EXPECT_EQ(cad::FindCadFeature(name, cad::kAnyKind, record), 0);
  const cad::Span span = cad::CadMapDegOfArc(record);
  return cad::Ring(record).towards(span.start_deg + span.sweep_deg / 2);
}

TEST_F(Model, APartialSurfaceStaysInPlaceWhenItsAxisTurnsOver) {
  lines(R"(UP = CAD/ARCV; , , , , 0, 0, 9, 8, 0, 0, 1
           DOWN = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, -1
           TILTED = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0.01, -1, 10, 50
           Y = CAD/CYL2F; , , , , DOWN, UP, 10, 50
           K = CAD/CONE2PTS; , , , , 0, 0, 0, 4, 0, 0, 9, 8, 10, 50)");
  for (const char* name : {"Y", "K"}) {
    const Vec3 before = middle_of(name);
    EXPECT_NEAR(before[0], -std::cos(M_PI / 6), 1e-9);
    ASSERT_EQ(read(written()), 0);
    EXPECT_LT(length(middle_of(name) - before), 1e-6) << name;
    lines("'K.D = 12\n'Y.Z[2] = -20");
    EXPECT_LT(length(middle_of(name) - before), 1e-6) << name;
  }
  expect_values("'Y.SA=130 'Y.EA=170 'K.SA=130 'K.EA=170 'K.K=1");
  EXPECT_NEAR(std::stod(value_of("'TILTED.SA")), 130, 0.1);
}

TEST_F(Model, ItsAlignmentIsMadeOfThreeFeatures) {
  const std::pair<std::string, const char*> cases[] = {
      {"+X+Y+Z", "'P.X=1.414214 'P.Y=0 'P.Z=5"},
      {"+Z+X+Y", "'P.X=0 'P.Y=5 'P.Z=1.414214"},
      {"+X+Y+Z, YES", "'P.X=1.414214 'P.Y=0 'P.Z=-5"}};
  for (const auto& [axes, values] : cases) {
    cad::model().InitCadData();
    lines(R"(F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 2
             L = CAD/LINEV; , , , , 0, 0, 0, 1, 1, 0
             O = CAD/POINT; , , , , 10, 20, 30
             P = CAD/POINT; , , , , 11, 21, 35
             CADMAN/ALIGN; F, L, O, )" +
          axes);
    expect_values(values);
  }
}

TEST_F(Model, ArcsKeepTheirPlaceInAMirroredModel) {
  lines(R"(F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 1
           L = CAD/LINEV; , , , , 0, 0, 0, 1, 0, 0
           A = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, 1, 10, 80
           Y = CAD/CYL2PTS; , , , , 0, 0, 0, 8, 0, 0, 5, 20, 60)");
  const Vec3 arc = middle_of("A"), cylinder = middle_of("Y");
  for (const std::string axes : {"XY-Z", "YXZ", "-XYZ"}) {
    lines("CADMAN/ALIGN; F, L, F, " + axes);
    const std::string text = written();
    ASSERT_EQ(read(text), 0);
    EXPECT_LT(length(middle_of("A") - arc), 1e-3) << axes;
    EXPECT_LT(length(middle_of("Y") - cylinder), 1e-3) << axes;
    expect_values(axes == "-XYZ" ? "'A.SA=100 'A.EA=170" : "'A.SA=10 'A.EA=80");
  }
}

TEST_F(Model, ArcsKeepTheirPlaceInATurnedModel) {
  lines(R"(A = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, 1, 0, 90
           F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 1
           L = CAD/LINEV; , , , , 0, 0, 0, 0, 1, 0
           CADMAN/ALIGN; F, L, F, +X+Y+Z
           B = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, 1, 30, 90
           Y = CAD/CYL2PTS; , , , , 0, 0, 0, 8, 3, 4, 0, 10, 350)");
  const char* angles = "'A.SA=270 'A.EA=360 'B.SA=30 'B.EA=90";
  expect_values(angles);
  lines("'B.SA = 40\n'B.EA = 80");
  expect_values("'B.SA=40 'B.EA=80");
  lines("'B.SA = 'B.SA - 10\n'B.EA = 90");
  const std::string text = written();
  EXPECT_THAT(text, HasSubstr("3, 4, 0, 10, 350\n"));
  cad::model().InitCadData();
  InitTnode();
  ASSERT_EQ(read(text), 0);
  expect_values(angles);
}

TEST_F(Model, AnglesAreWrittenAsTheyAreRead) {
  lines(R"(F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 1
           TILTED = CAD/PLANEV; , , , , 0, 0, 0, 0.3, 0.2, 0.9
           L = CAD/LINEV; , , , , 0, 0, 0, 1, 0, 0
           UP = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, 1, 10, 80
           DOWN = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, -1, 10, 80
           TURNED = CAD/CYL2PTS; , , , , 0, 0, 0, 8, -1, 1, 2, 10, 80
           UPRIGHT = CAD/ARCV; , , , , 0, 0, 0, 8, 1, 0, 0, 10, 80)");
  for (const std::string alignment : {"F, L, F, XYZ", "F, L, F, XY-Z", "TILTED, L, F, YXZ"}) {
    lines("CADMAN/ALIGN; " + alignment);
    for (const std::string name : {"UP", "DOWN", "TURNED", "UPRIGHT"}) {
      const Vec3 before = middle_of(name.c_str());
      lines("'" + name + ".SA = '" + name + ".SA\n'" + name + ".EA = '" + name + ".EA");
      EXPECT_LT(length(middle_of(name.c_str()) - before), 1e-9) << alignment << name;
      if (name == "UPRIGHT") continue;
      lines("START = '" + name + ".SA\nEND = '" + name + ".EA\n'" + name + ".SA = 200\n'" + name +
            ".EA = 230");
      expect_values("'" + name + ".SA=200 '" + name + ".EA=230");
      lines("'" + name + ".SA = START\n'" + name + ".EA = END");
      EXPECT_LT(length(middle_of(name.c_str()) - before), 1e-9) << alignment << name;
    }
  }
}

// The part lies at 100, 0, 0 on the machine.
class Measured : public ModelTest {
 protected:
  Measured() { cv()->part_alignment = {1, 0, {100, 0, 0}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}; }

  using Point = std::array<double, 3>;
  int measure(const std::string& command, int kind, Point direction, std::vector<Point> hits) {
    co = {};
    EXPECT_EQ(BuildStruct(command, co), 0);
    EXPECT_EQ(StartCurFeat(co, true, 0), 0);
    for (const Point& hit : hits) EXPECT_EQ(PutPoint({{100 + hit[0], hit[1], hit[2]}}), 0);
    PointsRequested = static_cast<int>(hits.size());
    CurFeat.id = kind;
    CurFeat.xyz[0] = 100;
    std::ranges::copy(direction, CurFeat.ijk);
    CurFeat.scn[1] = 10;
    CurFeat.scn[2] = M_PI / 2;
    return UpdateFeatureFile(CurFeat);
  }
};

TEST_F(Measured, FeaturesAppearWithTheEndsOfTheirHits) {
  ASSERT_EQ(measure("EARLY = GEOM/POINT;", kPoint, {0, 0, 1}, {}), 0);
  lines(
      "C = CAD/ARCV; , , , , 0, 0, 0, 10, 1, 0, 0\n"
      "CADMAN/MEASURED; SHOWN, COPIES\nCADMAN/SETUP; YES, YES, NO, LEAVE, , 7, , YES");
  EXPECT_EQ(proposed_values().measured_names[0], "COPIES");
  EXPECT_EQ(proposed_values().cad_delay_ms, 7);
  const std::vector<Point> in_wall = {{0, 5, 0}, {0, 0, 5}, {0, -5, 0}};
  ASSERT_EQ(
      measure("C = GEOM/CIRCLE; , INNER, 3, 0, 0, 0, 10, 0, 180", kCircle, {1, 0, 0}, in_wall), 0);
  ASSERT_EQ(measure("FULL = GEOM/CIRCLE; , INNER, 3", kCircle, {1, 0, 0}, in_wall), 0);
  ASSERT_EQ(measure("P = GEOM/POINT;", kPoint, {0, 0, -1}, {}), 0);
  ASSERT_EQ(measure("L = GEOM/2D_LINE;", kLine, {0, 1, 0}, {{1, 2, 0}, {1, 7, 0}}), 0);
  ASSERT_EQ(measure("Y = GEOM/CYLINDER;", kCylinder, {0, 0, 1}, {{5, 0, 4}, {0, 5, -3}}), 0);
  ASSERT_EQ(measure("K = GEOM/CONE;", kCone, {0, 0, 1}, {{3, 0, -4}, {1, 0, -2}}), 0);
  EXPECT_EQ(measure("X23456789012345678901234 = GEOM/POINT;", kPoint, {0, 0, 1}, {}), 0);
  const std::string text = written();
  for (const char* line : {"`C = CAD/ARCV; SHOWN, COPIES, , , 0, 0, 0, 10, 1, 0, 0, 0, 180\n",
                           "`FULL = CAD/ARCV; SHOWN, COPIES, , , 0, 0, 0, 10, 1, 0, 0, 0, 0\n",
                           "\nC = CAD/ARCV; BYLAYER, , , GREEN,", "NC = CAD/TEXT; SHOWN"})
    EXPECT_THAT(text, HasSubstr(line));
  expect_values("`P.K=1 `L.X=0 `L.Y=2 `L.Y[2]=7 `Y.Z=-3 `Y.Z[2]=4 `K.Z=-2 `K.D=4 `K.D[2]=8");
  EXPECT_EQ(value_of("`EARLY.X"), "error -29");
}

TEST_F(Measured, WhatHasLostItsEndsOrTablesIsWrittenSoThatItComesBack) {
  lines(R"(FLAT = CADTABLE/LAYER;
           GONE = CADTABLE/LAYER;
           B = CADTABLE/BLOCK; FLAT, 1, 2, 3
           GROUP = CADTABLE/BLOCK; FLAT, 0, 0, 0
           A = CAD/POINT; , FLAT, , , 1, 2, 3
           ALONE = CAD/POINT; , GONE, , , 4, 5, 6
           CAD/LINK; B, A
           CAD/LINK; GROUP, ALONE
           CADMAN/DELETE; , , FLAT
           CADMAN/DELETE; , , GONE
           CADMAN/DELETE; , , GROUP
           CADMAN/SETUP; YES, YES, NO, LEAVE, , 0)");
  ASSERT_EQ(measure("Y = GEOM/CYLINDER;", kCylinder, {0, 1, 0}, {}), 0);
  const std::string text = written();
  lines("CADMAN/DELETE; *, BOTH, *");
  ASSERT_EQ(read(text), 0) << error_details().error_text << text;
  expect_values("`Y.J=1 `Y.D=10 'A.Z=3 'ALONE.Z=6");
  EXPECT_THAT(written(), HasSubstr("`Y = CAD/CYLV;"));
}

TEST_F(Measured, AFeatureFromTheModelLiesWhereThePartDoes) {
  lines(R"(A = CAD/ARCV; , , , , 1, 2, 3, 8, 0, 0, 2
           K = CAD/CONE2PTS; , , , , 0, 0, 0, 4, 0, 0, 9, 8
           F = CAD/PLANEV; , , , , 5, 0, 0, 1, 0, 0
           CADMAN/CADTOFEAT; BORE, A
           CADMAN/CADTOFEAT; K
           CADMAN/CADTOFEAT; 'F
           CADMAN/FEATTOCAD; BACK, BORE)");
  expect_values("'F.X=5 BORE.X=1 BORE.K=1 BORE.D=8 K.Z=9 `BACK.X=1 `BACK.D=8");
  EXPECT_EQ(text_of("`BACK.FEAT"), "BORE");
  FeatureRec plane;
  ASSERT_EQ(FindFeature("F", plane), 0);
  EXPECT_EQ(plane.scn[1], 105);
}

TEST_F(Measured, TheModelFollowsTheAlignmentOfAPartThatLiesOnItsSide) {
  register_alignment_handlers();
  cv()->part_alignment = {1, 0, {100, 0, 0}, {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}}};
  lines(R"(P = CAD/POINT; , , , , 10, 20, 30
           F = CAD/PLANEV; , , , , 0, 0, 0, 0, 0, 1
           CADMAN/CADTOFEAT; P
           CADMAN/CADTOFEAT; F
           ALIGN/ROTATE; 90, F
           ALIGN/MOVE; 1, 2, 3)");
  const char* moved = "P.X=19 P.Y=-12 P.Z=27 'P.X=19 'P.Y=-12 'P.Z=27";
  expect_values(moved);
  lines("ALIGN/SAVE; STORE, MOVED\nALIGN/ROTATE; 30, F\nALIGN/OFF;");
  expect_values("'P.X=10 'P.Y=20");
  lines("ALIGN/RECALL; STORE, MOVED");
  expect_values(moved);
}

TEST_F(Measured, PointsTrimTheNearerEnd) {
  set_feature("M", kPoint, 120, 11.547005, 0);
  lines(R"(LT = CADTABLE/LINE; SOLID, 1, CROSS, NO, 30
           OTHER = CADTABLE/LINE; SOLID, 1, CROSS, NO, 1000
           A = CAD/ARCV; , , , , 0, 0, 0, 8, 0, 0, 1, 0, 90
           WALL = CAD/ARCV; , , , , 0, 0, 11.547005, 8, 1, 0, 0, 200, 300
           L = CAD/LINEV; , , LT, , 0, 0, 0, 2, 0, 0
           K = CAD/CONE2PTS; , , , , 0, 0, 0, 4, 30, 0, 0, 10, 0, 90
           F = CAD/PLANEV; , , , , 20, 0, 0, 1, 0, 0
           CADCH/TRIM; WALL, M
           CADCH/TRIM2; A, L, M
           CADCH/TRIM2; F, K, M)");
  expect_values("'A.SA=30 'A.EA=90 'L.X=0 'L.X[2]=20 'L.I=1 'K.X[2]=20 'K.D[2]=8");
  EXPECT_THAT(written(), HasSubstr("1, 0, 0, 200, 315\n"));
  EXPECT_THAT(written(), HasSubstr("20, 0, 0, 8, 0, 90\n"));

  lines("CADMAN/SETUP; NO, NO, YES, LEAVE, , 0");
  ConstrFeats[0].name = "L";
  ConstrFeats[1].name = "A";
  ASSERT_EQ(measure("I = INTERSECT/POINT;", kPoint, {}, {}), 0);
  expect_values("'A.SA=0");
}

TEST_F(Measured, MacrosPlanTheirMovesFromTheModel) {
  struct : cad::MoveQuestions {
    int answer = 1;
    int movement(std::string_view, std::string_view) override { return answer; }
    int reverse(std::string_view) override { return answer; }
    int probe_is_placed(std::string_view) override { return -1; }
  } ask;
  lines(R"(A = CAD/ARCV; , , , , 0, 0, 0, 10, 0, 0, 1, 350, 5
           FULL = CAD/ARCV; , , , , 0, 0, 2, 10, 0, 0, 2
           L = CAD/LINE2PTS; , , , , 0, 0, 0, 9, 0, 9)");
  set_feature("P", kPoint, 100, 3, 7);
  Vec3 vector;
  ASSERT_EQ(cad::CalcApproachVector("P", "'L", "'A", {4, 1, 9}, vector), 0);
  EXPECT_NEAR(vector[1], 1, 1e-12);
  EXPECT_EQ(cad::CalcApproachVector("P", "'L", "'A", {4, 3, 9}, vector), -52);

  const std::tuple<bool, const char*, const char*> movements[] = {{true, "BY_RADIUS", "INNER_ARC"},
                                                                  {false, "", "OUTER"},
                                                                  {false, "INNER", "INNER"},
                                                                  {false, "ASK", "INNER_ARC"}};
  for (const auto& [projected, method, expected] : movements) {
    std::string word;
    double distance = 0;
    ASSERT_EQ(cad::CalcIdOd("'A", projected, {3, 4, 12}, method, ask, word, distance), 0);
    EXPECT_EQ(word, expected);
    EXPECT_EQ(distance, projected ? 5 : 13);
  }

  std::array<double, 2> angles;
  ASSERT_EQ(cad::CalcAngles("'A", 6, angles), 0);
  EXPECT_NEAR(angles[0], 356, 1e-9);
  EXPECT_NEAR(angles[1], 359, 1e-9);
  EXPECT_EQ(cad::CalcAngles("'A", 8, angles), kErrWithOwnText);
  ASSERT_EQ(cad::CalcAngles("'FULL", 6, angles), 0);
  EXPECT_THAT(angles, testing::ElementsAre(0, 999));

  const cad::Changed at_desk(XdvName, kNoController);
  std::array<Vec3, 4> corners;
  std::string side;
  for (int i = 0; i < 4; ++i) {
    ASSERT_EQ(cad::PutPtInBuffer(i, {1.0 * i, 1, 9}, {}), 0);
    EXPECT_EQ(cad::GetPlanePoints("'FULL", ask, corners, side), i < 3 ? -50 : 0);
  }
  EXPECT_EQ(side, "-Z");
  EXPECT_THAT(corners[3].v, testing::ElementsAre(3, 1, 2));
  EXPECT_EQ(cad::GetPlanePoints("'L", ask, corners, side), -106);
  EXPECT_EQ(cad::PutPtInBuffer(360, {}, {}), kErrAboveRange);
}

TEST_F(Model, DeletingEverythingKeepsTheOtherRecordsEvenOnAFullDisk) {
  lines(
      "P = CAD/POINT; , , , , 1, 2, 3\n`P = CAD/POINT; , , , , 1, 2, 3\n"
      "CADNAME/FEATURE; NO, P, YES\nCADMAN/DELETE; P, NOMINAL");
  EXPECT_THAT(written(), HasSubstr("NP = "));
  set_feature("FIRST", kPoint, 1, 0, 0);
  set_feature("LOOP", kLoopRecord, 2, 0, 0);
  set_number("N", 3);
  const auto size = [&] { return std::filesystem::file_size(tree(working_features_path())); };
  {
    const FullDisk full(sizeof(FileHead));
    EXPECT_EQ(run("CADMAN/DELETE; *, BOTH, *"), kErrFeatureWrite);
  }
  lines("CADMAN/DELETE; *, BOTH, *");
  EXPECT_EQ(size(), sizeof(FileHead) + 2 * sizeof(FeatureRec));
  set_feature("LATER", kPoint, 4, 0, 0);
  expect_values("FIRST.X=1 N=3 LATER.X=4");
  FeatureRec loop;
  ASSERT_EQ(FindFeature("LOOP", loop), 0);
  EXPECT_EQ(loop.xyz[0], 2);
  EXPECT_EQ(written(), "CADMAN/UNITS; METRIC, DEGREES\n\n\n\n");
}

TEST_F(Model, TranslatedDrawingsAreRead) {
  for (const std::string tool : {"dxfxlate", "igesxlate"})
    std::filesystem::create_symlink(built_program(tool), tree("/u/qt7/xeq/" + tool));
  register_translate_commands(current_drawing_plot());
  tree.write(kFolder + "A.DXF", drawing_of("0 LINE|8 EDGES|11 4|21 3|0 ARC|8 EDGES|10 1|40 2|50 30|"
                                           "51 120|0 TEXT|8 EDGES|40 2|1 half done"));
  lines(
      "DXF/TOMODEL; A.DXF, FROMDXF\nIGES/FROMMODEL; FROMDXF, A.IGS\nIGES/TOMODEL; A.IGS, FROMIGES");
  for (const std::string model : {"FROMDXF", "FROMIGES"}) {
    InitTnode();
    ASSERT_EQ(run("CAD/READ; " + model + ", NO, METRIC, DEGREES, STOP, YES"), 0)
        << error_details().error_text;
    const std::string text = written();
    EXPECT_THAT(text, HasSubstr(", 0, 0, 0, 4, 3, 0\n"));
    EXPECT_THAT(text, HasSubstr(", 1, 0, 0, 4, 0, 0, 1, 30, 120"));
    if (model == "FROMDXF") {
      EXPECT_THAT(text, HasSubstr("\"half done\""));
    }
  }

  // A file of another maker's: each of its statements becomes a feature.
  std::filesystem::copy_file(kBearing, tree(kFolder + "B.IGS"));
  InitTnode();
  lines("IGES/TOMODEL; B.IGS, BEARING");
  ASSERT_EQ(run("CAD/READ; BEARING, NO, METRIC, DEGREES"), 0) << error_details().error_text;
  const auto features = [](const std::string& text) {
    return std::ranges::count_if(
        split_lines(text), [](std::string_view line) { return line.find("= CAD/") != line.npos; });
  };
  EXPECT_GT(features(written()), 0);
  EXPECT_EQ(features(written()), features(tree.read(kFolder + "BEARING")));
}

}  // namespace
}  // namespace qt7::test
