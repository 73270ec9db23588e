#include "qt7/measure/scan/scan_program.h"

#include <algorithm>
#include <string>
#include <utility>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/text/text.h"
#include "qt7/foundation/text/whole_numbers.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/interpreter/run/exec_pass.h"
#include "qt7/interpreter/run/program_levels.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/last_scans.h"
#include "qt7/interpreter/scan/scan_commands.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/pass1.h"
#include "qt7/interpreter/text/write_text.h"
#include "qt7/interpreter/values/argument_values.h"
#include "qt7/interpreter/values/value_ext_numeric.h"
#include "qt7/ipc/messages/server_message.h"
#include "qt7/measure/features/datum_point.h"
#include "qt7/measure/features/feature_start.h"
#include "qt7/measure/machine.h"
#include "qt7/measure/scan/scanning_commands.h"
#include "qt7/store/argument_units.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/number_rows.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/features/unmeasured.h"
#include "qt7/store/program/placement.h"
#include "qt7/store/program/program_calls.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {
namespace {

enum ProfileType { kProfile = 0, kSurface = 1 };

int refuse_label(Co& co, int error) { return co.LabelStatus = static_cast<int16_t>(error); }

int full_scan_name(int rule, std::string_view name, std::string& full_name) {
  std::string path;
  const int found = ExpandScanName(rule, name, full_name, path);
  return found < 0 ? found : 0;
}

// Opening

// Without a label the measured scan is called like its nominal.
int name_actual(Co& co, std::string_view nominal, std::string& actual) {
  std::string name = co.Label.empty() ? upper(GetElementName(nominal)) : co.Label.str();
  int error = fix_feature_name(name);
  if (error == 0) error = full_scan_name(kNextActual, name, actual);
  return error ? refuse_label(co, error) : 0;
}

// In learn mode it is only looked for: one that can't be opened is about to be learned anew.
int open_nominal(Co& co, const std::string& nominal, const std::string& actual) {
  Co call = co;
  for (int i = co.num_args_act; i > 1; --i) call.ar[i] = co.ar[i - 1];
  call.ar[0].arg = nominal;
  call.ar[1].arg = actual;
  ++call.num_args_act;
  const int error = GetSubRTL(call);
  return error && learning() ? as_warning(kErrNoProgram) : error;
}

// SCAN/PROFILE and SCAN/SURFACE
int N_13101(Co& co, int) {
  const bool in_plane = co.comm_opt_num == op::kScanProfile;
  ResetMDP();
  std::string nominal, actual;
  int closed = 0;
  if (const int error = full_scan_name(kNominalName, co.ar[0].arg, nominal))
    return set_status(co, 0, error);
  if (in_plane) {
    if (const int error = read_reference_plane(co, 1)) return error;
    if (const int error = GetIntNull(co, 2, 0, closed)) return error;
  }
  if (const int error = name_actual(co, nominal, actual)) return error;
  if (nominal == actual) return kErrSameScanName;

  const int level = SubLevel;
  const int result = open_nominal(co, nominal, actual);
  if (result && !learning()) return result;
  ScanInfo = {};
  ScanInfo.nominal_name = nominal;
  ScanInfo.actual_name = actual;
  if (!learning()) note_unmeasured(Measurement::kScan, GetElementName(actual));
  ScanInfo.coordinates_outside = present_coordinates();
  ScanInfo.nominal_level = SubLevel != level ? SubLevel : 0;
  if (in_plane) {
    SaveScanPROF(co, kProfile, closed, 0, kScanProfileRecord, &Misc.refpl);
    UpdatePlane();
  } else {
    SaveScanPROF(co, kSurface, 0, -1, kScanProfileRecord2, nullptr);
  }
  ExecFeatToDelete();
  InitFeatToDelete(true);
  the_measure_display().UpdateMeasureScan(co);
  return result;
}

int learn_nominal(Co& co) {
  std::string name;
  if (const int error = full_scan_name(kNominalName, co.Label, name))
    return refuse_label(co, error);
  if (ScanInfo.nominal_name != name) return refuse_label(co, kErrOtherName);
  co.Label = name;
  return start_called_program(co);
}

bool writes_actual() {
  const bool asked_for = std::exchange(CreateACTInLearn(), false);
  const int mode = cv()->LearnMode;
  if (learning()) return false;
  return (XdvPassthru & kExecuteProgram) || mode == kAppendMode ||
         (mode == kExecuteMode && asked_for);
}

// It lies one level above the nominal, which stays the current program.
int open_actual(const Co& co) {
  Co start = co;
  start.Label = ScanInfo.actual_name.view();
  const int lines = TotalLines(false);
  if (const int error = LearnSubRTL(start, kExecuteMode)) return error;
  scan_actual_opened(SubLevel);
  SetPathNamesRTL(--SubLevel);
  ResetTotalLines(lines);
  return 0;
}

// SCAN/START
int N_13201(Co& co, int) {
  PointsRequested = 0;
  if (const int error = ResetPB()) return error;
  OverridePrehit = 0;
  forget_scanning();
  if (ScanInfo.nominal_name.empty() || (!learning() && !IsSCANNominalActive()))
    return SOSErrorCmdRTL(cmd::kScan, op::kScanProfile, kErrScanNotOpened, 98);
  if (learning()) {
    if (IsSCANNominalActive())
      return SOSErrorCmdRTL(cmd::kScan, op::kScanStart, kErrSecondStart, 97);
    if (const int error = learn_nominal(co)) return error;
  }
  ScanInfo.nominal_level = SubLevel;
  scan_actual_opened(0);
  if (const int error = OpenSetPoint(QT7MakeTempName("BUFF", "SC"), 0, kScanFile)) return error;
  if (learning())
    if (const int error = AppendScanLEARN()) return error;
  if (const int error = BackupScan(kActualBackup, ScanInfo.actual_name)) return error;
  return writes_actual() ? open_actual(co) : 0;
}

// Closing

int close_actual(bool keep) {
  SetPathNamesRTL(SubLevel = ScanInfo.actual_level);
  const int written = keep ? BuildAscii() : 0;
  const int closed = CloseAllRTL();
  SetPathNamesRTL(SubLevel = ScanInfo.nominal_level);
  scan_actual_opened(0);
  return written ? written : closed;
}

// The level is left even when its text can't be written; the old text then stays.
int close_nominal(bool write_text) {
  const int level = SubLevel, run_mode = cv()->LearnMode;
  const int result = CloseSub(write_text ? kWriteLevelText : kDropLevelText);
  if (SubLevel == level) (void)CloseSub(kDropLevelText);
  if (run_mode == kAppendMode && cv()->LearnMode == kExecuteMode) cv()->LearnMode = kAppendMode;
  return result;
}

int note_finished_scan(bool measured) {
  const std::string_view name = measured ? ScanInfo.actual_name : ScanInfo.nominal_name;
  if (const int error = CreateScanFeature(ScanFile.kind, upper(GetElementName(name)))) return error;
  note_measured(Measurement::kScan, GetElementName(ScanInfo.actual_name));
  last_scans.Cnt_Lastinp = ScanInfo.nominal_name.view();
  if (!measured) return CreateDummyActual(ScanInfo.actual_name, "");
  last_scans.Cnt_Lastout = name;
  return 0;
}

void forget_scan() {
  if (ScanInfo.has_own_unit) cv()->inch = ScanInfo.coordinates_outside.inch;
  ScanInfo = {};
  (void)EndScanCommand();
  DeleteAppendBuffer();
  DropSetPoint();
  ToggleFeatToDelete(false);
}

// SCAN/END. The recovery from an error calls it too, to give a scan up: then nothing is written.
int N_13202(Co& co, int) {
  if (const int error = CheckScanNomLogic()) return error;
  if (const int error = CanWeEndSubRTL(co.comm_opt_num)) return error;
  const bool complete = ScanSyncErr == 0, measured = IsSCANActualActive();
  if (complete)
    if (const int error = learning() ? WriteNSetPoint(0) : SyncSCAN()) return error;

  int error = measured ? close_actual(complete) : 0;
  const int closed = close_nominal(complete && !measured);
  if (error == 0) error = NotErrors(closed);
  if (error == 0 && complete) error = note_finished_scan(measured);
  if (complete)
    forget_scan_backups();
  else
    put_back(ScanInfo.coordinates_outside);
  forget_scan();
  return error ? error : closed;
}

// The lines that describe a scan

int only_stored(Co&, int) { return 0; }

// SCAN/SETUP: the points that follow are in its unit, whichever the calling program uses.
int N_13203(Co& co, int) {
  if (!given(co, 0) || co.ar[0].u.i == cv()->inch) return 0;
  ScanInfo.has_own_unit = true;
  cv()->inch = co.ar[0].u.i;
  return 0;
}

// SCAN/INTERRUPT
int N_13204(Co& co, int) {
  return CheckMDP(co.comm_opt_num, true, kForCommand, ScanInfo.nominal_name);
}

// SCAN/REFERENCE: a grid has counts where others have a position.
int N_13207(Co& co, int) {
  constexpr int kGrid = 1;
  if (!given(co, 1) || co.ar[1].u.i != kGrid) return 0;
  Co whole = co;
  for (const int slot : {2, 3})
    if (given(co, slot)) whole.ar[slot].arg = std::to_string(cut_number(co.ar[slot].u.d));
  return ReplaceCoSOS(whole, kReplaceLearned | kReplaceMeasured);
}

// SCAN/DIAMETER: the nominal's points are centres of this ball, the actual's those of ours.
int N_13208(Co& co, int) {
  double diameter = 0;
  if (const int error = GetNewUnits(co, 0, kLength, {&diameter, 1}))
    return set_status(co, 0, error);
  ScanInfo.nominal_diameter = diameter;
  return ReplaceCoSOS(tip_diameter_command(), kReplaceLearned | kReplaceMeasured);
}

}  // namespace

int CreateScanFeature(int32_t kind, std::string_view name) {
  const bool whole_scan = ScanSimilarIds(kScanProfileRecord, kind);
  if (whole_scan) {
    BuildFeature(name, CurFeat);
    std::copy_n(ScanFile.feature.xyz, 3, CurFeat.xyz);
    std::copy_n(ScanFile.feature.ijk, 3, CurFeat.ijk);
    CurFeat.refplane = ScanFile.feature.name.view();
    CurFeat.comm_opt_num = ScanFile.code;
  }
  const int before = whole_scan ? 0 : OldPointsInFile;
  int error = PutNumericAXIS_(kind, number::scan_points, PointsInFile - before, CurFeat);
  if (!error && !whole_scan) error = PutNumericAXIS_(kind, number::scan_first, before + 1, CurFeat);
  if (!error && !whole_scan)
    error = PutNumericAXIS_(kind, number::scan_total, PointsInFile, CurFeat);
  CurFeat.name = name;
  return error ? error : UpdateFeatureFile(CurFeat);
}

void register_scan_handlers() {
  static constexpr HandlerRow kRows[] = {
      {op::kScanProfile, N_13101},       {op::kScanSurface, N_13101},
      {op::kScanStart, N_13201},         {op::kScanEnd, N_13202},
      {op::kScanSetup, N_13203},         {op::kScanInterrupt, N_13204},
      {op::kScanTolerance, only_stored}, {op::kScanPoint, only_stored},
      {op::kScanReference, N_13207},     {op::kScanDiameter, N_13208}};
  add_handlers(kRows);
  register_scanning_handlers();
}

}  // namespace qt7
