// A command of today's language that is made from an older one, and run in its place.
#pragma once
#include <array>
#include <string_view>

#include "qt7/store/records.h"

namespace qt7::older {

inline constexpr int kOtherWord = -1;  // the value of a name where a word may stand

// Its arguments aren't checked again: each comes from a checked one, or has text and value.
class NativeCommand {
 public:
  // With the older one's place and text block. All its arguments are empty.
  NativeCommand(Co& older, int32_t code);

  NativeCommand& take(int slot, int older_slot, int count = 1);
  // For a slot that has words, but takes any other text too.
  NativeCommand& take_as_written(int slot, int older_slot);
  NativeCommand& set(int slot, std::string_view text, int32_t value = 0);
  NativeCommand& set_number(int slot, std::string_view text, double value);
  NativeCommand& take_label();
  Co& record() { return NewCo; }

  // What is wrong with an argument that was taken over is noted at the older one.
  [[nodiscard]] int run();
  [[nodiscard]] int run(int (*handler)(Co&, int));

 private:
  CoArg& use(int slot);

  Co& older_;
  Co NewCo;
  std::array<int, kMaxArguments> source_;
};

// The older record itself goes to the native handler, under that one's code.
[[nodiscard]] int DalvoToQT7(Co& co, int32_t native_code, int done);

}  // namespace qt7::older
