#include "blockmover/part_table.h"

#include <algorithm>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/dirs.h"
#include "qt7/foundation/files/former_text.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"

namespace qt7::blockmover {
namespace {

constexpr const char* kParts = "/u/qt7/part";
constexpr std::size_t kNameColumn = 4;

}  // namespace

std::string program_path(std::string_view part) {
  std::string path;
  dirPath(path, part, kProgramTextClass);
  return path;
}

bool PartTable::b_any_open() const {
  return std::any_of(slots_.begin() + 1, slots_.end(), [](auto& slot) { return slot.has_value(); });
}

int PartTable::b_find_idx(std::string_view name) const {
  for (int idx = 1; idx < kSlots; ++idx)
    if (slots_[idx] && slots_[idx]->name == name) return idx;
  return -1;
}

int PartTable::block_open(const std::string& name, BadLine& first_bad) {
  first_bad = {};
  if (name.empty() || name.starts_with('.') || name.find('/') != name.npos)
    return kErrNameCharacter;
  if (const int idx = b_find_idx(name); idx >= 0) return idx_ = idx, kOk;
  const auto slot = std::find(slots_.begin(), slots_.end(), std::nullopt);
  if (slot == slots_.end()) return kErrTooManyOpen;
  Part part;
  part.text_time = file_time_ns(program_path(name));
  if (const int error = read_blocks(program_path(name), part.blocks, first_bad)) return error;
  part.name = name;
  part.block = part.blocks.b_nel();
  *slot = std::move(part);
  idx_ = static_cast<int>(slot - slots_.begin());
  return kOk;
}

int PartTable::save() {
  if (b_is_cut()) return kErrBadRequest;
  const std::string path = program_path(current().name);
  const std::string text = current().blocks.as_text();
  std::string former;
  int result = read_file(path, former) ? kOk : keep_former_text(path, former, text);
  if (result == kOk) result = replace_file(path, text);
  if (result == kOk) current().dirty = false, current().text_time = file_time_ns(path);
  return result;
}

bool PartTable::changed_elsewhere() {
  return file_time_ns(program_path(current().name)) != current().text_time;
}

void PartTable::b_close() {
  if (b_is_cut()) return;
  slots_[idx_].reset();
  b_set_prev_part();
}

void PartTable::turn(int step) {
  if (!b_any_open()) return show_cut_buffer();
  do {
    idx_ = (idx_ + step + kSlots) % kSlots;
  } while (b_is_cut() || !slots_[idx_]);
}

void PartTable::go_to(int block) { current().block = std::min(block, current().blocks.b_nel()); }

void PartTable::save_cut_block(SharedBlock block) {
  if (b_is_cut()) {
    cutaddr_ = std::move(block);
    return;
  }
  Part& buffer = *slots_[kCutBuffer];
  buffer.blocks.b_put_block(std::move(block));
  buffer.block = buffer.blocks.b_nel();
}

void PartTable::b_cut_block() {
  Part& part = current();
  if (!part.block) return;
  save_cut_block(part.blocks.b_cut_block(part.block));
  part.dirty = true;
  go_to(part.block);
}

void PartTable::b_yank_block() {
  Part& part = current();
  if (!part.block) return;
  save_cut_block(part.blocks.b_get_block(part.block));
  go_to(part.block + 1);
}

void PartTable::paste(SharedBlock block) {
  Part& part = current();
  if (!block) return;
  part.blocks.b_put_block(std::move(block), part.block++);
  part.dirty = true;
}

void PartTable::b_past_block() {
  const Part& buffer = *slots_[kCutBuffer];
  paste(b_is_cut() ? cutaddr_ : buffer.blocks.b_get_block(buffer.block));
}

void PartTable::b_past_all_block() {
  if (b_is_cut()) return b_past_block();
  const BlockList& buffer = slots_[kCutBuffer]->blocks;
  for (int n = 1; n <= buffer.b_nel(); ++n) paste(buffer.b_get_block(n));
}

std::vector<std::string> PartTable::list_items() const {
  std::vector<std::string> items;
  for (const std::string& name : list_directory(kParts)) {
    if (name.starts_with('.')) continue;
    const int idx = b_find_idx(name);
    items.push_back((idx < 0 ? "    " : slots_[idx]->dirty ? "o * " : "o   ") + name);
  }
  std::stable_partition(items.begin(), items.end(), [](auto& item) { return item[0] == 'o'; });
  return items;
}

std::string PartTable::name_in_item(std::string_view item) {
  return std::string(item.substr(std::min(item.size(), kNameColumn)));
}

}  // namespace qt7::blockmover
