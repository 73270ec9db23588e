// What the folders below them need of the measuring commands.
#pragma once
#include <string_view>

#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/store/records.h"

namespace qt7 {

class Measuring {
 public:
  virtual ~Measuring() = default;

  // A program and its files are closed.
  virtual void close_program() = 0;
  // The data of the last program are gone.
  virtual void begin_program() = 0;
  // It has run to its end.
  virtual void end_program() = 0;
  // A measuring command comes next, whether or not the one before it got its DONE/.
  virtual void begin_feature() = 0;
  // The reference plane has another name.
  virtual void UpdatePlane() = 0;
  virtual int StartErrorRecovery(int flags) = 0;
  virtual bool FakeDCCInLearn() = 0;
  // A 3-2-1 alignment is being made, which moves the machine itself.
  virtual bool ForceDccIn321() = 0;
  // The argument is in force.
  virtual bool ArgState(int flags, int argument_record) = 0;
  // Whether an automatic command may be learned with this many arguments left to the operator.
  virtual int CheckAutoCo(Co& co, int& learn_nulls, int flags) = 0;

  // The measured datum point, and hits that are read from a file or pass through the buffer.
  virtual void ResetMDP() = 0;
  virtual int AdjustMDP(SetPoint& hit) = 0;
  virtual int RecallForMDP(SetPoint& hit, std::string_view file) = 0;
  // The point stands in part coordinates and the operator's unit.
  virtual int AdjustMEASUREMDP(double xyzijk[6]) = 0;
  virtual int CompensateHit(SetPoint& hit) = 0;
  virtual void SetProbeCompInfo(FeatureRec& feature, const SetPoint& hit, bool compensated) = 0;
};
Measuring& the_measuring();  // defined in each program's wiring.cpp

}  // namespace qt7
