// The ring lines that the own-protocol controller has been given and may still answer.
#pragma once
#include <deque>

#include "ctl/own_replies.h"

namespace qt7::ctl {

class LinesUnderWay {
 public:
  // A hit takes direction and tip from its touch's slot, which must not be overwritten before.
  bool has_room() const;
  void add(const ReplyHead& line);
  bool holds(const ReplyHead& line) const;
  void answered(const ReplyHead& line);  // all before it are done with too

  void drop_all();                                // the controller is purged
  bool was_dropped(const ReplyHead& line) const;  // a reply to it is late, and counts for nothing

 private:
  std::deque<ReplyHead> lines_, dropped_;
};

}  // namespace qt7::ctl
