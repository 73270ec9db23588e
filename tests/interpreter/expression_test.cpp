#include "qt7/interpreter/values/expression.h"

#include "qt7/interpreter/run/loops_branches.h"
#include "qt7/ipc/segments/memory_cells.h"
#include "tests/interpreter/running_program.h"

namespace qt7::test {
namespace {

class Expressions : public RunningProgram {};

TEST_F(Expressions, OperatorsBindAsTheLanguageSaysNotAsElsewhere) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "0"},
      {" \t ", "0"},
      {"2*(3+4)", "14"},
      {"-2^2", "4"},
      {"2^3^2", "64"},
      {"10 - 2 - 3", "5"},
      {"1 + 2 < 3", "2"},
      {"1 < 2 + 3", "4"},
      {"-1 < 2", "-1"},
      {"6 / 3 > 1", "6"},
      {"3 > = 2", "1"},
      {"7 - 2 ? 10 : 20", "-3"},
      {"1 ? 5 : 6 + 1", "6"},
      {"1 ? 0 : 1 ? 2 : 3", "3"},
      {"5.9 || 0", "1"},
      {"0.5 || 0", "0"},
      {"13 & 6", "4"},
      {"13 ^| 6", "11"},
      {"13 ^ | 6", "11"},
      {"1 << 4", "16"},
      {"-17 >> 2", "-4"},
      {"(-17) >> 2", "-5"},
      {"4000000000 & 2147483647", "2.14748e+09"},
      {"2 | 1 == 1", "3"},
      {"2 != 2", "0"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(value_of(text), expected) << text;
}

TEST_F(Expressions, Functions) {
  const std::pair<const char*, const char*> cases[] = {
      {"SIN(PI/2) + cos(0)", "2"},
      {"ATAN2(1, 1) * RADIAN", "45"},
      {"DEG2DMS(10.5)", "10.3"},
      {"DMS2DEG(10.30)", "10.5"},
      {"TRUNC(2.6789, 2)", "2.67"},
      {"TRUNC(-2.6789, 2)", "-2.67"},
      {"INSIDE(0, 0, 10, 5, 10, 5)", "1"},
      {"INSIDE(0, 0, 10, 5, 10.1, 5)", "0"},
      {"SQRT(0)", "error -69"},
      {"ATAN2(1, 0)", "error -68"},
      {"TRUNC(1, 11)", "error -62"},
      {"ASIN(2)", "error -67"},
      {"LOG(0)", "error -71"},
      {"EXP(1000)", "error -73"},
      {"10^400", "error -62"},
      {"7/0.00000001", "error -61"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(value_of(text), expected) << text;

  EXPECT_EQ(value_of("_RANDOM"), "0.201748");
  EXPECT_EQ(value_of("_RANDOM"), "0.338031");
  EXPECT_EQ(value_of("_RANDOM"), "0.972783");

  memory_cells()->bytes[7] = 200;
  EXPECT_EQ(value_of("BYTE(7) + BIT(1)"), "200");
  EXPECT_EQ(value_of("BYTE(128)"), "error -224");
}

TEST_F(Expressions, WhatIsNoExpressionIsAnErrorAndNeverZero) {
  for (const char* text :
       {"1.2.3", "1..2", "2 +", "(1", "1)", "1 2", "SIN 3", "$1", "= 1", "1 ? 2", "1 = 1", "."})
    EXPECT_EQ(value_of(text), "error -74") << text;
  EXPECT_EQ(value_of(std::string(100, '(') + "1" + std::string(100, ')')), "1");
  EXPECT_EQ(value_of(std::string(5000, '(')), "error -1");
  EXPECT_EQ(value_of(std::string(5000, '-') + "1"), "error -1");
}

TEST_F(Expressions, NamesStandForVariablesFeaturesAndElements) {
  set_number("N", 3);
  set_number("A[2]", 22);
  set_number("A[3]", 33);
  set_number("A[2][2]", 222);
  set_number("ANAMEOFTWENTYFOURLETTERS", 24);
  set_feature("CIR1", kCircle, 10, 20, 30, 8);
  set_feature("ACIRCLEOF24LETTERSINALL_", kCircle, 1, 2, 3, 5);
  set_text("S", "words");
  LoopCounter = 3;
  const std::pair<const char*, const char*> cases[] = {
      {"N * 2", "6"},
      {"CIR1.X + CIR1.D", "18"},
      {"CIR1 . Y", "20"},
      {"ACIRCLEOF24LETTERSINALL_.D", "5"},
      {"A[N-1]", "22"},
      {"A[]", "33"},
      {"A[1+1][2]", "222"},
      {"A[(0.1+0.7)*10 - 5]", "33"},  // 2.9999999999999996
      {"ANAMEOFTWENTYFOURLETTERS", "24"},
      {"ANAMEOFTWENTYFIVELETTERSX", "0"},
      {"NOBODY", "error -29"},
      {"CIR1.Q", "error -30"},
      {"CIR1 + 1", "error -30"},
      {"S", "error -166"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(value_of(text), expected) << text;
  value_of("CIR1.Q");
  EXPECT_EQ(ExprName(), "CIR1");
}

TEST_F(Expressions, DistanceAndDirectionOfTwoFeatures) {
  set_feature("P", kPoint, 1, 2, 3);
  set_feature("Q", kPoint, 4, 6, 3);
  set_number("N", 0);
  EXPECT_EQ(value_of("2 * _DIST3D(P, Q)"), "10");
  EXPECT_EQ(value_of("_VECTDOT(P, Q)"), "1");
  cv()->inch = 1;
  EXPECT_EQ(value_of("_DIST3D(P, Q) * 25.4"), "5");
  for (const char* text : {"_DIST3D(P, 1)", "_DIST3D(N, Q)", "_DIST3D(P.X, Q)", "_DIST3D(P+1, Q)"})
    EXPECT_EQ(value_of(text), "error -106") << text;
}

TEST_F(Expressions, FunctionNamesAreNoLabels) {
  for (const char* name : {"SIN", "PI.X", "bit[3]", "ATAN2(", "NUMBER"})
    EXPECT_TRUE(IsItMath(name)) << name;
  for (const char* name : {"SINUS", "PIN1", "A.SIN", ""}) EXPECT_FALSE(IsItMath(name)) << name;
}

}  // namespace
}  // namespace qt7::test
