// vdaxlate: files survive the way through a scan.
#include "qt7/foundation/text/format_text.h"
#include "tests/translate/translator_run.h"

namespace qt7::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

const std::string kMetric = "$$ VDA CAD TRANSLATOR, UNIT: MM\n",
                  kEnglish = "$$ VDA CAD TRANSLATOR, UNIT: INCH\n";

using Lines = std::vector<std::pair<std::string, int>>;

std::string numbered(const Lines& lines) {
  std::string text;
  for (const auto& [line, number] : lines) text += format_text("%-72s%08d\n", line.c_str(), number);
  return text;
}

class Vda : public TranslatorRun {
 protected:
  std::string there_and_back(const std::string& file, const std::string& decimals) {
    tree.write(kCad + "A.VDA", file);
    const std::string count = vda("POINTSTOSCAN");
    EXPECT_EQ(vda("SCANTOPOINT", "VDANAME B.VDA\nDECRES " + decimals), count);
    return tree.read(kCad + "B.VDA");
  }
  std::string reply_to_scan(const std::string& body) {
    tree.write(kContour + "S", "S = SCAN/START;\n" + body + " SCAN/END;\n");
    return vda("SCANTOPOINT", "DECRES 1");
  }
};

TEST_F(Vda, PointsAreMeasuredAndTheRestIsCarried) {
  tree.write(kCad + "A.VDA",
             "H = HEADER / 1\r\nby {us}\r\n\r\nP1 = POINT / 1., 2., 3.\r\n"
             "C = CURVE / 1,\r\n 2 } MOVE/PROBE; 0, 0, 0\r\n"
             "M = MDI/1, 1.5D1, 0,\r\n$$ between\r\n0, 0, 0, 1\r\nH = END\r\n\x1a");
  EXPECT_EQ(vda("POINTSTOSCAN"), "2\n");
  EXPECT_EQ(scan_body(),
            " TEXT/REMARK; {\nH = HEADER / 1\nby (us)\n }\n!! 11 P1\n!!SEQCNT 1\n"
            " MEAS/; 1.000000, 2.000000, 3.000000, 0.333333, 0.666667, 0.666667\n"
            " TEXT/REMARK; {\nC = CURVE / 1,\n 2 ) MOVE/PROBE; 0, 0, 0\n }\n"
            "!! 10 M 1\n TEXT/REMARK; {\n$$ between\n }\n!!SEQCNT 3\n"
            " MEAS/; 15.000000, 0.000000, 0.000000, 0.000000, 0.000000, -1.000000\n"
            " TEXT/REMARK; {\nH = END\n }\n");
}

TEST_F(Vda, ANumberedFileComesBackWithItsUnitAndElseByteForByte) {
  Lines lines = {{"H = HEADER / 3", 0},
                 {"", 10},
                 {"ab", 20},
                 {"% " + std::string(70, 'x'), 30},
                 {"P1        = POINT / 1.0, 2.0, 3.0", 35},
                 {"S1        = PSET / 4, 1.0, 2.0, 3.0, 4.0,", 80},
                 {"          5.0, 6.0, 7.0, 8.0,", 125},
                 {"          9.0, 10.0, 11.0, -12.0", 170},
                 {"S2        = PSET / 3,", 180},
                 {"          1.0, 2.0, 3.0,", 190},
                 {"          4.0, 5.0, 6.0,", 200},
                 {"          7.0, 8.0, 9.0", 210},
                 {"M         = MDI / 1, 1.0, 2.0, 3.0, 0.0, 0.6, -0.8", 220}};
  for (int i = 0; i < 21; ++i) lines.push_back({"$$", 230 + 10 * i});
  lines.push_back({"H = END", 999});
  std::string marked = numbered(lines);
  marked.insert(marked.find("P1 "), kMetric);
  for (const std::string& file : {numbered(lines), marked})
    EXPECT_EQ(there_and_back(file, "1"), marked);
  EXPECT_THAT(scan_body(), HasSubstr("$$\n }\n TEXT/REMARK; {\n$$\n }\n!!SEQINC 569\n"));
}

TEST_F(Vda, ValuesThatOutgrowTheirLineGoOnInAnother) {
  EXPECT_EQ(
      there_and_back(
          numbered({{"$$", 10}, {"S = PSET / 2, 1, 2, 3, 4, 5, 6", 20}, {"S = END", 30}}), "9"),
      numbered({{"$$", 10}}) + kMetric +
          numbered({{"S         = PSET / 2, 1.000000000, 2.000000000, 3.000000000,", 20},
                    {"          4.000000000, 5.000000000, 6.000000000", 30},
                    {"S = END", 40}}));
  EXPECT_EQ(there_and_back("S = PSET / 1, 1, 2, 3\n", "0"),
            kMetric + "S         = PSET / 1,\n          1, 2, 3\n");
  const std::string behind = std::string(51, ' ') + "00000010 Door, 1.2";  // a remark
  EXPECT_THAT(there_and_back("S = PSET / 1, 1, 2, 3" + behind + "\n", "0"),
              StartsWith(kMetric + "S         = PSET / 1, 1, 2, 3 "));
}

TEST_F(Vda, AnyScanBecomesMdiElements) {
  const std::string hit = " MEAS/; 1, 2, 3, 0, 0, -1\n";
  EXPECT_EQ(reply_to_scan(hit +
                          " MOVE/PROBE; 0, 0, 9\n SCAN/POINT; COMPENSATED, 4, 5, 6, 1, 0, 0\n"
                          " SCAN/INTERRUPT;\n" +
                          hit),
            "3\n");
  EXPECT_EQ(tree.read(kCad + "A.VDA"),
            kMetric +
                "MDI1      = MDI / 2,\n          1.0, 2.0, 3.0,\n          0.0, 0.0, 1.0,\n"
                "          4.0, 5.0, 6.0,\n          -1.0, 0.0, 0.0\n"
                "MDI2      = MDI / 1,\n          1.0, 2.0, 3.0,\n          0.0, 0.0, 1.0\n");

  // An operator's remarks don't keep the file from being read.
  const std::string remark =
      " TEXT/REMARK; {\nDoor, upper edge\n" + std::string(80, 'x') + "\n }\n";
  EXPECT_EQ(reply_to_scan(remark + hit + remark + hit), "2\n");
  EXPECT_THAT(tree.read(kCad + "A.VDA"),
              StartsWith("$$ Door, upper edge\n$$ " + std::string(69, 'x') + "\n$$ " +
                         std::string(11, 'x') + "\n" + kMetric + "MDI1 "));
  EXPECT_EQ(vda("POINTSTOSCAN"), "2\n");

  const std::pair<std::string, std::string> refused[] = {
      {"!! 11 A\n" + hit + hit, "line 4: A has more points than its comment says"},
      {"!! 12 A\n", "line 2: Missing point count in '!!'"},
      {" TEXT/REMARK; {\nH = HEADER / 2\nby us\n }\n!! 11 A\n" + hit,
       "line 6: The file's header has fewer lines than it says"},
      {"!! odd\n", "line 2: Unknown '!!'"}};
  for (const auto& [body, why] : refused)
    EXPECT_EQ(reply_to_scan(body), "-357\n" + kContour + "S, " + why + "\n");
  const std::string file = tree.read(kCad + "A.VDA");
  EXPECT_EQ(reply_to_scan(""), "0\n");
  EXPECT_EQ(tree.read(kCad + "A.VDA"), file);
}

// An operator has written into the scan, before, between and behind the lines of the file.
TEST_F(Vda, PointsThatWereNotTouchedAreLeftOut) {
  const std::string hit = " MEAS/; 1, 2, 3, 0, 0, -1\n";
  EXPECT_EQ(reply_to_scan("!! 12 A 3\n" + hit + hit + "!! 12 B 2\n!! 11 C\n!! 12 D 12\n" + hit),
            "3\n");
  EXPECT_EQ(tree.read(kCad + "A.VDA"),
            kMetric +
                "A         = PSET / 2,\n          1.0, 2.0, 3.0,\n          1.0, 2.0, 3.0\n"
                "D         = PSET / 1,\n          1.0, 2.0, 3.0\n");
  EXPECT_EQ(vda("POINTSTOSCAN"), "3\n");
}

TEST_F(Vda, RemarksThatWereAddedToACarriedFileBecomeComments) {
  const std::string curve = "C = CURVE / 2,\n 1.0, 2.0\n",
                    head = "H = HEADER / 1\nsee = POINT / 7, 7, 7\n",
                    point = "P1        = POINT / 1.0, 2.0, 3.0\n";
  const auto remark = [](const std::string& text) { return " TEXT/REMARK; {\n" + text + " }\n"; };
  std::string long_curve = "L = CURVE / 24\n";
  for (int i = 0; i < 24; ++i) long_curve += " " + std::to_string(i) + "\n";
  const std::size_t full = long_curve.find(" 19\n");
  EXPECT_EQ(reply_to_scan("!!!!\n" + remark("Door, upper edge\n") +
                          remark(head + "Gap = 5\nDatum = FACE A\n") + remark(curve) +
                          remark("Hinge\nX = POINT / 9, 9, 9\n") +
                          remark(long_curve.substr(0, full)) + remark(long_curve.substr(full)) +
                          "!! 11 P1\n!!SEQCNT 1\n MEAS/; 1, 2, 3, 0, 0, -1\n" +
                          remark("H = END\n") + remark("Done\n")),
            "1\n");
  EXPECT_EQ(tree.read(kCad + "A.VDA"), "$$ Door, upper edge\n" + head +
                                           "$$ Gap = 5\n$$ Datum = FACE A\n" + curve +
                                           "$$ Hinge\n$$ X = POINT / 9, 9, 9\n" + long_curve +
                                           kMetric + point + "H = END\n$$ Done\n");
  EXPECT_EQ(vda("POINTSTOSCAN"), "1\n");
}

TEST_F(Vda, PointsHaveTheUnitThatTheFileSays) {
  const std::string metric = "UNITS METRIC\nDUNITS METRIC\nDECRES 1\n",
                    english = "UNITS ENGLISH\nDUNITS ENGLISH\nDECRES 1\n",
                    point = "P         = POINT / 50.8, 0.0, 0.0\n";
  const auto expect_x = [&](const std::string& units, const std::string& x) {
    EXPECT_EQ(vda("POINTSTOSCAN", units), "1\n");
    EXPECT_THAT(scan_body(), HasSubstr(" MEAS/; " + x + ", 0.0, 0.0, "));
  };
  for (const auto& [mark, in_mm, in_inches] :
       {std::tuple{std::string("$$\n"), "50.8", "50.8"},
        {kMetric, "50.8", "2.0"},
        {"  $$ VDA cad translator, unit:inch \n", "1290.3", "50.8"},
        {kEnglish + kMetric, "50.8", "2.0"}}) {
    tree.write(kCad + "A.VDA", mark + point + kEnglish);
    expect_x(metric, in_mm);
    expect_x(english, in_inches);
  }
  // What else the file holds stays as it is, so its points go back in its unit.
  EXPECT_EQ(vda("SCANTOPOINT", metric), "1\n");
  EXPECT_EQ(tree.read(kCad + "A.VDA"), kEnglish + kMetric + point + kEnglish);

  tree.write(kCad + "A.VDA", kMetric + "P = PSET / 2, 0, 0, 0, 50.8, 25.4, 0\n");
  EXPECT_EQ(vda("TOPLOT", english), "2\n");
  EXPECT_THAT(tree.read(kPlot + "S"), HasSubstr("L(2.0,1.0)\n"));
  tree.write(kCad + "A.VDA", "$$ VDA CAD TRANSLATOR, UNIT: CM\n" + point);
  EXPECT_THAT(vda("POINTSTOSCAN"), StartsWith("-357\nUnknown unit (MM or INCH)"));
}

TEST_F(Vda, DamagedFilesAreRefusedAndTheOldScanStays) {
  const std::pair<std::string, std::string> cases[] = {
      {"X = LINE / 1", "-357\nCould not find cmd: LINE"},
      {"X = ZZZ / 1", "-357\nCould not find cmd: ZZZ"},
      {"P = POINT / 1, 2x, 3", "-357\nCould not convert '2x' to real"},
      {"P = PSET / 1.5, 1, 2, 3", "-357\nCould not convert '1.5' to integer"},
      {"P = PSET / 0", "-357\nCount below 1"},
      {"P = PSET /", "-357\nCould not find token"},
      {"P = POINT 1, 2, 3", "-357\nMissing /"},
      {"P = POINT / 1, 2, 3, 4", "-357\nToo many values, from 4 on"},
      {"P = PSET / 1, 1, 2, 3, 4, 5, 6", "-357\nToo many values, from 4 on"},
      {std::string(24, 'L') + " = POINT / 1, 2, 3", "-357\nLabel too long"},
      {"P = POINT / 1, 2," + std::string(53, ' ') + "12.5", "-357\nValues behind column 72"},
      {"P = POINT / 1, 2," + std::string(53, ' ') + "100", "-357\nValues behind column 72"},
      {"P = MDI / 2, 1, 2, 3, 0, 0, 1, 4, 2, 3, 0, 0, 0",
       "-357\nThe direction of a point is 0, 0, 0"},
      {"P = PSET / 2000000000, 1, 2, 3", "-23\n"},
      {"H = HEADER / 2", "-23\n"}};
  tree.write(kContour + "S", "old");
  for (const auto& [line, reply] : cases) {
    tree.write(kCad + "A.VDA", "$$\n" + line + "\n");
    EXPECT_THAT(vda("POINTSTOSCAN"),
                testing::AllOf(StartsWith(reply), EndsWith("A.VDA, line 2)\n")));
  }
  for (const std::string cut : {"P = POINT / 1, 2, 12.",  // it was 12.5
                                "B = BEGINSET\nP = POINT / 1, 2, 3\nS = END", "$$ the la"}) {
    tree.write(kCad + "A.VDA", kMetric + "O = POINT / 1, 2, 3\n" + cut);
    EXPECT_THAT(vda("POINTSTOSCAN"), StartsWith("-23\n")) << cut;
  }
  tree.write(kCad + "A.VDA", "$$\n");
  EXPECT_THAT(vda("POINTSTOSCAN"), StartsWith("-385\n"));
  EXPECT_EQ(tree.read(kContour + "S"), "old");
}

// Some editors take the last line break away.
TEST_F(Vda, AFileIsWholeWithItsEnd) {
  const std::string file = kMetric + "B = BEGINSET\nP = POINT / 1, 2, 3\nB = ENDSET\nE = END";
  for (const std::string behind : {"", "  ", "\n$$ Done"}) {
    tree.write(kCad + "A.VDA", file + behind);
    EXPECT_EQ(vda("POINTSTOSCAN"), "1\n") << behind;
  }
}

TEST_F(Vda, SetsArePlottedAsLinesAndSinglePointsAsDots) {
  tree.write(kCad + "A.VDA", "A = PSET / 2, 1, -10, 0, 1, 383.65, 40\nB = PSET / 1, 0, 5, 6\n");
  EXPECT_EQ(vda("TOPLOT"), "3\n");
  EXPECT_EQ(tree.read(kPlot + "S"),
            "WINDOW(0,0.0,0.0,200.0,100.0)\nSCALE(0.5,0.5)\nSETDATAOFFSET(-13.175,-3.175)\n"
            "M(-10.0,0.0)\nL(383.65,40.0)\nA(5.0,6.0,1.27,0.0,360.0,1)\n");
  EXPECT_THAT(vda("TOLLF"), StartsWith("-385\n"));
}

}  // namespace
}  // namespace qt7::test
