// What both block editors have in their form: the strip, and below it the middle block's text.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "qt7/gui/blocks/block_strip.h"

namespace qt7 {

class BlockPane {
 public:
  BlockPane() = default;
  BlockPane(Widget form, BlockStrip::EmptyPlace empty);

  // The list stays the caller's, and is shown until another one is. The text goes out of sight.
  void show(BlockList& list, long long centre);
  int centre() const { return strip_.centre(); }

  // Carries out the commands of the strip, "2" (open the text) and "t" (take it). Others are left
  // to the caller.
  void command(std::string_view text);

  // Before the strip moves or the list is used: asks about typed text that wasn't taken. False: it
  // is still there, and the operator goes on with it.
  [[nodiscard]] bool settle_text();
  bool has_typed_text() const;

  std::function<void()> text_taken;  // the list has changed
  std::function<void()> loaded;      // the strip shows other blocks

 private:
  void open_text();
  void close_text();
  void take_text();

  Form form_;
  BlockStrip strip_;
  BlockList* list_ = nullptr;
  std::string opened_;  // the text as the field gave it back before anything was typed
};

}  // namespace qt7
