#include "qt7/gui/blocks/block_list.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/language/text_db.h"
#include "qt7/store/records.h"

namespace qt7 {
namespace {

// A program file has room for fourteen letters and a stroke of a command's name, which is the title
// of a block that has no other. The block's text has all of them.
std::string whole_title(std::string_view title, std::string_view text) {
  const std::size_t stroke = title.find('/');
  if (stroke == title.npos) return std::string(title);
  for (const std::string_view line : split_lines(text)) {
    const std::string_view name = line.substr(0, line.find_first_of("; "));
    const std::size_t divider = name.find('/');
    if (divider != name.npos && name.starts_with(title.substr(0, stroke)) &&
        name.substr(divider).starts_with(title.substr(stroke)))
      return std::string(name);
  }
  return std::string(title);
}

}  // namespace

SharedBlock make_block(const BlockInfo& head, std::string text) {
  return std::make_shared<const Block>(Block{head.icon.str(), head.letter,
                                             whole_title(head.title, text), head.first, head.last,
                                             std::move(text)});
}

SharedBlock BlockList::b_get_block(int n) const { return has(n) ? blocks_[n - 1] : nullptr; }

SharedBlock BlockList::b_cut_block(int n) {
  SharedBlock block = b_get_block(n);
  if (block) blocks_.erase(blocks_.begin() + (n - 1));
  return block;
}

void BlockList::b_put_block(SharedBlock block, int after) {
  blocks_.insert(has(after) ? blocks_.begin() + after : blocks_.end(), std::move(block));
}

void BlockList::b_update_block(int n, std::string text) {
  if (!has(n)) return;
  Block changed = *blocks_[n - 1];
  changed.text = std::move(text);
  blocks_[n - 1] = std::make_shared<const Block>(std::move(changed));
}

std::string BlockList::as_text(int first, int last) const {
  std::string text;
  for (int n = std::max(first, 1); n <= std::min(last, b_nel()); ++n) {
    const std::string& lines = blocks_[n - 1]->text;
    text += lines;
    if (!lines.empty() && !lines.ends_with('\n') && !lines.ends_with('\r')) text += '\n';
  }
  return text;
}

int BlockList::locate(int64_t position, int from) const {
  if (blocks_.empty()) return 0;
  int n = std::clamp(from, 1, b_nel());
  if (position < blocks_[n - 1]->first) {
    while (n > 1 && position < blocks_[n - 1]->first) --n;
  } else {
    while (n < b_nel() && position > blocks_[n - 1]->last) ++n;
  }
  return n;
}

}  // namespace qt7
