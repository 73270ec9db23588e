// The step screen answers the interpreter's stops.
#pragma once
#include "qt7/gui/macro/argument_request.h"
#include "qt7/interpreter/roles/stepping.h"
#include "qt7/screens/correct/step_screen.h"

namespace qt7 {

class StepWindow : public Stepping {
 public:
  int xstep_up(const char* title, const Co& co, std::string_view next) override {
    return qt7::xstep_up(title, co, next);
  }
  void STEP_resetUI(const char* caller) override { qt7::STEP_resetUI(caller); }
  void STEP_toggle(const char* caller, int how) override { qt7::STEP_toggle(caller, how); }
  void arg_SkipArgScreen(const char* caller) override { qt7::arg_SkipArgScreen(caller); }
};

}  // namespace qt7
