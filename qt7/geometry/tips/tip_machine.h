// The machine that carries the tips.
#pragma once

#include "qt7/store/records.h"

namespace qt7 {

class TipMachine {
 public:
  virtual ~TipMachine() = default;

  virtual int wrist_in_use() = 0;
  // Whether the wrist may turn to the angles in the command's first two slots; else `skip` or an
  // error.
  virtual int allow_wrist_move(const Co& angles, int skip) = 0;
  // To the angles of the current tip.
  virtual int move_wrist() = 0;
};
TipMachine& the_tip_machine();  // defined in each program's wiring.cpp

}  // namespace qt7
