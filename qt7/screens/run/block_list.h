// The blocks of the program that is learned or run, and where the program stands among them.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/gui/blocks/block_list.h"
#include "qt7/store/records.h"

namespace qt7 {

enum BlockFlag { kJumpByBlocks = 1, kEditBlocks = 2, kBlocksRun = 4 };
int block_flags();
void set_block_flags(int flags);
int BK_session(int rc);

// The store tells every block that it reads or writes.
void AddBlock(const BlockInfo& info, std::string_view text);
void DeleteAllBlocks();
bool IsBlockEmpty();
const BlockList& program_blocks();
bool blocks_are_of_this_level();

// The command that the strips follow. The view looks by the clock whether anything has changed.
void set_block_position(int64_t position);
int64_t block_position();
int block_list_changes();  // counts up

// The list for an editor, who writes it back as the program: every command of the stored program is
// in one of its blocks. kErrRead for a program that is damaged or half built.
[[nodiscard]] int blocks_with_all_lines(BlockList& list);

}  // namespace qt7
