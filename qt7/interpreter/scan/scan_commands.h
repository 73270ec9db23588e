// What a scan records: learned points go into the append buffer and so into the scan program,
// measured ones into the program of the actual scan.
#pragma once
#include <cstdint>
#include <string_view>

#include "qt7/foundation/option_codes.h"
#include "qt7/ipc/segments/machine_records.h"
#include "qt7/store/records.h"

namespace qt7 {

extern Co ScanCommand;             // in progress; code op::kScanNone: none
extern int OldPointsInFile;        // PointsInFile when it started
int64_t scan_command_in_actual();  // position of its own record there, -1 for none

// An empty buffer name leaves the append buffer as it is.
int StartScanCommand(const Co& co, std::string_view buffer_name);
int EndScanCommand();
int Check2StartScanCommand(const Co& co);  // for the first of some manual points
bool ScanAssocWithDONE();                  // the command in progress is completed by DONE/

// Where a command goes.
enum ScanTarget : int {
  kDeleteLearned = 0x1,
  kDeleteMeasured = 0x2,
  kReplaceLearned = 0x4,
  kReplaceMeasured = 0x8,
  kAppendLearned = 0x10,
  kAppendMeasured = 0x20,
  kForceMeasured = 0x40,  // also while hits are waiting
  kKeepReplaced = 0x80
};
inline constexpr int kMustSynchronise = 3;  // AppendCoSOS: first call SyncSCAN, then try again
int AppendCoSOS(const Co& co, int targets);
int DeleteCoSOS(const Co& co, int targets);
int ReplaceCoSOS(const Co& co, int targets);

// Records a hit as a command with one of the codes above. 1: no scan program is open, the hit
// belongs into the hit buffer; 2: go on; else an error. skip -1: the scan points that follow in the
// program are those of an earlier run and are passed over.
inline constexpr int kNoScanOpen = 1, kHitTaken = 2;
int AppendScanPoint(std::string_view caller, const SetPoint& hit, int32_t code, int targets,
                    int skip);

Co tip_diameter_command();  // SCAN/DIAMETER for the tip in use
int AppendScanLEARN();      // the commands that a learned scan begins with
int ScanDiameter();         // the probe that scans, when it has changed

int SyncSCAN();  // takes the hits that the machine still owes, into the actual

// See ScanRecorder.
int append_buffered_hit(const SetPoint& hit, int32_t code, bool new_line);
int ScanBufferCommand(bool open);

}  // namespace qt7
