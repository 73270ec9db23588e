#include "qt7/screens/run/block_list.h"

#include <cstring>
#include <limits>
#include <memory>
#include <vector>

#include "qt7/foundation/config.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/record_store.h"
#include "qt7/ipc/status_segment.h"

namespace qt7 {
namespace {

constexpr const char* kFile = "/u/tmp/Dblock";
constexpr int kSizeWithoutText = 89;

struct Block {
  int64_t offset = 0;
  int text_length = 0;
};

struct Blocks {
  int flags = 0;
  int64_t position = 0;
  std::unique_ptr<RecordFile> file;
  int64_t end = 0;
  std::vector<Block> list;
  BlockStrip strip;
  int64_t centre_first = 0, centre_last = 0;
} blocks;

void forget_centre() {
  blocks.strip.number = {};
  blocks.centre_first = blocks.centre_last = 0;
}

void centre_on(int n) {
  for (int i = 0; i < kStripBlocks; ++i) {
    const int shown = n + i - kStripCentre;
    blocks.strip.number[i] = shown >= 1 && shown <= b_nel() ? shown : 0;
  }
  if (blocks.strip.refresh) blocks.strip.refresh();
}

}  // namespace

int block_flags() { return blocks.flags; }
void set_block_flags(int flags) { blocks.flags = flags; }
void set_block_position(int64_t position) { blocks.position = position; }
BlockStrip& block_strip() { return blocks.strip; }

int open_block_list() {
  DeleteAllBlocks();
  blocks.file = std::make_unique<RecordFile>();
  const int result = blocks.file->create(kFile);
  if (result) blocks.file.reset();
  return result;
}

void close_block_list() {
  DeleteAllBlocks();
  blocks.file.reset();
  remove_file(kFile);
}

int BK_session(int rc) {
  set_block_flags(IntConf(setting::kMenuByName) == 0 ? kJumpByBlocks | kEditBlocks : 0);
  blocks.strip.shown = false;
  blocks.position = 0;
  forget_centre();
  return rc;
}

int AddBlock(const BlockInfo& info, std::string_view text) {
  if (!blocks.file) return kErrNotOpen;
  BlockHead head;
  const size_t size = kSizeWithoutText + text.size();
  if (size <= std::numeric_limits<int16_t>::max()) head.size = static_cast<int16_t>(size);
  head.icon = info.icon.view();
  head.letter = info.letter;
  head.label = info.title.view().substr(0, 24);
  head.first = info.first;
  head.last = info.last;
  std::vector<char> record(size);
  std::memcpy(record.data(), &head, sizeof head);
  std::memcpy(record.data() + sizeof head, text.data(), text.size());
  if (const int error = blocks.file->write(blocks.end, record.data(), static_cast<int>(size)))
    return error;
  blocks.list.push_back({blocks.end, static_cast<int>(text.size())});
  blocks.end += static_cast<int64_t>(size);
  if (learning() && blocks.strip.shown) LocateBlock(info.first, false);
  return 0;
}

int DeleteAllBlocks() {
  blocks.list.clear();
  blocks.end = 0;
  blocks.position = 0;
  forget_centre();
  return 0;
}

bool IsBlockEmpty() { return blocks.list.empty(); }
int b_nel() { return static_cast<int>(blocks.list.size()); }

int b_get_header(int n, BlockHead& head) {
  if (n < 1 || n > b_nel()) return kErrNoRecord;
  return blocks.file->read(blocks.list[n - 1].offset, &head, sizeof head);
}

int b_get_block(int n, BlockHead& head, std::string& text) {
  if (const int error = b_get_header(n, head)) return error;
  const Block& block = blocks.list[n - 1];
  text.resize(block.text_length);
  return blocks.file->read(block.offset + int64_t{sizeof head}, text.data(), block.text_length);
}

void LocateBlock(int64_t position, bool only_when_shown) {
  blocks.position = position;
  if ((only_when_shown && !blocks.strip.shown) || IsBlockEmpty()) return;
  const int before = blocks.strip.number[kStripCentre];
  int n = before;
  BlockHead head;
  const auto step_to = [&](int next) {
    if (b_get_header(next, head)) return false;
    n = next;
    blocks.centre_first = head.first;
    blocks.centre_last = head.last;
    return true;
  };
  if (n == 0 && !step_to(1)) return;
  if (position < blocks.centre_first) {
    while (n > 1 && position < blocks.centre_first && step_to(n - 1)) {
    }
  } else {
    while (n < b_nel() && position > blocks.centre_last && step_to(n + 1)) {
    }
  }
  if (n != before) centre_on(n);
}

}  // namespace qt7
