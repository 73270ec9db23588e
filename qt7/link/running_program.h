// The part program, as the controller link meets it.
#pragma once

namespace qt7 {

class RunningProgram {
 public:
  virtual ~RunningProgram() = default;

  virtual bool ProgramRuns() = 0;
  // Whether it handles an error itself: kJumped when it does.
  virtual int aerror(const char* caller, int code) = 0;
  // The open serial line of the tool changer; -1: none.
  virtual int tool_changer_port() = 0;
};
RunningProgram& the_running_program();  // defined in each program's wiring.cpp

}  // namespace qt7
