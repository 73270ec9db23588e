// The screens on which commands are learned.
#pragma once
#include <cstdint>

#include "qt7/foundation/error_codes.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/pcd.h"

namespace qt7 {

class LearnScreens {
 public:
  virtual ~LearnScreens() = default;

  // Fills the record from the screen's fields; 1: nothing more to run.
  virtual int pcd_fdget(pcd& record) = 0;
  virtual void MsgeWarningPCD(const char* title, const pcd& record, int code) = 0;
  virtual void AutoWait(const pcd& record, bool on) = 0;
  virtual void arg_repeat() = 0;

  // The measure screen
  virtual int GeomPoints(int32_t code) = 0;
  virtual int AutoPoints(int32_t code) = 0;
  virtual void refresh_geometry() = 0;
  virtual void refresh_acquisition() = 0;
  virtual int show_points(ShownPoints kind) = 0;
  virtual void EEtip_set() = 0;
  virtual void EEstatus_set() = 0;
  virtual void meas_IconArrow(int x, int y) = 0;

  // Scans
  virtual bool IsAcqOk() = 0;
  virtual int GetDoSync() = 0;
  virtual void SetDoSync(int state) = 0;
};
LearnScreens& the_learn_screens();  // defined in each program's wiring.cpp

// No screen has fields or shows points.
class NoLearnScreens : public LearnScreens {
 public:
  int pcd_fdget(pcd&) override { return kErrNotOffered; }
  void MsgeWarningPCD(const char*, const pcd&, int) override {}
  void AutoWait(const pcd&, bool) override {}
  void arg_repeat() override {}
  int GeomPoints(int32_t) override { return 0; }
  int AutoPoints(int32_t) override { return 0; }
  void refresh_geometry() override {}
  void refresh_acquisition() override {}
  int show_points(ShownPoints) override { return kOk; }
  void EEtip_set() override {}
  void EEstatus_set() override {}
  void meas_IconArrow(int, int) override {}
  bool IsAcqOk() override { return false; }
  int GetDoSync() override { return 0; }
  void SetDoSync(int) override {}
};

}  // namespace qt7
