// Debug words decide what the log holds; the log's form is read by people and by scripts.
#include "qt7/foundation/log.h"

#include <gtest/gtest.h>

#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

class LogTest : public testing::Test {
 protected:
  LogTest() {
    debug_fin();
    debuglevel = trace::kLevel;
    debugqt7 = 3;
  }
  ~LogTest() override {
    debug_fin();
    debuglevel = trace::kLevel;
    debugqt7 = 3;
  }
  std::string text() const { return tree_.read("/u/qt7/xeq/XX"); }

  test::PrivateTree tree_;
};

TEST_F(LogTest, WritesByCategoryAndLevel) {
  lprintf(trace::kFiles, "off\n");
  lprintf(0, "always\n");
  mp(2, "below\n");
  mp(3, "level %.1f\n", 1.5);
  mp(0, "zero\n");
  lprintf(trace::kLevel, "tag\n");
  debuglevel |= trace::kTip;
  lprintf(trace::kTip | trace::kFiles, "on\n");
  const double numbers[] = {1, 2.5};
  dbgprintf(trace::kTip, 2, "xy", 2, numbers);
  EXPECT_EQ(text(),
            "always\nQT73  level 1.5\nQT70  zero\nQT7  tag\nRZ  on\nRZ  xy 1.000000 2.500000\n");
}

TEST_F(LogTest, DecodesDebugWords) {
  const struct {
    std::vector<const char*> words;
    int used;
    uint32_t categories;
  } cases[] = {{{"ALL", "0"}, 2, 0},
               {{"0", "PASS"}, 2, 1},
               {{"FILES", "files", "TIP"}, 1, 0x2000400},
               {{"0", "321", "CO"}, 3, 0x1004},
               {{"0", "QT7", "5", "CO"}, 4, 0x2000004}};
  for (const auto& c : cases) {
    debuglevel = trace::kLevel;
    EXPECT_EQ(debug_decode(static_cast<int>(c.words.size()), c.words.data()), c.used);
    EXPECT_EQ(debuglevel, c.categories) << c.words[0];
  }
  EXPECT_EQ(debugqt7, 5);
  debug_set("files !tip");
  EXPECT_EQ(debuglevel, trace::kFiles);
}

TEST_F(LogTest, ReadsCommandLine) {
  char program[] = "qt7", number[] = "4098", files[] = "FILES", toggle[] = "-Off", a[] = "a",
       b[] = "b";
  char* arguments[] = {program, number, files, toggle, a, b, nullptr};
  EXPECT_EQ(debug_init(6, arguments), 3);
  EXPECT_EQ(XdvName, 4096);
  EXPECT_EQ(debuglevel, 0x2000400u);
  EXPECT_STREQ(arguments[1], "a");
  EXPECT_STREQ(arguments[2], "b");
}

TEST_F(LogTest, LevelZeroStartsLogAgain) {
  lprintf(0, "first\n");
  const char* words[] = {"QT7", "0"};
  debug_decode(2, words);
  EXPECT_EQ(text(), "first\n");
  lprintf(0, "second\n");
  EXPECT_EQ(text(), "second\n");
}

}  // namespace
}  // namespace qt7
