// Text files to scan programs and back, by the commands of a part program.
#include "qt7/foundation/error_explanation.h"
#include "qt7/foundation/errors.h"
#include "tests/contour/contour_commands.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

const std::string kFormats = "/u/qt7/usr_data/contourformat/";

class TextConversions : public ContourCommands {
 protected:
  TextConversions() {
    tree.write(kScans + "S.NOM", "S = SCAN/START;\n MEAS/; 1, 2, 3, 0, 0, -1\n SCAN/END;\n");
  }
  std::string output() const { return tree.read(kInfo + "OUT"); }
  void install_converter(const std::string& script) {
    tree.write(kFormats + "MINE.ATOC", "#!/bin/sh\n" + script + "\n");
    std::filesystem::permissions(tree(kFormats + "MINE.ATOC"), std::filesystem::perms::owner_all);
  }
};

TEST_F(TextConversions, PointsBecomeAProfileOrASurface) {
  tree.write(kInfo + "IN", "1 2 3\r\n");
  ASSERT_EQ(run("CONTOUR/ASCIITO; IN, N, , , 1.5, XYZ, PROFILE, XY_PLANE, CLOSED, 0.1, -0.2"), 0);
  EXPECT_EQ(tree.read(kScans + "N.NOM"),
            "N = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, CLOSED\n"
            " SCAN/REFERENCE; XY_PLANE, PLANE, 0.000000, 0.000000, 0.000000, 0.000000, 0.000000, "
            "1.000000\n SCAN/DIAMETER; 3.000000, NO\n SCAN/TOLERANCE; 0.100000, -0.200000\n"
            " MEAS/; 1.000000, 2.000000, 3.000000, 0.707107, 0.707107, 0.000000\n SCAN/END;\n");

  std::string seven;
  for (int x = 1; x <= 7; ++x) seven += std::to_string(x) + " 0 0 0 0 1\n";
  tree.write(kInfo + "IN", seven);
  ASSERT_EQ(run("CONTOUR/ASCIITOSURF; IN, N.A, , , 1, XYZ_REVERSED, 3, 2, ZIGZAG"), 0);
  EXPECT_THAT(tree.read(kScans + "N.A"), HasSubstr(" SCAN/REFERENCE; , GRID, 2, 3\n"));
  ASSERT_EQ(run("CONTOUR/TOASCII; N.A, OUT, , , NO, , NO, , XK, \"%g %g\""), 0);
  EXPECT_EQ(output(), "1 1\n2 1\n3 1\n6 1\n5 1\n4 1\n");
}

TEST_F(TextConversions, AScanOfTheOtherUnitComesBackInItsSize) {
  tree.write(
      kScans + "MM.NOM",
      "MM = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, OPEN\n MEAS/; 25.4, 50.8, 0, 0, 0, -1\n"
      " SCAN/END;\n");
  cv()->inch = 1;
  ASSERT_EQ(run("CONTOUR/TOASCII; MM, OUT, , , NO, , NO, , XYZIJK, \"%g %g %g %g %g %g\""), 0);
  EXPECT_EQ(output(), "1 2 0 0 0 1\n");
  ASSERT_EQ(run("CONTOUR/ASCIITO; OUT, IN, , , 1, XYZ_REVERSED, PROFILE, XY_PLANE, OPEN"), 0);
  EXPECT_THAT(tree.read(kScans + "IN.NOM"), HasSubstr("SETUP; ENGLISH,"));
  cv()->inch = 0;
  ASSERT_EQ(run("CONTOUR/TOASCII; IN, OUT, , , NO, , NO, , XY, \"%g %g\""), 0);
  EXPECT_EQ(output(), "25.4 50.8\n");
}

TEST_F(TextConversions, AFaultyListLeavesTheScan) {
  const std::string before = tree.read(kScans + "S.NOM");
  for (const char* list :
       {"1 2 3\n\n", "1 2\n", "1 2 3 4\n", "1 2 3x\n", "1 2 nan\n", "1 2 1e30\n"}) {
    tree.write(kInfo + "IN", list);
    EXPECT_EQ(run("CONTOUR/ASCIITO; IN, S, , , 1, XYZ, PROFILE, XY_PLANE, OPEN"), -105) << list;
    EXPECT_EQ(tree.read(kScans + "S.NOM"), before);
  }
  EXPECT_EQ(run("CONTOUR/ASCIITOSURF; IN, S, , , 1, XYZ, 0, 2, ZIGZAG"), kErrBelowRange);
  EXPECT_EQ(run("CONTOUR/ASCIITO; IN, S, , YES, 1, XYZ, PROFILE, XY_PLANE, OPEN"), -41);
}

TEST_F(TextConversions, AConverterMakesTheList) {
  constexpr const char* kLine = "CONTOUR/ASCIITO; IN, N, MINE, NO, 1, XYZ, CURVE, YZ_PLANE, OPEN";
  install_converter("echo 7 8 9 > \"$QT7_ROOT/u/qt7/part/$1/info/$3\"");
  ASSERT_EQ(run(kLine), 0);
  EXPECT_THAT(tree.read(kScans + "N.NOM"), HasSubstr("9.000000, 0.000000, 0.707107, 0.707107\n"));
  install_converter("exit 1");
  EXPECT_EQ(run(kLine), -90) << "not the list of the run before";
  install_converter("echo \"No $2\" > \"$4\"");
  EXPECT_EQ(run(kLine), -357);
  EXPECT_EQ(error_details().error_text, "No IN");
  install_converter(": > \"$4\"");
  EXPECT_EQ(run(kLine), -357);
  EXPECT_EQ(error_details().error_text, "MINE.ATOC ?");
}

TEST_F(TextConversions, APartMayLieInAnyDirectory) {
  const std::string folder = "/u/tmp/customers/gearboxes/housings/";
  ASSERT_EQ(run("FILE/PATHS; \"" + folder + "\""), 0);
  install_converter("echo 7 8 9 > \"$1/$3\"");
  ASSERT_EQ(run("CONTOUR/ASCIITO; IN, S, MINE, NO, 1, XYZ, CURVE, YZ_PLANE, OPEN"), 0);
  ASSERT_EQ(run("CONTOUR/TOASCII; S, OUT, , , NO, , NO, , XIZ, \"%g %g %g\""), 0);
  EXPECT_EQ(tree.read(folder + "OUT"), "7 0 9\n");
}

TEST_F(TextConversions, AnOpenFileLosesNoLines) {
  ASSERT_EQ(run("FILE/OPEN; LOG, WRITE, \"OUT\""), 0);
  ASSERT_EQ(DoWrite(FindFD("LOG"), "before\n"), 0);
  EXPECT_EQ(run("CONTOUR/TOASCII; S, OUT, NO, , NO, , NO, , X, \"%g\""), kErrOpenAlready);
  EXPECT_EQ(run("CONTOUR/TOASCII; S, OUT, YES, , NO, , NO, , Z, \"%g\""), 0);
  ASSERT_EQ(DoWrite(FindFD("LOG"), "after\n"), 0);
  ASSERT_EQ(run("FILE/CLOSE; LOG"), 0);
  EXPECT_EQ(output(), "before\n3\nafter\n");
}

TEST_F(TextConversions, ChoicesAreKeptAndRepeated) {
  tree.write(kFormats + "END.FT", "The end\n");
  cv()->LearnMode = kLearnMode;
  ASSERT_EQ(run("CONTOUR/TOASCII; S, OUT, , , KEYWORD, \"Top\", FILE, \"end\", -ZXY, "
                "\"%.1lf\\n% g%%\", MINE"),
            0);
  const std::string text = "Top\n-3.0\n 1%\nThe end\n";
  EXPECT_EQ(output(), text);
  EXPECT_EQ(tree.read(kFormats + "MINE.CTOA"), "1\nKEYWORD Top\nFILE end\n-ZXY\n%.1lf\\n% g%%\n");

  fakes().DoFileConfirm = [](auto...) { return kErrRefused; };
  EXPECT_EQ(run("CONTOUR/REPEATASCII; S, OUT, NO, NO, MINE"), kErrRefused);
  ASSERT_EQ(run("CONTOUR/REPEATASCII; S, OUT, YES, NO, MINE"), 0);
  EXPECT_EQ(output(), text + text);

  tree.write(kScans + "S.001", "S = SCAN/START;\n MEAS/; A+1, 2, 3\n SCAN/END;\n");
  EXPECT_EQ(run("CONTOUR/REPEATASCII; S, OUT, YES, NO, MINE"), -163) << "not the last list";
  EXPECT_THAT(explained_error(-163), HasSubstr("S.001, line 2: argument 1 is not a number"));
  EXPECT_EQ(output(), text + text);
}

TEST_F(TextConversions, FaultyChoicesWriteNothing) {
  const std::tuple<std::string, int, int> typed[] = {
      {"T, OUT, , , NO, , NO, , X, \"%f\"", -90, 1},
      {"S, OUT, , , NO, , NO, , XYX, \"%f\"", -159, 9},
      {"S, OUT, , , NO, , NO, , XQ, \"%f\"", -130, 9},
      {"S, OUT, , , NO, , FILE, \"none\", X, \"%f\"", -90, 8}};
  for (const auto& [arguments, error, argument] : typed) {
    EXPECT_EQ(run("CONTOUR/TOASCII; " + arguments), error) << arguments;
    EXPECT_EQ(argument_with(error), argument) << arguments;
  }
  for (const std::string format : {"%s", "%n", "%d", "%*f", "%1$f", "%Lf", "%f %f %f", "%"}) {
    EXPECT_EQ(run("CONTOUR/TOASCII; S, OUT, , , NO, , NO, , XY, \"" + format + "\""), -26)
        << format;
    EXPECT_EQ(argument_with(-26), 10);
  }
  const std::pair<const char*, int> described[] = {{"2\nNO\nNO\nX\n%f\n", -92},
                                                   {"1\nNO\n \nX\n%f\n", -105},
                                                   {"! why\r\n1\r\nno\r\nNO\r\nX\r\n", -23},
                                                   {"1\nNO\nNO\nX\n%s\n", -26}};
  for (const auto& [description, error] : described) {
    tree.write(kFormats + "D.CTOA", description);
    EXPECT_EQ(run("CONTOUR/REPEATASCII; S, OUT, , , D"), error) << description;
    EXPECT_EQ(argument_with(error), 5);
  }
  EXPECT_FALSE(tree.exists(kInfo + "OUT"));
}

}  // namespace
}  // namespace qt7::test
