// One working day at the station as it is shipped, with mouse, keys and touches alone. The day
// itself stands at the end.
#include <cmath>
#include <map>
#include <numbers>

#include "qt7/foundation/paths.h"
#include "tests/station/file_screens.h"
#include "tests/station/machine_terminal.h"
#include "tests/support/neighbour.h"
#include "tests/system/first_part.h"

namespace qt7::test {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using Words = std::vector<std::string>;

const std::string kPart = "/u/qt7/part/BLOCK", kProgram = kPart + "/program/llf";
constexpr const char* kPrinter = "/temp/printer.prn";
constexpr const char* kPlotter = "/temp/penplotter.hpgl";
constexpr const char* kCurrentPart = "/u/qt7/sys_data/files/partname";

// The block's outline and bores as a DXF file, which has each word on a line of its own.
constexpr const char* kDrawing =
    "0 SECTION 2 TABLES 0 TABLE 2 LAYER  0 LAYER 2 0 62 5  0 ENDTAB 0 ENDSEC "
    "0 SECTION 2 ENTITIES  0 LINE 10 0 20 0 11 100 21 0  0 LINE 10 100 20 0 11 100 21 60 "
    "0 LINE 10 100 20 60 11 0 21 60  0 LINE 10 0 20 60 11 0 21 0 "
    "0 CIRCLE 10 30 20 30 40 12.5  0 CIRCLE 10 60 20 20 40 6  0 ENDSEC 0 EOF ";

// In the scratch folders, when the system has ended.
bool may_stay(const std::string& name) {
  const Words paper_and_backup = {"printer.prn", "penplotter.hpgl", "plotter.pcl", "backup.tar"};
  const Words of_the_simulation = {"journal", "traffic"};
  const Words logs = {"mb",           "colors",         "CtllinkErrors",    "QT7.FILES",
                      "mergeqt7.dbg", "portpump.debug", "vrxctllink.debug", "vecplot3debug"};
  const Words for_progdump = {"LLF_NAMES"};
  for (const Words& names : {paper_and_backup, of_the_simulation, logs, for_progdump})
    if (std::ranges::count(names, name)) return true;
  return false;
}

// Of an angle that is written "-18.27.28".
double degrees(const std::string& written) {
  int whole = 0, minutes = 0, seconds = 0;
  EXPECT_EQ(std::sscanf(written.c_str(), "%d.%d.%d", &whole, &minutes, &seconds), 3) << written;
  const double angle = std::abs(whole) + minutes / 60. + seconds / 3600.;
  return written.starts_with('-') ? -angle : angle;
}

// The operator at both windows and at the machine.
class AtTheStation : public FileScreens {
 protected:
  AtTheStation() {
    install_programs({"QT7", "portpump", "ctllink", "pointpopup", "dxfxlate", "sysconfed"});
    for (const std::string name : {"vecplot", "vecplot.exe"})
      install("dotprint", "/u/qt7/xeq/" + name);
  }
  ~AtTheStation() override {
    if (HasFailure()) std::cout << tree.read(kProgram);
  }

  void await_file(const std::string& path, const std::string& with_text) {
    EXPECT_TRUE(wait_for([&] { return tree.read(path).find(with_text) != std::string::npos; }))
        << path << " lacks \"" << with_text << "\":\n"
        << tree.read(path);
  }
  void await_shell() {
    EXPECT_TRUE(wait_for([&] { return hands->is_on_top("captions"); }));
  }
  void lay_on_machine(const std::string& part) {
    tree.write("/on_the_machine", part + where_it_lies);
    terminal.type("part " + tree("/on_the_machine").string() + "\n");
  }
  void start_run(const char* main_button, const std::string& menu, const char* option) {
    press(main_button, menu.c_str());
    click((menu + "/" + option).c_str());
    click((menu + "/BigOK").c_str());
  }
  // Gives the reports on the screen. The paper is new.
  std::string execute_and_attend(const DealsWith& deals_with = {}) {
    for (const char* device : {kPrinter, kPlotter}) torn_off[device] = tree.read(device).size();
    start_run("Qyd4", "execute", "QydExecute");
    const std::string reports = attend_run(he, [&](const JournalEntry& question) {
      use_other_programs();
      return deals_with && deals_with(question);
    });
    await_shell();
    return reports;
  }
  std::string paper_of(const char* device, const std::string& last_words) {
    const auto paper = [&] { return tidied(tree.read(device).substr(torn_off[device])); };
    EXPECT_TRUE(wait_for([&] { return paper().find(last_words) != std::string::npos; })) << paper();
    return paper();
  }

  // An icon that opens the argument screen, and what is typed into its fields.
  void give(Learner::Page page, const char* macro, const std::map<int, std::string>& fields) {
    he.choose(page, macro, "argOK");
    he.await("arg_popup");
    for (const auto& [place, text] : fields) he.fill("fdkeybd-" + std::to_string(place), text);
    he.press("argOK");
    he.await_sight("argOK", false);
  }

  virtual void use_other_programs() {}  // while a question waits

  std::string where_it_lies;  // lines for the files of the parts
  MachineTerminal terminal{tree};
  FollowedJournal journal{tree("/u/tmp/journal")};
  Learner he{tree, *hands, journal, [this](const auto& what) { terminal.type_when_heard(what); }};
  std::map<std::string, std::size_t> torn_off;
};

class WorkingDay : public AtTheStation {
 protected:
  void start_the_shell(const Words& options = {}) {
    terminal.lend_to([&] { start_station(options); });
  }

  void home_the_machine() {
    press("Qyd2", "msg");
    dismiss();
    EXPECT_TRUE(wait_for([&] { return tree.exists("/u/qt7/run_data/toolchange/LastTimeHomed"); }));
  }

  void make_a_part_and_begin_to_learn() {
    open_option("Qyd10", "program", "QydMakePart", "GetResponse");
    hands->type("GetResponse", "BLOCK");
    await_file(kCurrentPart, "BLOCK");
    lay_on_machine(kFirstPart);
    start_run("Qyd10", "program", "QydLearn");
    he.await("learn_entry");
  }

  void read_its_cad_file() {
    tree.write(kPart + "/cad/BLOCK.DXF", std::regex_replace(kDrawing, std::regex(" +"), "\n"));
    give(he.kCad, "MD_DXF", {{0, "BLOCK.DXF"}, {1, "MODEL"}});
    give(he.kCad, "MD_READ", {{0, "MODEL"}});
    he.choose(he.kCad, "CAD_OPEN", "DrawingArea");
    await_file("/u/tmp/cadplot", "A(30.0,30.0,12.5,0.0,360.0,0)\nA(60.0,20.0,6.0,");
    he.press("plotWARP");  // out of the way of the pages
  }

  void learn_and_tolerance_the_features(Judged place = Judged::kByAxes) {
    he.show_page(he.kPlots);
    he.press(he.icon(he.kPages[he.kPlots], "PL_KEEP").c_str());  // this one asks nothing
    measure_the_large_bore(he);
    tolerate_the_large_bore(he);
    learn_the_small_bore(he, place);
    learn_the_boss(he);
    EXPECT_THAT(list_directory(kPart + "/formraw"),
                testing::UnorderedElementsAre("LARGE", "SMALL"));
  }

  void learn_a_form_plot() {
    he.choose(he.kPlots, "PL_FORM", "argOK");
    he.await("arg_popup");
    he.fill("fdkeybd-0", "LARGE");
    he.fill("fdkeybd-2", "P3"), he.press("fdswitch-0-1");  // for the pen plotter alone
    he.press("argOK");
    he.await_sight("argOK", false);
  }

  void end_the_program() {
    he.end_program();
    await_shell();
  }

  // The first touch of the machine finds nothing, and its feature is measured again.
  std::string execute_on_a_second_part_with_a_missed_touch() {
    const std::map<std::string, const char*> recovery = {{"PointNotFound", "pointABORT"},
                                                         {"ErrorRecScreen", "xerrRETRYFEAT"},
                                                         {"msge_manage", "msgeOK"}};
    Words asked;
    bool will_miss = false;
    lay_on_machine(kSecondPart);
    const std::string reports = execute_and_attend([&](const JournalEntry& question) {
      if (question.screen == "PauseScreen" && !std::exchange(will_miss, true))
        terminal.type("miss\n");
      if (!recovery.contains(question.screen) || asked.size() == recovery.size()) return false;
      asked.push_back(question.screen);
      return he.press(recovery.at(question.screen)), true;
    });
    EXPECT_THAT(asked, testing::ElementsAre("PointNotFound", "ErrorRecScreen", "msge_manage"));
    return reports;
  }

  void take_the_printed_report() { expect_errors_of_the_bores(paper_of(kPrinter, "Z 11.940")); }

  void take_the_form_plot() {
    EXPECT_THAT(paper_of(kPlotter, "PG;"),
                ContainsRegex("Feature: LARGE.*ROUNDNESS.* 30.0[78].* 29.97.* 25.01[56]"));
  }

  // The drawing gives the boss a wider tolerance than was typed.
  void correct_a_block() {
    start_run("Qyd10", "program", "QydAppend");
    he.await("AppendScreen");
    const auto command = [&](const char* button) { he.press(button), he.await("block_entry()"); };
    command("xappendEDITBLOCK");
    // To the form plot; between it and the tolerance lie a move and two reports.
    command("bARROW5");
    for (int back = 0; back < 4; ++back) command("bICON1");
    command("bICON2");
    he.fill("bEDITA", "REPORT/NOMINAL; Z, 12, 0.1, -0.1");
    command("bEDITASAVE");
    he.press("bOK"), he.await("msge_manage", "Save Changes"), he.press("msgeOK");
    he.await("AppendScreen");
    // Nothing but the end is learned, so the program needn't run first.
    he.press("xappendCONTINUE"), he.await("msge_manage", "only when it has run");
    he.press("msgeOK"), he.await("ContinueLearn");
    end_the_program();
  }

  void back_up_delete_and_restore_the_part() {
    const std::string program = tree.read(kProgram);
    back_up({kPart});
    delete_current_part();
    EXPECT_FALSE(tree.exists(kPart));
    restore_all();
    EXPECT_EQ(tree.read(kProgram), program);
  }

  void execute_again() {
    load_first_part();
    await_file(kCurrentPart, "BLOCK");
    lay_on_machine(kSecondPart);
    EXPECT_THAT(execute_and_attend(),
                AllOf(HasSubstr(kLargeBore), HasSubstr("Z 11.940 12.000 0.100 -0.100 -0.060 -")));
    take_the_printed_report();
  }

  // No process, queue, segment or scratch file is left.
  void end_the_system() {
    open_option("Qyd5", "pause", "QydExit", "msg");
    answer("BigOK");
    expect_clean_end();
    for (const char* folder : {"/u/tmp", "/temp"})
      for (const auto& file : std::filesystem::directory_iterator(tree(folder)))
        EXPECT_TRUE(may_stay(file.path().filename())) << file.path();
  }
};

TEST_F(WorkingDay, FromSwitchingOnToSwitchingOff) {
  start_the_shell();
  home_the_machine();
  make_a_part_and_begin_to_learn();
  read_its_cad_file();
  ASSERT_FALSE(HasFailure());
  qualify_the_tip(he);
  learn_the_alignment(he);
  learn_and_tolerance_the_features();
  learn_a_form_plot();
  end_the_program();
  ASSERT_FALSE(HasFailure());

  expect_errors_of_second_part(execute_on_a_second_part_with_a_missed_touch());
  take_the_printed_report();
  take_the_form_plot();
  ASSERT_FALSE(HasFailure());

  correct_a_block();
  ASSERT_FALSE(HasFailure());
  back_up_delete_and_restore_the_part();
  execute_again();
  end_the_system();
}

// A shop that measures in inches. Its computer has a window manager and another program in use,
// parts lie as they come, and a hand leads the probe.
class WorkingDayInInches : public WorkingDay {
 protected:
  WorkingDayInInches() {
    manager_.emplace("openbox");
    EXPECT_TRUE(wait_for([] {
      return output_of("xprop -root _NET_SUPPORTING_WM_CHECK").find('#') != std::string::npos;
    }));
    editor_.emplace("xterm -e sh -c 'exec cat > " + tree("/letter").string() + "'");
    EXPECT_TRUE(wait_for([&] { return tree.exists("/letter"); }));
    he.in_inches = he.leans = true;
  }

  // Return and blanks would answer a question.
  void use_other_programs() override {
    EXPECT_EQ(std::system("xdotool search --onlyvisible --class xterm windowfocus --sync "
                          "type 'Dear Sir, \n'"),
              0);
    letter_ += "Dear Sir, \n";
    await_file("/letter", letter_);
  }

  void choose_inches_and_seconds_of_arc() {
    press("Qyd8", "utilities");
    click("utilities/QydSysconfed");
    click("utilities/BigOK");
    await("item1-1");
    hands->press("item1-1");
    press("page5", "item46");
    press("BigPageDown", "item82-2");
    hands->press("item82-2");
    picture("inches-settings");
    press("SYSCONFED/toolbar/BigOK", "msgeOK");
    press("msgeOK", [&] { return !hands->sees("SYSCONFED"); });
    press("utilities/BigEscape", "captions");
  }

  // What the part's file says: X, Y and diameter of the bores, and the boss's height.
  struct Truth {
    Vec3 large, small;
    double boss;
  };
  static void expect_values(const std::string& reports, const Truth& truth) {
    constexpr double kInch = 25.4, kDegree = 180 / std::numbers::pi;
    const struct {
      std::string feature, axis;
      double measured, nominal, upper, lower;
    } values[] = {{"LARGE", "X", truth.large[0], 30, 0.05, -0.05},
                  {"LARGE", "Y", truth.large[1], 30, 0.05, -0.05},
                  {"LARGE", "D", truth.large[2], 25, 0.021, 0},
                  {"SMALL", "X", truth.small[0], 60, 0.05, -0.05},
                  {"SMALL", "Y", truth.small[1], 20, 0.05, -0.05},
                  {"SMALL", "D", truth.small[2], 12, 0.018, 0},
                  {"SMALL", "V", std::atan2(truth.small[1], truth.small[0]) * kDegree,
                   std::atan2(20, 60) * kDegree, 0.025, -0.025},
                  {"BOSS", "Z", truth.boss, 12, 0.05, -0.05}};
    for (const auto& [feature, axis, measured, nominal, upper, lower] : values) {
      const std::regex row(feature + "[\\s\\S]*?\\b" + axis + R"( (\S+) \S+ \S+ \S+ (\S+) (\S+))");
      std::smatch shown;
      ASSERT_TRUE(std::regex_search(reports, shown, row)) << feature << axis << " in " << reports;
      const auto value = [&](int column) {
        return axis == "V" ? degrees(shown[column]) : std::stod(shown[column]) * kInch;
      };
      const double error = axis == "V" ? 0.002 : 0.006, deviation = measured - nominal;
      EXPECT_NEAR(value(1), measured, error) << feature << axis;
      EXPECT_NEAR(value(2), deviation, error) << feature << axis;
      EXPECT_EQ(shown.str(3).find('*') != std::string::npos,
                deviation <= upper && deviation >= lower)
          << feature << axis << " in " << reports;
    }
  }

 private:
  std::optional<Neighbour> manager_, editor_;
  std::string letter_;
};

TEST_F(WorkingDayInInches, OnTheOwnController) {
  start_the_shell({"--own"});
  choose_inches_and_seconds_of_arc();
  home_the_machine();
  where_it_lies = "place 240 130 60  25 3 -4\n";
  make_a_part_and_begin_to_learn();
  use_other_programs();
  qualify_the_tip(he);
  use_other_programs();
  learn_the_alignment(he);
  ASSERT_FALSE(HasFailure());
  learn_and_tolerance_the_features(Judged::kByItsAngleToo);
  end_the_program();
  ASSERT_FALSE(HasFailure());

  where_it_lies = "place 300 90 70  -40 -2.5 2\n";
  const Truth bad = {{30.08, 29.975, 25.016}, {59.96, 20.02, 11.97}, 11.94};
  expect_values(execute_on_a_second_part_with_a_missed_touch(), bad);
  expect_values(paper_of(kPrinter, "\f"), bad);
  ASSERT_FALSE(HasFailure());

  where_it_lies = "place 280 40 80  100 2 -3\n";
  lay_on_machine(kFirstPart);
  const Truth good = {{30.004, 30, 25.01}, {60, 20.003, 12.004}, 12.01};
  expect_values(execute_and_attend(), good);
  expect_values(paper_of(kPrinter, "\f"), good);
  end_the_system();
}

}  // namespace
}  // namespace qt7::test
