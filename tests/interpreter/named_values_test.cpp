// Numbers and texts that NAME.EXT stands for.
#include "qt7/interpreter/values/record_fields.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/interpreter/values/value_ext_text.h"
#include "tests/interpreter/running_program.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

class NamedValues : public RunningProgram {
 protected:
  static int put(const std::string& name, double value) {
    const auto [element, extension] = split_name(name);
    FeatureRec feature;
    if (const int error = FindFeature(element, feature)) return error;
    if (const int error = PutExtValue(value, feature, extension)) return error;
    return UpdateFeatureFile(feature);
  }
  static FeatureRec stored(const std::string& name) {
    FeatureRec feature;
    EXPECT_EQ(FindFeature(name, feature), 0) << name;
    return feature;
  }
};

TEST_F(NamedValues, ArePartCoordinatesInTheOperatorsUnits) {
  set_feature("CIR1", kCircle, 35.4, 20, 0, 50.8);
  cv()->part_alignment = {1, 0, {10, 20, 0}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
  cv()->inch = 1;
  EXPECT_EQ(value_of("CIR1.Y"), "-1");
  EXPECT_EQ(value_of("CIR1.D"), "2");
  EXPECT_EQ(value_of("CIR1.V"), "270");
  ASSERT_EQ(put("CIR1.Y", 2), 0);
  EXPECT_NEAR(stored("CIR1").xyz[0], 10 - 50.8, 1e-9);
  EXPECT_EQ(stored("CIR1").id, kCircle);
}

TEST_F(NamedValues, PolarValuesMoveThePoint) {
  set_feature("P", kPoint, 10, 0, 5);
  ASSERT_EQ(put("P.V", 90), 0);
  EXPECT_EQ(value_of("P.Y") + " " + value_of("P.Z"), "10 5");
  EXPECT_NEAR(stored("P").xyz[0], 0, 1e-12);
  ASSERT_EQ(put("P.L", 0), 0);
  EXPECT_EQ(value_of("P.U + P.Z"), "0");
}

TEST_F(NamedValues, EveryKindHasItsOwnExtensions) {
  set_feature("CIR1", kCircle, 1, 2, 3, 8);
  set_feature("PL", kPlane, 1, 2, 3, 8);
  set_number("N", 4);
  const std::pair<const char*, const char*> cases[] = {{"CIR1.R", "4"},
                                                       {"CIR1.T", "error -130"},
                                                       {"CIR1.A", "error -130"},
                                                       {"CIR1.X[2]", "error -30"},
                                                       {"CIR1.X[0]", "error -224"},
                                                       {"N.X", "error -30"},
                                                       {"PL.D", "8"}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(value_of(text), expected) << text;
  EXPECT_EQ(put("CIR1.T", 1), -130);
  EXPECT_EQ(put("CIR1.Q", 1), -30);

  FeatureRec loop;
  BuildFeature("LP", loop);
  loop.id = kParseRecord;
  loop.form = -391;
  ASSERT_EQ(UpdateFeatureFile(loop), 0);
  EXPECT_EQ(value_of("LP.ERROR"), "-391");
  EXPECT_EQ(value_of("LP.X"), "error -30");
}

TEST_F(NamedValues, StatisticsAnswerToTheNamesInTheirFile) {
  tree.write("/u/tmp/VALUES", "CPKVALUE 1.33\nAVG 12.5\n");
  FeatureRec values;
  BuildFeature("ST", values);
  ASSERT_EQ(PutStatValues("/u/tmp/VALUES", values), 0);
  ASSERT_EQ(UpdateFeatureFile(values), 0);
  EXPECT_EQ(value_of("ST.CPK + ST.AVG"), "13.83");
  EXPECT_EQ(value_of("ST.MAX"), "error -30");
  EXPECT_EQ(PutStatValues("/u/tmp/NOTHERE", values), -90);

  set_number("EX", 0);
  ASSERT_EQ(PutStatException("/u/tmp/VALUES", stored("EX")), 0);
  EXPECT_EQ(value_of("EX"), "2");
  EXPECT_EQ(value_of("EX[2].FB"), "12.5");
  EXPECT_EQ(text_of("EX[1].VAR"), "CPKVALUE");
}

TEST_F(NamedValues, PartsOfTexts) {
  set_text("S1", "ABCDE");
  EXPECT_EQ(text_of("S1[4][10]"), "DE");
  EXPECT_EQ(text_of("S1[2]"), "B");
  EXPECT_EQ(text_of("S1[9]"), "error -224");
  set_text("S1[2][3]", "XY");
  EXPECT_EQ(text_of("S1"), "AXY");
  set_text("S2", "ABC");
  set_text("S2[7]", "Z");
  EXPECT_EQ(text_of("S2"), "ABC   Z");
  set_text("NEW[3]", "element");
  EXPECT_EQ(text_of("NEW[3]"), "element");
  EXPECT_EQ(AddStringFeature("S1[2][99]", Co(), kTextVariable, "X"), -77);
  EXPECT_EQ(AddStringFeature("S1", Co(), kTextVariable, std::string(101, 'x')), -89);
  EXPECT_EQ(AddStringFeature("S1", Co(), kTextVariable, std::string(100, 'x')), 0);
  EXPECT_EQ(text_of("S1").size(), 100u);
}

TEST_F(NamedValues, TextsOfFeaturesAndIndirections) {
  set_feature("CIR1", kCircle, 1, 2, 3);
  set_text("S1", "CIR1");
  set_number("N", 1);
  std::string text;
  int found = 0;
  EXPECT_EQ(FindStringFeature("@S1", "X", text), 0);
  EXPECT_EQ(text, "CIR1.X");
  EXPECT_EQ(FindStringFeature("CIR1", "", text), -164);
  EXPECT_EQ(FindStringFeature("CIR1", "", text, "CIR1", 6, &found), 0);
  EXPECT_EQ(found, kNameFound);
  EXPECT_EQ(FindStringFeature("A", "TXT", text, "A.TXT", 6, &found), 0);
  EXPECT_EQ(text, "A.TXT");
  EXPECT_EQ(found, kPlainText);
  EXPECT_EQ(FindStringFeature("A", "", text), -29);
  EXPECT_EQ(AddStringFeature("N", Co(), kTextVariable, "x"), -30);
  EXPECT_EQ(AddStringFeature("SIN", Co(), kTextVariable, "x"), -45);

  std::string listing;
  int lines = 0, items = 0;
  DumpNumericExt(stored("CIR1"), listing, lines, items);
  EXPECT_THAT(listing, HasSubstr("CIR1\n X = 1.0000    Y = 2.0000    Z = 3.0000\n U = "));
  DumpStringExt(stored("S1"), listing, lines, items);
  EXPECT_THAT(listing, HasSubstr("S1 = CIR1\n"));
}

}  // namespace
}  // namespace qt7::test
