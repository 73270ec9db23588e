#include "qt7/gui/frame/command_catalogue.h"

#include <gtest/gtest.h>

#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

TEST(CommandCatalogue, FindsCommandsByNameAndNumber) {
  const test::PrivateTree tree;
  test::copy_vocabulary(tree);
  ASSERT_EQ(db_init(0), 0);
  const int align = db_majorid("ALIGN");
  ASSERT_GE(align, 0);
  EXPECT_EQ(db_minorid(align, "RECALL"), 36303);
  EXPECT_EQ(db_llf(align, 36303), "ALIGN/RECALL;");
  EXPECT_EQ(db_llf(align, 1), "ALIGN/;");
  EXPECT_EQ(db_llf(align, 7098), "");
  EXPECT_EQ(db_Cmd(align)->hint, "Sets the coordinates of the part");
  EXPECT_EQ(db_Option(align, 36303)->fields.size(), 2u);
  EXPECT_EQ(db_Option(align, 7099)->fields[0].type, 'L');
  EXPECT_EQ(db_majorid("NOSUCH"), -176);
  EXPECT_EQ(db_minorid(align, "NOSUCH"), -177);
  EXPECT_FALSE(db_Cmd(-1));
  EXPECT_TRUE(db_majorlist(0).empty());
  EXPECT_FALSE(db_majorlist(kInKeyboardList).empty());
  db_fin();
  EXPECT_FALSE(db_Cmd(align));
}

}  // namespace
}  // namespace qt7
