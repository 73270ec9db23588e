// The program that this code is part of.
#pragma once
#include <cstdlib>

namespace qt7 {

class Program {
 public:
  virtual ~Program() = default;

  // Ends it in good order; after an internal mistake with status -1.
  virtual void main_exit(int status) = 0;
};
Program& the_program();  // defined in each program's wiring.cpp

// One that has nothing to clear up.
class ConsoleProgram : public Program {
 public:
  void main_exit(int status) override { std::exit(status == 0 ? 0 : 1); }
};

}  // namespace qt7
