// The measured datum point: it tells from which side a hit that was taken by hand touched the part.
// And the reference plane, in which features are measured.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

enum DatumPointState : int {
  kNoDatum = 0,
  kTouchedDatum = 1,
  kInnerCentre = 2,
  kOuterCentre = 4,
  kUnusedDatum = 8,  // beside kTouchedDatum: no measured point has taken its direction from it yet
};
inline constexpr int MDP_STATE_mask = 7;

int StateMDP();  // DatumPointState
void SaveMDP(int selector, const double centre[3]);
void SavePointMDP(const double point[3]);
void SaveAndResetMDP(double point[3]);
void SaveAllMDP(int& state, double point[3]);
void RestoreAllMDP(int state, const double point[3]);
void ResetMDP();

// Gives a hit its probing direction and forgets the datum point. Null: the first real hit of the
// hit buffer.
int AdjustMDP(std::string_view caller, SetPoint* hit);
// A touched datum point directs one measured point. in_part: both are in part coordinates.
int AdjustMEASUREMDP(std::string_view caller, bool in_part, const double point[3],
                     double direction[3]);

// Why the operator may be asked for a datum point.
enum DatumPlace : int {
  kForCommand = 0,  // a recall, a scan or a qualification
  kScreenOpens = 3,
  kAfterLearnedHits = 4
};
bool WillPromptForMDP(int32_t code, bool force, int place);
int CheckMDP(int32_t code, bool force, int place, std::string_view text = {});
int RecallForMDP(int32_t code, SetPoint& hit, std::string_view name);

int UpdateRefplane(std::string_view plane);  // the reference plane gets another name
void UpdatePlane();                          // the standard plane follows the reference plane
void UpdateRefPlaneFromFeature(std::string_view feature);
// The nominal value that the automatic command being learned has for an axis of the report.
bool GetAutoFeatArg(int axis, double& value);

}  // namespace qt7
