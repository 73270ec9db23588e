// igesxlate's option file, and IGES files as CAD models.
#include "tests/iges/translator.h"

namespace qt7::test {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class ToModel : public Translator {
 protected:
  // Without the zeros at the ends of numbers.
  std::vector<std::string> statements(const std::vector<Sample>& entities,
                                      const std::string& part = " = CAD/") {
    draw(entities);
    EXPECT_THAT(convert("IGESTOLLF"), testing::EndsWith("0\n"));
    std::string model = tree.read(kModel);
    for (std::size_t at; (at = model.find(".000000")) != model.npos;) model.erase(at, 7);
    return lines_with(model, part);
  }
};

TEST_F(Translator, RefusesBadOptionFiles) {
  const std::string bad = "Bad drop file: /u/tmp/IGESinfile";
  EXPECT_EQ(run("option IGESTOLLF\n"), "-1\n(1) " + bad + " - option IGESTOLLF\n\n");
  EXPECT_EQ(run("OPTION A\nPARTNAME B\nSCANNAME C\n"), "-1\n" + bad + " u=7\n");
  for (const std::string line : {"", "EDGE", "OPTION IGESTOLLF", "INTERRUPT MAYBE", "EDGE 1e999"})
    EXPECT_EQ(convert("IGESTOLLF", line + "\n"), "-1\n(5) " + bad + " - " + line + "\n\n");
  EXPECT_EQ(convert("NONE"), "-1\nBad Option: NONE\n");
  int status = 0;
  EXPECT_EQ(output_of(built_program("igesxlate"), status),
            "-1\nIncorrect number of arguments: 1\n");
  EXPECT_EQ(output_of(built_program("igesxlate") + " /u/none", status),
            "-1\nUnable to open drop file: /u/none (No such file or directory)\n");
}

TEST_F(ToModel, ARealFileGivesTheLinesOfTheModelOnly) {
  std::filesystem::copy(kBearing, tree(std::string(kDrawing) + ".igs"));
  EXPECT_EQ(convert("IGESTOLLF"),
            "WARNING: 913 Rational B-Spline Curve\nWARNING: 213 Trimmed (Parametric) Surface\n0\n");
  const std::string model = tree.read(kModel);
  EXPECT_THAT(model, StartsWith("! IGES CAD Translator Version 0.1\n"
                                "! Input file name: /u/tmp/IGESinfile\n"));
  EXPECT_THAT(model, HasSubstr("\n! Unit Flag                        = 2 - Millimeters\n"));
  EXPECT_EQ(lines_with(model, "CAD/LINE2PTS").size(), 12u);
  EXPECT_THAT(model,
              HasSubstr("CADMAN/COMMENT; \"DE 157\"\nLINE1 = CAD/LINE2PTS; BYLAYER, LAYERTAB0, "
                        "LINETAB1, BLACK, -0.005299, -0.025155, 0.011122, -0.005109, "
                        "-0.032139, 0.010265\n"));
}

TEST_F(ToModel, AnArcOnATiltedPlaneComesBackAsItWas) {
  draw({{"124,0,0,1,0, 1,0,0,0, 0,1,0,0;"}, {.parameters = "100,0,0,0,1,0,0,1;", .matrix = "1"}});
  EXPECT_EQ(convert("IGESTOLLF"), "0\n");
  EXPECT_THAT(
      tree.read(kModel),
      testing::EndsWith(
          "\n\nCADMAN/UNITS; METRIC, DEGREES\nLINETAB1 = CADTABLE/LINE; SOLID, 1, POINT, NO, 1.5\n"
          "CADMAN/COMMENT; \"DE 3\"\n"
          "ARC1 = CAD/ARCV; BYLAYER, NOMLAYER, LINETAB1, BLACK, 0.000000, "
          "0.000000, 0.000000, 2.000000, 1.000000, 0.000000, 0.000000, "
          "0.000000, 90.000000, NO\n"));
  EXPECT_EQ(convert("LLFTOIGES"), "0\n");
  EXPECT_THAT(seen_independently(tree(kDrawing)),
              HasSubstr("edge (0 1 0) (0 0.707 0.707) (0 0 1)"));
}

TEST_F(ToModel, EachTypeInItsPlace) {
  const std::string common = "; BYLAYER, NOMLAYER, LINETAB1, BLACK, ";
  EXPECT_THAT(
      statements({
          {"124,1,0,0,10, 0,1,0,0, 0,0,1,0;"},
          {"124,0,-1,0,0, 1,0,0,0, 0,0,1,0;", "", "1"},  // a quarter turn, then the shift
          {"124,1,0,0,0, 0,-1,0,0, 0,0,1,0;", "1"},      // a mirror
          {"116,1,2,3;", "", "3"},
          {"116,1,2,3;", "", "7"},  // not a matrix
          {"116,1,2,3;", "", "", "01000000"},
          {"100,0,0,0,1,0,0,1;", "", "5"},
          {"100,2,0,0,-1,0,-1,-1E-12;", "", "5"},
          {"108,2,0,0,8,0,1,2,3,0;", "0", "3"},
          {"154,5,1,0,0,0,1,0,0;", "", "3"},
          {"156,5,2,1,0,0,1;"},
          {"158,2,1,0,0;", "", "1"},
          {"104,1,0,1,0,0,-1,0,1,0,0,1;", "1"},
          {"126,-7,x;"},
      }),
      ElementsAre("PNT1 = CAD/POINT" + common + "8, 1, 3", "PNT2 = CAD/POINT" + common + "1, 2, 3",
                  "ARC1 = CAD/ARCV" + common + "0, 0, 0, 2, 0, 0, -1, 180, -90, NO",
                  "CIRC1 = CAD/ARCV" + common + "0, 0, 2, 2, 0, 0, 1, 0, 0, NO",
                  "PLNE1 = CAD/PLANEV; BYLAYER, , , BLACK, 8, 4, 3, 0, 1, 0",
                  "CYL1 = CAD/CYL2PTS" + common + "10, 0, 0, 2, 10, 5, 0, 0,0,NO",
                  "CONE1 = CAD/CONE2PTS" + common + "0,0, 1, 4, 0, 0, 6, 2, 0,0,NO",
                  "SPHERE1 = CAD/SPHERE" + common + "11, 0, 0, 4, 0, 0, NO"));
  EXPECT_EQ(convert("LLFTOIGES"), "0\n");  // the language takes all of it
}

TEST_F(ToModel, LengthsComeInTheUnitThatTheFileSays) {
  const struct {
    const char *version, *unit, *author;
    const char *said, *sphere;
    const char* scale = "1.";  // of the model in the file
  } cases[] = {
      {"1HV", "2,2HMM", "", "METRIC", "2, 4, 6, 16", "0.5"},
      {"1HV", "1,2HIN", "", "ENGLISH", "1, 2, 3, 8"},
      {"1HV", "10,2HCM", "", "METRIC", "10, 20, 30, 80"},
      {"1HV", "4,", "", "ENGLISH", "12, 24, 36, 96"},
      {"1HV", "3,1HM", "", "METRIC", "1000, 2000, 3000, 8000"},
      {"1HV", ",4HINCH", "", "ENGLISH", "1, 2, 3, 8"},
      // Nothing, and what this system wrote once for every model.
      {"1HV", "3,5HCUBIT", "", "", "1, 2, 3, 8"},
      {"", "0,2HMM", "21HTOVIN & KERROW MFG CO", "", "1, 2, 3, 8"},
      {"", "2,2HMM", "21HTOVIN & KERROW MFG CO", "", "1, 2, 3, 8"},
      {"1H2", "2,2HMM", "21HTOVIN & KERROW MFG CO", "METRIC", "1, 2, 3, 8"},
  };
  for (const auto& c : cases) {
    tree.write(kDrawing, iges_file({{"158,4,1,2,3;"}, {"108,0,0,9,0,0;"}},
                                   format_text(",,1HP,1HF,1HS,%s,32,38,6,308,4,1HR,%s,%s,2,0.5,"
                                               "13H991231.235959,0.01,10.,%s,,9,0;",
                                               c.version, c.scale, c.unit, c.author)));
    EXPECT_EQ(convert("IGESTOLLF"), "0\n");
    std::string model = tree.read(kModel);
    for (std::size_t at; (at = model.find(".000000")) != model.npos;) model.erase(at, 7);
    EXPECT_THAT(model, HasSubstr("BLACK, " + std::string(c.sphere) + ", 0, 0, NO\n")) << c.unit;
    EXPECT_THAT(model, testing::EndsWith("BLACK, 0, 0, 0, 0, 0, 1\n"));
    const auto said = lines_with(model, "CADMAN/UNITS");
    EXPECT_EQ(said.empty() ? "" : said[0],
              *c.said ? "CADMAN/UNITS; " + std::string(c.said) + ", DEGREES" : "")
        << c.unit;
    EXPECT_EQ(lines_with(model, "! Unit Flag").size(), *c.said ? 1u : 0u);  // it would be believed
  }
}

TEST_F(ToModel, TablesAreSharedAndLimited) {
  std::vector<Sample> points = {
      {.parameters = "116;", .level = "7", .font = "5", .weight = "5", .color = "3"},
      {.parameters = "116;", .level = "7", .font = "4", .color = "9"},
      {.parameters = "116;", .level = "-1", .font = "4", .color = "-3"}};
  EXPECT_THAT(statements(points, " = CAD"),
              ElementsAre("LINETAB1 = CADTABLE/LINE; DOTTED, 3, POINT, NO, 1.5",
                          "LAYERTAB7 = CADTABLE/LAYER; , , NONE",
                          "PNT1 = CAD/POINT; BYLAYER, LAYERTAB7, LINETAB1, GREEN, 0, 0, 0",
                          "LINETAB3 = CADTABLE/LINE; DASHED, 1, POINT, NO, 1.5",
                          "PNT2 = CAD/POINT; BYLAYER, LAYERTAB7, LINETAB3, BLACK, 0, 0, 0",
                          "PNT3 = CAD/POINT; BYLAYER, NOMLAYER, LINETAB3, BLACK, 0, 0, 0"));
  for (int i = 0; i < 300; ++i)
    points.push_back({.parameters = "116;", .level = std::to_string(i), .font = std::to_string(i)});
  EXPECT_EQ(statements(points).back(), "PNT303 = CAD/POINT; BYLAYER, NOMLAYER, , BLACK, 0, 0, 0");
  EXPECT_EQ(lines_with(tree.read(kModel), "CADTABLE/LAYER").size(), 49u);
  EXPECT_EQ(lines_with(tree.read(kModel), "CADTABLE/LINE").size(), 199u);
}

TEST_F(ToModel, ParameterSpaceIsLeftOut) {
  const char* line = "110,0,0,0,1,0,0;";
  EXPECT_THAT(statements({{line},  // in a composite in a composite in parameter space
                          {line},  // there, and in the model too
                          {line},  // the image of a boundary's curve
                          {line, "", "", "00010000"},
                          {line, "", "", "00000500"},
                          {line},  // there, and in a composite of its own
                          {"102,1,1;"},
                          {"102,3,13,3,11;"},
                          {"142,0,0,15,3,0;"},
                          {"141,1,0,0,2,7,1,0,7,1,1,5;"},
                          {"102,1,11;"},
                          {line},  // the image of a solid's edge
                          {"508,1,0,0,0,1,1,0,23;"}},
                         "COMMENT"),
              ElementsAre(HasSubstr("DE 3"), HasSubstr("DE 7"), HasSubstr("DE 11")));
}

TEST_F(ToModel, OfTheCurvesThatMakeASurfaceOnlyItsEdgesAreOnThePart) {
  const char *curve = "110,1,0,0,1,0,5;", *axis = "110,0,0,0,0,0,1;", *part_of_it = "00010000";
  EXPECT_THAT(statements({{"124,1,0,0,10,0,1,0,0,0,0,1,0;"},
                          {curve, "", "", part_of_it},
                          {axis, "", "", part_of_it},
                          {"120,5,3,0,6;", "", "1"},  // moved, with what belongs to it
                          {curve, "", "", part_of_it},
                          {axis},  // drawn for itself too
                          {"120,11,9,0,6;", "", "1"},
                          {"110,7,0,0,7,0,5;", "", "", part_of_it},
                          {"142,0,13,0,15,2;"},  // trims the second one
                          {"116,3,3,3;", "", "", "00010400"},
                          {"192,19,0,2.;"}}),
              ElementsAre(testing::EndsWith("BLACK, 11, 0, 0, 11, 0, 5"),
                          testing::EndsWith("BLACK, 0, 0, 0, 0, 0, 1"),
                          testing::EndsWith("BLACK, 7, 0, 0, 7, 0, 5")));
}

// Edges count, for as lines they would be in the model. What isn't on the part doesn't.
TEST_F(ToModel, NamesTheShapesThatItLeavesOut) {
  const char *spline = "126,0;", *part_of_it = "00010000";
  draw({{"110,0,0,0,1,0,0;"},
        {.parameters = "128,0;", .status = part_of_it},
        {.parameters = spline, .status = part_of_it},  // an edge, and its image on the surface
        {.parameters = spline, .status = part_of_it},
        {.parameters = "142,0,3,7,5,3;", .status = part_of_it},
        {"144,3,1,0,9;"},
        {.parameters = spline, .status = "01000000"},  // hidden
        {.parameters = "106,1,2,0.,0.,0.,1.,1.;", .form = "11"},
        {.parameters = "106,1,2,0.,0.,0.,1.,1.;", .form = "40"},  // belongs to a dimension
        {"308,0,4HHOLE,1,1;"},
        {"408,19,1.,2.,3.,1.;"},
        {"408,19,5.,2.,3.,1.;"}});
  EXPECT_EQ(convert("IGESTOLLF"),
            "WARNING: 1 Piecewise Linear Curve (2D)\nWARNING: 1 Rational B-Spline Curve\n"
            "WARNING: 2 Singular Subfigure Instance\n"
            "WARNING: 1 Trimmed (Parametric) Surface\n0\n");
}

TEST_F(ToModel, CurvesFollowWhatTheyBelongToAndADamagedSurfaceStopsNothing) {
  const char *curve = "110,1,0,0,1,0,5;", *part_of_it = "00010000";
  EXPECT_THAT(statements({{curve, "", "", part_of_it},
                          {"124,1,0,0,10,0,1,0,0,0,0,1,0;"},
                          {"102,1,1;", "", "3", part_of_it},
                          {"122,5,0,1,0;", "", "3"},
                          {curve, "", "", part_of_it},
                          {"102,2,9,13;", "", "3", part_of_it},  // lists what is made from it
                          {"122,11,0,1,0;", "", "3", part_of_it},
                          {"118,1,999,0,0;"}}),
              ElementsAre(testing::EndsWith("BLACK, 21, 0, 0, 21, 0, 5"),
                          testing::EndsWith("BLACK, 21, 0, 0, 21, 0, 5")));
}

TEST_F(ToModel, ForeignTextsCannotBecomeStatements) {
  const std::string at = "0,1,1,1,,0,0,0,1,2,3,", long_text(300, 'x');
  tree.write(
      kDrawing,
      iges_file({{"212,3," + at + "9H\"5%\"\t\n\\ }," + at + "," + at + "300H" + long_text + ";"}},
                ",,9HA\nB\nEND {,300H" + long_text + ";"));
  EXPECT_EQ(convert("IGESTOLLF"), "0\n");
  const std::string model = tree.read(kModel);
  EXPECT_THAT(lines_with(model, "CAD/TEXT"),
              ElementsAre("TXT1 = CAD/TEXT; BYLAYER, NOMLAYER, , BLACK, 1.000000, 2.000000, "
                          "3.000000, \"'5_'{09}__ }\"",
                          testing::EndsWith("xx\"")));
  EXPECT_THAT(lines_with(model, "!"), Contains(testing::EndsWith("= \"A{0a}B_END {\"")));
  for (const std::string& line : lines_with(model, "")) EXPECT_LE(line.size(), 198u);
  EXPECT_EQ(convert("LLFTOIGES"), "0\n");
  EXPECT_THAT(
      parameter_lists(tree.read(kDrawing)),
      ElementsAre("212,1,12,0.,0.,1,1.570796,0.,0,0,1.,2.,3.,12H'5_'{09}__ };", testing::_));
}

TEST_F(ToModel, ABadFileLeavesTheOldModel) {
  const std::string matrix = "124,1,0,0,0,0,1,0,0,0,0,1,0;";
  const std::pair<std::string, std::string> cases[] = {
      {"text", "file is not a regular ASCII format IGES file (" + std::string(kDrawing) + ")\n"},
      {iges_file({{"116;"}}) + std::string(81, ' '),
       "Cannot find Terminate Section (" + std::string(kDrawing) + ")\n"},
      {iges_file({{"116;"}, {"110,1..;"}}), "DE 3: \"1..\" is not a number"},
      {iges_file({{"116;", "", "9"}}), "DE 1: there is no directory entry 9"},
      {iges_file({{"116;", "", "3"}, {matrix, "", "5"}, {matrix, "", "3"}}),
       "matrices form a ring"},
      {iges_file({{"102,1,3;"}, {"102,1,1;"}}), "DE 1: composite curves form a ring"},
      {iges_file({{"108,0,0,0,1;"}}), "DE 1: the plane's normal has no length"},
      {iges_file({{"116,1E200;"}}), "DE 1: its values are too large"},
      {iges_file({{"158,1E308;"}}), "DE 1: its values are too large"},
  };
  tree.write(kModel, "old");
  EXPECT_EQ(convert("IGESTOLLF"),
            "-1\nCannot open file: " + std::string(kDrawing) + " (No such file or directory)\n");
  for (const auto& [file, message] : cases) {
    tree.write(kDrawing, file);
    EXPECT_THAT(convert("IGESTOLLF"), testing::AllOf(StartsWith("-1\n"), HasSubstr(message)));
  }
  EXPECT_EQ(tree.read(kModel), "old");

  draw({{"116;"}});
  for (const std::string name : {"DRAWING", "../PROGRAM"})
    EXPECT_THAT(run("OPTION IGESTOLLF\nPARTNAME PART\nIGESNAME DRAWING\nSCANNAME " + name),
                testing::MatchesRegex("-1\n[^:]+: .*" + name + ".*"));
  EXPECT_EQ(tree.read(kDrawing), iges_file({{"116;"}}));
}

}  // namespace
}  // namespace qt7::test
