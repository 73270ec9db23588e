// Icons and help pages as they are installed.

#include <gtest/gtest.h>

#include <set>

#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/paths.h"
#include "qt7/gui/frame/frame_hooks.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/window/standard_icons.h"
#include "tests/support/test_windows.h"

namespace qt7 {
namespace {

class InstalledFiles : public testing::Test {
 public:
  static void SetUpTestSuite() { test::start_toolkit(); }
};

TEST_F(InstalledFiles, TheStandardIconsArePicturesOfTheDisplay) {
  int32_t subscription = 0;
  xqt7_hook(QT_STARTUP, 0, subscription);
  const StandardIcons& icons = standard_icons();
  for (const Pixmap picture : {icons.logo, icons.ok, icons.next_tip, icons.icon_recall.back()}) {
    ASSERT_NE(picture, 0u);
    ::Window root;
    int x, y;
    unsigned width = 0, height, border, depth = 0;
    XGetGeometry(toolkit().display, picture, &root, &x, &y, &width, &height, &border, &depth);
    EXPECT_EQ(depth, 24u);
  }
  EXPECT_NE(icons.reset, icons.blue_reset);
}

TEST_F(InstalledFiles, EveryHelpTopicHasItsPageAndEveryPageATopic) {
  std::set<std::string> keys;
  std::string path;
  for (const char* index : {"HELP.IDX", "PWADMIN.IDX"}) {
    std::vector<HelpTopicEntry> topics;
    ASSERT_EQ(get_topic_list(index, topics), 0);
    for (const HelpTopicEntry& topic : topics) {
      EXPECT_EQ(dirPath(path, topic.key, kHelpClass), 0) << topic.key;
      keys.insert(topic.key);
    }
  }
  for (const std::string& file : list_directory(path.substr(0, path.rfind('/')))) {
    if (!file.ends_with(".HLP")) continue;
    EXPECT_TRUE(keys.contains(file.substr(0, file.size() - 4))) << file;
  }
}

}  // namespace
}  // namespace qt7
