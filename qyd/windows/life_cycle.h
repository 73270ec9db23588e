// The shell from its start to the end of the system.
#pragma once
#include "qt7/gui/toolkit/plain_program.h"

namespace qt7::qyd {

int run_shell(int argc, char** argv);  // the exit status

// When the display or the toolkit fails, the system is still taken down in order.
class ShellHost : public PlainHost {
 public:
  void end_without_display() override;

 protected:
  void leave() override;
};

}  // namespace qt7::qyd
