#include "qt7/ownlink/node.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/ipc/processes/doorbell.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/station.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller/link_state.h"
#include "qt7/link/controller/link_watch.h"
#include "qt7/link/controller/wrist_table.h"
#include "qt7/store/measuring_context.h"

namespace qt7::own {
namespace {

constexpr int kTable = 3;  // among the axes

std::string text_of(Field field) {
  return field.value ? format_text("%c%X", field.letter, field.value)
                     : std::string(1, field.letter);
}

}  // namespace

bool to_counts(double value, double counts_per_unit, int32_t& counts) {
  const double exact = value * counts_per_unit;
  if (!(std::abs(exact) < kNoTarget)) return false;
  counts = static_cast<int32_t>(exact);
  return true;
}

Node::Node(int id, Fields fields) : id_(id) {
  const TipRecord& tip = cv()->tip.data;
  slot_.line = vtalk.line;
  slot_.command = vtalk.commanded = vtalk.command;
  slot_.tag = id;
  std::ranges::fill(slot_.target, kNoTarget);
  slot_.tip_address = tip.rbyteoffset;
  std::copy_n(tip.xyz, 3, slot_.tip_offset);
  std::copy_n(vtalk.ijk, 3, slot_.ijk);
  // It is meant for the next hit: the move that approaches it doesn't use it up.
  slot_.diameter_selector = id == kProbe ? std::exchange(WhichDiam, 0) : WhichDiam;
  add(fields);
}

void Node::add(Fields fields) {
  for (const Field field : fields)
    if (field.letter != ' ') fields_ += text_of(field);
}

void Node::addbytes(char letter, const uint8_t (&bytes)[10]) {
  fields_ += letter;
  int last = std::size(bytes) - 1;
  while (last >= 0 && bytes[last] == 0) --last;
  for (; last >= 0; --last) fields_ += format_text("%02X", bytes[last]);
}

int Node::addxyz(const Vec3& corrected, bool table_flag) {
  const double angle = table_flag ? cv()->table_angle : link_state.commanded_table;
  const int axes = CanDoDCC('T') == 0 ? 4 : 3;
  for (int i = 0; i <= kTable; ++i) {
    int32_t& counts = slot_.target[i];
    if (!to_counts(i == kTable ? angle : corrected[i], cv()->axis_scale[i], counts))
      return kErrBadRequest;
    if (i >= axes || counts == state.lastposition[i]) continue;
    add({{"XYZW"[i], counts}});
    // The controller brings the table into one turn when it has arrived.
    named_[i] =
        i == kTable ? static_cast<int32_t>(ufxmakepos(angle) * cv()->axis_scale[i]) : counts;
    moves_ = true;
  }
  lprintf(trace::kVmodule, "EXIT ADDXYZ(): cmd=%lf   act=%lf\n", link_state.commanded_table,
          cv()->table_angle);
  return 0;
}

// Its number names its slot, which is known only now: other requests run while it waits for room.
int Node::put() {
  const int index = GetEndSlotIndex();
  if (index < 0) {
    lprintf(trace::kVmodule, "no slot <<%d>>\n", index);
    return index;
  }
  slot_.text = text_of({'N', index * 256 + id_}) + fields_;
  const int error = PutNext(slot_);
  if (error && error != kErrRingFull)
    lprintf(0, "no putnext: %d -- %s\n", error, slot_.text.c_str());
  return error;
}

// A touch stops short of its target.
void Node::book_targets() {
  for (std::size_t i = 0; i < named_.size(); ++i)
    if (named_[i]) state.lastposition[i] = id_ == kProbe ? std::nullopt : named_[i];
}

int Node::queue() {
  if (without_controller()) return 0;
  const int purges = link_state.purges;
  const auto stopped = [this](int number, int error) {
    lprintf(0, "addnode error %d  >%s<\n", number, slot_.text.c_str());
    return error;
  };
  Doorbell bell(kMeasuringProgram);
  for (bool first = true;; first = false) {
    const int error = put();
    if (error == 0) book_targets();
    if (error != kErrRingFull) return error;
    if (first) lprintf(trace::kVmodule, "addnode: ring buffer is full: Calling CheckForAction\n");
    if (const int action = the_station().CheckForAction("addnode")) return stopped(1, action);
    if (const int failure = CheckCtllinkError()) return stopped(2, failure);
    // The moves before it were dropped, so it would start from the wrong place.
    if (link_state.purges != purges) return stopped(1, kErrAborted);
    if (link_is_lost()) return stopped(2, lost_link_error());
    bell.wait(kLookForRequests);
  }
}

}  // namespace qt7::own
