// CAD models and scan programs as IGES files.
#include "iges/library/reader.h"
#include "tests/iges/translator.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class FromProgram : public Translator {
 protected:
  std::vector<std::string> written() { return parameter_lists(tree.read(kDrawing)); }
  std::string seen() { return seen_independently(tree(kDrawing)); }
  void export_model(const std::string& text) {
    tree.write(kModel, text);
    EXPECT_EQ(convert("LLFTOIGES"), "0\n");
  }
  // Points on the plane z = 0; an empty one stands for another statement.
  void scan(const std::vector<std::string>& points) {
    std::string text = "PROGRAM = SCAN/START;\n";
    for (const std::string& xy : points)
      text += xy.empty() ? " SCAN/INTERRUPT;\n" : " MEAS/; " + xy + ", 0, 0, 0, 1\n";
    tree.write(kScan, text + " SCAN/END;\n");
  }
};

TEST_F(FromProgram, AnIndependentReaderFindsGeometryAndUnit) {
  export_model("P = CAD/POINT; , , , , 1.5, 2, 3\nL = CAD/LINE2PTS; , , , , 0, 0, 0, 10, 0, 0\n");
  EXPECT_EQ(seen(), "2 entities, 0 faulty\nbox (0 0 0) (10 2 3)\nedge (0 0 0) (5 0 0) (10 0 0)\n");
  EXPECT_THAT(tree.read(kDrawing), testing::Not(HasSubstr(",0H")));

  export_model(
      "A1 = CAD/ARCV; , , , , 5, 5, 0, 2, 0, 0, -3, 0, 180\n"
      "A2 = CAD/ARCV; , , , , 0, 0, 0, 10, 0, 3, 4, 0, 180\n"
      "A3 = CAD/ARCV; , , , , 0, 0, 0, 2, 0, 0, 1, 30\n");
  EXPECT_THAT(lines_with(seen(), "edge"),
              ElementsAre("edge (4 5 0) (5 6 0) (6 5 0)", "edge (-5 0 0) (0 -4 3) (5 0 0)",
                          "edge (0 1 0) (0 -1 0) (0 1 0)"));

  scan({"1, 0", "30, 2"});
  EXPECT_EQ(convert("SCANTOPOINT", "UNITS ENGLISH"), "3\n");
  EXPECT_EQ(seen(), "2 entities, 0 faulty\nbox (25.4 0 0) (762 50.8 0)\n");
}

TEST_F(FromProgram, TheModelSaysItsUnitAndSignsSurviveTheWayBack) {
  const std::string text =
      "\"45\xb0 \xb1"
      "0.1 \xd8"
      "8\"";
  export_model(
      "CADMAN/UNITS; ENGLISH, DEGREES\nP = CAD/POINT; , , , , 1, 0, 0\n"
      "CADMAN/UNITS; METRIC, DEGREES\nQ = CAD/POINT; , , , , 50.8, 0, 0\n"
      "T = CAD/TEXT; , , , , 0, 0, 0, " +
      text + "\n");
  EXPECT_THAT(lines_with(seen(), "box"), ElementsAre("box (25.4 0 0) (50.8 0 0)"));
  // As models were once that came from a file in inches.
  export_model("! Unit Flag                        = 1 - Inches\nP = CAD/POINT; , , , , 2, 0, 0\n");
  EXPECT_THAT(lines_with(seen(), "box"), ElementsAre("box (50.8 0 0) (50.8 0 0)"));

  export_model("T = CAD/TEXT; , , , , 0, 0, 0, " + text + "\nP = CAD/POINT; , , , , 1, 2, 3\n");
  const std::string plain = tree.read(kDrawing);
  EXPECT_EQ(convert("IGESTOLLF"), "0\n");
  EXPECT_THAT(tree.read(kModel), HasSubstr(text));

  // Old senders set the eighth bit in every letter.
  std::string with_parity = plain;
  for (char& c : with_parity)
    if (c != '\n') c |= '\x80';
  tree.write(kDrawing, with_parity);
  EXPECT_EQ(convert("IGESTOLLF"), "0\n");
  EXPECT_THAT(tree.read(kModel), HasSubstr("CAD/POINT"));
}

TEST_F(FromProgram, EachStatementWithItsTables) {
  export_model(
      "DOTS = CADTABLE/LINE; DOTTED, 3, POINT, NO, 1.5\n"
      "LAYERTAB7 = CADTABLE/LAYER; , , NONE\n"
      "P = CAD/POINTV; BYLAYER, LAYERTAB7, DOTS, GREEN, 1, 2, 600, 0, 0, 1\n"
      "L = CAD/LINEV; BYLAYER, LAYERTAB8, DASHES, NONE, 0, 0, 0, 1, 0, 0\n"
      "A = CAD/ARCV; , , , , 5, 5, 0, 2, 0, 0, 1, 0, 90\n"
      "E = CAD/PLANEV; , , , , 1, 2, 3, 0, 0, 2\n"
      "Z = CAD/CYL2PTS; , , , , 1, 0, 0, 6, 1, 4, 0\n"
      "K = CAD/CONE2PTS; , , , , 0, 0, 0, 2, 0, 0, 10, 4\n"
      "S = CAD/SPHERE; , , , , 1, 2, 3, 4\n"
      "T = CAD/TEXT; , , , , 1, 2, 3, \"a;\xd8\"\n");
  EXPECT_THAT(
      written(),
      ElementsAre("116,1.,2.,600.,0;", "110,0.,0.,0.,10.,0.,0.;",
                  "124,-1.,0.,0.,5.,0.,-1.,0.,5.,0.,0.,1.,0.;", "100,0.,0.,0.,-1.,0.,0.,-1.;",
                  "108,0.,0.,1.,3.,0,1.,2.,3.,0.;", "154,4.,3.,1.,0.,0.,0.,1.,0.;",
                  "156,10.,2.,1.,0.,0.,10.,0.,0.,-1.;", "158,2.,1.,2.,3.;",
                  "212,1,3,0.,0.,1,1.570796,0.,0,0,1.,2.,3.,3Ha;\xd8;"));
  EXPECT_THAT(seen(), HasSubstr("9 entities, 0 faulty"));

  iges::IgesReader file;
  ASSERT_EQ(file.openiges(kDrawing), 17);
  EXPECT_EQ(file.global().glbl04.value, "/U/QT7/PART/PART/CAD/DRAWING");
  EXPECT_EQ(file.global().glbl20.value, 600);
  const auto fields = [&](int de) {
    iges::IgesEntity e;
    EXPECT_EQ(file.get_de(de, e), 0);
    return std::vector{e.level.value, e.font.value, e.weight.value, e.color.value, e.matrix.value};
  };
  EXPECT_THAT(fields(1), ElementsAre(7, 5, 3, 3, 0));
  EXPECT_THAT(fields(3), ElementsAre(0, 1, 1, 1, 0));
  EXPECT_THAT(fields(7), ElementsAre(0, 1, 1, 1, 5));
}

TEST_F(FromProgram, WhatTheFileCannotHoldIsNamed) {
  tree.write(kModel,
             "WHOLE = CAD/CONE2PTS; , , , , 0, 0, 0, 2, 0, 0, 9, 4, 0, 360\n"
             "HALF = CAD/CONE2PTS; , , , , 0, 0, 0, 2, 0, 0, 9, 4, 0, 180\n"
             "PIPE = CAD/CYL2PTS; , , , , 0, 0, 0, 2, 0, 0, 9, 0, 90\n"
             "BALL = CAD/SPHERE; , , , , 0, 0, 0, 2, 10, 190\n"
             "ALL = CAD/SPHERE; , , , , 0, 0, 0, 2, 0, 0, NO\n"
             "TIP = CAD/CONEV; , , , , 0, 0, 0, 60, 0, 0, 1\n");
  EXPECT_EQ(convert("LLFTOIGES"),
            "WARNING: HALF becomes whole!\nWARNING: PIPE becomes whole!\n"
            "WARNING: BALL becomes whole!\nWARNING: TIP is left out!\n0\n");
  EXPECT_EQ(written().size(), 5);
}

TEST_F(FromProgram, WhatLiesInBlocksOnlyIsNotAdded) {
  export_model(
      "P = CAD/POINT; , , , , 1, 2, 3\nD1 = CADTABLE/BLOCK; 0, 0, 0, 0\n"
      "C1 = CAD/ARCV; , , , , 0, 0, 0, 6, 0, 0, 1\nL1 = CAD/LINE2PTS; , , , , 0, 0, 0, 5, 0, 0\n"
      "CAD/LINK; D1, C1, L1\nQ = CAD/POINT; , , , , 4, 5, 6\n");
  EXPECT_THAT(written(), ElementsAre("116,1.,2.,3.,0;", "116,4.,5.,6.,0;"));
}

TEST_F(FromProgram, PolylinesAreWrittenAsLines) {
  const std::string folder = std::filesystem::path(kModel).parent_path().string() + "/";
  tree.write(folder + "PTS", "0 0 0\n25.4 0 0\n25.4 0 0\n25.4 50.8 0\n");
  const std::string model =
      "CADMAN/UNITS; ENGLISH, DEGREES\nP = CAD/POINT; , , , , 9, 0, 0\n"
      "CADMAN/UNITS; METRIC, DEGREES\nL = CAD/POLYLINE; , , , GREEN, PTS\n";
  export_model(model);
  EXPECT_THAT(written(),
              ElementsAre("116,9.,0.,0.,0;", "110,0.,0.,0.,1.,0.,0.;", "110,1.,0.,0.,1.,2.,0.;"));
  std::filesystem::remove(tree(folder + "PTS"));
  EXPECT_EQ(convert("LLFTOIGES"),
            "-1\n" + std::string(kModel) + ", line 4: No points in file PTS\n");
}

TEST_F(FromProgram, PointsAreJoinedIntoLines) {
  scan({"0, 0", "0, 0", "1, 0", "2, 0", "2, 0", "3, 1", "", "9, 9", "", "5, 5", "6, 5", "5, 5"});
  const std::string reply = convert("SCANTOLINE", "MAXANGLINE 0.1");
  EXPECT_THAT(reply, testing::StartsWith(
                         "4\nMaxAngleLine(RAD) = 0.100000 COS = 0.99500416527803\n"
                         "START: 0.000 0.000 0.000\n"
                         "SECOND: 1.000 0.000 0.000 IJK 1.000 0.000 0.000\n"
                         "NEXT: 2.000 0.000 0.000 IJK 1.000 0.000 0.000 DOT 1.00000000000000\n"
                         "NEXT: 3.000 1.000 0.000 IJK 0.949 0.316 0.000 DOT 0.94868329805051\n"
                         "NEW: 2.000 0.000 0.000 3.000 1.000 0.000 IJK 0.707 0.707 0.000\n"
                         "FLUSH\n"));
  EXPECT_THAT(reply, testing::EndsWith("\n3\n"));
  EXPECT_THAT(written(), ElementsAre("110,0.,0.,0.,2.,0.,0.;", "110,2.,0.,0.,3.,1.,0.;",
                                     "110,5.,5.,0.,6.,5.,0.;", "110,6.,5.,0.,5.,5.,0.;"));
}

TEST_F(FromProgram, AScanKeepsItsOwnUnitWhicheverProgramExportsIt) {
  const auto box_of = [&](const std::string& scan_unit, const std::string& program_unit) {
    tree.write(kScan, "PROGRAM = SCAN/START;\n SCAN/SETUP; " + scan_unit +
                          ", PROFILE, OPEN, NO\n MEAS/; 1, 0, 0, 0, 0, 1\n"
                          " MEAS/; 2, 0, 0, 0, 0, 1\n SCAN/END;\n");
    for (const std::string conversion : {"SCANTOPOINT", "SCANTOLINE"})
      EXPECT_THAT(convert(conversion, "UNITS " + program_unit), testing::EndsWith("3\n"));
    return lines_with(seen(), "box").at(0);
  };
  EXPECT_EQ(box_of("ENGLISH", "METRIC"), "box (25.4 0 0) (50.8 0 0)");
  EXPECT_EQ(box_of("METRIC", "ENGLISH"), "box (1 0 0) (2 0 0)");
}

TEST_F(FromProgram, StoredScanPointsCountToo) {
  tree.write(kScan,
             "PROGRAM = SCAN/START;\n SCAN/POINT; COMPENSATED, 4, 5, 6, 0, 0, 1\n SCAN/END;\n");
  EXPECT_EQ(convert("SCANTOPOINT"), "3\n");
  EXPECT_THAT(written(), ElementsAre("116,4.,5.,6.,0;"));
}

TEST_F(FromProgram, AFailureLeavesTheOldFile) {
  tree.write(kDrawing, "old");
  EXPECT_THAT(convert("LLFTOIGES"),
              testing::MatchesRegex("error: ProcessFileGT: -[0-9]+\n-1\n.+\n"));
  for (const std::string bad :
       {"POINT; , , , , 1, WIDTH, 3", "POINT; , , , , 1, 1+1, 3",
        "ARCV; , , , , 0, 0, 0, 2, 0, 0, 0", "PLANEV; , , , , 1, 2, 3, 0, 0, 0",
        "CYL2PTS; , , , , 1, 2, 3, 5, 1, 2, 3"}) {
    tree.write(kModel, "P = CAD/POINT; , , , , 1, 2, 3\nQ = CAD/" + bad + "\n");
    EXPECT_THAT(convert("LLFTOIGES"),
                testing::StartsWith("-1\n" + std::string(kModel) + ", line 2: "));
  }
  scan({"1, 1"});
  EXPECT_THAT(convert("SCANTOLINE"), HasSubstr("\n-1\nNo data in file"));
  EXPECT_THAT(run("OPTION LLFTOIGES\nPARTNAME PART\nSCANNAME DRAWING\nIGESNAME DRAWING\n"),
              HasSubstr("-1\nThe output is the input"));
  EXPECT_EQ(tree.read(kDrawing), "old");

  scan({"1, 1", "2, 2"});
  std::filesystem::remove_all(tree(kDrawing).parent_path());
  EXPECT_THAT(convert("SCANTOLINE"),
              testing::MatchesRegex("4\n.*\n-1\n[^\n]*Cannot open IGES output file[^\n]*\n"));
}

}  // namespace
}  // namespace qt7::test
