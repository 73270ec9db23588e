#include "qt7/screens/scan/profile_start.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/gui/frame/main_window.h"
#include "qt7/gui/learn/learn_screen.h"
#include "qt7/gui/learn/learned_commands.h"
#include "qt7/gui/learn/ways/place_in_run.h"
#include "qt7/gui/macro/argument_request.h"
#include "qt7/gui/toolkit/events/deferred_calls.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/run/request.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/screens/measure/measure_screen.h"
#include "qt7/screens/run/entries.h"
#include "qt7/screens/scan/acquisition.h"
#include "qt7/screens/scan/scan_questions.h"
#include "qt7/store/features/set_points.h"

namespace qt7 {
namespace {

constexpr char kExecuteProfile = 'X', kAppendToProfile = 'A';
bool has_moved = false;  // the old program's run

// 1: it exists, and has a backup now.
int BackupScanNom(std::string_view name) {
  std::string full_name, path;
  const int found = ExpandScanName(kNominalName, name, full_name, path);
  if (found < 0) return found;
  const int error = BackupScan(kNominalBackup, full_name);
  return error ? error : found;
}

int open_existing(char mode) {
  if (const int error =
          JustWarnings(do_pcd(*D1, kLearnRecord, Interpret::kRun, D1->major, D1->minor)))
    return error;
  Co profile = gm->co;
  return OpenExistingSub(profile, mode == kAppendToProfile);
}

void ProExecStart(char mode) {
  const ProfileRun run = ask_how_to_run();
  if (run == ProfileRun::kEscape) return acq_abort(kErrAborted);
  if (const int error = open_existing(mode)) return acq_error(*D1, error);
  has_moved = run == ProfileRun::kWithMoves;
  const auto entry = has_moved ? executeprofile_entry : noxeqprofile_entry;
  AddCall("proExec", [entry, mode] { entry(mode); });
}

// The old program isn't touched before the new one is complete and takes its place.
void arg_acq_overwrite() {
  if (const int error = arg_acq_learn()) acq_error(*D1, error);
}

void ProExec() {
  switch (ProScreen()) {
    case ProfileChoice::kExecute:
      return ProExecStart(kExecuteProfile);
    case ProfileChoice::kAppend:
      return ProExecStart(kAppendToProfile);
    case ProfileChoice::kOverwrite:
      return arg_acq_overwrite();
    case ProfileChoice::kEscape:
      return acq_abort(kErrAborted);
  }
}

// The hits that the run has left are points of the scan program already.
int count_last_points() {
  (void)EndScanCommand();
  DeleteAppendBuffer();
  return WriteNSetPoint(0);
}

void note_end_of_scan() {
  if (!has_moved) return;
  read_scales();
  note_place_in_run(scales_now());
}

}  // namespace

int arg_acq(pcd& profile) {
  // Running the command moves nothing, and tells what is wrong with it while it can be corrected.
  const LearnAction action{AR.valid ? ValuesFrom::kFields : ValuesFrom::kRecord};
  if (const int error =
          JustWarnings(do_pcd(profile, action, Interpret::kRun, profile.major, profile.minor)))
    return error;
  if (&profile != D1) pcd_cpy(*D1, profile);
  int result = BackupScanNom(ScanInfo.nominal_name);
  if (result == 1) AddCall("ProExec", ProExec);
  if (result == 0) result = arg_acq_learn();
  return result < 0 ? profile.error = static_cast<int16_t>(result) : 1;
}

void ExecAcqNext(int result) {
  if (m_is('X')) m_down("ExecAcqNext");
  note_end_of_scan();
  pcd Dt;
  if (result == 0)
    result = do_pcd(Dt, {ValuesFrom::kMeasured, InBuffer::kNothing, OnScreen::kUpdate},
                    Interpret::kRunAndWrite, cmd::kScan, op::kScanEnd);
  result ? acq_abort(result) : leave_acquisition();
}

void AppendAcqNext(int result) {
  if (m_is('X')) m_down("AppendAcqNext");
  note_end_of_scan();
  if (result == 0) result = count_last_points();
  if (result == 0) result = meas_entry("AppendAcqNext");
  if (result < 0) acq_abort(result);
}

}  // namespace qt7
