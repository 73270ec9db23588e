// The parts that are open, and the cut buffer through which blocks go from one to another.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "blockmover/part_reader.h"

namespace qt7::blockmover {

struct Part {
  std::string name;
  BlockList blocks;
  int block = 0;  // the current one; 0: it has none
  bool dirty = false;
  int64_t text_time = -1;  // of the file as it was read or saved
};

std::string program_path(std::string_view part);

class PartTable {
 public:
  static constexpr int kSlots = 10, kCutBuffer = 0;
  PartTable() { slots_[kCutBuffer].emplace().name = "zzzzz"; }

  Part& current() { return *slots_[idx_]; }
  bool b_is_cut() const { return idx_ == kCutBuffer; }
  bool b_any_open() const;

  // The part becomes the current one, at its last block unless it was open. 0, kErrNameCharacter,
  // kErrTooManyOpen or what reading it gave; then nothing has changed.
  [[nodiscard]] int block_open(const std::string& name, BadLine& first_bad);
  [[nodiscard]] int save();  // the current part, whole or not at all
  bool changed_elsewhere();  // its file, since it was read
  void b_close();            // the same, whether saved or not

  // Through the open parts; without one, to the cut buffer.
  void b_set_prev_part() { turn(-1); }
  void b_set_next_part() { turn(1); }
  void show_cut_buffer() { idx_ = kCutBuffer; }

  // At the current block. What is cut or copied from a part joins the cut buffer at its end, and
  // the cut buffer's current block is the one that is pasted. Within the cut buffer they reorder
  // it.
  void b_cut_block();
  void b_yank_block();
  void b_past_block();
  void b_past_all_block();

  // The rows of the part list: the open parts, "*" if changed, then the others.
  std::vector<std::string> list_items() const;
  static std::string name_in_item(std::string_view item);

 private:
  int b_find_idx(std::string_view name) const;  // -1: not open
  void turn(int step);
  void save_cut_block(SharedBlock block);
  void paste(SharedBlock block);
  void go_to(int block);

  std::array<std::optional<Part>, kSlots> slots_;
  int idx_ = kCutBuffer;
  SharedBlock cutaddr_;  // what was cut or copied within the cut buffer
};

}  // namespace qt7::blockmover
