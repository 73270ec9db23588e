// Who agrees to a move under computer control that the machine is able to make.
#pragma once

#include "qt7/link/controller/move_check.h"
#include "qt7/store/records.h"

namespace qt7 {

class MoveConsent {
 public:
  virtual ~MoveConsent() = default;

  // The command's values from `first` on are shown. 0, an error, or `skip`.
  virtual int consent(const MoveQuestion& move, const Co& co, int first, int skip) = 0;
  // When the operator is asked before moves of a class: 0 never, 1 always, 2 as it is.
  virtual void SetPromptForDCC(int move_class, int setting) = 0;
  // Whether he is asked before the next one.
  virtual void PromptForDCC(bool ask) = 0;
  // Has him turn the table; 0 when that is done.
  virtual int UpdateExternalTable(double degrees) = 0;
};
MoveConsent& the_move_consent();  // defined in each program's wiring.cpp

}  // namespace qt7
