// The two work areas of the measure screen: one for features, one for the points of a scan. The
// screen owns their widgets, runs their actions one at a time, and brings them the jog box's keys.
#pragma once
#include <cstdint>

#include "qt7/gui/learn/learned_commands.h"

namespace qt7 {

// Places in either toolbar; the last two are keys of the jog box.
enum MeasureButton : uint32_t {
  kMeasEsc = 1,
  kMeasHelp = 2,
  kMeasReset = 4,
  kMeasClear = 8,
  kMeasTip = 16,      // SCAN_1
  kMeasHit = 32,      // SCAN_2
  kMeasMove = 64,     // SCAN_3
  kMeasRecall = 128,  // SCAN_4
  kMeasSubs = 256,    // SCAN_5
  kMeasOk = 512,
  kMeasPrintKey = 1024,
  kMeasTouch = 2048
};

struct WorkArea {
  void (*chosen)();      // for a command, before its screen comes up
  void (*dispManage)();  // shows the buttons that the command has
  int (*dispTaken)();    // shows the count, and the buttons that follow from it
  void (*esc)();
  void (*reset)();
  void (*clear)();
  void (*hit)();        // the position becomes a hit
  void (*ok)();         // the DONE key too
  void (*printresp)();  // the print key
  void (*measresp)();   // the probe has touched: the hit is in the buffer already
  void (*left)();       // the command's frame goes, or the sitting ends, while the screen is up
};
void set_acquisition_area(const WorkArea&);  // before the program starts

// Of the work area that D1 needs.
void show_measure_button(MeasureButton, bool on);  // unless a macro has switched it off
void show_hits_taken(int hits);
void geom_InitProbeComp();

// Actions that both work areas have. For a hit at the position read last:
int learn_position_hit(LearnAction action);
void meas_printresp();  // under computer control a move to the position is learned
void meas_clear();      // the last hit goes

}  // namespace qt7
