// An alignment by six points is learned at the machine, and then finds a part that lies elsewhere.
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

constexpr const char* kProgram = "/u/qt7/usr_data/321sub/CAST";
constexpr const char* kCasting =
    "block 0 0 -20  100 80 0\njoin sphere 50 60 -5  15\ncut block 60 0 -20  100 5 0\n"
    "cut cylinder 30 40 0  0 0 -1  8 20\nprobe 4\nplace 100 50 20  30\n";

constexpr const char* kMeasureBore =
    "MOVE/PROBE; 30, 40, 30\nHOLE = GEOM/CIRCLE; XY_PLANE, INNER, 6, 30, 40, -5, 16\nDONE/;\n"
    "FILE/WRITE; SCREEN, \"hole at %.3f %.3f.\", HOLE.X, HOLE.Y\n";

// The places that the probe is led through, and the touch; none is quite at the nominal point.
const struct Point {
  std::string name;
  std::vector<std::string> way;
  std::string touch;
} kPoints[] = {{"L1", {"10 10 25"}, "11 12 10  0 0 -1"},
               {"L2", {"88 15 25"}, "88 15 10  0 0 -1"},
               {"L3", {"50 60 25"}, "50.3 60.2 20  0 0 -1"},
               {"A1", {"10 -15 25", "10 -10 -5"}, "11 -10 -6  0 1 0"},
               {"A2", {"80 -10 -5"}, "79 -10 -5  0 1 0"},
               {"O1", {"-15 -15 -5", "-10 30 -5"}, "-10 31 -5  1 0 0"}};

class LearnedAlignment : public LearnSitting {
 protected:
  LearnedAlignment() {
    set_setting(setting::kMoreHitsInLearn, 0);
    std::filesystem::create_directories(tree("/u/qt7/usr_data/321sub"));
    write_nominals(5);
  }
  void write_nominals(int passes) {
    tree.write("/u/qt7/usr_data/321nom/CAST",
               "1\nMETRIC\n0.001\n" + std::to_string(passes) +
                   "\n+Z\n+Y\n+X\nL L1 10 10 0 0 0 1\nL L2 90 15 0 0 0 1\nL L3 50 60 10 0 0 1\n"
                   "A A1 10 0 -5 0 -1 0\nA A2 80 5 -5 0 -1 0\nO O1 0 30 -5 -1 0 0\n");
  }
  void begin_alignment(const char* first_pass = nullptr, const char* passes = nullptr,
                       const std::string& first_lines = "QUALIFY/DIAMETER; TIP1, 4\n") {
    write_macro("LEARN.MAC", first_lines);
    learn_at_machine(kCasting);
    jog("part 10 10 25");
    choose(kAlignment, "AL_BEGIN", "aOK");
    await("inputscreen");
    fill("aKEYIN-0", "cast");
    fill("aKEYIN-1", "cast");
    if (first_pass) press(first_pass), press(passes);
    picture("alignment-begin");
    press("aOK");
    for (const char* text : {"CAST is a new alignment", "clear place"})
      await("msge_manage", text), press("msgeOK");
  }
  void learn_point(const Point& point) {
    press_icon("ALIGNMENT", "AL_TOUCH", "measLABEL");
    await_hits(0);
    fill("measLABEL", point.name);
    for (const std::string& place : point.way) {
      jog("part " + place);
      at_machine("print\n");
      await_hits(0), await_hits(0);  // the move is learned; the screen is ready
    }
    touch(point.touch);
    await_sight("measLABEL", false);
  }
  void pause_at(const std::string& place) {
    await("PauseScreen", "clear place");
    tell_machine("jog part " + place + "\n");
    at_machine("");
    press("xpauseOK");
  }
  void finish_alignment() {
    choose(kAlignment, "AL_FINISH", "msgeOK");
    await("msge_manage", "aligned");
    press("msgeOK");
  }
};

TEST_F(LearnedAlignment, SixPointsByHandAlignAPartThatLiesElsewhereScreenshot) {
  begin_alignment();
  for (const Point& point : kPoints) learn_point(point);
  learn_move_to("part -10 30 25");
  finish_alignment();
  await("ContinueLearn");
  EXPECT_THAT(written, ContainsRegex("L3 +50.000 +60.000 +10.000 [^\n]*YES"));
  EXPECT_THAT(end_learning(), HasSubstr("TIP1, 4\nA321/EXECUTE; CAST\nENDOF"));

  // The first pass can't fit, for the dome is touched beside its top.
  write_nominals(1);
  tell_machine("jog 300 200 150\nplace 300 200 40  -50 2 1\n");
  run_with(kMeasureBore);
  for (const Point& point : kPoints) {
    if (&point == kPoints) pause_at("10 10 25");
    await("MeasureScreen");
    touch(point.name == "L3" ? "52 61 20  0 0 -1" : point.touch);
  }
  pause_at("-10 30 25");
  EXPECT_THAT(await("PromptScreenReply"), AllOf(HasSubstr("L3"), Not(HasSubstr("YES"))));
  picture("alignment-last-pass");
  EXPECT_TRUE(hands.type("xpromptREPLY", "1"));  // go on measuring
  await_text("hole at 30.000 40.000.");
  EXPECT_THAT(written, ContainsRegex("L3 +50.000 +60.000 +10.000 [^\n]* -0.1[0-9]+ +YES"));
}

TEST_F(LearnedAlignment, AMissingFeatureIsAddedAndAFailedTrialIsTriedAgain) {
  begin_alignment("aSELECT-0-1", "aSELECT-1-1");
  for (const Point& point : std::span(kPoints).first(5)) learn_point(point);
  press_icon("ALIGNMENT", "AL_FINISH", "argESC");
  await("arg_popup", "There is no feature O1");
  press("argESC");
  await("msg_manage"), press("msgOK");
  await_sight("argESC", false);
  learn_point(kPoints[5]);
  choose(kAlignment, "AL_FINISH", "msgeOK");  // too early: the last move is missing
  await("msge_manage", "aligned");
  picture("alignment-refusal");
  press("msgeESC");
  await_sight("msgeESC", false);
  learn_move_to("part -10 30 25");
  tell_machine("miss\n");
  finish_alignment();
  await("ErrorRecScreen");
  press("xerrABORT");
  EXPECT_LT(next_state(), 0);
  EXPECT_EQ(next_state(), kHasContinued);
  await("AppendScreen");
  press("xappendCONTINUE");
  await("ContinueLearn");
  jog("part 10 10 25");
  finish_alignment();
  await("ContinueLearn");
  EXPECT_THAT(written, ContainsRegex("L3 +50.000 +60.000 +10.000 [^\n]*YES"));
  jog("part 5 6 40");
  learn("HERE = COUNTER/READ; 0");
  learn("CHECK = SQRT(0.002 - ABS(HERE.Y - 6))");  // the root of a negative number is refused
  EXPECT_THAT(end_learning(), HasSubstr("TIP1, 4\nA321/EXECUTE; CAST\nHERE"));
  const std::string text = tree.read(kProgram);
  EXPECT_THAT(text, ContainsRegex("MOVE/PROBE; 103.66[0-9]*, 63.66[0-9]*, 45\nA321CLRPT"));
  const std::regex passes("(L1 +=|A321/ALIGN|A321/END)");
  EXPECT_EQ(std::distance(std::sregex_iterator(text.begin(), text.end(), passes), {}), 4) << text;
}

// The alignment serves all parts.
TEST_F(LearnedAlignment, LearnedInInchesItAlignsThePartOfAProgramInMillimetres) {
  begin_alignment("aSELECT-0-1", "aSELECT-1-1", "QUALIFY/DIAMETER; TIP1, 4\nUNITS/INCH;\n");
  for (const Point& point : kPoints) learn_point(point);
  learn_move_to("part -10 30 25");
  finish_alignment();
  await("ContinueLearn");
  EXPECT_THAT(end_learning(), HasSubstr("UNITS/INCH;\nA321/EXECUTE; CAST\nENDOF"));
  EXPECT_THAT(tree.read(kProgram), ContainsRegex("START;[^\n]*\n +UNITS/INCH;\n"));

  tell_machine("jog part 10 10 60\n");
  execute("QUALIFY/DIAMETER; TIP1, 4\nUNITS/MM;\nA321/EXECUTE; CAST\n" + std::string(kMeasureBore));
  await_text("hole at 30.000 40.000.");
}

}  // namespace
}  // namespace qt7::test
