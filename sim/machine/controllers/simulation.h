// A simulated controller as a program: on a pseudo-terminal, by the real clock, with events from a
// script and from standard input.
#pragma once
#include <cstdint>
#include <memory>

#include "sim/machine/controllers/controller.h"

namespace qt7::sim {

struct ControllerKind {
  const char* program;  // its name in messages
  const char* driver;   // its word in the port table
  int32_t rack;         // the tool rack that goes with it, as the settings number it
  std::unique_ptr<Controller> (*make)(Machine& machine);
  bool (*equip_tree)(const Machine& machine) = nullptr;  // with the files that come with it
};

// The whole of main: it prints "ready DEVICE" and runs until it is told to end.
int simulate(const ControllerKind& kind, int argc, char** argv);

}  // namespace qt7::sim
