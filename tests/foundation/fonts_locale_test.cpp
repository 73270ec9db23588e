// The font list of a language, and numbers after the X toolkit has taken the environment's locale.
#include "qt7/foundation/settings/fonts_locale.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

#include "qt7/foundation/settings/config.h"
#include "tests/support/private_tree.h"

namespace qt7 {
namespace {

TEST(Fonts, ListFileReplacesFirstNames) {
  const test::PrivateTree tree;
  CloseSysconfed();
  ReloadFontDesc();
  testing::internal::CaptureStdout();
  EXPECT_STREQ(GetFontDesc("test", 12), "-adobe-courier-bold-r-*-200-*");
  EXPECT_EQ(testing::internal::GetCapturedStdout().substr(0, 40),
            "GetFontDesc(test): Could not read file /");

  tree.write("/u/qt7/def_data/misc/efontlist", "! fonts\r\nfixed\r\n9x15");
  EXPECT_STREQ(GetFontDesc("test", 0), "-adobe-courier-medium-r-normal--10-*-iso8859-1");
  ReloadFontDesc();
  EXPECT_STREQ(GetFontDesc("test", 0), "fixed");
  EXPECT_STREQ(GetFontDesc("test", 1), "9x15");
  EXPECT_STREQ(GetFontDesc("test", 2), "-adobe-courier-medium-r-normal--12-*-iso8859-1");
  EXPECT_STREQ(GetFontDesc("test", 15), "fixed");
  ReloadFontDesc();
}

TEST(Locale, NumbersKeepTheirPoint) {
  ASSERT_NE(std::setlocale(LC_ALL, "de_DE.UTF-8"), nullptr);
  SetLocaleEnvironment();
  char text[8];
  std::snprintf(text, sizeof text, "%.1f", 1.5);
  EXPECT_STREQ(text, "1.5");
  EXPECT_EQ(std::atof("2.5"), 2.5);
  std::setlocale(LC_ALL, "");
}

}  // namespace
}  // namespace qt7
