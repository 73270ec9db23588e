// The table of fits and what it refuses.
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "tests/support/vocabulary.h"
#include "tools/vocabulary/fits.h"

namespace qt7 {
namespace {

// "upper/lower" as the report finds them: the number of limits up to the diameter chooses the pair.
std::string deviations(const std::string& table, const char* fit, double diameter) {
  int32_t count;
  std::memcpy(&count, table.data() + 4, sizeof count);
  int column = 0;
  for (double limit; column < count; ++column) {
    std::memcpy(&limit, table.data() + 8 + 8 * column, sizeof limit);
    if (limit > diameter) break;
  }
  const size_t record = size_t(count + 1) * 16 + 8;
  for (size_t at = 8 + 8 * size_t(count); at + record <= table.size(); at += record)
    if (std::strcmp(table.data() + at, fit) == 0) {
      const char* pair = table.data() + at + 8 + 16 * column;
      return std::string(pair) + "/" + (pair + 8);
    }
  return "no such fit";
}

TEST(Fits, InstalledTable) {
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  std::string table;
  ASSERT_EQ(read_file("/u/qt7/def_data/tolerance/ISO.ISO", table), 0);
  const struct {
    const char* fit;
    double diameter;
    const char* deviations;
  } cases[] = {
      {"H7", 25, "0.021/0"},      {"H7", 10, "0.015/0"},      {"g6", 10.5, "-0.006/-0.017"},
      {"K7", 40, "0.007/-0.018"}, {"P9", 2, "-0.006/-0.031"}, {"js6", 100, "0.011/-0.011"},
      {"p6", 499, "0.108/0.068"}, {"H7", 600, "/"},           {"h7", 25, "0/-0.021"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(deviations(table, c.fit, c.diameter), c.deviations) << c.fit << " " << c.diameter;
}

TEST(Fits, BadRowsAreNamed) {
  const test::PrivateTree tree;
  const std::string file = real_path("/u/tmp/fits.txt");
  std::ofstream(file) << "units MM\nlimits 3 6\nH7 0.010/0 0.012/0 0.015/0\nH7 0.1/0\n"
                         "H8 0.010/0 0/0 0/0 0/0\nH9 0/0.1\nH10 0.1\nlimits 9\nH11 0.12345678/0\n";
  vocabulary::Problems problems;
  vocabulary::fit_table(file, problems);
  std::string lines;
  for (const auto& line : problems.lines())
    lines += line.substr(file.size() + 1, line.find(' ') - file.size() - 1);
  EXPECT_EQ(lines, "4:5:6:7:8:9:");
}

}  // namespace
}  // namespace qt7
