// The frame without the screens of its modes.
#pragma once

#include "qt7/gui/frame/screens.h"

namespace qt7 {

class NoScreens : public Screens {
 public:
  void x_entry() override {}
  void learn_entry() override {}
  void append_entry() override {}
  void edit_program() override {}
  bool terminate_run() override { return false; }
  bool execute_run_active() override { return false; }
  int ExecRun(int result) override { return result; }
};

}  // namespace qt7
