// Who keeps the commands that are being learned.
#pragma once
#include <string>
#include <string_view>

#include "qt7/store/measuring_context.h"
#include "qt7/store/records.h"

namespace qt7 {

class Learning {
 public:
  virtual ~Learning() = default;

  // The interpreter has generated a command.
  virtual void InsertNomCo(const Co& co, std::string_view line, int command) = 0;
  // A text command that was learned gets the lines that were stored for it.
  virtual void take_learned_text(Co& co) = 0;
  // The work plane that the measure screen shows; without one the reference plane.
  virtual std::string PlaneFromUIMeasScreen() = 0;
};
Learning& the_learning();  // defined in each program's wiring.cpp

// For a program that only executes.
class NoLearning : public Learning {
 public:
  void InsertNomCo(const Co&, std::string_view, int) override {}
  void take_learned_text(Co&) override {}
  std::string PlaneFromUIMeasScreen() override { return Misc.refpl.name.str(); }
};

}  // namespace qt7
