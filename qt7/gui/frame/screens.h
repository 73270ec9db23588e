// The screens that the frame opens and closes.
#pragma once

namespace qt7 {

class Screens {
 public:
  virtual ~Screens() = default;

  // Those of the modes, which the main loop starts.
  virtual void x_entry() = 0;
  virtual void learn_entry() = 0;
  virtual void append_entry() = 0;
  virtual void edit_program() = 0;
  // A running program ends in order; false when none runs.
  virtual bool terminate_run() = 0;
  virtual bool execute_run_active() = 0;
  virtual int ExecRun(int result) = 0;
};
Screens& the_screens();  // defined in each program's wiring.cpp

}  // namespace qt7
