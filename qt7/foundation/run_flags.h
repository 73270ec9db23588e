// The bits of the two words that say how the measuring program was started and what a run may do.
#pragma once
#include <cstdint>

namespace qt7 {

enum StartOption : int32_t {  // of XdvName
  kNoController = 0x2,
  kStandsAlone = 0x800,  // its window stays between runs, and it sends no status messages
  kStartedByMacro = 0x1000,
  kLearnWithoutController = 0x2000
};

enum ProcessPart : int32_t {  // of XdvRun
  kMayExecute = 0x2,
  kAppendToPart = 0x4,
  kStepMode = 0x8,
  kMayRecover = 0x800,
  kInspectMode = 0x1000
};

}  // namespace qt7
