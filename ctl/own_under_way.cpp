#include "ctl/own_under_way.h"

#include <algorithm>
#include <utility>

#include "ctl/own_tags.h"
#include "qt7/ipc/segments/ring_buffer.h"

namespace qt7::ctl {
namespace {

constexpr int kMostPastOpenMove = 70;
static_assert(kMostPastOpenMove + CUTOFF < kRingSlots);

template <typename Lines>
auto find_in(Lines& lines, const ReplyHead& head) {
  return std::ranges::find_if(
      lines, [&](const ReplyHead& line) { return line.slot == head.slot && line.tag == head.tag; });
}

}  // namespace

bool LinesUnderWay::has_room() const {
  const auto open = std::ranges::find_if(
      lines_, [this](const ReplyHead& line) { return answered_tags_.contains(line.tag); });
  return lines_.end() - open <= kMostPastOpenMove;
}

void LinesUnderWay::add(const ReplyHead& line) {
  std::erase_if(dropped_, [&](const ReplyHead& old) { return old.slot == line.slot; });
  if (lines_.size() == kRingSlots) lines_.pop_front();  // plain moves may never be answered
  lines_.push_back(line);
}

bool LinesUnderWay::holds(const ReplyHead& line) const {
  return find_in(lines_, line) != lines_.end();
}

bool LinesUnderWay::answered(const ReplyHead& line) {
  if (!holds(line)) return false;
  if (is_move(line.tag)) answered_tags_.insert(line.tag);
  lines_.erase(lines_.begin(), find_in(lines_, line) + 1);
  return true;
}

int LinesUnderWay::slot_in_work() const {
  const auto oldest = std::ranges::find_if(
      lines_, [](const ReplyHead& line) { return is_move(line.tag) || is_awaited(line.tag); });
  return oldest == lines_.end() ? -1 : oldest->slot;
}

ReplyHead LinesUnderWay::move_in_work() const {
  const auto oldest =
      std::ranges::find_if(lines_, [](const ReplyHead& line) { return is_move(line.tag); });
  return oldest == lines_.end() ? ReplyHead() : *oldest;
}

void LinesUnderWay::drop_all() {
  if (!lines_.empty()) dropped_ = std::exchange(lines_, {});
}

bool LinesUnderWay::was_dropped(const ReplyHead& line) const {
  return find_in(dropped_, line) != dropped_.end();
}

}  // namespace qt7::ctl
