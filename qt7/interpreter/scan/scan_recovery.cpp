#include "qt7/interpreter/scan/scan_recovery.h"

#include <algorithm>
#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/language/option_bits.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/link/controller_request.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/measuring.h"

namespace qt7 {

int ScanSyncErr = 0;

namespace {

constexpr int kScanWord = 38;

bool is_point(int32_t code) { return code == op::kMeasure || code == op::kManualHits; }

// Behind the points that the scan command in progress has taken, and behind what the machine has
// done after them.
int pass_taken_points(const Co& failed) {
  if (const int error = SetPosRTL(kCommandSection, ScanCommand.CommOffset)) return error;
  Co co;
  if (!is_point(ScanCommand.comm_opt_num)) ReadCoRTL(co);
  for (int left = PointsInFile - OldPointsInFile; left > 0 && ReadCoRTL(co);) {
    if (co.comm_opt_num == op::kMeasure) --left;
    if (co.comm_opt_num == op::kManualHits) left -= parse_integer(co.ar[0].arg).value_or(left);
    if (co.comm_opt_num == op::kDone) return SetPosRTL(kCommandSection, co.CommOffset);
  }
  int64_t behind = 0;
  if (const int error = GetPosRTL(kCommandSection, false, behind)) return error;
  while (ReadCoRTL(co)) {
    if (co.CommOffset == failed.CommOffset) return SetPosRTL(kCommandSection, co.CommOffset);
    if (is_point(co.comm_opt_num) || co.comm_opt_num == op::kDone) break;
  }
  if (const int error = ReadErrorRTL()) return error;
  return SetPosRTL(kCommandSection, behind);
}

// The hits taken so far are kept, and reading goes on behind the points that they are.
int DoSM_sync(const Co& failed) {
  const bool requested = PointsRequested != 0;
  if (const int error = drop_awaited_hits()) return error;
  const bool before_points =
      failed.CommOffset < ScanCommand.CommOffset && PointsInFile == OldPointsInFile;
  if (!requested || before_points) return SetPosRTL(kCommandSection, failed.CommOffset);
  return pass_taken_points(failed);
}

int end_scan_program(int choice) {
  Co end;
  InitQT7Co(end, kScanWord, op::kScanEnd, 0);
  const Handler handler = FindFunc(end);
  if (!handler) return kErrNoHandler;
  ScanSyncErr = choice;
  const int result = handler(end, 0);
  ScanSyncErr = 0;
  return result;
}

// Takes back what the actual got from there on.
int cut_actual(int64_t start) {
  if (!IsSCANActualActive() || start < 0) return 0;
  const int level = SubLevel;
  SubLevel = ScanInfo.actual_level;
  int64_t position = start;
  const int result = TruncCoRTL(position);
  SubLevel = level;
  scan_actual_opened(ScanInfo.actual_level);
  return result;
}

// The program had run ahead of the machine, and copies these commands when it comes to them again.
int take_back_copies(const Co& from) {
  const auto newest = std::ranges::find(ScanInfo.copied.rbegin(), ScanInfo.copied.rend(),
                                        from.CommOffset, &ScanInfoRecord::Copy::original);
  return newest == ScanInfo.copied.rend() ? 0 : cut_actual(newest->copy);
}

bool is_move(const Co& co) {
  constexpr int kMoves = option_bit::kMoves | option_bit::kTurnsWrist | option_bit::kTurnsTable;
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return option && (option->flags & kMoves);
}

// A scanning command that failed by itself finds the choice when it runs again, and resumes. No way
// is left out on which the probe comes to the next point.
int go_on(Co& co, int choice) {
  if (!ReadCoRTL(co)) return ReadErrorRTL();
  if (co.comm_opt_num >= op::kScanManual && co.comm_opt_num <= op::kScanLine2) return 0;
  ScanSyncErr = 0;
  if (const int error = take_back_copies(co)) return error;
  const bool passes =
      is_point(co.comm_opt_num) || !(is_move(co) || co.comm_opt_num == op::kScanEnd);
  if (choice == kNextCommand && passes) ReadCoRTL(co);
  return ReadErrorRTL();
}

int next_done(Co& co) {
  ScanSyncErr = 0;
  if (const int error = GetPosRTL(kCommandSection, false, co.CommOffset)) return error;
  co.comm_opt_num = 0;
  return FindNextCoRTL(co, op::kDone);
}

int restart_scan(const Co& scan) {
  const int64_t actual_start = scan_command_in_actual();
  int result = SetPosRTL(kCommandSection, scan.CommOffset);
  const int ended = EndScanCommand();
  if (result == 0) result = ended;
  if (result == 0) result = cut_actual(actual_start);
  return result;
}

int restart_profile(Co& co) {
  int result = EndScanCommand();
  put_back(ScanInfo.coordinates_outside);
  int64_t old_position = 0;
  const int rewound = RewindCoRTL(old_position);
  co.CommOffset = 0;
  if (result == 0) result = rewound;
  if (!IsSCANActualActive()) return result;
  const int level = SubLevel;
  SubLevel = ScanInfo.actual_level;
  close_program_files();
  SubLevel = level;
  scan_actual_opened(0);
  CreateACTInLearn() = true;  // the program opens it again
  const int deleted = DeleteActual();
  const int restored = RestoreScan(kActualBackup);
  return result ? result : deleted ? deleted : restored;
}

int abort_profile(int choice, bool executed) {
  const std::string actual = ScanInfo.actual_name.str();
  if (executed) last_scans.Cnt_Lastout = actual;  // not the one before it
  int result = EndScanCommand();
  const int ended = NotErrors(end_scan_program(choice));
  if (result == 0) result = ended;
  const int first = executed ? delete_scan_program(actual) : RestoreScan(kNominalBackup);
  const int second = RestoreScan(kActualBackup);
  if (first == 0 && second == 0) forget_scan_backups();
  return result ? result : first ? first : second;
}

int sync_learned(int choice) {
  if (PointsRequested == 0) ResetPB();  // of a touch that failed
  switch (choice) {
    case kRetryCommand:
    case kNextCommand:
      return 0;
    case kEndScan:
      ScanSyncErr = 0;
      return EndScanCommand();
    case kAbortProfile:
    case kRestartProfile:
      return abort_profile(choice, false);
    default:
      return EndScanCommand();
  }
}

int sync_running(Co& co, int choice, bool executed) {
  const Co scan = ScanCommand;
  // Executing, an aborted profile leaves nothing of its hits.
  if (choice == kAbortProfile && executed) return abort_profile(choice, true);
  if (const int error = DoSM_sync(co)) return error;
  switch (choice) {
    case kRetryCommand:
    case kNextCommand:
      return go_on(co, choice);
    case kRestartScan:
      co = scan;
      return restart_scan(scan);
    case kEndScan:
      return next_done(co);
    case kAbortProfile:
      return abort_profile(choice, false);
    case kRestartProfile:
      return restart_profile(co);
    default:
      return 0;
  }
}

// The controller doesn't take up its own scan where that was stopped, and part of a contour isn't
// the contour.
int choices_to_resume() {
  const bool by_controller =
      ScanCommand.comm_opt_num == op::kScanLine2 && gm->co.comm_opt_num == op::kScanLine2;
  return by_controller && PointsInFile > OldPointsInFile ? 0 : kRetryCommand | kNextCommand;
}

}  // namespace

// One that has come and that no command waits for is of a touch that failed.
int drop_awaited_hits() {
  if (const int error = PointsRequested != 0 ? WriteNSetPoint(0) : 0) return error;
  ScanInfo.must_synchronise = false;
  ResetPB();
  PointsRequested = 0;
  return 0;
}

int give_up_scan() {
  ScanSyncErr = kAbortProfile;
  return abort_profile(kAbortProfile, GetScanMode() == SM_EXECUTE);
}

ScanModeKind GetScanMode() {
  if (!IsSCANNominalActive()) return kNotActive;
  if (learning()) return SM_LEARN;
  return XdvPassthru & kExecuteProgram ? SM_EXECUTE : SM_APPEND;
}

int ScanErrRecOptions() {
  ScanSyncErr = 0;
  ScanInfo.must_synchronise = false;
  InitReplacedCo();
  const ScanModeKind mode = GetScanMode();
  if (mode == kNotActive) return 0;
  const OptionRec* option = GetOptId(ScanCommand.comm_opt_num);
  const bool done = option && option->kind_letter == 'D';
  const int others = ~(kRetryCommand | kNextCommand) | choices_to_resume();
  if (mode != SM_LEARN) return (done ? 123 : 99) & others;
  if (done) return (option->flags & option_bit::kMoves ? 127 : 124) & others;
  return kAbortProfile | kRestartProfile | kAbortToArguments;
}

int DoSync(Co& co, int choice) {
  lprintf(trace::kLearn, "DoSync: choice %d, mode %d\n", choice, GetScanMode());
  if (choice == 0) {
    const int error = the_measuring().StartErrorRecovery(0);
    const int aborted = fpxvaltalk(CCDCC_DISABLE);
    return error ? error : aborted;
  }
  const ScanModeKind mode = GetScanMode();
  if (mode == kNotActive) return 0;
  ScanSyncErr = choice;
  return mode == SM_LEARN ? sync_learned(choice) : sync_running(co, choice, mode == SM_EXECUTE);
}

}  // namespace qt7
