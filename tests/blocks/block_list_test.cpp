// The list of blocks, and which of them a strip shows.
#include "qt7/gui/blocks/block_list.h"

#include <gtest/gtest.h>

#include "qt7/gui/blocks/block_strip.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

// Block n has the commands from 100 (n - 1) to 50 behind that.
BlockList list_of(const std::vector<std::string>& texts) {
  BlockList list;
  for (int64_t first = 0; const std::string& text : texts) {
    list.b_put_block(std::make_shared<const Block>(Block{"", 'A', "", first, first + 50, text}));
    first += 100;
  }
  return list;
}

TEST(BlockList, TwinsPartWhenOneIsEdited) {
  const std::string large(80000, 'x');
  BlockList list = list_of({large, "B\r", "C"});
  const SharedBlock cut = list.b_cut_block(3);
  list.b_put_block(cut, 1);
  list.b_put_block(cut, 1);
  list.b_update_block(2, "D\n");
  EXPECT_EQ(list.as_text(), large + "\nD\nC\nB\r");
  list.b_update_block(1, "");
  EXPECT_EQ(list.as_text(1, 2), "D\n");
  EXPECT_EQ(list.as_text(5, 4), "");
  EXPECT_FALSE(list.b_cut_block(0) || list.b_get_block(5));
}

TEST(BlockList, APositionBetweenBlocksCountsForTheOneThatIsMetSecond) {
  const BlockList list = list_of({"1", "2", "3", "4", "5", "6"});
  const int cases[][3] = {{230, 0, 3}, {230, 3, 3}, {270, 3, 4},
                          {170, 4, 2}, {0, 6, 1},   {9999, 1, 6}};
  for (const auto& [position, from, block] : cases)
    EXPECT_EQ(list.locate(position, from), block) << position;
  EXPECT_EQ(BlockList().locate(5, 1), 0);
}

TEST(BlockList, ACommandsNameIsWholeAgain) {
  const std::string text = "!REPORT\nREPORT/FEATURE; B, X\n";
  for (const auto& [title, label] : {std::pair{"REPORT/FEATUR", "REPORT/FEATURE"},
                                     {"MEASURE/FEATUR", "MEASURE/FEATUR"},
                                     {"REPORT", "REPORT"}}) {
    BlockInfo head;
    head.title = title;
    EXPECT_EQ(make_block(head, text)->label, label);
  }
}

TEST(BlockStrip, StaysWithinTheList) {
  EXPECT_EQ(strip_numbers(-2, 9), (std::array{0, 0, 1, 2, 3}));
  EXPECT_EQ(strip_numbers(1LL << 40, 70000), (std::array{69998, 69999, 70000, 0, 0}));
  EXPECT_EQ(strip_numbers(1, 0), (std::array{0, 0, 0, 0, 0}));
}

}  // namespace
}  // namespace qt7
