// What the learning and correcting screens answer to the folders below them.
#pragma once
#include "qt7/gui/frame/companions.h"
#include "qt7/gui/learn/learn_screens.h"
#include "qt7/screens/results/results_screen.h"
#include "qt7/screens/run/corrections.h"

namespace qt7 {

class LearnWindows : public NoLearnScreens {
 public:
  // The argument screen and the palette

  // The measure screen

  // The results screen
  int res_entry(pcd& record) override { return qt7::res_entry(record); }

  // Scans
};

class CorrectionWindows : public NoCorrections {
 public:
  // Stepping and appending

  // Blocks

  // Arguments
};

class CompanionWindows : public NoCompanions {
 public:
  // The palette

  // Blocks
};

}  // namespace qt7
