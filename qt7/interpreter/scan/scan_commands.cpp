#include "qt7/interpreter/scan/scan_commands.h"

#include <string>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/foundation/text/units.h"
#include "qt7/interpreter/run/count_commands.h"
#include "qt7/interpreter/scan/append_buffer.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/scan/scan_recovery.h"
#include "qt7/interpreter/text/generated_commands.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/controller.h"
#include "qt7/store/features/set_points.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"
#include "qt7/store/program/text_section.h"
#include "qt7/store/roles/measure_display.h"

namespace qt7 {

namespace {

constexpr int kScanWord = 38, kMeasureWord = 23, kMoveWord = 26;  // command numbers
constexpr int kMetricWord = 21, kProfileWord = 109, kOpenWord = 15, kReferenceWord = 442,
              kNoWord = 250, kCompensatedWord = 356;

int64_t start_in_actual = -1;

Co no_command() {
  Co co;
  co.comm_opt_num = op::kScanNone;
  return co;
}

class AtLevel {
 public:
  explicit AtLevel(int level) { SubLevel = level; }
  ~AtLevel() { SubLevel = before_; }
  AtLevel(const AtLevel&) = delete;

 private:
  const int before_ = SubLevel;
};

// The texts of a command, which stay behind when only its record is copied.
struct CommandTexts {
  std::string block;
  std::string quoted[kMaxArguments];
};

bool is_quoted(const Co& co, int slot) { return co.ar[slot].ArgKind == kQuotedArgument; }

int read_texts(const Co& co, CommandTexts& texts) {
  if (co.NumLines > 0)
    if (const int error = ReadTextBufferRTL(co, texts.block)) return error;
  for (int i = 0; i < co.num_args_req; ++i)
    if (is_quoted(co, i))
      if (const int error = ReadTextRTL(co.ar[i].u.position, false, texts.quoted[i])) return error;
  return 0;
}

int write_texts(const CommandTexts& texts, Co& co) {
  if (co.NumLines > 0)
    if (const int error = WriteTextRTL(true, texts.block, co.txt)) return error;
  for (int i = 0; i < co.num_args_req; ++i)
    if (is_quoted(co, i))
      if (const int error = WriteTextRTL(true, texts.quoted[i], co.ar[i].u.position)) return error;
  return 0;
}

int AppendScanActRTL(const Co& co, int targets) {
  if (!(targets & kForceMeasured)) {
    if (co.comm_opt_num == op::kManualHits || co.comm_opt_num == op::kMeasure) {
      ScanInfo.must_synchronise = true;
      return 0;
    }
    if (ScanInfo.must_synchronise) return kMustSynchronise;
  }
  CommandTexts texts;
  if (const int error = read_texts(co, texts)) return error;
  const AtLevel actual(ScanInfo.actual_level);
  Co copy = co;
  if (const int error = write_texts(texts, copy)) return error;
  if (const int error = AppendCoRTL(copy)) return error;
  ScanInfo.actual_position = copy.CommOffset;
  ScanInfo.actual_action = kActualAppended;
  if (targets & kForceMeasured)
    ScanInfo.copied.clear();
  else
    ScanInfo.copied.push_back({co.CommOffset, copy.CommOffset});
  return FlushAllRTL();
}

// The last record is cut off: the one that takes its place may be shorter.
int DeleteScanActRTL() {
  if (ScanInfo.actual_position < 0) return 0;
  const AtLevel actual(ScanInfo.actual_level);
  int64_t end = ScanInfo.actual_position;
  ScanInfo.actual_action = kActualDeleted;
  std::erase_if(ScanInfo.copied, [end](const auto& c) { return c.copy >= end; });
  return TruncCoRTL(end);
}

int note_learned(ScanAction action) {
  if (const int error = CheckScanNomLogic()) return error;
  if (learning()) ScanInfo.learned_action = action;
  return 0;
}

int record(const Co& co) { return AppendCoSOS(co, kAppendLearned); }

int record_diameter() { return record(tip_diameter_command()); }

int record_setup() {
  if (ScanFile.type != 0 && ScanFile.type != 1) return 0;
  Co co;
  InitQT7Co(co, kScanWord, op::kScanSetup, ScanFile.type == 0 ? 3 : 2);
  set_switch_argument(co, 0, kMetricWord, cv()->inch != 0);
  set_switch_argument(co, 1, kProfileWord, ScanFile.type);
  if (ScanFile.type == 0) set_switch_argument(co, 2, kOpenWord, ScanFile.value1);
  return record(co);
}

int record_reference() {
  if (ScanFile.value2 != 0) return 0;
  Co co;
  InitQT7Co(co, kScanWord, op::kScanReference, 8);
  co.ar[0].arg = ScanFile.feature.name.view();
  set_switch_argument(co, 1, kReferenceWord, ScanFile.value2);
  FillxyzijkQT7Co(co, 2, ScanFile.feature.xyz, ScanFile.feature.ijk);
  return record(co);
}

// Commands generated together wait in a buffer of their own.
template <typename... Steps>
int record_in_buffer(std::string_view buffer_name, Steps... steps) {
  int result = StartScanCommand(no_command(), buffer_name);
  ((result = result ? result : steps()), ...);
  const int ended = EndScanCommand();
  return result ? result : ended;
}

int point_command(const SetPoint& hit, int32_t code, Co& co) {
  switch (code) {
    case op::kScanPoint:
      InitQT7Co(co, kScanWord, code, 7);
      set_switch_argument(co, 0, kCompensatedWord, hit.tip_address == -1);
      FillxyzijkQT7Co(co, 1, hit.xyz, hit.ijk);
      return 0;
    case op::kMeasure:
      InitQT7Co(co, kMeasureWord, code, 6);
      break;
    case op::kMoveProbe:
      InitQT7Co(co, kMoveWord, code, 3);
      --PointsInFile;  // no point
      break;
    default:
      return kHitTaken;
  }
  FillxyzijkQT7Co(co, 0, hit.xyz, hit.ijk);
  return 0;
}

}  // namespace

Co ScanCommand = no_command();
int OldPointsInFile = 0;

int64_t scan_command_in_actual() { return start_in_actual; }

int StartScanCommand(const Co& co, std::string_view buffer_name) {
  if (!buffer_name.empty())
    if (const int error = OpenAppendBuffer(buffer_name)) return error;
  ScanCommand = co;
  the_measure_display().UpdateMeasureScan(co);
  OldPointsInFile = PointsInFile;
  start_in_actual = IsSCANActualActive() ? ScanInfo.actual_position : -1;
  return 0;
}

int EndScanCommand() {
  const int result = CloseAppendBuffer();
  if (ScanSyncErr != 0) {
    if (ScanSyncErr != kAbortToArguments) {
      PointsInFile = OldPointsInFile;
      PointsRequested = 0;
    }
    ScanSyncErr = 0;
  }
  ScanCommand.comm_opt_num = op::kScanNone;
  return result;
}

int Check2StartScanCommand(const Co& co) {
  const bool free =
      ScanCommand.comm_opt_num == op::kScanNone || ScanCommand.comm_opt_num == op::kMeasure;
  if (!IsSCANNominalActive() || PointsRequested != 0 || !free) return 0;
  Co points = co;
  points.comm_opt_num = op::kMeasure;
  return StartScanCommand(points, "MANUAL");
}

bool ScanAssocWithDONE() {
  if (!IsSCANNominalActive()) return false;
  const OptionRec* option = GetOptId(ScanCommand.comm_opt_num);
  return option && option->kind_letter == 'D';
}

int AppendCoSOS(const Co& co, int targets) {
  if ((targets & kAppendLearned) && IsSCANNominalActive()) {
    if (const int error = note_learned(kNominalAppended)) return error;
    if (learning())
      if (const int error = WriteAppendBuffer("AppendCoSOS", co)) return error;
  }
  if ((targets & (kAppendMeasured | kForceMeasured)) && IsSCANActualActive())
    return AppendScanActRTL(co, targets);
  return 0;
}

int DeleteCoSOS(const Co&, int targets) {
  if ((targets & kDeleteLearned) && IsSCANNominalActive())
    if (const int error = note_learned(kNominalDeleted)) return error;
  return (targets & kDeleteMeasured) && IsSCANActualActive() ? DeleteScanActRTL() : 0;
}

int ReplaceCoSOS(const Co& co, int targets) {
  if ((targets & kKeepReplaced) && learning()) SaveReplacedCo(co);
  if ((targets & kReplaceLearned) && IsSCANNominalActive()) {
    if (const int error = note_learned(kNominalReplaced)) return error;
    if (learning()) SaveReplacedCo(co);
  }
  if (!(targets & kReplaceMeasured) || !IsSCANActualActive()) return 0;
  const int error = DeleteScanActRTL();
  return error ? error : AppendScanActRTL(co, kAppendMeasured);
}

int AppendScanPoint(std::string_view caller, const SetPoint& hit, int32_t code, int targets,
                    int skip) {
  if (!IsSCANNominalActive()) return kNoScanOpen;
  ++PointsInFile;
  const bool measured = (targets & (kAppendMeasured | kForceMeasured)) && IsSCANActualActive();
  if (!((targets & kAppendLearned) && learning()) && !measured) return kHitTaken;
  Co co;
  if (const int other = point_command(hit, code, co)) return other;
  const int error = AppendCoSOS(co, targets);
  lprintf(trace::kPoints, "%s: scan point %d: %d\n", std::string(caller).c_str(), PointsInFile,
          error);
  if (error) return error;
  if (skip == -1 && (targets & (kAppendMeasured | kForceMeasured)))
    if (const int count = CountCommands(op::kScanPoint, false); count < 0) return count;
  return kHitTaken;
}

Co tip_diameter_command() {
  Co co;
  InitQT7Co(co, kScanWord, op::kScanDiameter, 2);
  double diameter = cv()->tip.data.prbdia;
  UserAxis(kLength, diameter);
  set_number_argument(co, 0, diameter);
  set_switch_argument(co, 1, kNoWord, 0);
  return co;
}

int AppendScanLEARN() {
  return record_in_buffer("START", record_setup, record_reference, record_diameter);
}

int ScanDiameter() {
  if (!IsSCANNominalActive() || !learning()) return 0;
  return record_in_buffer("DIAM", record_diameter);
}

int SyncSCAN() {
  if (const int error = CheckPoints(PointsRequested, 0)) return error;
  if (const int error = WriteNSetPoint(0)) return error;
  ScanInfo.must_synchronise = false;
  return 0;
}

int append_buffered_hit(const SetPoint& hit, int32_t code, bool new_line) {
  // Hits that leave the buffer are those that the actual waits for.
  const int measured = code == op::kMeasure ? kForceMeasured : kAppendMeasured;
  return AppendScanPoint("SetPoint", hit, code, kAppendLearned | measured, new_line ? -1 : 0);
}

int ScanBufferCommand(bool open) {
  return open ? StartScanCommand(no_command(), "BUFF") : EndScanCommand();
}

}  // namespace qt7
