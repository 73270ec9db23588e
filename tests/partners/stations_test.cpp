// Whole stations, each in a tree of its own, with the stand-ins of the outside programs.
#include <gmock/gmock.h>

#include <cstring>

#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "qt7/link/server/events.h"
#include "qt7/partners/merge.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class Stations : public RunningMachine {
 protected:
  explicit Stations(bool with_own = false) : RunningMachine(with_own) {
    install("monitor_stand_in", "/u/qt7/xeq/netwatch");
    SettingsFile settings;
    EXPECT_EQ(settings.InitSysconfed(kVarel), 0);
    settings.conf[setting::kSeveralStations].set(1);
    EXPECT_EQ(settings.WriteSysConfigFile(kVarel), 1);
  }

  static std::string folder(int station) { return "/s" + std::to_string(station); }

  void set_up(int stations) {
    for (int station = 1; station <= stations; ++station) {
      std::filesystem::create_directory(tree(folder(station)));
      output_of("cd " + tree("/").string() + "; cp -a u usr temp ." + folder(station));
      std::string table;
      for (int other = 1; other <= stations; ++other)
        table += std::to_string(other) + ' ' + tree(folder(other)).string() + " P " +
                 (other == station ? "M\n" : "R\n");
      tree.write(folder(station) + "/u/qt7/sys_data/files/netdef", table);
    }
  }

  // Each station runs its program, all at the same time. What they say, one after the other.
  std::string run_all(const std::vector<std::string>& programs, const std::string& part = "") {
    std::string command;
    for (int station = 0; const std::string& program : programs) {
      const std::string root = tree(folder(++station));
      tree.write(folder(station) + "/P.txt", program);
      if (!part.empty()) tree.write(folder(station) + "/P.part", part);
      command += "(cd " + root + "; QT7_ROOT=$PWD timeout 100 " +
                 source_path("sim/runners/at_machine.sh") + ' ' + built_program("") +
                 runner_option + "P.txt; echo status $?) < /dev/null > " + root + "/said 2>&1 & ";
    }
    return output_of(command + "wait; cat " + tree("/").string() + "s?/said");
  }
};

TEST_F(Stations, ThreeOfThemMergeTipsAlignmentsAndFeatures) {
  set_up(3);
  const auto tips = [](const std::string& a, const std::string& b) {
    return "QUALIFY/DIAMETER; " + a + ", 2\nQUALIFY/DIAMETER; " + b + ", 4\nQUALIFY/SAVE; TIPS\n";
  };
  const std::string meet = "MERGE/SYNC; 1, 1\nMERGE/SYNC; 2, 1\n";
  const std::string said = run_all(
      {tips("A", "B") + "MERGE/SYNC; 1, 2\nMERGE/SYNC; 1, 3\nMERGE/TIP; TIPS\nMERGE/TIP; TIPS\n"
                        "MERGE/GET_FEATURE; BORE, 2\nMERGE/GET_ALIGNMENT; BODY, REAR, 3\n"
                        "FILE/WRITE; SCREEN, \"bore %.1f %.1f\\n\", BORE.X, BORE.D\n"
                        "EDGE = DEFINE/POINT; 1, 0, 0\nMERGE/GET_FEATURE; , 2\n"
                        "MERGE/SYNC; 2, 2\nMERGE/SYNC; 2, 3\n",
       tips("C", "D") +
           "BORE = DEFINE/CIRCLE; 30, 2, 3, 0, 0, 1, 10\nEDGE = DEFINE/POINT; 2, 0, 0\n" + meet,
       tips("E", "F") + "ALIGN/MOVE; 12, 0, 0\nALIGN/SAVE; BODY, REAR\n" + meet});
  EXPECT_THAT(said,
              HasSubstr("bore 18.0 10.0\nMERGE/GET_FEATURE; , 2\nhas replaced what this station "
                        "had measured or calculated:\nEDGE\nstatus 0\n"));
  const std::string merged = tree.read("/s1/u/qt7/run_data/tip/TIPS");
  ASSERT_EQ(merged.size(), 12 + 6 * sizeof(TipRecord)) << said;
  for (int i = 0; i < 6; ++i) {
    TipRecord tip;
    std::memcpy(static_cast<void*>(&tip), merged.data() + 12 + 584 * i, sizeof tip);
    EXPECT_EQ(tip.rname.str(), std::string(1, 'A' + i));
    EXPECT_EQ(tip.rbyteoffset, 12 + 584 * i);
  }
  for (const int station : {2, 3})
    EXPECT_EQ(tree.read(folder(station) + "/u/qt7/run_data/tip/TIPS"), merged);

  constexpr std::size_t kFifth = 2348, kSixth = 2932;
  run_all({"QUALIFY/RECALL; TIPS\nQUALIFY/DIAMETER; E, 6\nQUALIFY/SAVE; TIPS\n"});
  const std::string anew = tree.read("/s1/u/qt7/run_data/tip/TIPS");
  EXPECT_EQ(anew.substr(12, kFifth - 12), merged.substr(12, kFifth - 12));
  EXPECT_NE(anew.substr(kFifth, sizeof(TipRecord)), merged.substr(kFifth, sizeof(TipRecord)));
  EXPECT_EQ(anew.substr(kSixth), merged.substr(kSixth));

  // Two machines, each with its own ball on E.
  EXPECT_THAT(run_all({"QUALIFY/DIAMETER; E, 7\nQUALIFY/SAVE; TIPS\nMERGE/SYNC; 3, 2\n"
                       "MERGE/TIP; TIPS\n",
                       "QUALIFY/DIAMETER; E, 8\nQUALIFY/SAVE; TIPS\nMERGE/SYNC; 3, 1\n"}),
              HasSubstr("E of station 1, E of station 2"));
}

TEST_F(Stations, AnErrorIsToldAndAwaited) {
  open_instance();
  tree.write("/u/qt7/sys_data/files/netdef", "1 a b M\n");
  ASSERT_EQ(InitConfigure(), 0);
  MessageState(true);
  PeerStations peers;
  ASSERT_EQ(peers.LoadNetwatch(), 0);
  EXPECT_EQ(MergeErrorStart("test", kErrServo), 0);
  EXPECT_EQ(MergeErrorSync("test"), 0);
  peers.UnloadNetwatch();
  EXPECT_EQ(MergeErrorSync("test"), kErrNoReceiver);
}

class HeadAlignment : public Stations, public testing::WithParamInterface<bool> {
 protected:
  HeadAlignment() : Stations(GetParam()) {}
};

// The probe hangs beside the ram, and is qualified with and without the head alignment.
TEST_P(HeadAlignment, APartMeasuresAsUnderThatPartAlignment) {
  set_up(1);
  const std::string part =
      "block 0 0 -20  100 80 0\nbore 30 40 0  0 0 -1  8\nplace 200 100 50  90\n"
      "reference 300 100 60  12.5\nprobe 4  10 0 -20\n";
  const std::string tip =
      "MOVE/PROBE; 290, 100, 130\nQUALIFY/DIAMETER; ROUGH, 4\nQUALIFY/SETUP; 25, 10, 0, -20\n"
      "FIRST = QUALIFY/NEW_TIP; , OUTER, 3, 4, 290, 100, 80, 25, 0, 0, 1, 0, 90\nDONE/;\n"
      "MOVE/PROBE; 300, 100, 110\n";
  const std::string align = "ALIGN/MOVE; 200, 100, 50\nALIGN/ROTATE; 90, Z_AXIS\n";
  const std::string measure =
      "MOVE/PROBE; 30, 40, 60\nB = GEOM/CIRCLE; XY_PLANE, INNER, 4, 30, 40, -5, 16\nDONE/;\n"
      "MOVE/PROBE; 30, 40, 20\nMOVE/RELATIVE; -40, 0, 0\nMOVE/RELATIVE; 0, 0, -25\n"
      "S = GEOM/POINT; YES\nMEASURE/; 0, 40, -5, 1, 0, 0, 0\nDONE/;\nMOVE/PROBE; -10, 40, 60\n"
      "FILE/WRITE; SCREEN, \"%.3f %.3f %.3f, %.3f %.3f\\n\", B.X, B.Y, B.D, S.X, S.Y\n";
  const std::string again =
      "MOVE/PROBE; 0, -100, 80\n"
      "AGAIN = QUALIFY/NEW_TIP; , OUTER, 3, 4, 0, -90, 30, 25, 0, 0, 1, 0, 90\nDONE/;\n"
      "MOVE/PROBE; 0, -100, 60\n";
  const std::string tell_place =
      "MERGE/STATE; OFF\nH = COUNTER/READ; 0\n"
      "FILE/WRITE; SCREEN, \"%.3f %.3f %.3f\\n\", H.X, H.Y, H.Z\n";
  const std::string truth = "30.000 40.000 16.000, 0.000 40.000\n";
  EXPECT_THAT(run_all({tip + align + measure + "MERGE/SET_ALIGNMENT;\n" + measure + again +
                       measure + "QUALIFY/SAVE; TIPS\n"},
                      part),
              EndsWith(truth + truth + truth + "status 0\n"));
  // The next run finds it again.
  EXPECT_THAT(run_all({"QUALIFY/RECALL; TIPS\nQUALIFY/TIP; AGAIN\n" + measure +
                       "MERGE/SET_ORIGIN; B\nMOVE/PROBE; 1, 2, 70\n" + tell_place +
                       // The part stands elsewhere now.
                       "MERGE/STATE; ON\nALIGN/MOVE; 1, 2, 0\nMERGE/SET_ALIGNMENT;\n"
                       "MOVE/PROBE; 0, 0, 70\n" +
                       tell_place +
                       "ALIGN/MOVE; 200, 100, 50\nMERGE/STATE; ON\nMERGE/SET_ALIGNMENT;\n"
                       "MOVE/PROBE; 0, 0, 70\n" +
                       tell_place},
                      part),
              EndsWith(truth + "158.000 131.000 120.000\n158.000 131.000 120.000\n"
                               "200.000 100.000 120.000\nstatus 0\n"));
}
INSTANTIATE_TEST_SUITE_P(BothControllers, HeadAlignment, testing::Bool());

TEST_F(Stations, ThePackageAnswersFromTheResultsOfTwoParts) {
  start_machine("");
  start_server();
  start("thermcomp", {""});
  tree.write("/u/tallyset/VERSION", "");
  tree.write("/u/qt7/part/P/info/WEEKLY", "x");
  const std::string log = tree("/temp/package");
  FILE* package =
      popen(("exec timeout 100 " + built_program("package_stand_in") + " > " + log).c_str(), "r");
  ASSERT_TRUE(wait_for([&] { return tree.read("/temp/package") == "ready\n"; }));
  tree.write("/temp/P.txt",
             "REPORT/NOMINAL; X, 1, 0.1, -0.1\n"
             "STATISTICS/NEW_PART;\nSTATISTICS/PART_HEADER; PART\n"
             "B = DEFINE/POINT; 1.05, 2, 3\nREPORT/FEATURE; B, 0, X, SCREEN\n"
             "STATISTICS/NEW_PART; , , SEND_FIRST\n"
             "B = DEFINE/POINT; 1.25, 2, 3\nREPORT/FEATURE; B, 0, X, SCREEN\n"
             "STATISTICS/UPDATE;\nSTATISTICS/MACRO; WEEKLY, 7\n"
             "F = STATISTICS/FEEDBACK; B, X\nV = STATISTICS/VALUES; B, X\n"
             "E = STATISTICS/EXCEPTION; METRIC\n"
             "FILE/WRITE; SCREEN, \"%g %g %g %g\\n\", F, V.NUM, V.MEA, E\n"
             "PLOT/OPEN; MM, 0, 0, 100, 100, PF, P1\nSTATISTICS/CHART; WINDOW, 0, 0, , , B, X\n"
             "STATISTICS/CHART; WINDOW, 0, 0, , , NONE, X\n");
  const std::string said =
      output_of("printf '4711\\n1\\nKim\\n' | timeout 60 " + built_program("run_program") +
                " --machine " + tree("/temp/P.txt").string() + " 2>&1");
  EXPECT_THAT(said, HasSubstr("250 2 1.15 1\n"));
  EXPECT_THAT(said, HasSubstr("P.txt:17: "));
  EXPECT_THAT(said, HasSubstr("(-137)"));
  EXPECT_THAT(tree.read("/temp/package"), HasSubstr("header Part number   4711"));
  EXPECT_THAT(tree.read("/temp/package"), HasSubstr("macro /u/qt7/part/P/info/WEEKLY 7\n"));
  send(request(kEndAtOnce));
  pclose(package);
}

}  // namespace
}  // namespace qt7::test
