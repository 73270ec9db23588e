// Requests through the real message server to the stand-in of the analysis program.
#include <sys/wait.h>

#include <csignal>

#include "qt7/cad/contour/exchange.h"
#include "qt7/cad/translate/current_drawing_plot.h"
#include "qt7/cad/translate/translate_commands.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/wait/wait_loop.h"
#include "qt7/link/server/attach.h"
#include "qt7/link/server/events.h"
#include "qt7/plot/commands/current_plot.h"
#include "qt7/plot/commands/plot_commands.h"
#include "qt7/plot/report/print_requests.h"
#include "tests/contour/contour_commands.h"
#include "tests/system/running_system.h"

namespace qt7::test {
namespace {

class Exchange : public ContourCommands {
 protected:
  Exchange() {
    server_ = start_program(built_program("msgserver"), {"msgserver", std::to_string(getpid())});
    EXPECT_TRUE(
        wait_for([] { return is_served(kServerKeyFile) && attachment().server.open() == 0; }));
    MessageState(true);
    std::filesystem::create_symlink(built_program("analysis_stand_in"),
                                    tree("/u/qt7/xeq/Contour.exe"));
    EXPECT_EQ(SendServerMessage("start", contour::kStartAnalysis, contour::kStartAnalysis), 0);
    analysis_ = ProcessMark(attachment().received.other_pid);
    use_print_service([this](const char*, int32_t code, std::string_view path, int device) {
      printed = {code, device, tree.read(std::string(path))};
      return 0;
    });
  }
  ~Exchange() override {
    if (analysis_.alive()) kill(analysis_.pid(), SIGKILL);
    kill(server_, SIGTERM);
    waitpid(server_, nullptr, 0);
  }

  int run_with(const std::string& order, const char* line = "CONTOUR/OFFSET; S, R") {
    tree.write("/u/tmp/analysis_orders", order);
    return run(line);
  }

  std::tuple<int, int, std::string> printed;

 private:
  KeyFiles keys_{tree};
  int server_ = 0;
  ProcessMark analysis_;
};

constexpr const char* kOnScreen = "CONTOUR/NUM_OUTPUT; S, SCREEN, SPACE, ALL, ALL";

TEST_F(Exchange, OnlyASoundReplyCounts) {
  EXPECT_EQ(run_with("fail 33"), -325);
  EXPECT_THAT(GetError(-325), testing::EndsWith("(33)"));
  for (const char* order : {"short", "rename /u/qt7/X /temp/D", "rename /temp/M /temp/../temp/D",
                            "short rename /temp/M /temp/D"}) {
    EXPECT_EQ(run_with(order), -321) << order;
    EXPECT_EQ(contour::state().ca_drop, "/temp/CA_DROP");
  }
  EXPECT_EQ(run_with("silent", kOnScreen), -321) << "the output of the last request is gone";
  EXPECT_EQ(text_of("CONT.INPUT"), "LASTINP");

  EXPECT_EQ(run_with("rename /u/tmp/M /temp/D"), 0);
  EXPECT_EQ(text_of("CONT.INPUT") + " " + text_of("CONT.OUTPUT"), "S.000 R.OFS");
  std::filesystem::remove(tree("/temp/CA_MESS"));
  EXPECT_EQ(contour::RunContourAnalysis("T"), 0);
  EXPECT_FALSE(tree.exists("/temp/CA_MESS"));
  EXPECT_EQ(tree.read("/temp/D"), "Not analysed: T.000\n");

  EXPECT_EQ(run_with("die"), -320);
  EXPECT_EQ(run_with(""), -320);
}

TEST_F(Exchange, ALateAnswerIsNotTakenForTheNext) {
  for (const bool comes_meanwhile : {false, true}) {
    fakes().ServeDisplay = [&] {
      if (tree.read("/u/tmp/analysis_orders").empty()) WaitSet("operator", kErrAborted, true);
      return false;
    };
    EXPECT_EQ(run_with("hold fail 1"), kErrAborted);
    fakes().ServeDisplay = [] { return false; };
    tree.write("/u/tmp/analysis_go", "");
    if (comes_meanwhile) {
      EXPECT_EQ(WaitForAction("other work", contour::kResult), 0);
    }
    EXPECT_EQ(run_with(""), 0);
  }
}

TEST_F(Exchange, OutputGoesWhereItIsWanted) {
  EXPECT_EQ(run(kOnScreen), 0);
  EXPECT_EQ(only<EscapedDisplay>().shown, "Contour File Display: Not analysed: S.000\n");

  ASSERT_EQ(run("FILE/OPEN; LOG, WRITE, \"LOG\""), 0);
  EXPECT_EQ(run("CONTOUR/NUM_COMP; S, T, LOG, SPACE, ALL, ALL, ALL"), 0);
  EXPECT_EQ(tree.read(kInfo + "LOG"), "\fNot analysed: T.000\n");

  EXPECT_EQ(run("CONTOUR/GRAPHIC; S, PLOTTER1, SPACE, FIT, LINES, NONE"), 0);
  EXPECT_EQ(printed, std::tuple(5, 1,
                                "WINDOW(0,0.0,0.0,250.000000,200.000000)\n"
                                "M(0.000000,0.000000)\nL(250.000000,200.000000)\n"));
  EXPECT_EQ(run_with("turn", "CONTOUR/GRAPHIC; S, P2, SPACE, FIT, LINES, NONE"), 0);
  EXPECT_THAT(printed, testing::FieldsAre(56, 9, testing::_));

  cv()->LearnMode = kLearnMode;
  EXPECT_EQ(run(kOnScreen), -319);
}

TEST_F(Exchange, APrintedListHasPagesOfItsOwn) {
  files().FD[kPrinter].PageLength = 50;
  ASSERT_EQ(run("CONTOUR/NUM_OUTPUT; S, PRINTER, SPACE, ALL, ALL"), 0);
  EXPECT_EQ(contour::state().com_mat2.page_lines, 50);
  EXPECT_THAT(printed, testing::FieldsAre(10, 3, "Not analysed: S.000\n"));
  EXPECT_EQ(files().FD[kPrinter].CurrentLine, 51);
}

TEST_F(Exchange, AnOpenPlotKeepsWhatEachRequestDrew) {
  constexpr const char* kLine = "CONTOUR/GRAPHIC; S, OPEN_PLOT, SPACE, FIT, LINES, NONE";
  plot::register_plot_handlers();
  EXPECT_EQ(run(kLine), kErrNotOpen);
  ASSERT_EQ(run("PLOT/OPEN; MM, 10, 10, 150, 100, PIC, SCREEN, NO, NO"), 0);
  EXPECT_EQ(run("CONTOUR/GRAPHIC; S, SCREEN, SPACE, FIT, LINES, NONE"), kErrOpenAlready);
  EXPECT_EQ(run(kLine), 0);
  ASSERT_EQ(run("CONTOUR/AREA; AREA, 5, 6, 20, 30"), 0);
  EXPECT_EQ(run(kLine), 0);
  EXPECT_EQ(run_with("garble", kLine), kErrSyntax);
  EXPECT_TRUE(plot::current_plot().IsInitialized());
  ASSERT_EQ(run("PLOT/CLOSE;"), 0);
  EXPECT_THAT(tree.read("/u/qt7/part/P/plot/PIC"),
              testing::ContainsRegex("L.150[.0]*, ?100[.0]*.\n.*M.5[.0]*, ?6.*L.25[.0]*, ?36"));
}

TEST_F(Exchange, TheIgesCommandsAnalyseWhenAsked) {
  std::filesystem::create_symlink(built_program("igesxlate"), tree("/u/qt7/xeq/igesxlate"));
  register_translate_commands(current_drawing_plot());
  set_feature("PL1", kPlane, 0, 0, 0);
  tree.write(kScans + "S.001",
             "S = SCAN/START;\n SCAN/SETUP; METRIC, PROFILE, OPEN\n MEAS/; 0, 0, 0, 0, 1, 0\n"
             " MEAS/; 10, 0, 0, 0, 1, 0\n MEAS/; 20, 1, 0, 0, 1, 0\n SCAN/END;\n");
  EXPECT_EQ(run_with("fail 33", "IGES/FROMSCAN; S, P.IGS, 3, YES"), -325);
  EXPECT_FALSE(tree.exists("/u/qt7/part/P/cad/P.IGS"));
  const std::pair<const char*, const char*> cases[] = {
      {"IGES/FROMSCAN; S, P.IGS, 3, NO", "LASTINP"},
      {"IGES/FROMSCAN; S, L.IGS, 3, YES, LINES, 5", "S.001"},
      {"IGES/POINTSTOSCAN; P.IGS, T, 3, OPEN, DCC, PL1, 0, -9, 0, 0, 0, 2, YES", "T.NOM"},
      {"IGES/CURVESTOSCAN; L.IGS, U, 3, OPEN, DCC, PL1, 0, -9, 0, 0, 0, 2, 1, NO, NO, 0", "T.NOM"},
      {"IGES/CURVESTOSCAN; L.IGS, U, 3, OPEN, DCC, PL1, 0, -9, 0, 0, 0, 2, 2, YES, NO, 0",
       "U.NOM"}};
  for (const auto& [line, analysed] : cases) {
    EXPECT_EQ(run(line), 0) << line << ": " << GetError(kErrWithOwnText);
    EXPECT_EQ(text_of("CONT.INPUT"), analysed) << line;
  }
  EXPECT_EQ(run_with("die", cases[2].first), -320);
}

TEST_F(Exchange, AFailedPlotLeavesNoWindow) {
  constexpr const char* kLine = "CONTOUR/GRAPHIC; S, SCREEN, SPACE, FIT, LINES, NONE";
  EXPECT_EQ(run_with("garble", kLine), kErrSyntax);
  EXPECT_EQ(run(kLine), 0);
  EXPECT_FALSE(plot::current_plot().IsInitialized());
}

TEST_F(Exchange, ABestFitIsAMovementInMachineCoordinates) {
  AlignRec& part = cv()->part_alignment;
  part.origin[0] = 100;
  cv()->inch = 1;
  ASSERT_EQ(run_with("result 1 2 3 90", "F = CONTOUR/BESTFIT; S, S, R, BOTH, ZERO"), 0);
  EXPECT_EQ(CurFeat.id, 0x411);
  EXPECT_NEAR(CurFeat.xyz[1], 50.8, 1e-9);
  EXPECT_NEAR(CurFeat.scn[2], 1.5707963, 1e-6);
  EXPECT_EQ(value_of("F.X"), "1");
  EXPECT_EQ(text_of("CONT.OUTPUT"), "R.FIT");
}

}  // namespace
}  // namespace qt7::test
