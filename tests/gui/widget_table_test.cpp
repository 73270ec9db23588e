// The table of widgets against what is installed: interface files, icons and colour file.
#include "qt7/gui/toolkit/motif/widget_table.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "qt7/foundation/dirs.h"
#include "qt7/gui/frame/life_cycle.h"
#include "qt7/gui/toolkit/help/help_window.h"
#include "qt7/gui/toolkit/motif/colour_file.h"
#include "qt7/gui/toolkit/window/standard_icons.h"
#include "tests/support/test_windows.h"

namespace qt7 {
namespace {

class WidgetTable : public testing::Test {
 public:
  static void SetUpTestSuite() { test::start_toolkit(); }
};

TEST_F(WidgetTable, EveryWidgetIsInTheInterfaceFilesWithItsColoursAndItsPicture) {
  ColorFile colours([](std::string_view) { return 0L; });
  colours.read("colors.QT7", test::windows_tree().read("/u/qt7/def_data/misc/colors.QT7"));
  std::map<std::string, Widget> widgets;
  for (const FormRow& row : widget_table()) {
    Widget& form = widgets[row.name];
    if (!row.inside) mrm_FetchWidget(make_popup_shell("test", ""), row.name, form);
    ASSERT_TRUE(form) << row.name;
    std::set<std::string> names;
    for (const WidgetRow& part : row.parts) {
      SCOPED_TRACE(std::string(row.name) + "." + part.path);
      Widget widget = part.path[0] ? XtNameToWidget(form, part.path) : form;
      ASSERT_TRUE(widget);
      EXPECT_TRUE(names.insert(XtName(widget)).second) << "two parts with one name";
      widgets[XtName(widget)] = widget;
      EXPECT_TRUE(!part.color_class || colours.of_class(part.color_class));
      EXPECT_TRUE(!part.icon ||
                  test::windows_tree().exists(std::string("/u/qt7/def_data/icon/") + part.icon));
    }
  }
}

TEST_F(WidgetTable, TheStandardIconsArePicturesOfTheDisplay) {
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

TEST_F(WidgetTable, EveryHelpTopicHasItsPage) {
  std::vector<HelpTopicEntry> topics;
  ASSERT_EQ(get_topic_list("HELP.IDX", topics), 0);
  std::string path;
  for (const HelpTopicEntry& topic : topics)
    EXPECT_EQ(dirPath(path, topic.key, kHelpClass), 0) << topic.key;
}

}  // namespace
}  // namespace qt7
