// How the machine stood and measured when a command was learned, so that going back to the command
// can bring that back; and whether a command measures by hand or under computer control.
#pragma once
#include <string>

#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

enum MachineStateChange : int32_t {
  kAskedChange = 0x1,  // set beside kTipChange and kTableChange
  kTipChange = 0x2,    // file, name or wrist angles
  kTableChange = 0x10,
  kStandardPlaneChange = 0x20,
  kReferencePlaneChange = 0x40,
  kSilentChange = 0x80,  // tip data, measuring system, kind of measuring, qualification
  kProbeTypeChange = 0x100
};

struct MachineStateRec {
  int16_t in_use = 0;  // not 0: neither saved over, compared nor restored
  int16_t unused1 = 0;
  int32_t changed = 0;  // MachineStateChange
  TipBlock tip = {};
  double table_angle = 0;
  int32_t standard_plane = 0;
  int32_t unused2 = 0;
  FeatureRec refpl;
  int32_t msystem = 0;
  uint8_t autostate = 0, manordcc = 0;
  uint8_t unused3[2] = {};
  uint8_t QualSetup[160] = {};
};
static_assert(sizeof(MachineStateRec) == 1256 && offsetof(MachineStateRec, tip) == 8 &&
              offsetof(MachineStateRec, table_angle) == 672 &&
              offsetof(MachineStateRec, refpl) == 688 &&
              offsetof(MachineStateRec, msystem) == 1088 &&
              offsetof(MachineStateRec, QualSetup) == 1096);

bool SaveNewState(MachineStateRec* state);  // brings it up to date; whether something had changed
// What differs from the current state, as bits and as lines for the operator.
int CheckOldState(MachineStateRec* state, std::string& differences);
// Without moves the changes that need one stay for a later call.
int RestoreOldState(MachineStateRec* state, bool move);

// Work plane, 2-D or 3-D, and who takes the hits.
void restore_settings(const MachineStateRec& state);

// Wrist, table and kind of probe are as they were then.
bool stands_as_in(const MachineStateRec& state);

// The tip, with its qualification and its wrist, and the table are as they were then.
bool has_tip_and_table_of(const MachineStateRec& state);

bool WriteManual();            // a command is learned as a manual one
bool AutoState(int32_t code);  // measuring under computer control is in force; any code
bool AutoExec();
bool DoAManualCmd();        // the current automatic command must be measured by hand
bool MustFakeDCCInLearn();  // moves are simulated, because the machine can't make them
bool ArgState(int flags, int argument_record);  // the argument is in force

enum RecoveryFlag { kKeepController = 1 };  // its waiting commands aren't dropped
int StartErrorRecovery(int flags);
void give_up_feature();  // ends a qualification and a file of hits that wait for their DONE

}  // namespace qt7
