// Five blocks of a list side by side, each with its icon and label, and the middle one's number.
#pragma once
#include <array>
#include <optional>
#include <string_view>

#include "qt7/gui/blocks/block_list.h"
#include "qt7/gui/toolkit/motif/form.h"

namespace qt7 {

inline constexpr int kStripBlocks = 5, kStripCentre = 2;

// The five numbers around block n, which is first brought into the list; 0: an empty place.
std::array<int, kStripBlocks> strip_numbers(long long n, int count);

// The modify check of a strip's number field: it takes no line ends.
void BlockNumberVerify(void* reason);

class BlockStrip {
 public:
  BlockStrip() = default;
  // The form's parts are called ICON0, LABEL0, NUMBER2 and so on behind the prefix. Empty places
  // are blank, or show the usual icon of blocks.
  enum EmptyPlace { kBlank, kUsualIcon };
  BlockStrip(const Form& form, std::string_view prefix, EmptyPlace empty);

  void block_load_center(const BlockList& list, long long n);
  int centre() const { return block_number_[kStripCentre]; }  // 0: there are no blocks
  Widget number_field() const { return number_; }

  // Where a button leads: "0", "1", "3", "4", the arrows "a0", "a1", "a4", "a5", and "d" for the
  // number field. Nowhere for other commands, an empty place, or what is no number.
  std::optional<long long> target_of(std::string_view command, const BlockList& list);

 private:
  void show_number();
  void show_block(int place, const Block* block, bool usual_icon);

  std::array<Widget, kStripBlocks> icons_{}, labels_{};
  Widget number_ = nullptr;
  EmptyPlace empty_ = kBlank;
  std::array<int, kStripBlocks> block_number_{};
};

}  // namespace qt7
