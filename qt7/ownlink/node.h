// Command nodes: lines of letters with hexadecimal values, queued in the ring buffer. Without a
// controller nothing is queued.
#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>

#include "qt7/ipc/messages/command_tags.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ownlink/own_state.h"

namespace qt7::own {

// Node ids beside those of CommandTag.
enum NodeId : int32_t {
  kNoDoneButton = 0,
  kUnanswered = 2,
  kIgnoreErrors = 3,
  kHeedErrors = 6,
  kBoardProbeOff = 23,
  kBoardProbeOn = 24,
  kArc = 34,
  kRetract = 37,
};

struct Field {
  char letter;  // a blank adds nothing
  int32_t value = 0;
};
using Fields = std::initializer_list<Field>;

class Node {
 public:
  explicit Node(int id, Fields fields = {});

  void add(Fields fields);
  void addbytes(char letter, const uint8_t (&bytes)[10]);
  // The axes whose target has changed. The table's is its angle in the status segment, or else the
  // one last commanded. Refuses what counts can't hold.
  [[nodiscard]] int addxyz(const Vec3& corrected, bool table_flag);
  bool moves() const { return moves_; }  // addxyz has named an axis

  [[nodiscard]] int queue();  // waits for room in the ring

 private:
  int put();
  void book_targets();

  const int id_;
  RingSlot slot_;
  std::string fields_;
  AxisTargets named_;
  bool moves_ = false;
};

[[nodiscard]] inline int addnode(int id, Fields fields) { return Node(id, fields).queue(); }

// False when it is no number or exceeds 32 bits.
[[nodiscard]] bool to_counts(double value, double counts_per_unit, int32_t& counts);

}  // namespace qt7::own
