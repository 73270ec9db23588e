// The program in blocks: the list that the block strip shows and that follows the running command.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "qt7/foundation/fixed_text.h"
#include "qt7/store/records.h"

namespace qt7 {

enum BlockFlag { kJumpByBlocks = 1, kEditBlocks = 2, kBlocksRun = 4 };
int block_flags();
void set_block_flags(int flags);
void set_block_position(int64_t position);

struct BlockHead {   // as it is kept in the scratch file, before the block's text
  int16_t size = 0;  // with the text; 0 when it is longer than the field can say
  uint8_t unused[6] = {};
  FixedText<25> icon;
  char letter = 'A';
  FixedText<30> label;
  int64_t first = 0, last = 0;  // positions of the block's commands
};
static_assert(sizeof(BlockHead) == 80 && offsetof(BlockHead, letter) == 33 &&
              offsetof(BlockHead, label) == 34 && offsetof(BlockHead, first) == 64);

int open_block_list();  // 0 or kErrOpen
void close_block_list();
int BK_session(int rc);

[[nodiscard]] int AddBlock(const BlockInfo& info, std::string_view text);
int DeleteAllBlocks();
bool IsBlockEmpty();
int b_nel();
// Blocks count from 1. 0 or an error.
int b_get_header(int n, BlockHead& head);
int b_get_block(int n, BlockHead& head, std::string& text);

// The strip follows the program to this command.
void LocateBlock(int64_t position, bool only_when_shown);

inline constexpr int kStripBlocks = 5, kStripCentre = 2;
struct BlockStrip {
  std::array<int, kStripBlocks> number{};  // 0: nothing there
  bool shown = false;
  std::function<void()> refresh;
};
BlockStrip& block_strip();

}  // namespace qt7
