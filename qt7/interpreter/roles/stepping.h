// Who decides at the stops of a stepped run.
#pragma once
#include <string_view>

#include "qt7/store/records.h"

namespace qt7 {

class Stepping {
 public:
  virtual ~Stepping() = default;

  // The choice for the command.
  virtual int xstep_up(const char* caller, const Co& co, std::string_view next) = 0;
  virtual void STEP_resetUI(const char* caller) = 0;
  virtual void STEP_toggle(const char* caller, int mode) = 0;
  virtual void arg_SkipArgScreen(const char* caller) = 0;
};
Stepping& the_stepping();  // defined in each program's wiring.cpp

}  // namespace qt7
