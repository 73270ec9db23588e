// Features of a sheet are learned from touches by hand, and found again when the sheet lies lower.
#include "tests/support/pictures.h"
#include "tests/system/learn_sitting.h"

namespace qt7::test {
namespace {

using testing::HasSubstr;

constexpr const char* kSheet =
    "sheet 0 0 -1  150 100 0\ncut cylinder 30 30 0  0 0 -1  6.01 1\n"
    "cut slot 60 30 0  80 30 0  0 0 -1  5 1\ncylinder 115 30 0  0 0 1  4 15\nprobe 4\n";

class LearnedSheet : public LearnSitting {
 protected:
  void begin(const std::string& lines) {
    write_macro("LEARN.MAC",
                "MOVE/CONFIRM; NEVER, NEVER, NEVER, NEVER, NEVER\nQUALIFY/DIAMETER; TIP1, 4\n#RUN "
                "SH_SHAFT\n" +
                    lines);
    start_with_part(kSheet);
    request_learning();
    await("arg_popup", "SHAFT");
    press("argOK");
  }
  // The sheet lies 2 mm lower and a little aside.
  void run_on_lower_sheet(int features, const std::string& report) {
    end_learning();
    tell_machine("jog 30 30 40\nplace 0.3 0.2 -2\n");
    run_with("FILE/WRITE; SCREEN, " + report + '\n');
    while (features-- > 0) answer("PPVScreen", "xresOK");
  }
  void measure_from(const std::string& from) {
    jog("part " + from);
    press("autoOK");
    let_it_measure();
    press("MEAS_OK");
    await("res_entry");
    press("resOK");
  }
};

TEST_F(LearnedSheet, AHoleAndAnEdgeAreFoundOnALowerSheetScreenshot) {
  begin(
      "#RUN SH_HOLE\nMOVE/RELATIVE; 0, 0, 20\nMOVE/PROBE; 30, 90, 20\n#RUN SH_SURFACE\n"
      "MOVE/PROBE; 30, 115, 10\n#RUN SH_EDGE\n");
  show_the_machine({"40 30 5  0 0 -1", "25 40 5  0 0 -1", "25 20 5  0 0 -1", "30 30 -0.5  1 0 0",
                    "30 30 -0.5  0 1 0", "30 30 -0.5  -1 0 0"});
  picture("sheet-hole");
  measure_from("30 30 20");
  show_the_machine({"30 90 5  0 0 -1"});
  measure_from("30 90 20");
  await("inputscreen");
  fill("aKEYIN-0", "SMP1");
  press("aOK");
  show_the_machine({"30 110 -0.5  0.1 -1 0"});
  measure_from("30 115 10");
  await_sight("measFORM", false);
  run_on_lower_sheet(
      3,
      "\"%.3f at %.3f %.3f %.3f, edge %.2f %.2f.\", SMH1.D, SMH1.X, SMH1.Y, SMH1.Z, SME1.Y, "
      "SME1.Z");
  await_text("12.020 at 30.300 30.200 -2.000, edge 100.20 -2.00.");
}

TEST_F(LearnedSheet, ASlotAndAStudAreFoundOnALowerSheetScreenshot) {
  begin("#RUN SH_SLOT\nMOVE/RELATIVE; 0, 0, 30\n#RUN SH_STUD\n");
  show_the_machine({"60 42 5  0 0 -1", "80 42 5  0 0 -1", "70 18 5  0 0 -1", "64 30 -0.5  0 -1 0",
                    "76 30 -0.5  0 -1 0", "70 30 -0.5  0 1 0", "80 30 -0.5  1 0 0",
                    "60 30 -0.5  -1 0 0"});
  picture("sheet-slot");
  measure_from("70 30 20");
  await("arg_popup", "STUD");
  fill("fdkeybd-10", "15");
  press("argOK");
  show_the_machine({"125 30 5  0 0 -1", "110 40 5  0 0 -1", "110 20 5  0 0 -1", "125 30 4  -1 0 0",
                    "115 40 4  0 -1 0", "105 30 4  1 0 0", "125 30 11  -1 0 0", "115 40 11  0 -1 0",
                    "105 30 11  1 0 0"});
  measure_from("115 30 30");
  await_sight("measFORM", false);
  run_on_lower_sheet(
      2,
      "\"%.2f x %.2f at %.2f %.2f, stud %.3f at %.3f %.3f.\", SML1.R, SML1.D, SML1.X, SML1.Z, "
      "SMS1.D, SMS1.X, SMS1.Z");
  await_text("10.00 x 30.00 at 70.30 -2.00, stud 8.000 at 115.300 -2.000.");
}

}  // namespace
}  // namespace qt7::test
