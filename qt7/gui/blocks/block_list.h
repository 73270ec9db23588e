// A program's text in blocks, which can be cut, copied, pasted and replaced. A block never changes,
// so lists and cut buffers share them.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace qt7 {

struct BlockInfo;

struct Block {
  std::string icon = "BLOCKMOVER_DEF.ICN";
  char letter = 'A';  // of the icon's colours
  std::string label;
  int64_t first = 0, last = 0;  // positions of its commands in the stored program
  std::string text;
};
using SharedBlock = std::shared_ptr<const Block>;

SharedBlock make_block(const BlockInfo& head, std::string text);

// Blocks count from 1.
class BlockList {
 public:
  int b_nel() const { return static_cast<int>(blocks_.size()); }
  SharedBlock b_get_block(int n) const;  // null when there is none; so with b_cut_block
  SharedBlock b_cut_block(int n);
  void b_put_block(SharedBlock block, int after = 0);  // 0: at the end
  void b_update_block(int n, std::string text);
  void b_reset() { blocks_.clear(); }

  // The blocks from first to last as program text: each ends with a line end.
  std::string as_text(int first, int last) const;
  std::string as_text() const { return as_text(1, b_nel()); }

  // The block that holds a command, going there from block `from`: between two blocks, the one that
  // is met second. 0 when the list is empty.
  int locate(int64_t position, int from) const;

 private:
  bool has(int n) const { return n >= 1 && n <= b_nel(); }

  std::vector<SharedBlock> blocks_;
};

}  // namespace qt7
