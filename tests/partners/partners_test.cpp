#include <gmock/gmock.h>

#include <cstring>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/geometry/tips/tip_file.h"
#include "qt7/partners/merge.h"
#include "qt7/partners/station_table.h"
#include "qt7/partners/statistics.h"
#include "qt7/partners/statistics_file.h"
#include "qt7/partners/tip_merge.h"
#include "tests/system/running_machine.h"

namespace qt7::test {
namespace {

TEST(StationTable, FaultyLinesHideNoLaterOnes) {
  const StationTable table = parse_station_table(
      "! 5 a b M\n\n12 a b M\n0 a b M\n4 a b\n3 a b r\r\n2 a b main\n3 a b M\n1 a b -");
  EXPECT_EQ(table.NodeList, (std::vector{3, 2, 1}));
  EXPECT_EQ(table.MergeNodeLocal, 2);
  EXPECT_EQ(table.MergeNodeRemote, 3);
}

struct Tip {
  const char* name;
  int32_t date;
  double x;
  bool is_merged = true;
};
std::string tip_file(std::initializer_list<Tip> tips) {
  FileHead head;
  head.version = file_kind(kTipFile)->version;
  std::string bytes(reinterpret_cast<char*>(&head), sizeof head);
  for (const Tip& tip : tips) {
    TipRecord record = {};
    record.rname = tip.name;
    record.rbyteoffset = static_cast<int32_t>(bytes.size());
    record.rdated = tip.date;
    qualified_since_merge(record) = tip.is_merged ? 0 : tip.date;
    record.xyz[0] = tip.x;
    bytes.append(reinterpret_cast<char*>(&record), sizeof record);
  }
  return bytes;
}

TEST(TipMerge, EachNameOnceWithItsNewestValuesAndItsTruePlace) {
  std::string merged = tip_file({{"A", 10, 1}, {"B", 10, 2}});
  const std::string other = tip_file({{"C", 5, 3}, {"B", 11, 4}, {"A", 10, 5}});
  for (int twice = 0; twice < 2; ++twice) {
    TipMerge tips;
    tips.add(merged, 1);
    tips.add(other, 2);
    merged = merged.substr(0, sizeof(FileHead)) + tips.records();
    EXPECT_EQ(merged, tip_file({{"A", 10, 1}, {"B", 11, 4}, {"C", 5, 3}}));
  }
  EXPECT_EQ(check_record_file(other, kTipFile), 0);
  for (const std::size_t size : {0, 12, 600})
    EXPECT_EQ(check_record_file(other.substr(0, size), kTipFile), kErrRead) << size;
  EXPECT_EQ(check_record_file(std::string(596, 'x'), kTipFile), kErrFileVersion);
}

// A child process plays the outside program, behind the real server.
class Partner : public RunningMachine {
 protected:
  using Answer = std::function<bool(ServerMessage&)>;  // false: it dies instead

  std::string run_with(int32_t up, int32_t answer_code, const Answer& answer,
                       const std::string& program) {
    start_machine("");
    start_server();
    start("thermcomp", {""});
    const int partner = fork();
    if (partner == 0) play(up, answer_code, answer);
    EXPECT_TRUE(wait_for([&] { return std::filesystem::exists(tree("/temp/up")); }));
    tree.write("/temp/P.txt", program);
    const std::string output = output_of("timeout 60 " + built_program("run_program") +
                                         " --machine " + tree("/temp/P.txt").string() + " 2>&1");
    kill(partner, SIGKILL);
    waitpid(partner, nullptr, 0);
    return output;
  }

 private:
  [[noreturn]] void play(int32_t up, int32_t answer_code, const Answer& answer) {
    ServerClient server;
    ServerMessage message = request(up);
    if (server.open() || server.send(message) || server.await(message)) _exit(1);
    tree.write("/temp/up", "");
    while (server.await(message) == 0 && answer(message)) {
      if (message.get<int32_t>() == StatisticsRequest::kUpdate && up == kStatisticsUp) continue;
      message.other_pid = message.pid;
      message.code = answer_code;
      if (server.send(message)) break;
    }
    _exit(0);
  }
};

// Each machine has its own ball on its TIP1.
TEST_F(Partner, OfTwoTipsThatWereQualifiedSinceTheLastMergeNeitherIsLost) {
  ASSERT_EQ(OpenDb(), 0);
  const Tip merged = {"TIP1", 10, 1}, own = {"TIP1", 20, 2, false}, theirs = {"TIP1", 21, 3, false};
  const struct {
    Tip here, there;
    const char *rivals, *newer;
  } cases[] = {{own, theirs, "TIP1 of station 1, TIP1 of station 2", "TIP1 of station 2"},
               {merged, theirs, "", "TIP1 of station 2"},
               {own, merged, "", "TIP1 of station 1"},
               {own, own, "", ""},
               {own, {"TIP2", 21, 3, false}, "", ""}};
  for (const auto& c : cases) {
    TipMerge tips;
    tips.add(tip_file({c.here}), 1);
    tips.add(tip_file({c.there}), 2);
    EXPECT_EQ(tips.rivals(), c.rivals);
    EXPECT_EQ(tips.newer(), std::vector<std::string>(*c.newer ? 1 : 0, c.newer));
  }
}

TEST_F(Partner, AFileIsFetchedWholeOrNotAtAllAndADeadMonitorEndsTheWait) {
  const auto monitor = [this](ServerMessage& message) {
    auto request = message.get<MergeRequest>();
    if (request.command == MergeRequest::kSynchronise) return request.tag != 2;
    tree.write(request.local_name.str(), request.remote_name.str());
    request.result = request.remote_station == 2 ? 0 : kErrFileMissing;
    return message.set(request), true;
  };
  const std::string output = run_with(kMonitorUp, kMergeAnswer, monitor,
                                      "MERGE/GET_PARTFILE; INFO, NOTE, 2\n"
                                      "ON_ERROR/GENERAL; KEPT\n"
                                      "MERGE/GET_PARTFILE; INFO, OTHER, 3\n"
                                      "KEPT = ON_ERROR/RESET;\n"
                                      "MERGE/SYNC; 1, 2\n"
                                      "MERGE/SYNC; 2, 2\n");
  EXPECT_EQ(tree.read("/u/qt7/part/P/info/NOTE"), "?info/NOTE");
  EXPECT_FALSE(std::filesystem::exists(tree("/u/qt7/part/P/info/OTHER")));
  EXPECT_NE(output.find("P.txt:6: "), std::string::npos) << output;
  EXPECT_NE(output.find("(-300)"), std::string::npos) << output;
}

TEST_F(Partner, NothingIsTakenOfAFeatureFileThatIsCut) {
  constexpr int kOlderKind = 40;
  FileHead head;
  f_SetFileHead(kOlderKind, head);
  std::string bytes(reinterpret_cast<char*>(&head), sizeof head);
  bytes += std::string(file_kind(kOlderKind)->record_size + 9, '\0').replace(0, 4, "BORE");
  const auto monitor = [&](ServerMessage& message) {
    return tree.write(message.get<MergeRequest>().local_name.str(), bytes), true;
  };
  const std::string output = run_with(kMonitorUp, kMergeAnswer, monitor,
                                      "ON_ERROR/GENERAL; KEPT\n"
                                      "MERGE/GET_PARTFILE; FEATURE, THEIRS, 2\n"
                                      "KEPT = ON_ERROR/RESET;\n"
                                      "MERGE/GET_FEATURE; BORE, 2\n");
  EXPECT_FALSE(tree.exists("/u/qt7/part/P/feature/THEIRS"));
  EXPECT_NE(output.find("P.txt:4: "), std::string::npos) << output;
  EXPECT_NE(output.find('(' + std::to_string(kErrRead) + ')'), std::string::npos) << output;
}

TEST_F(Partner, APartThatADeadPackageHasMissedIsTold) {
  const std::string part =
      "STATISTICS/NEW_PART;\nREPORT/FEATURE; B, 0, X, SCREEN\nSTATISTICS/UPDATE;\n";
  const std::string output = run_with(
      kStatisticsUp, kStatisticsMessage, [](ServerMessage&) { return false; },
      "B = DEFINE/POINT; 1, 2, 3\n" + part + "FILE/WRITE; SCREEN, \"one\\n\"\n" +
          "PROGRAM/DELAY; 1\n" + part);
  EXPECT_THAT(output, testing::ContainsRegex("one\nSTATISTICS/UPDATE;\nreaches no statistics"));
}

TEST_F(Partner, ThePackageGetsTheResultsAndItsDamagedListIsRefused) {
  tree.write("/u/tallyset/VERSION", "1.7\n");
  const auto package = [this](ServerMessage& message) {
    auto request = message.get<StatisticsRequest>();
    if (request.kind == StatisticsRequest::kUpdate)
      tree.write("/temp/results", tree.read(message.data.data() + kStatisticsPathAt));
    request.number = request.kind == StatisticsRequest::kFeedback ? request.number + 1 : 0;
    message.set(request);
    tree.write("/temp/drop", "NSG 1\nOPS 2x\n");
    std::strcpy(message.data.data() + kStatisticsPathAt, "/temp/drop");
    return true;
  };
  const std::string output = run_with(kStatisticsUp, kStatisticsMessage, package,
                                      "B = DEFINE/CIRCLE; 1, 2, 3, 0, 0, 1, 10\n"
                                      "STATISTICS/NEW_PART;\n"
                                      "REPORT/FEATURE; B, 0, XY, SCREEN\n"
                                      "STATISTICS/UPDATE;\n"
                                      "F = STATISTICS/FEEDBACK; B, X, 41\n"
                                      "FILE/WRITE; SCREEN, \"feedback %g\\n\", F\n"
                                      "V = STATISTICS/VALUES; B, X\n");
  EXPECT_NE(output.find("feedback 42"), std::string::npos) << output;
  EXPECT_NE(output.find("(-404)"), std::string::npos) << output;
  const std::string results = tree.read("/temp/results");
  ASSERT_EQ(results.size(), 12 + 3 * kSDataSize);
  AxisData last;
  std::memcpy(static_cast<void*>(&last), results.data() + 12 + 2 * kSDataSize, sizeof last);
  EXPECT_EQ(last.feature.str() + last.axis, "BY");
  EXPECT_EQ(last.values[0], 2);
}

}  // namespace
}  // namespace qt7::test
