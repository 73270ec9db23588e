// The part of docs/learning.md: how its program is learned with the shipped pages, and what that
// must find on a second part, which lies elsewhere and has other errors.
#pragma once
#include <gmock/gmock.h>

#include "tests/support/source_text.h"
#include "tests/system/learner.h"

namespace qt7::test {

// The drawing: a block with a bore of 25 at 30, 30, one of 12 at 60, 20, and a boss 12 high.
const std::string kFirstPart = source_text("docs/learning/first.part");
const std::string kSecondPart = source_text("docs/learning/second.part");
constexpr const char* kLargeBore =
    "LARGE X 30.080 30.000 0.050 -0.050 0.080 0.030\n"
    "Y 29.975 30.000 0.050 -0.050 -0.025 --*-------\n"
    "D 25.016 25.000 0.021 0.000 0.016 -------*--";

// Each run asks for these anew.
inline void fill_in_the_header(Learner& he, const std::string& serial_number) {
  int field = 0;
  for (const std::string& text : {std::string("BLOCK"), serial_number, std::string("Miller")})
    he.fill("aKEYIN-" + std::to_string(field++), text);
  he.press("aOK");
}

inline void learn_the_header(Learner& he) {
  he.choose(he.kReporting, "RP_HEADER", "aOK");
  he.await("inputscreen");
  he.press("aOK");
  he.await("Prte_manage");
  he.press("prterrOK");
  he.await("HeaderScreenReply");
  fill_in_the_header(he, "0001");
}

inline void learn_the_summary(Learner& he) {
  he.show_page(he.kReporting);
  he.press(he.icon(he.kPages[he.kReporting], "RP_SUMMARY").c_str());
}

inline void qualify_the_tip(Learner& he) {
  he.choose(he.kTips, "TIP_SPHERE", "argOK");
  he.await("arg_popup");
  he.press("argOK");
  he.learn_move_to("100 100 110");
  he.choose(he.kTips, "TIP_NEW", "autoOK");
  he.await("sphere_manage");
  he.press("autoOK");
  he.show_the_machine(
      {"100 100 90  0 0 -1", "130 100 60  -1 0 0", "100 130 60  0 -1 0", "70 100 60  1 0 0"}, "");
  he.jog("100 100 110");
  he.press("autoOK");
  he.let_it_measure();
  he.press("MEAS_OK");
  EXPECT_THAT(he.await("msg_manage"), testing::HasSubstr(he.in_unit("3.96")));
  picture("sitting-tip");
  he.press("msgOK");
}

inline void learn_the_alignment(Learner& he) {
  he.show_page(he.kAlignment);
  picture("sitting-alignment");
  he.choose(he.kAlignment, "AL_MEASURE", "MEAS_HELP");
  for (const Places& feature :
       {Places{"5 5 10  0 0 -1", "95 5 10  0 0 -1", "95 58 10  0 0 -1", "5 55 10  0 0 -1"},
        Places{"5 -10 -5  0 1 0", "95 -10 -5  0 1 0"}, Places{"-10 20 -5  1 0 0"}}) {
    he.await_hits(0);
    he.touch_all(feature);
    if (feature.size() == 4) picture("sitting-plane");
    he.press("MEAS_OK");
  }
  he.learn_move_to("part -10 30 30");
}

// Automatically: three touches show where the bore is.
inline void measure_the_large_bore(Learner& he) {
  he.learn_move_to("part 30 30 30");
  he.choose(he.kMeasuring, "ME_CIRCLE", "autoESC");
  he.show_the_machine({"30 30 -5  1 0 0", "30 30 -5  0 1 0", "30 30 -5  -1 0 0"});
  picture("sitting-circle");
  he.press("autoOK");
  he.let_it_measure();
  he.fill("measLABEL", "large");
  he.press("MEAS_OK");
}

inline void tolerate_the_large_bore(Learner& he) {
  he.leave_out_z();
  EXPECT_THAT(
      he.tolerate({{he.X, "30", "0.05", "0.05"}, {he.Y, "30", "0.05", "0.05"}, {he.D, "25", "H7"}},
                  "sitting-tolerances"),
      testing::AllOf(testing::HasSubstr(he.in_unit("30.004")),
                     testing::HasSubstr(he.in_unit("25.010"))));
  picture("sitting-results");
  he.press("resOK");
  he.learn_move_to("part 30 30 30");
}

enum class Judged { kByAxes, kByItsAngleToo };

// Recognised, and then on to the results screen.
inline void learn_the_small_bore(Learner& he, Judged place = Judged::kByAxes) {
  he.learn_move_to("part 60 20 30");
  he.learn_move_to("part 60 20 -5");
  he.choose(he.kMeasuring, "ME_ANY", "MEAS_HELP");
  he.await_hits(0);
  he.touch_all({"60 20 -5  1 0 0", "60 20 -5  1 2 0", "60 20 -5  -1 2 0", "60 20 -5  -1 0 0",
                "60 20 -5  0 -1 0"});
  he.press("MEAS_OK");
  he.await("AFRManage", "CIR");
  he.fill("afrNAME", "small");
  he.press("afrREPORT");
  picture("sitting-recognition");
  he.press("afrOK");
  std::vector<Learner::Limits> limits = {
      {he.X, "60", "0.05", "0.05"}, {he.Y, "20", "0.05", "0.05"}, {he.D, "12", "H7"}};
  if (place == Judged::kByItsAngleToo) {
    he.report_the_angle();
    limits.push_back({he.V, "18.2606", "0.0130", "0.0130"});
  }
  he.tolerate(limits, place == Judged::kByItsAngleToo ? "inches-tolerances" : nullptr);
  he.press("resOK");
  he.learn_move_to("part 60 20 30");
}

// By hand: the machine will repeat the touch.
inline void learn_the_boss(Learner& he) {
  he.learn_move_to("part 80 40 30");
  he.choose(he.kMeasuring, "ME_POINT", "MEAS_HELP");
  he.await_hits(0);
  if (he.leans) he.take_off_the_ball_along("PLN1");
  he.touch_all({"80 40 30  0 0 -1"});
  he.fill("measLABEL", "boss");
  he.press("MEAS_OK");
  he.tolerate({{he.X, "80", "1", "1"}, {he.Y, "40", "1", "1"}, {he.Z, "12", "0.05", "0.05"}});
  he.press("resOK");
  he.learn_move_to("part 80 40 80");
}

using DealsWith = std::function<bool(const JournalEntry& question)>;

// The operator of a run touches the alignment's features elsewhere than he who learned them did,
// and agrees to all that is usual; `deals_with` gets every question first. Gives the reports.
inline std::string attend_run(Learner& he, const DealsWith& deals_with = {}) {
  std::vector<Places> by_hand = {
      {"8 8 10  0 0 -1", "92 6 10  0 0 -1", "95 55 10  0 0 -1", "6 50 10  0 0 -1"},
      {"15 -10 -8  0 1 0", "80 -10 -12  0 1 0"},
      {"-10 44 -9  1 0 0"}};
  std::string reports;
  std::optional<int>& result = he.journal.run_result;
  result.reset();
  for (JournalEntry entry; !testing::Test::HasFailure();) {
    EXPECT_TRUE(wait_for([&] { return he.journal.read_journal(entry) || result; }))
        << "nothing follows " << entry.screen << ": " << entry.text;
    if (result) break;
    if (deals_with && deals_with(entry)) continue;
    if (entry.screen == "MeasureScreen" && !by_hand.empty()) {
      for (const std::string& where : by_hand.front()) he.touch(where);
      by_hand.erase(by_hand.begin());
    } else if (entry.screen == "PPVScreen") {
      reports += entry.text;
      if (reports == entry.text) picture("sitting-run");
      he.press("xresOK");
    } else if (entry.screen == "PauseScreen") {
      he.press("xpauseOK");
    } else if (entry.screen == "msg_manage") {
      he.press("msgOK");
    } else {
      ADD_FAILURE() << entry.screen << ": " << entry.text;
    }
  }
  EXPECT_TRUE(by_hand.empty() && result == 0);
  return tidied(reports);
}

inline void expect_errors_of_the_bores(const std::string& reports) {
  for (const char* line : {kLargeBore, "SMALL X 59.960 60.000 0.050 -0.050 -0.040",
                           "Y 20.020 20.000", "D 11.970 12.000 0.018 0.000 -0.030 -0.030"})
    EXPECT_THAT(reports, testing::HasSubstr(line));
}

inline void expect_errors_of_second_part(const std::string& reports) {
  expect_errors_of_the_bores(reports);
  EXPECT_THAT(reports, testing::HasSubstr("Z 11.940 12.000 0.050 -0.050 -0.060 -0.010"));
}

}  // namespace qt7::test
