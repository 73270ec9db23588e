// What a scan records while it is learned and while it runs, and how it goes on after an error.
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/scan_recorder.h"
#include "tests/interpreter/requests.h"
#include "tests/support/fakes.h"

namespace qt7::test {
namespace {

using testing::ElementsAre;

class Scans : public Requests {
 protected:
  static constexpr const char* kScans = "/u/qt7/part/P/contour/";

  Scans() {
    EXPECT_EQ(compile("! nothing\n"), 0);
    open_level(1, "NOMINAL");
    ScanInfo.nominal_level = SubLevel = 1;
    PointsInFile = PointsRequested = 0;
  }
  void open_level(int level, const std::string& name) {
    constexpr int32_t kScanType = 0x30112;
    LookUp entry;
    SubLevel = level;
    ASSERT_EQ(MakeStdAloneRTL(level, kScanType, kScans, name, name, "w+", entry), 0);
  }
  void open_actual() {
    open_level(2, "ACTUAL");
    scan_actual_opened(2);
    SubLevel = 1;
  }
  Co command(const std::string& line) {
    Co co;
    EXPECT_EQ(pass1(line, kPassParse, co), 0) << line;
    return co;
  }
  // The commands of the actual, with the first text of each.
  std::vector<std::string> recorded() {
    std::vector<std::string> lines;
    SubLevel = 2;
    int64_t position = 0;
    RewindCoRTL(position);
    for (Co co; ReadCoRTL(co);) {
      std::string text;
      EXPECT_EQ(command_text(co, text), 0);
      lines.push_back(text.substr(0, text.size() - 1));
    }
    SubLevel = 1;
    return lines;
  }
  SetPoint hit(double x) { return {{x, 0, 0}, {0, 0, 2}, 0, 0, 0, 0}; }
};

TEST_F(Scans, FilesAreNamedByRule) {
  for (const char* name : {"S.001", "S.002", "S.NOM"}) tree.write(kScans + std::string(name), "x");
  std::filesystem::last_write_time(
      tree(std::string(kScans) + "S.001"),
      std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  const struct {
    int rule;
    const char *name, *full_name;
    int result;
  } cases[] = {{kNextActual, "S", "S.003", 0},
               {kNominalName, "S", "S.NOM", 1},
               {kNominalName, "T", "T.NOM", 0},
               {kNewestActual, "S", "S.001", 1},
               {kNewestActual, "T", "T.000", 0},
               {kNextActual, "S.002", "S.002", 1},
               {kNextActual, "EIGHTCHR", "EIGHTCHR.001", 0}};
  for (const auto& c : cases) {
    std::string full_name, path;
    EXPECT_EQ(ExpandScanName(c.rule, c.name, full_name, path), c.result) << c.full_name;
    EXPECT_EQ(full_name, c.full_name);
    EXPECT_EQ(path, kScans + full_name);
  }
  std::string full_name, path;
  EXPECT_EQ(ExpandScanName(kNextActual, "NINECHARS", full_name, path), -332);
}

TEST_F(Scans, LearnedPointsWaitInTheAppendBuffer) {
  cv()->LearnMode = kLearnMode;
  cv()->inch = 1;
  ASSERT_EQ(StartScanCommand(command("SCAN/MANUAL; 1, 0, 1, 1, 1"), "LABEL"), 0);
  EXPECT_TRUE(the_scan_recorder().ScanAssocWithDONE());
  EXPECT_EQ(AppendScanPoint("test", hit(25.4), op::kScanPoint, kAppendLearned, 0), kHitTaken);
  EXPECT_EQ(AppendScanPoint("test", hit(50.8), op::kMoveProbe, kAppendLearned, 0), kHitTaken);
  EXPECT_EQ(PointsInFile, 1);
  const std::string buffer = "/u/tmp/QT7_1SCLABEL";
  EXPECT_EQ(EndScanCommand(), 0);
  tree.write(buffer, "NOSUCH/COMMAND; 5\n" + tree.read(buffer));

  Co co;
  std::string line;
  int number = 0;
  ASSERT_EQ(GetAdditionalCo(co, line, number), 1);
  EXPECT_EQ(number, 38);
  EXPECT_EQ(co.comm_opt_num, op::kScanPoint);
  EXPECT_EQ(co.ar[1].arg, "1");
  EXPECT_EQ(co.ar[6].arg, "1");
  ASSERT_EQ(GetAdditionalCo(co, line, number), 1);
  EXPECT_EQ(co.comm_opt_num, op::kMoveProbe);
  EXPECT_EQ(GetAdditionalCo(co, line, number), 0);
  EXPECT_FALSE(tree.exists(buffer));
}

TEST_F(Scans, ALearnedScanBeginsWithItsSettings) {
  cv()->LearnMode = kLearnMode;
  cv()->tip.data.prbdia = 2.5;
  FeatureRec plane;
  plane.name = "TOP";
  SaveScanPROF(Co(), 0, 1, 0, 0, &plane);
  ASSERT_EQ(AppendScanLEARN(), 0);
  std::vector<int32_t> codes;
  Co co;
  std::string line;
  for (int number = 0; GetAdditionalCo(co, line, number) == 1;) codes.push_back(co.comm_opt_num);
  EXPECT_THAT(codes, ElementsAre(13203, 13207, 13208));
  EXPECT_EQ(co.ar[0].arg, "2.5");
}

TEST_F(Scans, TheActualGetsCommandsInOrder) {
  open_actual();
  const std::string note = "             FILE/WRITE; SCREEN, \"a text\"";
  EXPECT_EQ(AppendCoSOS(command(note), kAppendMeasured), 0);
  EXPECT_EQ(AppendCoSOS(command("MEASURE/; 1, 2, 3"), kAppendMeasured), 0);
  EXPECT_EQ(AppendCoSOS(command("V = 5"), kAppendMeasured), kMustSynchronise);
  fakes().CheckPoints = [](int, int) { return -82; };
  EXPECT_EQ(SyncSCAN(), -82);
  EXPECT_EQ(AppendCoSOS(command("V = 5"), kAppendMeasured), kMustSynchronise);
  fakes().CheckPoints = {};
  EXPECT_EQ(SyncSCAN(), 0);
  EXPECT_EQ(AppendCoSOS(command("V = 5"), kAppendMeasured), 0);
  EXPECT_EQ(DeleteCoSOS(command("V = 5"), kDeleteMeasured), 0);
  EXPECT_EQ(recorded().size(), 1u);
  EXPECT_EQ(AppendCoSOS(command("W = 6"), kAppendMeasured), 0);
  EXPECT_THAT(recorded(), ElementsAre(HasSubstr("\"a text\""), HasSubstr("W = 6")));

  AllowCommandsDuringScan("test", true);
  EXPECT_EQ(AppendCoSOS(command("X = 7"), kAppendMeasured), 0);
  EXPECT_EQ(AppendScanPoint("test", hit(1), op::kScanPoint, kForceMeasured, 0), kNoScanOpen);
  AllowCommandsDuringScan("test", false);
  EXPECT_EQ(recorded().size(), 2u);
}

TEST_F(Scans, ChoicesAfterAnError) {
  const struct {
    int run_mode;
    const char* command;
    int choices;
  } cases[] = {{kLearnMode, "SCAN/MANUAL; 1, 0, 1, 1, 1", 124},
               {kLearnMode, "V = 1", 224},
               {kExecuteMode, "SCAN/MANUAL; 1, 0, 1, 1, 1", 123},
               {kExecuteMode, "V = 1", 99}};
  for (const auto& c : cases) {
    cv()->LearnMode = c.run_mode;
    StartScanCommand(command(c.command), "");
    EXPECT_EQ(ScanErrRecOptions() & ~3, c.choices & ~3) << c.command << c.run_mode;
  }
  SubLevel = 0;
  EXPECT_EQ(ScanErrRecOptions(), 0);
}

TEST_F(Scans, ARestartedScanLosesWhatItMeasured) {
  open_actual();
  XdvPassthru = 0x10000;
  Co scan = command("SCAN/MANUAL; 1, 0, 1, 1, 1");
  ASSERT_EQ(AppendCoRTL(scan), 0);
  ASSERT_EQ(AppendCoSOS(command("V = 1"), kAppendMeasured), 0);
  ASSERT_EQ(AppendCoSOS(scan, kAppendMeasured), 0);
  ASSERT_EQ(StartScanCommand(scan, ""), 0);
  ASSERT_EQ(AppendScanPoint("test", hit(1), op::kMeasure, kForceMeasured, 0), kHitTaken);
  ASSERT_EQ(recorded().size(), 3u);
  Co co;
  EXPECT_EQ(DoSync(co, kRestartScan), 0);
  EXPECT_EQ(recorded().size(), 1u);
  int64_t position = 0;
  EXPECT_EQ(GetPosRTL(kCommandSection, false, position), 0);
  EXPECT_EQ(position, scan.CommOffset);
  EXPECT_EQ(PointsInFile, 0);
  XdvPassthru = 0;
}

TEST_F(Scans, BackupsComeBackAndOnlyTheyAreRemoved) {
  const std::string scan = std::string(kScans) + "S.NOM";
  tree.write(scan, "old");
  tree.write("/u/qt7/part/P/info/PRECIOUS", "x");
  ASSERT_EQ(BackupScan(kNominalBackup, "S.NOM"), 0);
  tree.write(scan, "new");
  EXPECT_EQ(RestoreScan(kNominalBackup), 0);
  EXPECT_EQ(tree.read(scan), "old");

  std::string foreign = "/u/tmp/QT7_1SC/../../qt7/part/P/info/PRECIOUS";
  foreign.resize(80);
  tree.write("/u/tmp/QT7_1ScanList", foreign + tree.read("/u/tmp/QT7_1ScanList"));
  CloseScanFile();
  EXPECT_TRUE(tree.exists("/u/qt7/part/P/info/PRECIOUS"));
  EXPECT_FALSE(tree.exists("/u/tmp/QT7_1SCSNOM"));
  EXPECT_FALSE(tree.exists("/u/tmp/QT7_1ScanList"));
}

}  // namespace
}  // namespace qt7::test
