// What the system is for, as it is shipped: a part is measured once, with mouse, keys and touches,
// and the program that comes of it measures another part. docs/learning.md shows these pictures.
#include <sstream>

#include "qt7/foundation/format_text.h"
#include "tests/support/pictures.h"
#include "tests/system/page_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;

// The drawing: a block with a bore of 25 at 30, 30, one of 12 at 60, 20, and a boss 12 high.
constexpr const char* kBlock = "block 0 0 -20  100 60 0\nshaft 2 30\n";
constexpr const char* kOnTheBed = "probe 3.96\nreference 100 100 60 12.5\n";
const std::string kFirstPart = std::string(kOnTheBed) + kBlock +
                               "bore 30.004 30 0  0 0 -1  12.505\n"
                               "bore 60 20.003 0  0 0 -1  6.002\n"
                               "cylinder 80 40 0  0 0 1  8 12.01\n"
                               "place 240 130 60  25\n";
constexpr const char* kOtherErrors =
    "bore 30.08 29.975 0  0 0 -1  12.508\n"
    "bore 59.96 20.02 0  0 0 -1  5.985\n"
    "cylinder 80 40 0  0 0 1  8 11.94\n"
    "place 300 60 40  -15 1 0.5\n";
constexpr const char* kLargeBore =
    "LARGE X 30.080 30.000 0.050 -0.050 0.080 0.030\n"
    " Y 29.975 30.000 0.050 -0.050 -0.025 --*-------\n"
    " D 25.016 25.000 0.021 0.000 0.016 -------*--";

class FirstSitting : public PageSitting {
 protected:
  // A circle's centre lies in its work plane.
  void leave_out_z() {
    await("res_entry");
    press("resAXES0"), press("menuITEM2"), press("menuOK");
  }
  struct Limits {
    int axis;
    std::string nominal, upper, lower = "";
  };
  // Gives the preview.
  std::string tolerate(const std::vector<Limits>& rows, const char* picture_name = nullptr) {
    await("res_entry");
    press("resNOMINAL");
    await("tol_entry");
    for (const auto& [axis, nominal, upper, lower] : rows) {
      fill(format_text("tolNORM-%d", axis), nominal);
      fill(format_text("keyinLOWER-%d", axis), lower);
      fill(format_text("keyinUPPER-%d", axis), upper);
    }
    if (picture_name) picture(picture_name);
    press("tolOK");
    return await("res_entry");
  }
  std::string end_the_program() {
    choose(kFlow, "FL_END", "aOK");
    await("inputscreen");
    press("aOK");
    EXPECT_EQ(next_state(), kIsIdle);
    return learned_text();
  }

  // The operator of a run touches the alignment's features elsewhere than he who learned them did,
  // and agrees to everything else. Gives the reports.
  std::string measure_next_part() {
    std::vector<Places> by_hand = {
        {"8 8 10  0 0 -1", "92 6 10  0 0 -1", "95 55 10  0 0 -1", "6 50 10  0 0 -1"},
        {"15 -10 -8  0 1 0", "80 -10 -12  0 1 0"},
        {"-10 44 -9  1 0 0"}};
    std::string reports;
    run_learned();
    for (JournalEntry entry; !HasFailure();) {
      if (!wait_for([&] { return read_journal(entry) || run_result; })) ADD_FAILURE();
      if (run_result) break;
      if (entry.screen == "MeasureScreen" && !by_hand.empty()) {
        for (const std::string& where : by_hand.front()) touch(where);
        by_hand.erase(by_hand.begin());
      } else if (entry.screen == "PPVScreen") {
        reports += entry.text;
        if (reports == entry.text) picture("sitting-run");
        press("xresOK");
      } else if (entry.screen == "PauseScreen") {
        press("xpauseOK");
      } else if (entry.screen == "msg_manage") {
        press("msgOK");
      } else {
        ADD_FAILURE() << entry.screen << ": " << entry.text;
      }
    }
    EXPECT_TRUE(by_hand.empty() && run_result == 0);
    if (HasFailure() || std::getenv("QT7_PICTURES")) std::cout << learned_text() << reports;
    return std::regex_replace(reports, std::regex(" +"), " ");
  }
};

enum { X, Y, Z, D = 12 };

TEST_F(FirstSitting, AtTheMachineScreenshot) {
  learn_at_machine(kFirstPart);
  picture("sitting-tips");

  choose(kTips, "TIP_SPHERE", "argOK");
  await("arg_popup");
  press("argOK");
  learn_move_to("100 100 110");
  choose(kTips, "TIP_NEW", "autoOK");
  await("sphere_manage");
  press("autoOK");
  show_the_machine(
      {"100 100 90  0 0 -1", "130 100 60  -1 0 0", "100 130 60  0 -1 0", "70 100 60  1 0 0"}, "");
  jog("100 100 110");
  press("autoOK");
  let_it_measure();
  press("MEAS_OK");
  EXPECT_THAT(await("msg_manage"), HasSubstr("3.96"));
  picture("sitting-tip");
  press("msgOK");

  show_page(kAlignment);
  picture("sitting-alignment");
  choose(kAlignment, "AL_MEASURE", "MEAS_OK");
  for (const Places& feature :
       {Places{"5 5 10  0 0 -1", "95 5 10  0 0 -1", "95 58 10  0 0 -1", "5 55 10  0 0 -1"},
        Places{"5 -10 -5  0 1 0", "95 -10 -5  0 1 0"}, Places{"-10 20 -5  1 0 0"}}) {
    await_hits(0);
    touch_all(feature);
    if (feature.size() == 4) picture("sitting-plane");
    press("MEAS_OK");
  }
  learn_move_to("part -10 30 30");

  // Automatically: three touches show where the bore is.
  learn_move_to("part 30 30 30");
  choose(kMeasuring, "ME_CIRCLE", "autoESC");
  show_the_machine({"30 30 -5  1 0 0", "30 30 -5  0 1 0", "30 30 -5  -1 0 0"});
  picture("sitting-circle");
  press("autoOK");
  let_it_measure();
  fill("measLABEL", "large");
  press("MEAS_OK");
  leave_out_z();
  EXPECT_THAT(tolerate({{X, "30", "0.05", "0.05"}, {Y, "30", "0.05", "0.05"}, {D, "25", "H7"}},
                       "sitting-tolerances"),
              AllOf(HasSubstr("30.004"), HasSubstr("25.010")));
  picture("sitting-results");
  press("resOK");
  learn_move_to("part 30 30 30");

  // Recognised, and then on to the results screen.
  learn_move_to("part 60 20 30");
  learn_move_to("part 60 20 -5");
  choose(kMeasuring, "ME_ANY", "MEAS_OK");
  await_hits(0);
  touch_all({"60 20 -5  1 0 0", "60 20 -5  1 2 0", "60 20 -5  -1 2 0", "60 20 -5  -1 0 0",
             "60 20 -5  0 -1 0"});
  press("MEAS_OK");
  await("AFRManage", "CIR");
  fill("afrNAME", "small");
  press("afrREPORT");
  picture("sitting-recognition");
  press("afrOK");
  tolerate({{X, "60", "0.05", "0.05"}, {Y, "20", "0.05", "0.05"}, {D, "12", "H7"}});
  press("resOK");
  learn_move_to("part 60 20 30");

  // By hand: the machine will repeat the touch.
  learn_move_to("part 80 40 30");
  choose(kMeasuring, "ME_POINT", "MEAS_OK");
  await_hits(0);
  touch_all({"80 40 30  0 0 -1"});
  fill("measLABEL", "boss");
  press("MEAS_OK");
  tolerate({{X, "80", "1", "1"}, {Y, "40", "1", "1"}, {Z, "12", "0.05", "0.05"}});
  press("resOK");
  learn_move_to("part 80 40 80");
  const std::string text = end_the_program();
  ASSERT_FALSE(HasFailure()) << text;

  tree.write("/second", std::string(kOnTheBed) + kBlock + kOtherErrors);
  tell_machine("part " + tree("/second").string() + "\n");
  EXPECT_THAT(
      measure_next_part(),
      AllOf(HasSubstr(kLargeBore), HasSubstr("SMALL X 59.960 60.000 0.050 -0.050 -0.040"),
            HasSubstr("Y 20.020 20.000"), HasSubstr("D 11.970 12.000 0.018 0.000 -0.030 -0.030"),
            HasSubstr("Z 11.940 12.000 0.050 -0.050 -0.060 -0.010")));
}

TEST_F(FirstSitting, AtADesk) {
  learn_at_desk();
  const auto key_hits = [this](const Places& hits) {
    int taken = 0;
    for (const std::string& hit : hits) {
      await_hits(taken++);
      if (HasFailure()) return;
      press("MEAS_HIT");
      await("inputscreen");
      std::istringstream numbers(hit);
      for (std::string field = "aKEYIN-0", number; numbers >> number; ++field.back())
        fill(field, number);
      press("aOK");
    }
    await_hits(taken);
  };
  choose(kAlignment, "AL_MEASURE", "MEAS_OK");
  for (const Places& feature :
       {Places{"5 5 0  0 0 -1", "95 5 0  0 0 -1", "95 55 0  0 0 -1", "5 55 0  0 0 -1"},
        Places{"5 0 -5  0 1 0", "95 0 -5  0 1 0"}, Places{"0 20 -5  1 0 0"}})
    key_hits(feature), press("MEAS_OK");
  await_sight("MEAS_OK", false);
  learn("MOVE/PROBE; -10, 5, 30");
  press_until_seen("mainKEY", "ALIGNMENT");

  // The machine will take these hits, and no pattern of its own.
  const auto key_feature = [&](const char* icon, const Places& hits) {
    choose(kMeasuring, icon, "autoAUTOOFF");
    await("point_manage");
    press("autoAUTOOFF");
    key_hits(hits);
    press("MEAS_OK");
  };
  key_feature("ME_PLANE",
              {"5 5 0  0 0 -1", "50 5 0  0 0 -1", "50 55 0  0 0 -1", "30 45 0  0 0 -1"});
  await("res_entry");
  fill("resLABEL", "top");
  press("resNOMINAL");
  await("tol_entry");
  hands.strike_key("tolOK", "Escape");
  await("res_entry");
  press("resOK");
  press_until_seen("mainKEY", "keyIN"), await("keyboard");
  learn("MOVE/PROBE; 30, 30, 5");
  press_until_seen("mainKEY", "MEASURING");
  key_feature("ME_CIRCLE", {"42.5 30 -5  1 0 0", "30 42.5 -5  0 1 0", "17.5 30 -5  -1 0 0",
                            "30 17.5 -5  0 -1 0"});
  leave_out_z();
  fill("resLABEL", "large");
  tolerate({{X, "30", "0.05", "0.05"}, {Y, "30", "0.05", "0.05"}, {D, "25", "H7"}});
  press("resOK");
  const std::string text = end_the_program();
  EXPECT_THAT(text,
              AllOf(HasSubstr("\nTOP = GEOM/PLANE;"), HasSubstr("LARGE = GEOM/CIRCLE; TOP\n")));
  ASSERT_FALSE(HasFailure()) << text;

  end_window();
  start_with_part(std::string("probe 4\n") + kBlock + kOtherErrors);
  EXPECT_THAT(measure_next_part(), HasSubstr(kLargeBore));
}

}  // namespace
}  // namespace qt7::test
