// During a pause the operator may drive the probe. From elsewhere nobody has seen that the way to
// the next target is free, so the machine doesn't set out for it.
#pragma once
#include <optional>

#include "ctl/positions.h"

namespace qt7::ctl {

class PauseWatch {
 public:
  enum Work { kNothing, kMove, kTouch };  // what the machine was held in

  void stands_at(const Reading& here) { here_ = here; }  // the latest reading
  void follow_hits(int tag);  // of each command: while hits by hand are taken the operator drives

  void begin();          // the machine is told to stop
  void comes_to_rest();  // it stands by now, at the latest reading
  bool is_watched() const { return rest_.has_value(); }
  bool may_go_on(Work);                                 // from the latest reading
  bool forbids_moves() const { return driven_aside_; }  // since a pause that has ended
  void forget();

 private:
  Reading here_;
  std::optional<Reading> rest_;  // where it had come to rest
  bool driven_aside_ = false, takes_hits_ = false;
};

}  // namespace qt7::ctl
