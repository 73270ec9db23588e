// The ring lines that the own-protocol controller has been given and may still answer.
#pragma once
#include <deque>
#include <set>

#include "ctl/own_replies.h"
#include "qt7/ipc/messages/command_tags.h"

namespace qt7::ctl {

class LinesUnderWay {
 public:
  // A hit takes direction and tip from its touch's slot, and an interrupted move is made again
  // from its own: neither must be overwritten before.
  bool has_room() const;
  bool empty() const { return lines_.empty(); }
  void add(const ReplyHead& line);
  bool holds(const ReplyHead& line) const;
  bool answered(const ReplyHead& line);  // all before it are done with too; false: it isn't there
  // Slot of the oldest line that moves the machine or is awaited; -1: none.
  int slot_in_work() const;
  ReplyHead move_in_work() const;  // no move's tag: none

  void drop_all();                                // the controller is purged
  bool was_dropped(const ReplyHead& line) const;  // a reply to it is late, and counts for nothing

 private:
  std::deque<ReplyHead> lines_, dropped_;
  // A controller may not answer plain moves: only the kinds that it is known to answer are awaited.
  std::set<int> answered_tags_ = {kProbe};
};

}  // namespace qt7::ctl
