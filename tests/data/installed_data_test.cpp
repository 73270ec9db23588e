// A new installation: its databases load, and its settings let a program run without an operator.
#include <gtest/gtest.h>

#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/settings/settings_file.h"
#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

TEST(InstalledData, RunsOffLine) {
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  test::copy_settings(tree);
  ASSERT_EQ(InitConfigure(), 0);
  ASSERT_EQ(OpenDb(), 0);
  const struct {
    int item, value;
  } items[] = {{0, 0}, {1, 0}, {3, 1}, {4, 1}, {22, 1}, {53, 4}, {54, 1}};
  for (const auto& i : items) EXPECT_EQ(IntConf(i.item), i.value) << i.item;

  SettingsFile settings;
  ASSERT_EQ(settings.InitSysconfed(1), 0);
  for (const SysConfDef& definition : settings.sysconfed) {
    if (definition.type != 's') continue;
    const int first = value_at<int32_t>(definition.minimum);
    for (int n = first; n < first + value_at<int32_t>(definition.maximum); ++n)
      EXPECT_GT(GetSwitch(n).size(), 1u) << "item " << definition.item << ", word " << n;
  }
  CloseDb();
  CloseSysconfed();
}

}  // namespace
}  // namespace qt7
