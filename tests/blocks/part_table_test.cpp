// blockmover without its window: parts are read as blocks, exchange them, and are written back.
#include "blockmover/part_table.h"

#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "tests/support/full_disk.h"
#include "tests/support/vocabulary.h"

namespace qt7::blockmover {
namespace {

using testing::ElementsAre;

class Parts : public testing::Test {
 protected:
  Parts() {
    test::copy_vocabulary(tree);
    test::copy_settings(tree);
    EXPECT_EQ(InitializeBI(), 0);
  }
  ~Parts() override { FreeBI(); }

  int open(const std::string& name, const std::string& text) {
    tree.write(program_path(name), text);
    return parts.block_open(name, bad);
  }
  std::vector<std::string> texts() {
    std::vector<std::string> all;
    const BlockList& blocks = parts.current().blocks;
    for (int n = 1; n <= blocks.b_nel(); ++n) all.push_back(blocks.b_get_block(n)->text);
    return all;
  }
  std::string text() { return parts.current().blocks.as_text(); }

  test::PrivateTree tree;
  PartTable parts;
  BadLine bad;
};

TEST_F(Parts, EveryByteIsInSomeBlock) {
  std::string crowded = "C = GEOM/CIRCLE;\n";
  while (crowded.size() < 80000) crowded += "MEASURE/; 1, 2, 3, 0, 0, 1\n";
  crowded += "DONE/;\n";
  const std::string long_comment = "! " + std::string(900, 'c') + "\n";
  const struct {
    std::vector<std::string> blocks;
    int bad_line;
  } cases[] = {
      {{"! gr\xfcn\r\n\r\nA = 1\r\n", long_comment + "B=2\n", "! the end"}, 0},
      {{crowded, "A=1\n"}, 0},
      {{"A=1\n", "NOSUCH/THING;1\nB=2\n", "NEITHER/;"}, 2},
      {{"TEXT/WRITE; SCREEN, {\none\ntwo}\n", "TEXT/WRITE; SCREEN, {\nA=1\n",
        std::string("B=2\0\n", 5)},
       4},
      {{}, 0},
  };
  for (const auto& c : cases) {
    std::string whole;
    for (const std::string& block : c.blocks) whole += block;
    ASSERT_EQ(open("P", whole), 0);
    EXPECT_EQ(texts(), c.blocks);
    EXPECT_EQ(bad.number, c.bad_line) << bad.text;
    parts.b_close();
  }
  EXPECT_TRUE(std::filesystem::is_empty(tree("/u/tmp")));
}

TEST_F(Parts, BlocksGoThroughTheCutBuffer) {
  ASSERT_EQ(open("zzzzz", "X=1\nY=2\nZ=3\n"), 0);  // a part like any other
  parts.b_past_block();
  parts.current().block = 1;
  for (int i = 0; i < 3; ++i) parts.b_yank_block();
  EXPECT_FALSE(parts.current().dirty || parts.b_is_cut());

  ASSERT_EQ(open("P", "A=1\nB=2\nC=3\n"), 0);
  parts.b_cut_block();
  EXPECT_EQ(parts.current().block, 2);
  parts.current().block = 1;
  parts.b_past_block();
  EXPECT_EQ(text(), "A=1\nC=3\nB=2\n");

  parts.show_cut_buffer();
  parts.current().block = 1;
  parts.b_cut_block();
  parts.b_past_block();
  EXPECT_EQ(text(), "Y=2\nX=1\nZ=3\nC=3\n");
  EXPECT_NE(parts.save(), 0);
  parts.b_set_prev_part();
  parts.b_past_block();  // the one chosen there
  parts.b_past_all_block();
  EXPECT_EQ(text(), "A=1\nC=3\nX=1\nY=2\nX=1\nZ=3\nC=3\nB=2\n");
  EXPECT_EQ(parts.current().block, 7);

  tree.write(program_path("M"), "");
  EXPECT_THAT(parts.list_items(), ElementsAre("o * P", "o   zzzzz", "    M"));
  {
    const test::FullDisk full(10);
    EXPECT_EQ(parts.save(), kErrWrite);
  }
  EXPECT_EQ(tree.read(program_path("P")), "A=1\nB=2\nC=3\n");
  EXPECT_TRUE(parts.current().dirty);

  EXPECT_FALSE(parts.changed_elsewhere());
  tree.write(program_path("P"), "LEARNED=1\n");
  EXPECT_TRUE(parts.changed_elsewhere());
  EXPECT_EQ(parts.save(), 0);
  EXPECT_FALSE(parts.changed_elsewhere());
}

TEST_F(Parts, NineAreOpenAtMost) {
  EXPECT_EQ(parts.block_open("NONE", bad), kErrOpen);
  EXPECT_FALSE(tree.exists("/u/qt7/part/NONE"));
  EXPECT_EQ(open("../OUT", "A=1\n"), kErrNameCharacter);
  EXPECT_TRUE(parts.b_is_cut());
  for (char name = '1'; name <= '9'; ++name) ASSERT_EQ(open({name}, "A=1\n"), 0);
  EXPECT_EQ(open("10", "A=1\n"), kErrTooManyOpen);
  parts.b_set_next_part();
  EXPECT_EQ(parts.current().name, "1");
  parts.b_close();
  EXPECT_EQ(parts.current().name, "9");
  EXPECT_EQ(open("5", "B=2\n"), 0);
  EXPECT_EQ(text(), "A=1\n") << "an open part isn't read again";
}

}  // namespace
}  // namespace qt7::blockmover
