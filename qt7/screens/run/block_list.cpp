#include "qt7/screens/run/block_list.h"

#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/half_built.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

struct ProgramBlocks {
  int flags = 0;
  int64_t position = 0;
  BlockList list;
  int level = 0;  // whose blocks these are
  int changes = 0;
} BK;

// A command belongs to the last block that begins at or before it.
int share_out_commands(BlockList& list) {
  int n = 0;
  Block block;
  const auto finish_block = [&] {
    if (!block.text.empty()) list.b_put_block(std::make_shared<const Block>(std::move(block)));
  };
  Co co;
  for (std::string lines; ReadCoRTL(co); block.text += lines) {
    while (n < BK.list.b_nel() && BK.list.b_get_block(n + 1)->first <= co.CommOffset) {
      finish_block();
      const Block& head = *BK.list.b_get_block(++n);
      block = {head.icon, head.letter, head.label, head.first, head.last, {}};
    }
    if (const int error = command_text(co, lines)) return error;
  }
  finish_block();
  return ReadErrorRTL();
}

}  // namespace

int block_flags() { return BK.flags; }
void set_block_flags(int flags) { BK.flags = flags; }

int BK_session(int rc) {
  set_block_flags(IntConf(setting::kMenuByName) == 0 ? kJumpByBlocks | kEditBlocks : 0);
  BK.position = 0;
  return rc;
}

void AddBlock(const BlockInfo& info, std::string_view text) {
  if (info.kind == 0) return;  // the record that ends the section
  BK.list.b_put_block(make_block(info, std::string(text)));
  BK.level = SubLevel;
  ++BK.changes;
  if (learning()) set_block_position(info.first);
}

void DeleteAllBlocks() {
  BK.list.b_reset();
  BK.level = SubLevel;
  ++BK.changes;
}

bool IsBlockEmpty() { return BK.list.b_nel() == 0; }
const BlockList& program_blocks() { return BK.list; }
bool blocks_are_of_this_level() { return BK.level == SubLevel; }

void set_block_position(int64_t position) { BK.position = position; }
int64_t block_position() { return BK.position; }
int block_list_changes() { return BK.changes; }

int blocks_with_all_lines(BlockList& list) {
  list.b_reset();
  if (is_half_built()) return kErrRead;
  int64_t position = 0;
  if (const int error = RewindCoRTL(position)) return error;
  const int result = share_out_commands(list);
  const int back = SetPosRTL(kCommandSection, position);
  return result ? result : back;
}

}  // namespace qt7
