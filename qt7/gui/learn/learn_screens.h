// The screens on which commands are learned.
#pragma once
#include <cstdint>
#include <span>
#include <string>

#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

// The screen or run with which an accepted command goes on.
enum class NextStep {
  kNone,
  kAcquisition,      // arg_acq
  kAutomatic,        // auto_entry
  kScan,             // scan_entry
  kMeasure,          // meas_before and meas_after
  kResults,          // res_before and res_after
  kMove,             // move_entry
  kExecution,        // arg_execute
  kEndOfSubroutine,  // arg_eos
};

class LearnScreens {
 public:
  virtual ~LearnScreens() = default;

  // Fills the record from the screen's fields; 1: nothing more to run.
  virtual int pcd_fdget(pcd& record) = 0;
  virtual void MsgeWarningPCD(const char* title, const pcd& record, int code) = 0;
  virtual void AutoWait(const pcd& record, bool on) = 0;
  virtual void arg_repeat() = 0;
  virtual void arg_popdown() = 0;
  virtual bool arg_scanerr() = 0;  // whether the recovery of scans has dealt with the failure

  // These open a screen: 1, or an error. arg_manage shows the record of AR.
  virtual int arg_manage(bool with_errors) = 0;
  virtual int pal_activate(int command, int32_t option) = 0;  // option 0: the whole command
  virtual int res_entry(pcd& record) = 0;
  virtual int meas_entry(const char* caller) = 0;
  virtual int CN_on() = 0;
  virtual int go_on(NextStep step, pcd& record) = 0;  // 0 done, 1 its screen is up, or an error

  // The measure screen
  virtual int meascmds_hit() = 0;
  virtual int meas_recall_features(std::span<const std::string> names) = 0;
  virtual int GeomPoints(int32_t code) = 0;
  virtual int AutoPoints(int32_t code) = 0;
  virtual void refresh_geometry() = 0;
  virtual void refresh_acquisition() = 0;
  virtual int show_points(ShownPoints kind) = 0;
  virtual void EEtip_set() = 0;
  virtual void EEstatus_set() = 0;
  virtual void meas_IconArrow(int x, int y) = 0;
  virtual std::string PlaneFromUIMeasScreen() = 0;  // empty: it has no such field

  // Scans
  virtual bool IsAcqOk() = 0;
  virtual int GetDoSync() = 0;
  virtual void SetDoSync(int state) = 0;
};
LearnScreens& the_learn_screens();  // defined in each program's wiring.cpp

}  // namespace qt7
