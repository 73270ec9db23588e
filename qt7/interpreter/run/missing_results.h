// What an error, or a jump of the operator, has kept a program from measuring.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "qt7/interpreter/values/loop_stack.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/records.h"

namespace qt7 {

// The feature, scan or stored hits that the command was to bring.
void note_missing_result(const Co& co);

// What the commands behind the read position would have brought with the present values, when an
// error leads past them. Where their jumps lead ahead, the commands between are another part's.
//
// A loop that ends for want of values is complete: only what its commands have brought before it
// began is missing. That holds, too, for the later turns of one that an error has left. Of one that
// a GOTO/ closes, the elements that it has measured are complete.
//
// What plain numbers define needs no machine: it is defined all the same, in the alignment and
// units that count now. So it is missing behind lines that would have changed these.
class PassedOver {
 public:
  explicit PassedOver(bool values_have_ended) : values_have_ended_(values_have_ended) {}
  PassedOver(const PassedOver&) = delete;
  PassedOver& operator=(const PassedOver&) = delete;
  ~PassedOver();  // variables have their present values again
  void to_end_of_level();
  void to_label(std::string_view label);
  // By the operator. Other results of this part stay as they are.
  void to_line(int64_t from, int64_t goal);
  void note() const;

 private:
  static constexpr int64_t kEver = INT64_MAX;

  void follow(int64_t end, bool only_turn);
  void end_loop(const Loop& loop, int64_t end);
  void jump(const Co& co, int64_t from);
  void count_on(const Co& co);
  void add(const Co& co);
  void add_constant(Co co);
  void add_former(const Co& co, int64_t stored_before);
  void forget_turn();

  const bool values_have_ended_;
  std::vector<std::pair<Measurement, std::string>> results_;
  std::vector<Co> constants_;
  bool keeps_coordinates_ = true;
  std::vector<std::pair<std::string, double>> present_;  // of the variables that were counted on
};

}  // namespace qt7
