// A program's text is cut into the blocks that the measuring program would make of it. The store
// only says where they end: each block holds the file's own bytes, and every byte is in a block.
#pragma once
#include <string>
#include <string_view>

#include "qt7/gui/blocks/block_list.h"
#include "qt7/store/roles/program_view.h"

namespace qt7::blockmover {

// Settings and vocabulary, which the parser needs.
[[nodiscard]] int InitializeBI();
void FreeBI();

struct BadLine {
  int number = 0;  // from 1; 0: all lines were understood
  int error = 0;
  std::string text;
};

// 0, kErrOpen when the text can't be read, or the error of the temporary stored program.
[[nodiscard]] int read_blocks(const std::string& path, BlockList& blocks, BadLine& first_bad);

class BlockListener : public NoProgramView {
 public:
  int AddBlock(const BlockInfo& info, std::string_view text) override;
};

}  // namespace qt7::blockmover
