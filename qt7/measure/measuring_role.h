// The measuring commands, as the folders below them see them.
#pragma once
#include <string_view>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/nominal_points.h"
#include "qt7/interpreter/scan/set_point_commands.h"
#include "qt7/measure/align321/state.h"
#include "qt7/measure/construct.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_commands.h"
#include "qt7/measure/features/feature_done.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/learning/fill_arguments.h"
#include "qt7/measure/machine_state.h"
#include "qt7/measure/qualification.h"
#include "qt7/measure/temperature.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {

class MeasuringCommands : public Measuring {
 public:
  void close_program() override {
    abandon_qualification();
    FreeNom321();
    FreeMisc321();
    ResetTempComp();
  }
  void begin_program() override { qt7::begin_program(); }
  void end_program() override { end_with_program(); }
  void begin_feature() override {
    note_measuring();
    if (qualification_is_open()) abandon_qualification();
  }
  void UpdatePlane() override { qt7::UpdatePlane(); }
  int StartErrorRecovery(int flags) override { return qt7::StartErrorRecovery(flags); }
  bool FakeDCCInLearn() override { return MustFakeDCCInLearn(); }
  bool ForceDccIn321() override { return qt7::ForceDccIn321(); }
  bool ArgState(int flags, int argument_record) override {
    return qt7::ArgState(flags, argument_record);
  }
  int CheckAutoCo(Co& co, int& still_empty, int) override {
    return qt7::CheckAutoCo(co, still_empty);
  }
  void ResetMDP() override { qt7::ResetMDP(); }
  int AdjustMDP(SetPoint& hit) override { return qt7::AdjustMDP("Flush1SetPoint", &hit); }
  int RecallForMDP(SetPoint& hit, std::string_view file) override {
    return qt7::RecallForMDP(op::kRecallBuffer, hit, file);
  }
  int AdjustMEASUREMDP(double xyzijk[6]) override { return direct_learned_point(xyzijk); }
  int CompensateHit(SetPoint& hit) override { return compensate_hit(hit); }
  void SetProbeCompInfo(FeatureRec& feature, const SetPoint& hit, bool compensated) override {
    remember_compensation(feature, hit, compensated);
  }
};

}  // namespace qt7
