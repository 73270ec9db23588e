// The screens that correct and continue a program during its run.
#pragma once

#include "qt7/gui/learn/pcd.h"
#include "qt7/screens/run/run_record.h"

namespace qt7 {

enum ArgumentReply { kSkipIt = 0, kExecuteIt = 88 };

class Corrections {
 public:
  virtual ~Corrections() = default;

  virtual int block_entry(const char* purpose, const char* caller) = 0;
  // Opens the argument screen; it ends the innermost wait with an ArgumentReply or an error.
  virtual int arg_entry(pcd& record, int mode, const char* tag) = 0;
  // Takes the screen down when that wait has ended without its answer.
  virtual void close_arguments() = 0;
  // The loops of runs that return to learning.
  virtual void a_entry(RunRequest& request) = 0;
  virtual void a_loop(RunRequest& request) = 0;
};
Corrections& the_corrections();  // defined in each program's wiring.cpp

}  // namespace qt7
