#include "qt7/interpreter/run/count_commands.h"

#include <algorithm>
#include <iterator>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/older/older_language.h"
#include "qt7/interpreter/scan/scan_files.h"
#include "qt7/interpreter/values/argument_check.h"
#include "qt7/interpreter/values/expression.h"
#include "qt7/store/program/command_records.h"
#include "qt7/store/program/program_set.h"

namespace qt7 {
namespace {

// Whether the record belongs to the wanted run; adds what it counts for.
bool belongs(const Co& co, int32_t wanted, int& count, int& error) {
  if (wanted == op::kMeasure && co.comm_opt_num == op::kManualHits) {
    double hits = 0;
    error = expr(co.ar[0].arg, hits);
    if (error == 0) count += whole_number(hits);
    return error == 0;
  }
  if (wanted == op::kLoopEnd) {
    if (co.comm_opt_num == op::kLoopStart) ++count;
    if (native_code(co.comm_opt_num) != op::kLoopEnd) return true;
    if (count == 0) return false;
    --count;
    return true;
  }
  if (wanted != op::kMeasure && wanted != op::kMoveProbe && wanted != op::kScanPoint) return false;
  if (co.comm_opt_num != wanted) return false;
  ++count;
  return true;
}

bool ends_feature(const Co& co) {
  const OptionRec* option = GetOptId(co.comm_opt_num);
  return co.comm_opt_num == op::kDone || (option && option->kind_letter == 'D');
}

}  // namespace

int CountCommands(int32_t code, bool go_back) {
  int64_t start = 0;
  if (const int error = GetPosRTL(kCommandSection, false, start)) return error;
  int count = 0, error = 0;
  Co co;
  while (ReadCoRTL(co)) {
    if (co.comm_opt_num == op::kKeptLine)
      error = kErrSyntax;
    else if (co.comm_opt_num == op::kComment && !IsSCANActualActive())  // that one keeps comments
      continue;
    else if (belongs(co, code, count, error))
      continue;
    // The record that ends the count is read next, also after an error.
    if (error || !go_back)
      if (const int failed = SetPosRTL(kCommandSection, co.CommOffset)) return failed;
    if (error) return error;
    break;
  }
  if (go_back)
    if (const int failed = SetPosRTL(kCommandSection, start)) return failed;
  return count;
}

bool brings_hits(int32_t code) {
  constexpr int32_t kCodes[] = {op::kMeasure, op::kManualHits, op::kRecallFeature,
                                op::kRecallBuffer, op::kRecallContour};
  return std::ranges::find(kCodes, code) != std::end(kCodes);
}

bool hits_follow() {
  int64_t start = 0;
  if (GetPosRTL(kCommandSection, false, start)) return false;
  bool found = false;
  for (Co co; !found && ReadCoRTL(co) && !ends_feature(co);) {
    const int32_t code = native_code(co.comm_opt_num);
    found = brings_hits(code) || code == op::kExecSubroutine || code == op::kStoreRecall;
  }
  return SetPosRTL(kCommandSection, start) == kOk && found;
}

bool table_is_turned_first() {
  const KeptPlace kept;
  for (Co co; ReadCoRTL(co);) {
    if (co.comm_opt_num == op::kMoveTable) return !(co.ar[0].arg == "BY_ANGLE");
    if (ends_feature(co) || native_code(co.comm_opt_num) == op::kExecSubroutine) return false;
  }
  return false;
}

bool reports_follow_summary() {
  const KeptPlace kept;
  int64_t old_position = 0;
  if (RewindCoRTL(old_position)) return false;
  bool has_summary = false, follow = false;
  for (Co co; ReadCoRTL(co);) {
    const int32_t code = native_code(co.comm_opt_num);
    has_summary |= code == op::kFileSummary;
    follow = code != op::kFileSummary && (follow || code == op::kReportFeature);
  }
  return has_summary && follow;
}

}  // namespace qt7
