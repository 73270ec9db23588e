#include "qt7/interpreter/values/argument_check.h"

#include "tests/interpreter/running_program.h"
#include "tests/support/small_vocabulary.h"

namespace qt7::test {
namespace {

// Commands whose arguments are of every kind, one kind each.
class ArgumentChecks : public RunningProgram {
 protected:
  enum : int32_t {
    kWhole = 1,
    kReal,
    kLength,
    kWord,
    kOpenWord,
    kAxis,
    kFeature,
    kTriple,
    kTextRef,
    kFile,
    kPlain,
    kReference,
    kNoIndirection,
    kThree,
    kLabelled,
    kAutomatic
  };

  ArgumentChecks() {
    CloseDb();
    SmallVocabulary words;
    words.switches = {{1, "OFF"}, {2, "."}, {3, "ON"}};
    const auto one = [&](int32_t code, SmallVocabulary::Argument argument) -> OptionRec& {
      return words.option("TEST", 2, "T" + std::to_string(code), code, {argument});
    };
    one(kWhole, {'I', 'u'});
    one(kReal, {'R', 'H', 'S', 0, 1});    // 0 to 100
    one(kLength, {'R', 'H', 'C', 0, 1});  // in millimetres
    one(kWord, {'S', 'L', 0, 1, 3});
    one(kOpenWord, {'S', 'u', 's', 1, 3});
    one(kAxis, {'X', 'u'});
    one(kFeature, {'F', 'u', 0, 0, 0, 'N'});
    one(kTriple, {'F', 'u', 0, 0, 0, 'V'});
    one(kTextRef, {'F', 'u', 0, 0, 0, 'S'});
    one(kFile, {'N', 'u'});
    one(kPlain, {'A', 'u'});
    one(kReference, {'A', 'u', 0, 0, 0, 'L'});
    one(kNoIndirection, {'A', 'u', 0, 0, 0, 'I'});
    words.option("TEST", 2, "THREE", kThree, {{'R', 'H'}, {'R', 'H'}, {'R', 'H'}});
    words.option("TEST", 2, "FEATURE", kLabelled, {{'R', 'H'}}).kind_letter = 'F';
    words.option("TEST", 2, "LABEL", 90, {{'F', 'u', 0, 0, 0, 'N'}});
    words.option("TEST", 2, "AUTO", kAutomatic, {{'R', 'A'}, {'R', 'A'}, {'R', 'L'}}).flags = 0x80;
    words.write(tree);
    EXPECT_EQ(OpenDb(), 0);
    const_cast<OptionRec*>(GetOptId(kLabelled))->label_argument = GetOptId(90)->arguments[0];
  }

  int check(int32_t code, std::vector<std::string> arguments, std::string_view label = {}) {
    co = {};
    co.comm_opt_num = code;
    co.Label = label;
    co.num_args_req = GetOptId(code)->argument_count;
    co.num_args_act = static_cast<int>(arguments.size());
    for (std::size_t i = 0; i < arguments.size(); ++i) co.ar[i].arg = arguments[i];
    return CheckArguments(co, 0);
  }
  // The text that the argument became, or the error.
  std::string resolved(int32_t code, const std::string& argument) {
    const int error = check(code, {argument});
    return error ? "error " + std::to_string(error) : co.ar[0].arg.str();
  }
  std::vector<int> statuses() const {
    std::vector<int> list;
    for (int i = 0; i < co.num_args_req; ++i) list.push_back(co.ar[i].ArgError);
    return list;
  }
};

TEST_F(ArgumentChecks, NumbersWordsAndTheirLimits) {
  const struct {
    int32_t code;
    const char* text;
    int error, value;
  } whole[] = {
      {kWhole, "2.9999999999", 0, 3},
      {kWhole, "2.99", 0, 2},
      {kWhole, "-2.9999999999", 0, -3},
      {kWhole, "1e", -74, 0},
      {kWhole, "9^30", 0, INT32_MAX},
      {kWhole, "", -48, 0},
      {kWord, "ON", 0, 2},
      {kWord, "OFF", 0, 0},
      {kWord, ".", -5, 0},
      {kOpenWord, "AJAR", 0, -1},
  };
  for (const auto& c : whole) {
    EXPECT_EQ(check(c.code, {c.text}), c.error) << c.text;
    EXPECT_EQ(co.ar[0].ArgError, c.error) << c.text;
    if (c.error == 0) {
      EXPECT_EQ(co.ar[0].u.i, c.value) << c.text;
    }
  }
  EXPECT_EQ(check(kReal, {"101"}), -77);
  EXPECT_EQ(check(kReal, {"-1"}), -76);
  cv()->inch = 1;
  EXPECT_EQ(check(kReal, {"40"}), 0);
  EXPECT_EQ(check(kLength, {"40"}), -77);
  EXPECT_EQ(check(kLength, {"3"}), 0);
}

TEST_F(ArgumentChecks, CoordinatesMayBeTakenFromFeatures) {
  set_feature("CIR1", kCircle, 5, 0, 0);
  set_number("V", 7);
  const std::pair<const char*, const char*> cases[] = {
      {"CIR1", "CIR1.X"},   {"CIR1.", "CIR1.X"}, {"-CIR1", "-CIR1.X"}, {"V", "V"},
      {"CIR1.Y", "CIR1.Y"}, {"-3", "-3"},        {".5", ".5"},         {"NOBODY", "error -29"}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(resolved(kAxis, text), expected) << text;
  EXPECT_EQ(check(kAxis, {"-CIR1"}), 0);
  EXPECT_EQ(co.ar[0].u.d, -5);
}

TEST_F(ArgumentChecks, IndirectionsAreFollowedToTheirEnd) {
  set_text("V", "@W");
  set_text("W", "ABC");
  set_text("RING", "@RING");
  set_number("N", 2.5);
  const struct {
    int32_t code;
    const char *text, *expected;
  } cases[] = {{kPlain, "@V", "ABC"},
               {kReference, "@V", "@ABC"},
               {kReference, "@W", "@W"},
               {kPlain, "@N", "2.500"},
               {kPlain, "@N*2", "5.000"},
               {kPlain, "@NOBODY", "@NOBODY"},
               {kNoIndirection, "@V", "error -278"},
               {kPlain, "@RING", "error -278"}};
  for (const auto& c : cases) EXPECT_EQ(resolved(c.code, c.text), c.expected) << c.text;

  std::string value;
  EXPECT_EQ(CheckForAtSign("  W", value, 200), 0);
  EXPECT_EQ(value, "ABC");
  EXPECT_EQ(CheckForAtSign("NOBODY", value, 200), -29);
}

TEST_F(ArgumentChecks, NamesOfFeaturesAndFiles) {
  set_feature("PL", kPlane, 0, 0, 0);
  set_number("V", 7);
  const struct {
    int32_t code;
    const char* text;
    int error;
  } cases[] = {{kFeature, "PL", 0},        {kFeature, "-PL", 0},
               {kFeature, "PL.X", -30},    {kFeature, "NOBODY", -29},
               {kTriple, "PL.XYZ", 0},     {kTriple, "PL", -30},
               {kTextRef, "V", 0},         {kTextRef, "PL", -30},
               {kFile, "REPORT_1.TXT", 0}, {kFile, "FIFTEENLETTERS_", -230},
               {kFile, "A/B", -239}};
  for (const auto& c : cases) EXPECT_EQ(check(c.code, {c.text}), c.error) << c.text;

  EXPECT_EQ(check(kLabelled, {}, "NEW"), 0);
  EXPECT_EQ(check(kLabelled, {}, "NEW.X"), -30);
  EXPECT_EQ(co.LabelStatus, -30);
  EXPECT_EQ(check(kLabelled, {}, ""), -48);
}

TEST_F(ArgumentChecks, EmptyAndSurplusArguments) {
  using testing::ElementsAre;
  EXPECT_EQ(check(kThree, {"1", "", "3"}), 0);
  EXPECT_THAT(statuses(), ElementsAre(0, -47, 0));
  EXPECT_EQ(check(kThree, {"1"}), 0);
  EXPECT_THAT(statuses(), ElementsAre(0, -47, -47));
  EXPECT_EQ(check(kThree, {"1", "2", "3", "4"}), -24);

  EXPECT_EQ(check(kAutomatic, {"1", "2", "3"}), 0);
  EXPECT_EQ(check(kAutomatic, {}), 0);
  EXPECT_THAT(statuses(), ElementsAre(-47, -47, -47));
  EXPECT_EQ(check(kAutomatic, {"1"}), -48);
  EXPECT_THAT(statuses(), ElementsAre(0, -48, -47));

  cv()->LearnMode = kLearnMode;
  check(kThree, {"7"});
  EXPECT_EQ(LearnCo().ar[0].arg, "7");
  EXPECT_EQ(LearnCo().ar[1].ArgError, 0);
}

}  // namespace
}  // namespace qt7::test
