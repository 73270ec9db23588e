#include "qt7/interpreter/count_commands.h"

#include "qt7/foundation/error_codes.h"
#include "qt7/interpreter/argument_check.h"
#include "qt7/interpreter/expression.h"
#include "qt7/store/command_records.h"
#include "qt7/store/program_set.h"

namespace qt7 {
namespace {

enum : int32_t {
  kLoopStart = 9101,
  kLoopEnd = 9102,
  kHitCount = 36001,
  kManualHit = 36002,
  kMove = 36201,
  kScanPoint = 13206
};

// Whether the record belongs to the wanted run; adds what it counts for.
bool belongs(const Co& co, int32_t wanted, int& count, int& error) {
  if (wanted == kManualHit && co.comm_opt_num == kHitCount) {
    double hits = 0;
    error = expr(co.ar[0].arg, hits);
    if (error == 0) count += whole_number(hits);
    return error == 0;
  }
  if (wanted == kLoopEnd) {
    if (co.comm_opt_num == kLoopStart) ++count;
    if (co.comm_opt_num != kLoopEnd) return true;
    if (count == 0) return false;
    --count;
    return true;
  }
  if (wanted != kManualHit && wanted != kMove && wanted != kScanPoint) return false;
  if (co.comm_opt_num != wanted) return false;
  ++count;
  return true;
}

}  // namespace

int CountCommands(int32_t code, bool go_back) {
  int64_t start = 0;
  if (const int error = GetPosRTL(kCommandSection, false, start)) return error;
  int count = 0, error = 0;
  Co co;
  while (ReadCoRTL(co)) {
    if (co.comm_opt_num == kKeptLine)
      error = kErrSyntax;
    else if (co.comm_opt_num == kComment)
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

}  // namespace qt7
