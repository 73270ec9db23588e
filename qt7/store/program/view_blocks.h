// The program's lines in groups, as the program screens show and move them: each group with an
// icon, a title and its text.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

struct ViewBlock {
  BlockInfo info;
  std::string text;  // as long as the program makes it
};

extern bool ViewBlockRTL;  // off: programs that a host executes have no blocks

void SaveBlockAddr(ViewBlock* block);  // the block being built; null: back to an own one
ViewBlock& GetBlockAddr();
void ResetBlockCount();
void ResetBlock();
[[nodiscard]] int WriteBlockRTL(bool to_end);
int FlushBlock();
bool DoesFileHaveBlocks();

// Adds one line of the program. parse_result is that of pass 1 for the line: 0, or
// kErrAwaitsMoreLines within a text block.
[[nodiscard]] int BuildBlocks(int parse_result, std::string_view line, const Co& co);
int StartBlock(std::string_view line, const Co& co);
void BuildBlockLabel(const Co& co);
int RestoreAllBlocksRTL();
int CreateBlocksFromRandomRTL();
bool IsItFirstCmdInBlock(int64_t command);
// A power cut has taken the program's last commands: there are blocks of them.
bool blocks_outlast_commands();

}  // namespace qt7
