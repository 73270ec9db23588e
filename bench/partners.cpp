// What statistics add to reports, and two stations that wait for each other.
#include "bench/timed.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/settings/settings.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/foundation/wiring.h"
#include "qt7/link/server/events.h"
#include "qt7/partners/merge.h"
#include "qt7/partners/statistics.h"
#include "qt7/partners/statistics_file.h"
#include "qt7/plot/engine/plot_screen.h"
#include "tests/system/running_machine.h"

qt7::plot::PlotScreen& qt7::plot::the_plot_screen() { return only<NoPlotScreen>(); }

namespace qt7::test {
namespace {

TEST(Statistics, Feeding) {
  const PrivateTree tree;
  use_status_segment(nullptr);
  std::filesystem::create_directories(tree("/u/qt7/part/P/stat"));
  f_MakeDefPart("P");
  bench::timed("a new part", 0.01, [] { EXPECT_EQ(OpenSFile({}), 0); });
  bench::timed("10,000 axes, and closing their file", 0.05, [] {
    const double values[4] = {1.05, 1, 0.1, -0.1};
    for (int i = 0; i < 10'000; ++i) EXPECT_EQ(StatisticsLink().TS_axes("BORE", 'X', values), 0);
    std::string path;
    EXPECT_EQ(CloseSFile(false, path), 0);
  });
}

class TwoStations : public RunningMachine {
 protected:
  // Closing the pipe waits for its end.
  FILE* start_station(int station, const std::string& program) {
    const std::string folder = "/s" + std::to_string(station), root = tree(folder);
    tree.write(folder + "/u/qt7/sys_data/files/netdef",
               "1 " + tree("/s1").string() + (station == 1 ? " P M\n2 " : " P R\n2 ") +
                   tree("/s2").string() + (station == 2 ? " P M\n" : " P R\n"));
    tree.write(folder + "/P.txt", program);
    return popen(("cd " + root + "; QT7_ROOT=$PWD " + source_path("sim/runners/at_machine.sh") +
                  ' ' + built_program("") + " P.txt < /dev/null")
                     .c_str(),
                 "r");
  }
  int count_in_trace(int station, const std::string& word) {
    const std::string trace = tree.read("/s" + std::to_string(station) + "/temp/mergeqt7.dbg");
    int count = 0;
    for (auto at = trace.find(word); at != trace.npos; at = trace.find(word, at + 1)) ++count;
    return count;
  }
  int measuring_program(int station) {
    const auto root = std::filesystem::canonical(tree("/s" + std::to_string(station)));
    for (const auto& process : std::filesystem::directory_iterator("/proc")) {
      std::error_code none;
      if (read_symlink(process.path() / "cwd", none) == root &&
          read_symlink(process.path() / "exe", none).filename() == "run_program")
        return std::stoi(process.path().filename());
    }
    return ADD_FAILURE() << "the station doesn't run", 0;
  }
};

TEST_F(TwoStations, Meeting) {
  install("monitor_stand_in", "/u/qt7/xeq/netwatch");
  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(kVarel), 0);
  settings.conf[setting::kSeveralStations].set(1);
  ASSERT_EQ(settings.WriteSysConfigFile(kVarel), 1);

  output_of("cd " + tree("/").string() +
            "; for s in s1 s2; do mkdir $s; cp -a u usr temp $s; done");

  FILE* first = start_station(1, "MERGE/SYNC; 1, 2\nPROGRAM/DELAY; 1\n");
  ASSERT_TRUE(wait_for([&] { return count_in_trace(1, "SYNC(") == 1; }));
  bench::processor_share("a station that waits", {measuring_program(1)});
  const int answers = count_in_trace(1, "RETVAL");
  FILE* second = start_station(2, "MERGE/SYNC; 1, 1\nPROGRAM/DELAY; 1\n");
  ASSERT_TRUE(wait_for([&] { return count_in_trace(2, "SYNC(") == 1; }));
  bench::timed("from the later one's arrival until both go on", 0.05, [&] {
    EXPECT_TRUE(wait_for([&] {
      return count_in_trace(1, "RETVAL") > answers && count_in_trace(2, "RETVAL") > answers;
    }));
  });
  EXPECT_EQ(pclose(first), 0);
  EXPECT_EQ(pclose(second), 0);
}

}  // namespace
}  // namespace qt7::test
