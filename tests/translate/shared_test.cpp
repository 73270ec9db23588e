// What all translators share: outputs, names and texts, the reading of programs, the search.
#include <gmock/gmock.h>

#include <random>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/file_kinds.h"
#include "tests/support/vocabulary.h"
#include "xeq/tool_driver.h"
#include "xeq/translate/model_text.h"
#include "xeq/translate/nearest.h"
#include "xeq/translate/outputs.h"
#include "xeq/translate/program_reader.h"
#include "xeq/translate/scan_text.h"

namespace qt7 {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Shared : public testing::Test {
 protected:
  void SetUp() override {
    test::copy_vocabulary(tree);
    test::copy_settings(tree);
    ASSERT_EQ(InitToolGen("TEST"), 0);
    ASSERT_EQ(ResetLibGT(), 0);
  }
  void TearDown() override { CloseToolGen(); }

  test::PrivateTree tree;
};

TEST(Numbers, AreRoundedTrimmedAndZeroHasNoSign) {
  EXPECT_EQ(fixed_number(1.23456, 3), "1.235");
  EXPECT_EQ(fixed_number(-1e-9), "0.000000");
  EXPECT_EQ(short_number(-2.5, 3), "-2.5");
  EXPECT_EQ(short_number(10, 3), "10");
  EXPECT_EQ(short_number(120, 0), "120");
}

TEST(ModelText, IsCleanedAndCutToFitTheLine) {
  EXPECT_EQ(clean_text("%%c5 %%D %%p \"a\" 9% \\n\t%%"),
            "\xd8"
            "5 \xb0 \xb1 'a' 9_ _n___");
  EXPECT_EQ(line_with_text("A = B/C; ", std::string(300, 'x')).size(), kLongestModelLine + 1);
}

TEST_F(Shared, NamesThatFitStayAndDifferentOnesStayDifferent) {
  const std::pair<std::string, std::string> cases[] = {
      {"a b", "a_b_2"},
      {"a_b", "a_b"},
      {"A B", "a_b_2"},
      {"Layer-1", "Layer-1"},
      {"Layer-1.5", "Layer_1_5"},
      {"1", "XX1"},
      {"XX1", "XX1_2"},
      {"SIN", "SIN_2"},
      {"*Model_Space", "*Model_Space"},
      {"A[1]", "A_1_"},
      {std::string(30, 'L') + "1", std::string(23, 'L')},
      {std::string(30, 'L') + "2", std::string(21, 'L') + "_2"},
      {std::string(23, '7'), "XX" + std::string(21, '7')}};
  ModelNames names;
  for (const auto& [foreign, label] : cases) names.reserve(foreign);
  for (const auto& [foreign, label] : cases) EXPECT_EQ(names.label(foreign), label) << foreign;
}

TEST_F(Shared, OutputsAreReplacedTogetherOrNotAtAllAndNeverTheInput) {
  tree.write("/u/tmp/A", "old a");
  tree.write("/u/tmp/B", "old b");
  std::vector<Output> outputs = {{"/u/tmp/A", "a"}, {"/u/tmp/B", "b"}, {"/u/tmp/none/C", "c"}};
  EXPECT_EQ(write_outputs(outputs, "/u/tmp/IN", "No: "), kErrWithOwnText);
  EXPECT_EQ(GetError(kErrWithOwnText), "No: /u/tmp/none/C (No such file or directory)");
  outputs.pop_back();
  EXPECT_EQ(write_outputs(outputs, "/u/tmp/../tmp/B", "No: "), kErrWithOwnText);
  EXPECT_EQ(tree.read("/u/tmp/A") + tree.read("/u/tmp/B"), "old aold b");
  for (const auto& entry : std::filesystem::directory_iterator(tree("/u/tmp")))
    EXPECT_NE(entry.path().filename().string()[0], '.');

  EXPECT_EQ(write_outputs(outputs, "/u/tmp/IN", "No: "), 0);
  EXPECT_EQ(tree.read("/u/tmp/A") + tree.read("/u/tmp/B"), "ab");
  std::string path;
  for (std::string part : {"..", "/u/tmp/"}) EXPECT_EQ(locate_part(part, ""), kErrWithOwnText);
  EXPECT_EQ(part_file("P", "../A", kCadFile, path), kErrWithOwnText);
}

TEST_F(Shared, AScanIsReadAsItWasWrittenAndAnEmptyOneReplacesNone) {
  const std::string path = "/u/qt7/part/P/contour/S";
  std::filesystem::create_directories(tree(path).parent_path());
  ScanSettings settings;
  settings.RefFeat = "PL1";
  EXPECT_EQ(ScanText("S", settings).write(path, ""), kErrDrawingEmpty);
  EXPECT_THAT(tree.read(path), testing::EndsWith("AUTO_ON\n SCAN/END;\n"));

  ScanText scan("S", settings);
  scan.add_point({1, 2, 3}, {0, 0, -1});
  scan.add_line(" SCAN/POINT; COMPENSATED, 4, 5, 6, 1, 0, 0");
  EXPECT_EQ(std::move(scan).write(path, ""), 1);
  EXPECT_EQ(ScanText("S", settings).write(path, ""), kErrDrawingEmpty);

  std::vector<double> read;
  const auto collect = [&](const Statement& statement) {
    if (const auto hit = statement.measured())
      read.insert(read.end(), {hit->point[0], hit->point[2], hit->probing_direction[2]});
    return 0;
  };
  EXPECT_EQ(read_scan(path, collect), 0);
  EXPECT_THAT(read, ElementsAre(1, 3, -1, 4, 6, 0));

  tree.write(path, "S = SCAN/START;\n TEXT/REMARK; {\na\n }\n MEAS/; 1, A+1, 3\n SCAN/END;\n");
  EXPECT_EQ(read_scan(path, collect), kErrWithOwnText);
  EXPECT_EQ(GetError(kErrWithOwnText), path + ", line 5: Argument 2 is not a number: A+1");
  tree.write(path, "S = SCAN/START;\n NOSUCH/; 1\n");
  EXPECT_EQ(read_scan(path, collect), kErrNoCommand);
  EXPECT_THAT(GetError(kErrNoCommand), HasSubstr(path + ", line 2"));
  tree.write(path, "S = SCAN/START;\n3S = SCAN/START;\n");
  EXPECT_THAT(GetError(read_scan(path, collect)), HasSubstr("(3) (" + path + ", line 2"));
}

// On a coarse lattice most distances are ties, and many points coincide.
TEST(NearestPoints, AnswersAsALoopOverAllDoes) {
  std::mt19937 random(1);
  for (const int count : {0, 1, 12, 13, 25, 97, 700}) {
    std::vector<Vec3> points;
    for (int i = 0; i < count; ++i)
      points.emplace_back(random() % 6 * 0.1, random() % 6 * 0.1, random() % 2 * 1000.0);
    NearestPoints search(points);
    std::vector<bool> gone(count);
    Vec3 from;
    for (int step = 0; step <= count; ++step) {
      int expected = -1;
      double best = 500;
      for (int i = 0; i < count; ++i)
        if (!gone[i] && length(points[i] - from) < best)
          best = length(points[i] - from), expected = i;
      const auto found = search.nearest(from, 500);
      ASSERT_EQ(found ? found->index : -1, expected);
      if (!found) break;
      search.remove(expected);
      gone[expected] = true;
      from = points[expected];
    }
  }
}

}  // namespace
}  // namespace qt7
