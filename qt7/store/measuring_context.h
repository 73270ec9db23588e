// What the measuring commands have in hand: work plane, start values, and how they measure.
#pragma once
#include "qt7/store/records.h"

namespace qt7 {

struct MeasuringContext {
  FeatureRec refpl;         // the reference plane
  FeatureRec seed;          // start values of the iterative fits; id 0x800: the centre is given
  int32_t msystem = 0;      // 0: 2-D, features are projected into the reference plane; else 3-D
  uint8_t formplot = 0;     // fits prepare form plot data too
  uint8_t flatness = 0;     // plane fits compute the flatness too
  int32_t minpts = 0;       // least number of hits of the current feature; -1: hits were kept
  uint8_t resetpb = 1;      // starting a feature clears the hit buffer
  uint8_t donepending = 0;  // a started command waits for DONE/
  uint8_t autostate = 0;    // measuring under computer control is switched on
  uint8_t manordcc = 0;     // 0 manual
  uint8_t autoexec = 0;
  uint8_t npkind = 0;      // north pole: 0 none, 1 sphere pole, 2 line direction, 3 plane side
  double nppoint[3] = {};  // the north-pole point, machine coordinates
  FixedText<25> level;     // name of the part alignment's levelling feature
};

extern MeasuringContext Misc;
extern int16_t WhichDiam;    // diameter that the hits are compensated with: 0 ball, 1 shaft
extern int OverridePrehit;   // the prehit distance is given by the command
extern int MeasurePtsTaken;  // hits taken for the current feature

}  // namespace qt7
