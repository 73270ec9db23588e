// Both builds of contourconv, as programs.
#include <gmock/gmock.h>

#include "qt7/foundation/paths.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

const std::string kFolder = "/u/qt7/part/P/contour/";

class Contourconv : public testing::TestWithParam<const char*> {
 protected:
  Contourconv() {
    copy_vocabulary(tree);
    copy_settings(tree);
  }
  // What it prints, and then its exit status.
  std::string run(const std::string& arguments, const std::string& before = "") {
    return output_of(before + built_program(GetParam()) + " " + arguments + "; echo $?");
  }
  // The output without the line of the date.
  std::string convert(const std::string& option, const std::string& input) {
    tree.write(kFolder + "in", input);
    report = run(option + " P in scan1.txt");
    std::istringstream lines(tree.read(kFolder + "scan1.txt"));
    std::string text;
    for (std::string line; std::getline(lines, line);)
      if (!testing::Matches(testing::ContainsRegex("^[!y] ..-...-../..:..:..$"))(line))
        text += line + "\n";
    return text;
  }

  PrivateTree tree;
  std::string report;
};

TEST_P(Contourconv, AContourFileGoesThroughAScan) {
  const std::string scan = convert("-vq",
                                   "d\nu mm\r\nT profile\n\no closed\nr PL1 0 0 0 0 0 2\n"
                                   "a 1 2 3 0 0 1 0.5\nd\nu inch\nc 4 5 6 0 3 4 0.5\n.\nx\n");
  EXPECT_EQ(scan,
            "SCAN1 = SCAN/STA;\nSCAN/SET; METRIC,PROFILE,CLOSED\nSCAN/TOL; 0.100000,-0.100000\n"
            "SCAN/REF;        PL1,PLANE,0.000000,0.000000,0.000000,0.000000,0.000000,1.000000\n"
            "SCAN/DIA; 1.000000, NO\nSETU/MEA; MANUAL, AUTO_OFF\n"
            "MEAS/; 1.000000,2.000000,3.000000,-0.000000,-0.000000,-1.000000\n"
            "! 001: INSERT MOVES HERE\nSCAN/INT;\nSETU/MEA; DCC, AUTO_ON\n"
            "MEAS/; 4.000000,5.000000,6.000000,-0.000000,-0.600000,-0.800000\nSCAN/END;\n");
  EXPECT_EQ(report,
            "QT7 PART DIRECTORY         = \"P\"\nDALVO ASCII INPUT FILE     = \"in\"\n"
            "QT7 ASCII OUTPUT FILE      = \"scan1.txt\"\nTOTAL RECORDS READ IN      = 10\n"
            "NUMBER OF MEASURES         = 2\nTOTAL RECORDS WRITTEN OUT  = 13\n0\n");
  EXPECT_EQ(convert("-qv", scan),
            "n old\nu mm\nt profile\no closed\nl 0.100000 -0.100000\n"
            "r        PL1 0.000000 0.000000 0.000000 0.000000 0.000000 1.000000\n"
            "A 1.000000 2.000000 3.000000 0.000000 0.000000 1.000000 0.500000\ni \n"
            "C 4.000000 5.000000 6.000000 0.000000 0.600000 0.800000 0.500000\n. \n");
  EXPECT_EQ(convert("-qd", scan),
            "FA(in)=FEAT/GCURVE, CART, 0.000000, 0.000000, 1.000000\n"
            "/ 1.000000, 2.000000, 3.000000\n/ 4.000000, 5.000000, 6.000000\nENDAT\n");
  EXPECT_EQ(convert("-xyzi", scan), "1.000000 2.000000 3.000000\n4.000000 5.000000 6.000000\n");
  EXPECT_THAT(convert("-xyzijk", scan),
              StartsWith("1.000000 2.000000 3.000000 0.000000 0.000000 1.000000\n"));
}

TEST_P(Contourconv, OtherReferencesAndMovesComeBack) {
  EXPECT_THAT(convert("-qv", convert("-vq", "u in\nt su\no op\nr S 0 0 0 4 5 0\n")),
              EndsWith("l 0.005000 -0.005000\nr      SPACE 0.000000 0.000000 0.000000 4.000000 "
                       "5.000000 0.000000\n. \n"));
  EXPECT_EQ(convert("-qd", "S=SCAN/STA;\nSCAN/SET; METRIC,SURFACE\nMEAS/;1,2,3\nSCAN/END;\n"),
            "FA(in)=FEAT/GSURF\n/ 1.000000, 2.000000, 3.000000\nENDAT\n");
  const std::string cylinder = convert("-vq", "u mm\nt cy\no op\nr C 1 2 3 2 0 0 7\n");
  EXPECT_THAT(convert("-qv", cylinder), HasSubstr("1.000000 0.000000 0.000000 7.000000\n"));
  convert("-qd", cylinder);
  EXPECT_THAT(report, EndsWith(":  invalid contour type\n1\n"));
  EXPECT_EQ(
      convert("-qv",
              "S = SCAN/START;\n MOVE/PROBE; 1, 2, 3\n SCAN/POINT; COMP, 1, 2, 3, 1, -1, 1\n"
              " SCAN/END;"),
      "n old\nd \ni \nA 1.000000 2.000000 3.000000 -1.000000 1.000000 -1.000000 0.000000\n. \n");
}

TEST_P(Contourconv, InvalidRecordsAreSkippedWhole) {
  EXPECT_EQ(convert("-vq",
                    "r A 0 0 0 0 0 1\nu cm\nZ\nl 1\na 1 2 3 0 0 1\nc 1 2 x 0 0 1 1\n"
                    "c 1 2 3 0 0 1 1.7E308\na 1 2 3 0 0 1 1" +
                        std::string(120, ' ') + "2\n"),
            "SCAN1 = SCAN/STA;\nSCAN/END;\n");
  std::string errors;
  for (const char letter : std::string("ruzlacca"))
    errors += std::string("ERROR: invalid '") + letter + "'\n";
  EXPECT_THAT(report, testing::AllOf(HasSubstr(errors), EndsWith("\n0\n")));
}

TEST_P(Contourconv, AFailureChangesNoFile) {
  tree.write(kFolder + "good", "S=SCAN/STA;\n! kept\nMEAS/;1,2,3\nSCAN/END;\n");
  tree.write(kFolder + "good.R", "of a running program");
  tree.write(kFolder + "sum", "S=SCAN/STA;\n! one\nMEAS/;1,2+1,3\nSCAN/END;\n");
  tree.write(kFolder + "cut", "S=SCAN/STA;\nMEAS/;1,2,3\n");
  tree.write(kFolder + "out", "old");
  const int64_t written = file_time_ns(kFolder + "good");
  const std::pair<const char*, const char*> cases[] = {
      {"-import P good out", "    outfile:   output ASCII file\n"},
      {"-xyz Q good out", "part directory Q invalid"},
      {"-xyz P good ./good", "must be different file names"},
      {"-vq P none out", "could not read none"},
      {"-xyz P good none/out", "could not create none/out"},
      {"-xyz P sum out", "sum, line 3: argument 2 is not a number"},
      {"-xyz P cut out", "could not read cut"}};
  for (const auto& [arguments, message] : cases)
    EXPECT_THAT(run(arguments), testing::AllOf(HasSubstr(message), EndsWith("\n1\n")));
  EXPECT_THAT(run("-vq P good out", "trap '' XFSZ; ulimit -f 0; "),
              EndsWith("could not write out\n1\n"));
  EXPECT_EQ(tree.read(kFolder + "out"), "old");

  EXPECT_THAT(run("-xyz P good out"), EndsWith("\n0\n"));
  EXPECT_EQ(file_time_ns(kFolder + "good"), written);
  EXPECT_EQ(tree.read(kFolder + "good.R"), "of a running program");
  EXPECT_THAT(list_directory(kFolder), ElementsAre("cut", "good", "good.R", "out", "sum"));
  EXPECT_THAT(list_directory("/u/tmp"), ElementsAre());
}

INSTANTIATE_TEST_SUITE_P(Builds, Contourconv, testing::Values("contourconv", "contourconv_older"),
                         [](const auto& build) { return build.param; });

}  // namespace
}  // namespace qt7::test
