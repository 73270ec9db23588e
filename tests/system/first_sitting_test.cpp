// What the system is for, as it is shipped: a part is measured once, with mouse, keys and touches,
// and the program that comes of it measures another part. docs/learning.md shows these pictures.
#include <sstream>

#include "printplot/source/start_printers.h"
#include "qt7/plot/printers/printer_table.h"
#include "sim/operator/desk_printers.h"
#include "tests/system/first_part.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class FirstSitting : public LearnSitting {
 protected:
  static constexpr const char* kPaper = "/temp/printer.prn";

  ~FirstSitting() override {
    for (const int driver : drivers_) kill(driver, SIGKILL), waitpid(driver, nullptr, 0);
  }

  // The measuring program looks for the printers' descriptions when it starts.
  void learn_beside_a_printer() {
    for (const char* name : {"/u/qt7/xeq/dotprint", "/u/qt7/xeq/dotprint.exe"})
      install("dotprint", name);
    ASSERT_EQ(sim::enter_print_files(), 0);
    ASSERT_EQ(WritePrinterSetupData({.description = {"Dot-matrix black"}}, 0), 0);
    start_with_part(kFirstPart);
    drivers_ = StartPrinters(shell);
    begin_learning();
  }

  std::string end_the_program() {
    end_program();
    EXPECT_EQ(next_state(), kIsIdle);
    return learned_text();
  }

  std::string measure_next_part() {
    run_learned();
    const std::string reports = attend_run(*this, [this](const JournalEntry& question) {
      if (question.screen != "HeaderScreenReply") return false;
      return fill_in_the_header(*this, "0002"), true;
    });
    if (HasFailure() || std::getenv("QT7_PICTURES")) std::cout << learned_text() << reports;
    return reports;
  }

 private:
  std::vector<int> drivers_;
};

TEST_F(FirstSitting, AtTheMachineScreenshot) {
  learn_beside_a_printer();
  learn_the_header(*this);
  show_page(kTips);
  picture("sitting-tips");
  qualify_the_tip(*this);
  learn_the_alignment(*this);
  measure_the_large_bore(*this);
  tolerate_the_large_bore(*this);
  learn_the_small_bore(*this);
  learn_the_boss(*this);
  learn_the_summary(*this);
  const std::string text = end_the_program();
  ASSERT_FALSE(HasFailure()) << text;

  tree.write("/second", kSecondPart);
  tell_machine("part " + tree("/second").string() + "\n");
  const std::string first_sheet = tree.read(kPaper);
  EXPECT_THAT(first_sheet, Not(HasSubstr("OFF LINE")));
  expect_errors_of_second_part(measure_next_part());
  std::string sheet;
  EXPECT_TRUE(wait_for([&] {
    sheet = tidied(tree.read(kPaper).substr(first_sheet.size()));
    return sheet.find("Out of tolerance") != sheet.npos;
  }));
  expect_errors_of_second_part(sheet);
  EXPECT_THAT(sheet, HasSubstr("Serial number 0002"));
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
  choose(kAlignment, "AL_MEASURE", "MEAS_HELP");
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
  EXPECT_THAT(text, AllOf(HasSubstr("\nTOP = GEOM/PLANE;"), HasSubstr("LARGE = GEOM/CIRCLE; TOP\n"),
                          Not(HasSubstr("PRINTER"))));
  ASSERT_FALSE(HasFailure()) << text;

  end_window();
  start_with_part(std::regex_replace(kSecondPart, std::regex("probe 3.96"), "probe 4"));
  EXPECT_THAT(measure_next_part(), HasSubstr(kLargeBore));
}

}  // namespace
}  // namespace qt7::test
