// dxfxlate, with drawings of other programs and with an independent reader of ours.
#include <random>

#include "tests/translate/translator_run.h"
#include "xeq/dxf/chain.h"

namespace qt7::test {
namespace {

using namespace std::string_literals;
using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class Dxf : public TranslatorRun {
 protected:
  void draw(const std::string& entities, const std::string& before = "") {
    tree.write(kCad + "A.DXF", drawing_of(entities, before));
  }
  void take_sample(const std::string& name) {
    std::filesystem::copy_file(kSamples + name, tree(kCad + "A.DXF"),
                               std::filesystem::copy_options::overwrite_existing);
  }
  std::string points(const std::string& entities, const std::string& spacing) {
    draw(entities);
    dxf("DXFCURVESTOSCAN", "DECRES 2\nMINDISTANCE " + spacing);
    std::string list;
    std::istringstream lines(scan_body());
    for (std::string meas, x, y, rest; lines >> meas >> x >> y && std::getline(lines, rest);)
      list += x + y + " ";
    return list;
  }
  std::string written_drawing() { return seen_by_another_reader(tree(kCad + "A.DXF")); }
};

TEST_F(Dxf, OptionFilesAreChecked) {
  const std::pair<std::string, std::string> cases[] = {
      {"! nothing\n\n", "Missing command: OPTION"},
      {"OPTIONS dxfpointstoscan\nUNITS english", "Missing command: REFFEAT"},
      {"OPTION DXFTOLLF", "Missing command: PARTNAME"},
      {"OPTION DXFTOLLF\nPARTNAME P\nSCANNAME 123456789012", "Missing command: DXFNAME"},
      {"UNITS INCH", "Invalid argument for option UNITS: INCH"},
      {"Units METRIC,ENGLISH", "Too many arguments for option Units: ENGLISH"},
      {"REFXYZ 1 2", "Missing argument for option REFXYZ"},
      {"EDGE 1", "Minimum number of characters for an option: 5"},
      {"VDANAME A", "Invalid option: VDANAME"},
      {"SCANNAME 1234567890123", "Argument too long for option SCANNAME: 1234567890123"}};
  for (const auto& [file, message] : cases)
    EXPECT_EQ(reply_of("dxfxlate", file), "-357\n" + message + "\n");
  EXPECT_EQ(exit_code, -357 & 0xff);
  EXPECT_EQ(output_of(built_program("dxfxlate")), "-1\nUsage: dxfxlate infile\n");
}

TEST_F(Dxf, APointFileTakesNoOtherDrawingsName) {
  tree.write(kCad + "PART001", "another drawing");
  tree.write(kCad + "PART002", drawing_of("0 LWPOLYLINE|10 1|10 2"));
  EXPECT_EQ(dxf("DXFTOLLF", "DXFNAME PART002"), "");
  EXPECT_EQ(tree.read(kCad + "PART001"), "another drawing");
  EXPECT_EQ(tree.read(kCad + "PART002.001"), "1 0 0\n2 0 0\n");
}

TEST_F(Dxf, AForeignDrawingBecomesAModel) {
  take_sample("arc.dxf");
  EXPECT_EQ(dxf("DXFTOLLF"), "");
  EXPECT_THAT(tree.read(kCad + "S"),
              AllOf(StartsWith("! Tovin & Kerrow - Quantora IV V5.020000\n"),
                    HasSubstr("CADMAN/COMMENT; \"DXF:LT 1 DASHED 0 65 2 19.05\"\n"
                              "DASHED = CADTABLE/LINE; DASHED, 1, POINT, NO, 1.5\n"),
                    HasSubstr("XX0 = CADTABLE/LAYER; CONTINUOUS, , DIMGRAY\n"),
                    HasSubstr("CADMAN/COMMENT; \"DXF:EN 16 43 0 0 0 100 0 0 1\"\n"
                              "ARC1 = CAD/ARCV; BYLAYER, XX0, , , 0, 0, 0, 200, 0, 0, 1, 0, 90\n"),
                    HasSubstr("CLIN1 = CAD/LINE2PTS; BYLAYER, XX0, , , 0, 100, 0, 0, 0, 0\n")));
}

TEST_F(Dxf, ForeignDrawingsComeBackWithTheSameGeometry) {
  std::string originals, copies;
  for (const std::string name : {"multiple-layers.dxf", "arc.dxf", "transform-insert.dxf"}) {
    take_sample(name);
    ASSERT_EQ(dxf("DXFTOLLF"), name.ends_with("insert.dxf") ? "WARNING: 6 INSERT\n0\n" : "");
    EXPECT_THAT(dxf("LLFTODXF"), testing::MatchesRegex("[0-9]+\n"));
    std::filesystem::rename(tree(kCad + "A.DXF"), tree("/u/tmp/" + name));
    originals += " " + kSamples + name;
    copies += " " + tree("/u/tmp/" + name).string();
  }
  const std::string geometry = seen_by_another_reader(originals);
  EXPECT_THAT(geometry, HasSubstr("CIRCLE"));
  EXPECT_EQ(seen_by_another_reader(copies), geometry);
}

TEST_F(Dxf, MirroredEntitiesTextsPolylinesAndBlocksGoBothWays) {
  draw(
      "0 ARC|8 XXL|62 4|10 5|20 1|40 2|50 360|51 450|230 -1|"
      "0 TEXT|8 my \"layer\"|10 5|20 6|230 -1|1 %%c8 \"5%\" \xc2\xb5|0 TEXT|1 |"
      "0 LWPOLYLINE|70 1|38 2|230 -1|10 1|20 0|10 2|20 0|10 2|20 3|"
      "0 POLYLINE|70 64|0 VERTEX|10 1|70 192|0 VERTEX|70 128|0 VERTEX|20 1|70 192|0 SEQEND|"
      "0 3DLINE|6 HIDDEN|11 1|21 2|31 3|0 SPLINE|10 x",
      "0 SECTION|2 BLOCKS|0 BLOCK|8 7|2 1B|0 POINT|10 9|0 ENDBLK|0 ENDSEC|");
  ASSERT_EQ(dxf("DXFTOLLF"), "WARNING: 1 SPLINE\n0\n");
  EXPECT_THAT(
      tree.read(kCad + "S"),
      AllOf(HasSubstr("ARC1 = CAD/ARCV; BYLAYER, XXL, , RED, -5, 1, 0, 4, 0, 0, -1, 0, 90\n"),
            HasSubstr("CTXT1 = CAD/TEXT; BYLAYER, my__layer_, STANDARD, , -5, 6, 0, "
                      "\"\xd8"
                      "8 '5_' \xb5\"\n"),
            Not(HasSubstr("CTXT2")), HasSubstr("POLY2 = CAD/POLYLINE; BYLAYER, XX0, , , A.002\n"),
            HasSubstr("XX7 = CADTABLE/LAYER;"), HasSubstr("XX1B = CADTABLE/BLOCK; XX7, 0, 0, 0\n"),
            EndsWith("CAD/LINK; XX1B, CPNT1\n")));
  EXPECT_EQ(tree.read(kCad + "A.001"), "-1 0 -2\n-2 0 -2\n-2 3 -2\n-1 0 -2\n");

  EXPECT_EQ(dxf("LLFTODXF"),
            "WARNING: there are no ltypes to write!\nWARNING: there are no styles to write!\n5\n");
  EXPECT_EQ(written_drawing(),
            "ARC -5 1 0 2 0 0 -1 -7 1 0 -5 3 0\nTEXT -5 6 0 \xd8"
            "8 '5_' \xb5\n"
            "POLYLINE -1 0 -2 -2 0 -2 -2 3 -2 -1 0 -2\nPOLYLINE 1 0 0 0 1 0\nLINE 0 0 0 1 2 3\n"
            "XX1B: POINT 9 0 0\n");
  EXPECT_THAT(tree.read(kCad + "A.DXF"), AllOf(HasSubstr("ARC\n  8\nXXL\n 62\n4\n"),
                                               HasSubstr("LINE\n  8\n0\n  6\nHIDDEN\n")));
}

// A slot whose ends are half circles, and a ring of two halves that is seen from behind.
TEST_F(Dxf, RoundSidesOfPolylinesStayRound) {
  draw(
      "0 LWPOLYLINE|70 1|10 0|20 0|10 30|20 0|42 1|10 30|20 10|10 0|20 10|42 1|"
      "0 LWPOLYLINE|70 1|230 -1|10 -60|20 0|42 -1|10 -50|20 0|42 -1");
  ASSERT_EQ(dxf("DXFTOLLF"), "");
  const std::string slot = tree.read(kCad + "A.001"), ring = tree.read(kCad + "A.002");
  EXPECT_THAT(slot, AllOf(HasSubstr("\n35 5 0\n"), HasSubstr("\n-5 5 0\n"), EndsWith("\n0 0 0\n")));
  EXPECT_EQ(std::ranges::count(slot, '\n'), 1 + 1 + 180 + 1 + 180);
  EXPECT_THAT(ring,
              AllOf(StartsWith("60 0 0\n"), HasSubstr("\n55 5 0\n"), HasSubstr("\n55 -5 0\n")));

  ASSERT_EQ(dxf("DXFTOPLOT"), "0\n");
  EXPECT_THAT(
      tree.read(kPlot + "S"),
      EndsWith("M(0.0,0.0)\nL(30.0,0.0)\nE(30.0,5.0,10.0,10.0,270.0,180.0,0)\nM(30.0,10.0)\n"
               "L(0.0,10.0)\nE(0.0,5.0,10.0,10.0,90.0,180.0,0)\nM(0.0,0.0)\n"
               "M(60.0,0.0)\nE(55.0,0.0,10.0,10.0,0.0,180.0,0)\nM(50.0,0.0)\n"
               "E(55.0,0.0,10.0,10.0,180.0,180.0,0)\nM(60.0,0.0)\n"));
}

TEST_F(Dxf, SignsOfEveryVersionSurvive) {
  draw(
      "0 TEXT|1 \xe2\x8c\x80"
      "8 \xc2\xb1"
      "0.1 45\\U+00B0 \\U+22055 3\xce\xbcm \xe2\x88\x92"
      "1 \\U+00zz");
  ASSERT_EQ(dxf("DXFTOLLF"), "");
  EXPECT_THAT(tree.read(kCad + "S"), HasSubstr("\"\xd8"
                                               "8 \xb1"
                                               "0.1 45\xb0 \xd8"
                                               "5 3\xb5m -1 _U+00zz\""));
}

TEST_F(Dxf, SheetsAndFramesOfSplinesAreNoGeometry) {
  draw(
      "0 POINT|10 1|0 POINT|67 1|10 2|0 POLYLINE|67 1|0 VERTEX|0 VERTEX|10 9|0 SEQEND|"
      "0 POLYLINE|70 4|0 VERTEX|70 16|20 5|0 VERTEX|70 8|0 VERTEX|70 8|10 3|0 SEQEND");
  ASSERT_EQ(dxf("DXFTOLLF"), "");
  EXPECT_THAT(dxf("LLFTODXF"), EndsWith("write!\n2\n"));
  EXPECT_EQ(written_drawing(), "POINT 1 0 0\nPOLYLINE 0 0 0 3 0 0\n");
  EXPECT_EQ(dxf("DXFPOINTSTOSCAN"), "1\n");
}

TEST_F(Dxf, RingsOfConesAndCylindersStandOnTheirAxes) {
  tree.write(kCad + "S",
             "A = CAD/CYL2PTS; , , , , 1, 2, 3, 4, 9, 2, 3\n"
             "B = CAD/CYLV; , , , , 0, 0, 0, 4, 0, 0, 2, 7, 0, 90\n"
             "C = CAD/CONE2PTS; , , , , 0, 0, 0, 2, 0, 5, 0, 6, 0, 360\n"
             "D = CAD/CYL2F; , , , , A, B\n"
             "E = CAD/PLANEV; , , , , 1, 1, 1, 0, 0, 1\n"
             "F = CAD/POLYLINE; , , , , MISSING\n"
             "K = CADTABLE/BLOCK; L, 0, 0, 0\n"
             "G = CAD/SPHERE; , , , , 1, 1, 1, 8\nCAD/LINK; K, G\n");
  EXPECT_THAT(dxf("LLFTODXF"), EndsWith("write!\n11\n"));
  EXPECT_EQ(written_drawing(),
            "CIRCLE 1 2 3 2 1 0 0\nCIRCLE 9 2 3 2 1 0 0\nLINE 1 2 3 9 2 3\n"
            "ARC 0 0 0 2 0 0 1 2 0 0 0 2 0\nARC 0 0 7 2 0 0 1 2 0 7 0 2 7\nLINE 0 0 0 0 0 7\n"
            "CIRCLE 0 0 0 1 0 -1 0\nCIRCLE 0 5 0 3 0 -1 0\nLINE 0 0 0 0 5 0\n"
            "POINT 1 1 1\nLINE 1 1 1 1 1 2\nK: CIRCLE 1 1 1 4 0 0 1\n");
}

TEST_F(Dxf, ADrawingHasTheUnitThatItsModelSaysFirst) {
  tree.write(kCad + "PTS", "25.4 0 0\n50.8 0 0\n");
  tree.write(kCad + "S",
             "CADMAN/UNITS; ENGLISH, DEGREES\nA = CAD/POINT; , , , , 1, 2, 3\n"
             "CADMAN/UNITS; METRIC, DEGREES\nB = CAD/POLYLINE; , , , , PTS\n"
             "C = CAD/ARCV; , , , , 25.4, 0, 0, 50.8, 0, 0, 1\n");
  EXPECT_THAT(dxf("LLFTODXF"), EndsWith("write!\n3\n"));
  EXPECT_EQ(written_drawing(), "POINT 1 2 3\nPOLYLINE 1 0 0 2 0 0\nCIRCLE 1 0 0 1 0 0 1\n");
  EXPECT_THAT(tree.read(kCad + "A.DXF"), HasSubstr("$INSUNITS\n 70\n1\n"));

  // DUNITS counts for the spacing, and for a drawing of others, whatever that says.
  const std::string units = "UNITS METRIC\nDUNITS METRIC\nDECRES 1\n";
  EXPECT_EQ(dxf("DXFCURVESTOSCAN", units + "MINDISTANCE 8"), "21\n");
  EXPECT_THAT(scan_body(), HasSubstr(" MEAS/; 50.8, 0.0, 0.0,"));
  EXPECT_EQ(dxf("DXFTOPLOT", units), "0\n");
  EXPECT_THAT(tree.read(kPlot + "S"),
              AllOf(HasSubstr("A(50.8,76.2,"), HasSubstr("E(0.0,0.0,50.8,")));
  EXPECT_EQ(dxf("DXFTOLLF"), "");
  EXPECT_THAT(tree.read(kCad + "S"), HasSubstr("\nCADMAN/UNITS; ENGLISH, DEGREES\n"));
  draw("0 POINT|10 5", "0 SECTION|2 HEADER|9 $INSUNITS|70 1|0 ENDSEC|");
  EXPECT_EQ(dxf("DXFPOINTSTOSCAN", units), "1\n");
  EXPECT_THAT(scan_body(), HasSubstr(" MEAS/; 5.0, 0.0, 0.0,"));
  EXPECT_EQ(dxf("DXFTOLLF"), "");
  EXPECT_THAT(tree.read(kCad + "S"), Not(HasSubstr("UNITS")));
}

// Each dimension is a block.
TEST_F(Dxf, AllLayersAndDimensionsComeBack) {
  std::string layers = "0 SECTION|2 TABLES|0 TABLE|2 LAYER", blocks = "|0 SECTION|2 BLOCKS";
  for (int i = 100; i < 200; ++i) {
    layers += "|0 LAYER|2 L" + std::to_string(i);
    blocks += "|0 BLOCK|2 *D" + std::to_string(i) + "|0 LINE|11 " + std::to_string(i) + "|0 ENDBLK";
  }
  draw("0 POINT", layers + "|0 ENDTAB|0 ENDSEC" + blocks + "|0 ENDSEC|");
  EXPECT_EQ(dxf("DXFTOLLF"), "");
  EXPECT_THAT(dxf("LLFTODXF"), EndsWith("1\n"));
  const std::string drawing = tree.read(kCad + "A.DXF");
  for (const char* part : {"LAYER\n  2\nL199\n", "BLOCK\n", " 11\n100\n", " 11\n199\n"})
    EXPECT_THAT(drawing, HasSubstr(part));
}

TEST_F(Dxf, AModelThatCannotBeWrittenLeavesTheOldDrawing) {
  tree.write(kCad + "A.DXF", "old");
  tree.write(kCad + "S", "!\nA = CAD/POINT; , , , , 1, B, 3\n");
  EXPECT_EQ(dxf("LLFTODXF"), "-357\n" + kCad + "S, line 2: Argument 6 is not a number: B\n");
  tree.write(kCad + "S", "W = CAD/POLYLINE; , , , , W.001\n");
  tree.write(kCad + "W.001", "0 0 0\n1 0 0\n2 0");  // it was cut
  EXPECT_EQ(dxf("LLFTODXF"), "-357\n" + kCad +
                                 "S, line 1: Argument 5 names W.001, and line 3 there isn't a "
                                 "point\n");
  EXPECT_EQ(tree.read(kCad + "A.DXF"), "old");

  tree.write(kCad + "S", "L = CADTABLE/LAYER; , , RED\n");
  std::filesystem::create_symlink("/dev/full", tree(kCad + "FULL"));
  EXPECT_THAT(dxf("LLFTODXF", "DXFNAME FULL"),
              EndsWith("-357\nError writing DXF file FULL:0 (No space left on device)\n"));
  EXPECT_THAT(dxf("LLFTODXF", "DXFNAME S"), EndsWith("(it is the input)\n"));
}

TEST_F(Dxf, DamagedDrawingsAreRefusedAndOldOutputsStay) {
  const std::string good = drawing_of("0 LINE|11 5");
  const std::pair<std::string, std::string> cases[] = {
      {drawing_of("0 LINE|11 1,5"), ", line 8: not a number"},
      {drawing_of("0 CIRCLE|40 1e999"), ", line 8: not a number"},
      {drawing_of("0 LINE|1x 5"), ", line 7: not a group code"},
      {good.substr(0, good.find("ENDSEC")), ", line 9: cut off inside a section"},
      {groups("0 SECTION|2 HEADER|0 ENDSEC"), ", line 6: ends before its entities"},
      {std::string("Some Binary DXF\r\n\x1a\0\0", 20), ": it is binary"}};
  tree.write(kCad + "S", "old");
  for (const auto& [file, why] : cases) {
    tree.write(kCad + "A.DXF", file);
    EXPECT_EQ(dxf("DXFTOLLF"), "-357\nCould not read DXF file: " + kCad + "A.DXF" + why + "\n");
  }
  take_sample("nothing-decimal-comma-separated.dxf");
  EXPECT_THAT(dxf("DXFTOLLF"), StartsWith("-357\nCould not read DXF file: "));
  EXPECT_THAT(dxf("DXFCURVESTOSCAN"), StartsWith("-357\nCould not read DXF Curve file: "));
  tree.write(kCad + "AB", drawing_of("0 LWPOLYLINE|10 1|10 2"));
  EXPECT_THAT(dxf("DXFTOLLF", "DXFNAME AB"), StartsWith("-357\nThe name AB has no room"));
  // Finite, but too long for an argument, or together for a line.
  const std::string name(23, 'N'), far = "|10 1e22|20 1e22|30 1e22|11 1e22|21 1e22|31 1e22";
  for (const std::string& entity : {"0 CIRCLE|40 1e308"s, "0 LWPOLYLINE|10 1|10 1e30"s,
                                    "0 LINE|8 " + name + "|6 " + name + far}) {
    draw(entity);
    EXPECT_THAT(dxf("DXFTOLLF"), AllOf(StartsWith("-357\n"), HasSubstr("1 are too large")))
        << entity;
  }
  draw("0 POINT|0 POINT|20 1e30");
  EXPECT_THAT(dxf("DXFPOINTSTOSCAN"), StartsWith("-357\nPoint 2 has too many digits"));
  EXPECT_EQ(tree.read(kCad + "S"), "old");

  std::string foreign;
  for (const char c : drawing_of("999 hello|0 LINE|11 5", "0 SECTION|2 ODD|0 LINE|10 x|0 ENDSEC|"))
    foreign += c == '\n' ? "\r\n" : std::string(1, c);
  tree.write(kCad + "A.DXF", foreign + "\x1a");
  EXPECT_EQ(dxf("DXFTOLLF"), "");
}

TEST_F(Dxf, PointsBecomeAScanAndComeBack) {
  draw("0 POINT|10 0|30 1|0 POINT|10 10|30 1|0 POINT|10 0.1|30 1|0 LINE|11 5");
  EXPECT_EQ(dxf("DXFPOINTSTOSCAN",
                "DUNITS ENGLISH\nDECRES 2.9\nTOLERANCE 0.1 -0.2\nREFTYPE GRID\n"
                "GRIDMN 4 5\nMANUALDCC MANUAL\nOPENCLOSED CLOSED\n"),
            "3\n");
  const std::string scan =
      "S = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, CLOSED, NO\n SCAN/TOL; 0.10, -0.20\n"
      " SCAN/REFERENCE; PL1, GRID, 4, 5\n SCAN/DIAMETER; 0.00, NO\n"
      " SETUP/MEASUREMENT; MANUAL, AUTO_OFF\n MEAS/; 2.54, 0.00, 25.40, 1.00, 0.00, 0.00\n"
      " MEAS/; 0.00, 0.00, 25.40, 0.00, 0.00, -1.00\n"
      " MEAS/; 254.00, 0.00, 25.40, 1.00, 0.00, 0.00\n SCAN/END;\n";
  EXPECT_EQ(tree.read(kContour + "S"), scan);
  EXPECT_EQ(dxf("SCANTODXF"), "3\n");
  EXPECT_EQ(written_drawing(), "POINT 2.54 0 25.4\nPOINT 0 0 25.4\nPOINT 254 0 25.4\n");
  const auto names_unit = [](int unit) {
    return HasSubstr("$INSUNITS\n 70\n" + std::to_string(unit) + "\n");
  };
  EXPECT_EQ(dxf("SCANTODXF", "UNITS ENGLISH"), "3\n");  // from a program in inches
  EXPECT_THAT(tree.read(kCad + "A.DXF"), names_unit(4));
  tree.write(kContour + "S",
             "S = SCAN/START;\n SCAN/SETUP; ENGLISH, PROFILE, OPEN, NO\n"
             " MEAS/; 1, 2, 3, 0, 0, 1\n SCAN/END;\n");
  EXPECT_EQ(dxf("SCANTODXF", "UNITS METRIC"), "1\n");
  EXPECT_THAT(tree.read(kCad + "A.DXF"), names_unit(1));
  EXPECT_EQ(written_drawing(), "POINT 1 2 3\n");
  tree.write(kContour + "S", scan);

  EXPECT_EQ(dxf("DXFCURVESTOSCAN"), "-357\nNo DXF Curve data: " + kCad + "A.DXF\n");
  draw("0 LINE|11 0.14");
  EXPECT_THAT(dxf("DXFCURVESTOSCAN"), StartsWith("-385\n"));
  EXPECT_THAT(dxf("DXFCURVESTOSCAN", "MINDISTANCE 0"), StartsWith("-357\nMINDISTANCE"));
  EXPECT_THAT(dxf("DXFCURVESTOSCAN", "MINDISTANCE 1e-8"),
              StartsWith("-357\nMore than ten million"));
  EXPECT_EQ(tree.read(kContour + "S"), scan);
}

TEST_F(Dxf, CurvesAreSampledWithoutTheirEnds) {
  EXPECT_EQ(points("0 LINE|11 1|0 LINE|11 1", "0.25"), "0.00,0.00, 0.33,0.00, 0.67,0.00, ");
  EXPECT_EQ(points("0 ARC|40 1|50 270|51 90|230 -1", "1"), "0.00,-1.00, -1.00,0.00, ");
  // Half a circle below the x axis, or above it; then straight back.
  EXPECT_EQ(points("0 LWPOLYLINE|10 0|20 0|42 1|10 2|20 0", "1"), "0.00,0.00, 1.00,-1.00, ");
  EXPECT_EQ(points("0 POLYLINE|70 1|0 VERTEX|42 -1|0 VERTEX|10 2|0 SEQEND", "1.4"),
            "0.00,0.00, 1.14,0.99, 1.71,0.00, ");
}

// The keyway is narrower than the spacing, the corners of the pocket are shorter.
TEST_F(Dxf, AScanFollowsTheOutlineHoweverItIsDrawn) {
  const std::string front = "0 LINE|11 20", back = "|0 LINE|10 20|20 4|21 4",
                    left = "|0 ARC|20 2|40 2|50 90|51 270",
                    right = "|0 ARC|10 20|20 2|40 2|50 270|51 90";
  const std::string keyways[] = {
      front + right + back + left,
      front + left + "|0 LINE|20 4|11 19.99|21 4" + right,  // backwards, and with a gap
      front + right + back + left + "|0 LINE|10 9|20 4|11 18|21 4",
      front + right + back + left +
          "|0 LWPOLYLINE|70 1|10 0|20 0|10 20|20 0|42 1|10 20|20 4|10 0|20 4|42 1",
  };
  for (const std::string& keyway : keyways)
    EXPECT_EQ(points(keyway, "5\nDECRES 1"),
              "0.0,0.0, -2.0,2.0, 0.0,4.0, 6.7,4.0, 13.3,4.0, 20.0,4.0, 22.0,2.0, 20.0,0.0, "
              "13.3,0.0, 6.7,0.0, ")
        << keyway;
  EXPECT_EQ(points("0 LINE|10 3|11 37|0 ARC|10 37|20 3|40 3|50 270|0 LINE|10 40|20 3|11 40|21 17"
                   "|0 ARC|10 37|20 17|40 3|51 90|0 LINE|10 37|20 20|11 3|21 20"
                   "|0 ARC|10 3|20 17|40 3|50 90|51 180|0 LINE|20 17|21 3"
                   "|0 ARC|10 3|20 3|40 3|50 180|51 270|0 CIRCLE|10 20|20 10|40 4",
                   "5"),
            "3.00,0.00, 0.00,3.00, 0.00,10.00, 0.00,17.00, 3.00,20.00, 8.67,20.00, 14.33,20.00, "
            "20.00,20.00, 25.67,20.00, 31.33,20.00, 37.00,20.00, 40.00,17.00, 40.00,10.00, "
            "40.00,3.00, 37.00,0.00, 31.33,0.00, 25.67,0.00, 20.00,0.00, 14.33,0.00, 8.67,0.00, "
            "16.00,10.00, 20.00,6.00, 24.00,10.00, 20.00,14.00, ");
  // Short lines count as one up to the next corner.
  EXPECT_EQ(points("0 LINE|11 1|0 LINE|10 1|11 2|0 LINE|10 2|11 3|0 LINE|10 3|11 3|21 1", "2"),
            "0.00,0.00, 1.50,0.00, 3.00,0.00, ");
}

// From a point in the middle of a long pocket the ball would else come along its walls. There it
// doesn't fit into the corners: their points move on. Around a part they stay.
TEST_F(Dxf, WallsAreProbedSquareAndOuterCornersBetweenTheirWalls) {
  draw(
      "0 LINE|11 40|0 LINE|10 40|11 40|21 6|0 ARC|10 37|20 6|40 3|51 90|0 LINE|10 37|20 9|21 9"
      "|0 LINE|20 9");
  dxf("DXFCURVESTOSCAN", "DECRES 1\nMINDISTANCE 15\nDIRPT 20 4 0");
  EXPECT_EQ(scan_body(),
            " MEAS/; 20.0, 0.0, 0.0, 0.0, -1.0, 0.0\n MEAS/; 5.0, 0.0, 0.0, 0.0, -1.0, 0.0\n"
            " MEAS/; 0.0, 4.5, 0.0, -1.0, 0.0, 0.0\n MEAS/; 37.0, 9.0, 0.0, 0.0, 1.0, 0.0\n"
            " MEAS/; 40.0, 2.7, 0.0, 1.0, 0.0, 0.0\n");
  dxf("DXFCURVESTOSCAN", "DECRES 1\nMINDISTANCE 15\nDIRPT 20 -9 0");
  EXPECT_THAT(scan_body(), AllOf(HasSubstr(" 40.0, 0.0, 0.0, -0.7, 0.7, 0.0\n"),
                                 HasSubstr(" 0.0, 9.0, 0.0, 0.7, -0.7, 0.0\n"),
                                 HasSubstr(" 0.0, 0.0, 0.0, 0.7, 0.7, 0.0\n")));
}

// The centre line ends at the far side, and is deleted before the scan runs.
TEST_F(Dxf, AnOutlineBeginsWhereTheProbeStands) {
  draw(
      "0 LWPOLYLINE|70 1|10 0|20 0|10 40|20 0|10 40|20 20|10 0|20 20"
      "|0 LINE|10 -5|20 10|11 45|21 10");
  dxf("DXFCURVESTOSCAN", "DECRES 0\nMINDISTANCE 10\nDIRPT -15 10 0");
  EXPECT_THAT(scan_body(), StartsWith(" MEAS/; -5, 10, 0, 1, 0, 0\n MEAS/; 8, 10, 0, 1, 0, 0\n"
                                      " MEAS/; 20, 10, 0, 1, 0, 0\n MEAS/; 32, 10, 0, 1, 0, 0\n"
                                      " MEAS/; 0, 11, 0, 1, 0, 0\n"));
}

// The rule as it is stated, for all its cost.
std::vector<Vec3> chained_by_double_loop(std::vector<Vec3> points, double jump) {
  bool has_turned = false;
  for (auto here = points.begin(); here != points.end() && here + 1 != points.end(); ++here) {
    const auto distance = [&](const Vec3& point) { return length(point - *here); };
    auto next = std::ranges::min_element(here + 1, points.end(), {}, distance);
    if (distance(*next) > jump && !std::exchange(has_turned, true)) {
      std::reverse(points.begin(), here + 1);
      next = std::ranges::min_element(here + 1, points.end(), {}, distance);
    }
    std::swap(here[1], *next);
  }
  return points;
}

TEST(Chain, HasTheOrderOfTheDoubleLoopTiesIncluded) {
  std::mt19937 random(2);
  for (int round = 0; round < 60; ++round) {
    std::vector<Vec3> points;
    for (int i = 0; i < round * 5; ++i)
      points.emplace_back(random() % 9 + random() % 3 * 50, random() % 9, 0);
    const std::vector<Vec3> expected = chained_by_double_loop(points, 10);
    dxf::sort_points(points, 10);
    ASSERT_TRUE(std::ranges::equal(points, expected, [](auto& a, auto& b) {
      return length(a - b) == 0;
    })) << round;
  }
}

TEST(Chain, BegunInTheMiddleGoesOnFromThereAtTheOtherSide) {
  std::vector<Vec3> points;
  for (const double x : {20, 25, 30, 35, 10, 80, 15}) points.emplace_back(x, 0, 0);
  dxf::sort_points(points, 10);
  std::vector<double> order;
  for (const Vec3& point : points) order.push_back(point[0]);
  EXPECT_THAT(order, testing::ElementsAre(35, 30, 25, 20, 15, 10, 80));
}

TEST_F(Dxf, APlotFitsItsWindowInEveryView) {
  const std::string head =
      "WINDOW(0,0.0,0.0,200.0,100.0)\nSCALE(0.5,0.5)\nSETDATAOFFSET(-3.175,-3.175)\n";
  draw("0 LINE|11 393.65|21 43.65|0 POINT|10 5|20 6");
  EXPECT_EQ(dxf("DXFTOPLOT", "FGCOLOR 2"), "0\n");
  EXPECT_EQ(tree.read(kPlot + "S"),
            head + "M(0.0,0.0)\nL(393.65,43.65)\nA(5.0,6.0,2.54,0.0,360.0,1)\n");
  EXPECT_EQ(tree.read(kInfo + "S"),
            "CLIN1 38102 0 0\n0 0 0\n393.65 43.65 0\n0 0 0\n0 0 0\n0 0 0\n2 0 0 0\n0 0 0 0\n0 0 "
            "0\n0 0 0 0\n");
  draw("0 LINE|31 393.65|11 43.65|21 -1");
  EXPECT_EQ(dxf("DXFTOPLOT", "FONTS 6X10\nFGCOLOR 3"), "0\n");
  EXPECT_EQ(tree.read(kPlot + "S"), head + "F(\"6x10\")\nC(3)\nM(0.0,0.0)\nL(393.65,43.65)\n");
  EXPECT_THAT(dxf("DXFTOPLOT", "PLOTWH 0 100"), StartsWith("-357\nPLOTWH"));
  EXPECT_THAT(tree.read(kPlot + "S"), StartsWith(head));
}

TEST_F(Dxf, ArcsArePlottedAsTheyAreSeen) {
  draw(
      "0 CIRCLE|10 50|20 50|40 20|0 ARC|10 -50|20 50|40 10|50 0|51 90|230 -1|"
      "0 ARC|40 10|50 350|51 10|0 ARC|40 10|50 0|51 360|"
      "0 ARC|10 1|20 2|30 3|40 5|50 30|51 360|210 0.6|230 0.8|"
      "0 LWPOLYLINE|70 1|10 1|20 1|10 2|20 1|10 2|20 2|0 TEXT|10 3|20 4|1 a\"b");
  ASSERT_EQ(dxf("DXFTOPLOT"), "0\n");
  EXPECT_THAT(
      tree.read(kPlot + "S"),
      EndsWith(
          "E(50.0,50.0,40.0,40.0,0.0,360.0,0)\nE(50.0,50.0,20.0,20.0,90.0,90.0,0)\n"
          "E(0.0,0.0,20.0,20.0,350.0,20.0,0)\nE(0.0,0.0,20.0,20.0,0.0,360.0,0)\n"
          "P(1.0,2.0,3.0,5.0,30.0,0.0,0.6,0.0,0.8,2)\n"
          "M(1.0,1.0)\nL(2.0,1.0)\nL(2.0,2.0)\nL(1.0,1.0)\nF(\"9x15\")\nS(3.0,4.0,\"a'b\")\n"));
  EXPECT_THAT(
      tree.read(kInfo + "S"),
      AllOf(HasSubstr("0 0 40 40\n40 0 0 9999\n"), HasSubstr("ARC1 38103 0 0\n50 50 0\n-50 50 0\n"),
            HasSubstr("0 0 20 20\n20 0 90 180\n0 0 -1\n0 90 2 0\n"),
            HasSubstr("0.6 0 0.8\n30 0 2 1\n"), HasSubstr("LIN3 38102 0 0\n2 2 0\n1 1 0\n")));
}

}  // namespace
}  // namespace qt7::test
